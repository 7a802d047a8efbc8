#pragma once

#include "tools/texts/text_id.h"

constexpr int kWendraSteps = 14;
constexpr int kStepsInLine = 5;  // of a selection

// What a regulator tells besides its outputs.
struct WendraQuantity {
  const wchar_t* code;
  int label;
  bool logged;
};
constexpr WendraQuantity kWendraQuantities[] = {
    {L"AI", 160_text, true},          {L"DAI", 347_text, true},      {L"COSI", 32961_text, true},
    {L"QUADRANT", 32962_text, false}, {L"ALARM", 32963_text, false},
};
