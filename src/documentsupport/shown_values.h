#pragma once

#include <cmath>

#include "driversupport/logged/logger_data.h"

// Stored values as tables and graphs show them.

// Turns a variable's values into the unit that the user chose for it.
class ShownUnit {
 public:
  explicit ShownUnit(const tagSVariableInfo& info);

  double Scaled(double stored) const { return is_larger_ ? stored / power_ : stored * power_; }
  // The scaled number with the user's decimals.
  double Rounded(double stored) const;
  int Decimals() const { return decimals_; }

 private:
  bool is_larger_;  // than the stored one
  double power_;
  int decimals_;
};

// "kWh", UTF-8, for a decimal power of the unit.
std::string UnitText(int measure_units, int power);

// What "%f" gives, quickly for numbers that are rounded: a year has some hundred thousand.
void AppendReal(std::string& out, double value);
// Without its fraction; 0 for what is no number or too large a one.
inline int64_t Truncated(double value) {
  return std::fabs(value) < 1e18 ? static_cast<int64_t>(value) : 0;
}

// What a record has at a variable's place, if that is a complex value of this very class; else
// null, as for the place -1.
template <typename Complex>
const Complex* ComplexAt(const QDLoggerData::CDataRecord& record, int place) {
  const QDValue* value = place < 0 ? nullptr : record.OtherValue(place);
  const QDValueComplex* complex = value ? value->Complex() : nullptr;
  return complex && typeid(*complex) == typeid(Complex) ? static_cast<const Complex*>(complex)
                                                        : nullptr;
}

// The description of the variable that a name means, whatever tariff filter stands in front. False
// when no running driver has it.
bool DescribeVariable(const QDWString& name, tagSVariableInfo& info);

// The tariff filter of a name as people know it, in pieces: " [", "Day:", "Peak", "]". None without
// a filter.
std::vector<std::string> FilterNote(const QDWString& name);
