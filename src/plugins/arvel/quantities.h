#pragma once

#include <array>

#include "driversupport/devices/arvel/arvel_tables.h"
#include "plugins/common/documents_quadrants.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

// The analyser's quantities, as its documents and its dialogs list them.
namespace arvel {

using namespace magnitude;  // NOLINT: these are its quantities too

enum : int {
  kNeutralVoltage = 2,
  kActiveDemand = 23,
  kApparentDemand = 25,
  kCurrentDemand = 27,
  kCounter = 54,
  kLongFlicker = 75,
  kVoltageUnbalance = 76,
  kVoltageAsymmetry = 77,
  kCurrentUnbalance = 78,
  kCurrentAsymmetry = 79,
  kHalfCycleEvents = 118,
  kKFactor = 155,
  kCrestFactor = 156,
  kTemperature = 157,
  kNeutralVoltageDistortion = 158,
  kNeutralCurrentDistortion = 159,
};

constexpr int kOrders = 50;
// Harmonics are offered in blocks of so many orders.
constexpr int kOrdersOfBlock = 17;
constexpr const wchar_t* kPhaseNames[] = {L"L1", L"L2", L"L3", L"III"};
constexpr const wchar_t* kChannelNames[] = {L"L1", L"L2", L"L3", L"N"};

struct Quantity {
  int magnitude;
  int label;
  const wchar_t* suffix = L"";  // behind the label
  int phase = kNoPhase;         // of a demand
};

constexpr Quantity kNetwork[] = {
    {kVoltage, 342_text},
    {kLineVoltage, 343_text},
    {kNeutralVoltage, 32929_text},
    {kVoltageDistortion, 346_text},
    {kNeutralVoltageDistortion, 34381_text},
    {kFrequency, 135_text},
    {kCurrent, 126_text},
    {kNeutralCurrent, 169_text},
    {kCurrentDistortion, 347_text},
    {kNeutralCurrentDistortion, 34382_text},
};
constexpr Quantity kQuality[] = {
    {kVoltageUnbalance, 33079_text}, {kVoltageAsymmetry, 33080_text},
    {kCurrentUnbalance, 33081_text}, {kCurrentAsymmetry, 33082_text},
    {kWeightedFlicker, 34333_text},  {kFlicker, 34335_text},
    {kLongFlicker, 34451_text},
};
constexpr Quantity kFactors[] = {
    {kKFactor, 34327_text}, {kCrestFactor, 34330_text}, {kTemperature, 32750_text}};
constexpr Quantity kPowers[] = {
    {kActivePower, 240_text, L" (+)"},
    {kCapacitivePower, 344_text, L" (+)"},
    {kInductivePower, 345_text, L" (+)"},
    {kApparentPower, 241_text, L" (+)"},
    {magnitude::kPowerFactor, 133_text, L" (+)"},
    {kCosPhi, 32961_text, L" (+)"},
    {Generated(kActivePower), 240_text, L" (-)"},
    {Generated(kCapacitivePower), 344_text, L" (-)"},
    {Generated(kInductivePower), 345_text, L" (-)"},
    {Generated(kApparentPower), 241_text, L" (-)"},
    {Generated(kPowerFactor), 133_text, L" (-)"},
    {Generated(kCosPhi), 32961_text, L" (-)"},
};
constexpr Quantity kEnergies[] = {
    {kActiveEnergy, 566_text, L" (+)"},
    {kCapacitiveEnergy, 567_text, L" (+)"},
    {kInductiveEnergy, 568_text, L" (+)"},
    {kApparentEnergy, 32235_text, L" (+)"},
    {Generated(kActiveEnergy), 566_text, L" (-)"},
    {Generated(kCapacitiveEnergy), 567_text, L" (-)"},
    {Generated(kInductiveEnergy), 568_text, L" (-)"},
    {Generated(kApparentEnergy), 32235_text, L" (-)"},
};

// The codes of a line's four cells; "" where there can be none.
using Codes = std::array<QDWString, 4>;

// L1, L2, L3 and III. The frequency stands in L1.
inline Codes PhaseCodes(int magnitude, int kind) {
  if (magnitude == kFrequency) return {VariableCode(magnitude, kind, kThreePhase)};
  const bool has_kinds = magnitude != kFlicker && magnitude != kLongFlicker &&
                         magnitude != kWeightedFlicker && magnitude != kHalfCycleEvents;
  Codes codes;
  for (int phase = 0; phase <= kThreePhase && (has_kinds || kind == kInstant); ++phase) {
    codes[phase] = VariableCode(magnitude, has_kinds ? kind : kNoKind, phase);
  }
  return codes;
}

// L1, L2, L3 and the neutral. Order 0 is the whole spectrum.
inline Codes HarmonicCodes(int magnitude, int order) {
  Codes codes;
  for (int phase = 0; phase <= kThreePhase; ++phase) {
    codes[phase] = VariableCode(magnitude, order, phase);
  }
  codes[kThreePhase] += L'N';
  return codes;
}

// Tariffs count from 1; 0 is the total of an energy.
inline QDWString TariffCode(int magnitude, int kind, int phase, int tariff) {
  QDWString code = VariableCode(magnitude, kind, phase);
  return tariff == 0 ? code : code += QDFormat(L"T%d", tariff);
}

// Of the cards' inputs, from 1 on.
inline QDWString ChannelCode(int magnitude, int number) {
  return VariableCode(magnitude, magnitude == kAnalogInput ? kInstant : kNoKind, number);
}

}  // namespace arvel
