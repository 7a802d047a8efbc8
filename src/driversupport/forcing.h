#pragma once

#include <optional>

#include "driversupport/driver_variable.h"

// How an output is forced. Whoever forces or offers to asks here, at the moment when it matters:
// what an instrument can do may only show when it answers.

// A driver that takes other numbers for some outputs than they show.
class ForcedInOwnNumbers {
 public:
  // What would force the output to what it is now; empty while that is unknown.
  virtual std::optional<double> PresentAsForced(unsigned index) = 0;

 protected:
  ~ForcedInOwnNumbers() = default;
};

// Whether the variable exists now and can be forced. The handle is then bound to it, and `info`
// says which values it takes.
bool CanBeForced(QDDriverVariable& variable, tagSVariableValueInfo& info);
// The number that would force a bound variable to what it is now; empty while that is unknown.
std::optional<double> PresentAsForced(QDDriverVariable& variable);

// How many decimals the multiples of a step have; nine at most.
int DecimalsOf(double step);
