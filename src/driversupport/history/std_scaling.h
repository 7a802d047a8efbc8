#pragma once

#include <span>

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
  bool operator==(const StdScale&) const = default;
};

// The scale of a storage code in a file, by what the file's header says. Closure files have rules
// of their own for some codes.
StdScale StdScaleOf(uint16_t code, const StdLayout& layout, bool closures);

// The header variable that holds the exponent of a code's factor; 0 without one.
uint16_t StdExponentOf(uint16_t code, const StdLayout& layout);
// The exponent of a file that doesn't tell it.
int UsualStdExponent(uint16_t exponent);
// The header variables that tell what the values of a column are of: the kind of the distortion,
// the quantity of the demand, the transformers behind which a voltage is measured, all that turns a
// waveform into volts or amperes.
std::span<const uint16_t> StdMeaningOf(uint16_t word, const StdLayout& layout);
