#include "driversupport/forcing.h"

#include <cmath>

#include "support/value.h"

bool CanBeForced(QDDriverVariable& variable, tagSVariableValueInfo& info) {
  // Some instruments tell apart what they show and what they can be told.
  info.forcing = true;
  return variable.Lock() && variable.ValueInfo(info) && info.flags & kFlagForcible;
}

std::optional<double> PresentAsForced(QDDriverVariable& variable) {
  if (auto* driver = dynamic_cast<ForcedInOwnNumbers*>(variable.Driver())) {
    return driver->PresentAsForced(variable.Id());
  }
  QDValue value;
  return variable.ReadValue(value) ? std::optional(value.Numeric()) : std::nullopt;
}

int DecimalsOf(double step) {
  constexpr int kMost = 9;
  constexpr double kNothing = 1e-6;
  int decimals = 0;
  for (double rest = step; decimals < kMost && std::abs(rest - std::round(rest)) > kNothing;) {
    rest = step * std::pow(10.0, ++decimals);
  }
  return decimals;
}
