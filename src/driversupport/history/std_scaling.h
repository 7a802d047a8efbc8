#pragma once

#include "driversupport/history/std_layout.h"

// What turns a stored number into engineering units.
struct StdScale {
  enum Kind : uint8_t {
    kFactor,
    kFoldedFactor,  // a power factor: a result above 1 stands for itself - 2
    kDate,          // a packed date, which becomes an OLE date
  };
  Kind kind = kFactor;
  double factor = 1;
  double inverse = 0;  // what writing multiplies with; 0: it divides by the factor
};

// The scale of a storage code in a file, by what the file's header says. Closure files have rules
// of their own for some codes.
StdScale StdScaleOf(uint16_t code, const StdLayout& layout, bool closures);
