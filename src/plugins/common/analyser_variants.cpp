#include "plugins/common/analyser_variants.h"

#include "tools/texts/text_id.h"

namespace {

using enum AlarmVariable::Kind;
constexpr int kL1 = 153_text, kL2 = 154_text, kL3 = 155_text, kIII = 156_text;
constexpr int kAnyPhase = 932_text, kNoPhase = 32253_text;

// code, name, phase, factor, unit, kind
constexpr AlarmVariable kOfThreePhases[] = {
    {0, 281_text, kNoPhase, 1, L""},
    {1, 122_text, kL1, 10, L"(V)"},
    {2, 126_text, kL1, 1000, L"(A)"},
    {3, 240_text, kL1, 1000, L"(kW)"},
    {4, 933_text, kL1, 1000, L"(kVar)"},
    {5, 133_text, kL1, 100, L"", kPowerFactor},
    {6, 122_text, kL2, 10, L"(V)"},
    {7, 126_text, kL2, 1000, L"(A)"},
    {8, 240_text, kL2, 1000, L"(kW)"},
    {9, 933_text, kL2, 1000, L"(kVar)"},
    {10, 133_text, kL2, 100, L"", kPowerFactor},
    {11, 122_text, kL3, 10, L"(V)"},
    {12, 126_text, kL3, 1000, L"(A)"},
    {13, 240_text, kL3, 1000, L"(kW)"},
    {14, 933_text, kL3, 1000, L"(kVar)"},
    {15, 133_text, kL3, 100, L"", kPowerFactor},
    {16, 240_text, kIII, 1000, L"(kW)"},
    {17, 345_text, kIII, 1000, L"(kVar)"},
    {18, 344_text, kIII, 1000, L"(kVar)"},
    {19, 134_text, kIII, 100, L"", kCosPhi},
    {20, 133_text, kIII, 100, L"", kPowerFactor},
    {21, 135_text, kNoPhase, 10, L"(Hz)"},
    {22, 122_text, 929_text, 10, L"(V)"},
    {23, 122_text, 930_text, 10, L"(V)"},
    {24, 122_text, 931_text, 10, L"(V)"},
    {25, 346_text, kL1, 10, L"(%)", kPercentage},
    {26, 346_text, kL2, 10, L"(%)", kPercentage},
    {27, 346_text, kL3, 10, L"(%)", kPercentage},
    {28, 347_text, kL1, 10, L"(%)", kPercentage},
    {29, 347_text, kL2, 10, L"(%)", kPercentage},
    {30, 347_text, kL3, 10, L"(%)", kPercentage},
    {31, 547_text, kNoPhase, 1000, L"(kWh)", kCounter},
    {32, 269_text, kIII, 1000, L"(kVarh)", kCounter},
    {33, 270_text, kIII, 1000, L"(kVarh)", kCounter},
    {34, 241_text, kIII, 1000, L"(Kva)"},
    {35, 271_text, kNoPhase, 1000, L"(kW/kVA)"},
    {37, 272_text, kNoPhase, 1000, L"(A)"},
    {90, 122_text, kAnyPhase, 10, L"(V)"},
    {91, 126_text, kAnyPhase, 1000, L"(A)"},
    {92, 240_text, kAnyPhase, 1000, L"(kW)"},
    {93, 933_text, kAnyPhase, 1000, L"(kVar)"},
    {94, 133_text, kAnyPhase, 100, L"", kPowerFactor},
    {95, 122_text, 934_text, 10, L"(V)"},
    {96, 346_text, kAnyPhase, 10, L"(%)", kPercentage},
    {97, 347_text, kAnyPhase, 10, L"(%)", kPercentage},
};
constexpr AlarmVariable kOfOnePhase[] = {
    {0, 281_text, kNoPhase, 1, L""},
    {1, 122_text, kL1, 10, L"(V)"},
    {2, 126_text, kL1, 1000, L"(A)"},
    {3, 240_text, kL1, 1000, L"(kW)"},
    {4, 933_text, kL1, 1000, L"(kVar)"},
    {5, 133_text, kL1, 100, L"", kPowerFactor},
    {6, 134_text, kIII, 100, L"", kCosPhi},
    {7, 135_text, kNoPhase, 10, L"(Hz)"},
    {8, 346_text, kL1, 10, L"(%)", kPercentage},
    {9, 347_text, kL1, 10, L"(%)", kPercentage},
    {10, 547_text, kIII, 1000, L"(kWh)", kCounter},
    {11, 269_text, kIII, 1000, L"(kVarh)", kCounter},
    {12, 270_text, kIII, 1000, L"(kVarh)", kCounter},
    {13, 241_text, kIII, 1000, L"(Kva)"},
    {14, 271_text, kNoPhase, 1000, L"(kW/kVA)"},
};

// The first whose bit is set names the variant.
constexpr std::pair<int, const wchar_t*> kVariants[] = {
    {4, L" (b)"}, {2, L" (c)"}, {1, L" (BC)"}, {8, L" (d)"}, {0xFF, L" (?)"}};

bool Knows(const AnalyserCfg& cfg, AlarmOptions options, int code) {
  constexpr int kNeutralCurrent = 37, kFirstOfAnyPhase = 90;
  const int demand = IsThreePhase(cfg) ? 35 : 14;
  if (code == demand) return cfg.HasMaxDemand();
  if (code == kNeutralCurrent) return options.neutral_current;
  return code < kFirstOfAnyPhase || options.any_phase;
}

}  // namespace

int HighestVoltage(const AnalyserCfg& cfg) {
  const int input = cfg.VoltageInput();
  return input == 0 || input == 3 ? 70000 : input == 1 ? 99999 : 40000;
}

const wchar_t* VariantSuffix(const AlarmAnalyserCfg& cfg) {
  for (const auto& [bit, suffix] : kVariants) {
    if (cfg.Special() & bit) return suffix;
  }
  return L"";
}

std::vector<AlarmVariable> AlarmVariablesOf(const AnalyserCfg& cfg, AlarmOptions options) {
  using Table = std::span<const AlarmVariable>;
  std::vector<AlarmVariable> known;
  for (const AlarmVariable& row : IsThreePhase(cfg) ? Table(kOfThreePhases) : Table(kOfOnePhase)) {
    if (Knows(cfg, options, row.code)) known.push_back(row);
  }
  return known;
}
