#include "app/checkers.h"

const std::vector<Checker>& Checkers() {
  static const std::vector<Checker> checkers = {};
  return checkers;
}
