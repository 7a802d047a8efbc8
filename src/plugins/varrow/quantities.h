#pragma once

#include <array>

#include "tools/texts/text_id.h"

// The lines of a selection, in its order; a meter has some of them.
struct VarrowLine {
  int label;
  std::array<const wchar_t*, 3> codes;  // by kVarrowKinds; "" where there is none
  bool counts = false;                  // it can be split by tariff
};
constexpr VarrowLine kVarrowLines[] = {
    {800_text, {L"ME", L"PK", L"VL"}},   {122_text, {L"VI", L"VMX", L"VMN"}},
    {160_text, {L"AI", L"AMX", L"AMN"}}, {240_text, {L"API", L"APMX", L"APMN"}},
    {566_text, {L"AE", L"", L""}, true}, {668_text, {L"C1", L"", L""}, true},
    {669_text, {L"F1", L"", L""}},
};

// What the value, its peak and its valley are called.
constexpr int kVarrowKinds[] = {796_text, 797_text, 798_text};
