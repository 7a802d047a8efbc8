#pragma once

#include "tools/texts/text_id.h"
#include "xmlsupport/creator_view.h"

namespace gorran {

// The codes of a quantity's value, maximum and minimum: those of the only phase.
inline std::vector<QDWString> KindsOf(int quantity) {
  using namespace magnitude;
  const int phase = quantity == kFrequency ? kNoPhase : 0;
  return {VariableCode(quantity, kInstant, phase), VariableCode(quantity, kMaximum, phase),
          VariableCode(quantity, kMinimum, phase)};
}

}  // namespace gorran
