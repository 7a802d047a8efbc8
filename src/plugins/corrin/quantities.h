#pragma once

#include "tools/texts/text_id.h"
#include "xmlsupport/creator_view.h"

// What documents and dialogs of this analyser count alike.
namespace corrin {

constexpr int kOrders = 50;
constexpr int kOrdersInBlock = 17;  // of a selection

// The harmonics of the voltages, or those of the currents.
struct Family {
  int magnitude;
  int title, picture;
  const wchar_t* limits_key;
  const wchar_t* unit;
};
constexpr Family kFamilies[] = {
    {magnitude::kVoltageHarmonic, 808_text, 142, L"ARM%dV", L"(V)"},
    {magnitude::kCurrentHarmonic, 809_text, 143, L"ARM%dA", L"(A)"},
};

// The codes of L1 to L3; the frequency has one. Of harmonics `kind` is the order, or 0 for the
// whole spectrum.
inline std::vector<QDWString> PhasesOf(int quantity, int kind = magnitude::kInstant) {
  if (quantity == magnitude::kFrequency) return {L"HZI"};
  return {VariableCode(quantity, kind, 0), VariableCode(quantity, kind, 1),
          VariableCode(quantity, kind, 2)};
}

}  // namespace corrin
