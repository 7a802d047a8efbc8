#pragma once

#include "driversupport/devices/common/channel_rows.h"

// Rows of the variables that the drivers of a car park have alike.

// A row that is offered for other uses than events and screens.
constexpr VariableRow OfferedFor(uint32_t flags, VariableRow row) {
  row.flags = flags;
  return row;
}

constexpr VariableRow Measured(int units, int decimals, VariableRow row) {
  row.units = units;
  row.decimals = decimals;
  return row;
}

constexpr VariableRow StoredAs(uint16_t type, uint16_t code, VariableRow row) {
  row.std_type = type;
  row.std_codes = {code};
  return row;
}

constexpr uint16_t kOccupancyCode = 4000, kMovementsCode = 4050;
constexpr uint32_t kForHistory = kFlagDiscriminable | kFlagReport | kFlagStandard;

constexpr VariableRow kBrightnessRow = Forcible(OfferedFor(0, PlainRow(L"BRIGHT", "34014")));
constexpr VariableRow kMovementsRow =
    OfferedFor(kForHistory, PlainRow(L"MOVEMENTS", "33982", kCounted));
constexpr VariableRow OccupancyRow(int decimals) {
  return StoredAs(0x5000, kOccupancyCode,
                  Measured(kUnitsPercent, decimals,
                           OfferedFor(kForHistory, PlainRow(L"OCCUPANCY", "33981", kMean))));
}

// What a display shows: its driver forces it, users are not offered that.
constexpr VariableRow ShownNumberRow(const wchar_t* name, const char* title) {
  return OfferedFor(kFlagEvent | kFlagScreen, Forcible(PlainRow(name, title)));
}
