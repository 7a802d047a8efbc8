#pragma once

#include "driversupport/devices/common/device_model.h"

// Rows and fields of the numbered inputs and outputs that many models have alike.

// A number without a unit that is not stored, for events and screens.
constexpr VariableRow PlainRow(const wchar_t* name, const char* title,
                               SampleModes samples = kLastOne, int decimals = 0) {
  return {name, Phases::kNone,           title, samples, kUnitsNone, 0, decimals,
          -1,   kFlagEvent | kFlagScreen};
}

// The row as one that users can force.
constexpr VariableRow Forcible(VariableRow row) {
  row.flags |= kFlagForcible;
  row.variable_class = VariableClass::kOutput;
  return row;
}

inline constexpr VariableRow kDigitalInputRow[] = {PlainRow(L"DI#", "572#")};
inline constexpr VariableRow kDigitalOutputRow[] = {Forcible(PlainRow(L"DO#", "573#"))};

inline constexpr Field kInputBits[] = {{0, L"DI#", Raw::kBitRun}};
inline constexpr Field kOutputBits[] = {{0, L"DO#", Raw::kBitRun}};

// So many of them from number 1 on, beginning at that register.
constexpr FieldGroup RunAt(std::span<const Field> fields, int address, int count, int stride = 0) {
  return {fields, address, ValueKind::kInstant, 1, count, stride};
}
