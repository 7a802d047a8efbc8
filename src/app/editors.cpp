#include "app/editors.h"

const std::vector<ConfigurationEditor>& ConfigurationEditors() {
  static const std::vector<ConfigurationEditor> editors = {};
  return editors;
}
