#pragma once

#include "tools/texts/text_id.h"

// A variable that selections offer, in dialogs as in documents.
struct ParkingVariable {
  const wchar_t* code;
  int title;
  bool percentage = false;  // its title says so
  bool tariffs = false;     // a dialog marks it when tariffs are asked for
};

inline constexpr ParkingVariable kSensorVariables[] = {
    {L"STATE", 33980_text},
    {L"MODE", 33979_text},
    {L"BUSYTIME", 33985_text},
    {L"ALARM", 33983_text},
    {L"HANDICAPPED", 33971_text},
    {.code = L"MOVEMENTS", .title = 33982_text, .tariffs = true},
    {.code = L"OCCUPANCY", .title = 33981_text, .tariffs = true},
};
