#include "app/plugins.h"

#include <vector>

void InitializePlugins() {
  // In this order. What an entry answers does not matter: the others follow all the same.
  static const std::vector<bool (*)()> entries;
  for (const auto entry : entries) entry();
}
