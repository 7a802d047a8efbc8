#pragma once

#include <string_view>

#include "driversupport/devices/common/device_model.h"

constexpr int CountOf(Phases phases) {
  switch (phases) {
    case Phases::kL123:
    case Phases::kLines:
      return 3;
    case Phases::kL123Total:
    case Phases::kLinesTotal:
      return 4;
    case Phases::kVoltages:
      return 8;
    default:
      return 1;
  }
}

// Where the variables of a row begin, for code that addresses them by number. The name is that of
// the row; nothing compiles without it.
consteval int PlaceOf(std::span<const VariableGroup> groups, std::wstring_view row_name) {
  int place = 0;
  for (const VariableGroup& group : groups) {
    const int numbers = group.last - group.first + 1;
    for (const VariableRow& row : group.rows) {
      if (row.name == row_name) return place;
      place += CountOf(row.phases) * (group.by_number ? 1 : numbers);
    }
    if (group.by_number) {
      for (const VariableRow& row : group.rows) place += CountOf(row.phases) * (numbers - 1);
    }
  }
  throw "no such row";
}
