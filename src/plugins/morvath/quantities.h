#pragma once

#include "support/variable_codes.h"
#include "tools/texts/text_id.h"
#include "xmlsupport/creator_view.h"

// The billing meter's energies and closures, as its documents and its dialogs name them.
namespace morvath {

constexpr int kOutputs = 4;
constexpr int kContractPicture = 791;
constexpr int kTotal = 0;  // as a tariff
// The columns of a contract's table.
constexpr int kColumnTariffs[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, kTotal};

struct Energy {
  int magnitude;
  int heading;
  const wchar_t* suffix;  // behind the heading
  int row_label;          // on the screen; of a reactive energy also before the suffix
  int button;             // in the selection dialog; takes the quadrant, if there is one
  int quadrant = 0;
};
constexpr Energy kEnergyKinds[] = {
    {magnitude::kActiveEnergy, 166_text, nullptr, 129_text, 166_text},
    {29, 166_text, L" -", 32316_text, 207_text},
    {42, 167_text, L" 1Q", 131_text, 32310_text, 1},
    {36, 168_text, L" 2Q", 130_text, 32311_text, 2},
    {43, 167_text, L" 3Q", 131_text, 32310_text, 3},
    {37, 168_text, L" 4Q", 130_text, 32311_text, 4},
};

inline QDText HeadingOf(const Energy& energy) {
  return energy.suffix ? TextId(energy.heading) + energy.suffix : TextId(energy.heading);
}

constexpr int kCurveExcess = 153;
constexpr int kContractedPower = -1;  // it has no number among the magnitudes
struct Closure {
  int magnitude;
  int label;
  int second_label = 0;
  bool calculated = false;  // by us: marked "~"
};
constexpr Closure kClosureKinds[] = {
    {144, 166_text, 34457_text},
    {145, 167_text, 34457_text},
    {146, 168_text, 34457_text},
    {147, 166_text, 34458_text},
    {148, 167_text, 34458_text},
    {149, 168_text, 34458_text},
    {magnitude::kDemand, 271_text},
    {151, 34309_text},
    {kCurveExcess, 34336_text, 0, true},
    {kContractedPower, 34334_text},
    {magnitude::kPowerFactor, 133_text, 0, true},
};

inline QDWString ContractCode(int magnitude, int contract, int tariff) {
  QDWString code;
  JoinContractVarName(code, magnitude, contract, tariff);
  return magnitude == kContractedPower ? QDWString(L"CPW") += code : code;
}

// A line of a contract's table.
inline std::vector<QDWString> ContractCodes(int magnitude, int contract) {
  std::vector<QDWString> codes;
  for (const int tariff : kColumnTariffs)
    codes.push_back(ContractCode(magnitude, contract, tariff));
  return codes;
}

// L1, L2, L3 and III.
inline std::vector<QDWString> PhaseCodes(int magnitude, int kind) {
  if (magnitude == magnitude::kFrequency) return {L"HZI", L"", L"", L""};
  std::vector<QDWString> codes;
  for (int phase = 0; phase <= magnitude::kThreePhase; ++phase) {
    codes.push_back(VariableCode(magnitude, kind, phase));
  }
  return codes;
}

struct Measure {
  int magnitude;
  int label;
};
constexpr Measure kMeasures[] = {
    {magnitude::kVoltage, 342_text},        {magnitude::kLineVoltage, 343_text},
    {magnitude::kFrequency, 135_text},      {magnitude::kCurrent, 126_text},
    {magnitude::kActivePower, 240_text},    {magnitude::kCapacitivePower, 344_text},
    {magnitude::kInductivePower, 345_text}, {magnitude::kApparentPower, 241_text},
    {magnitude::kPowerFactor, 133_text},
};

// The numbers of those that the user has switched on. The driver is a billing meter.
std::vector<int> ContractsOf(const QDDriver& meter);
// "T1", or the word for the total.
QDWString TariffName(int tariff);

}  // namespace morvath
