#include "plugins/arvel/card_quantities.h"

#include <cmath>
#include <span>

#include "driversupport/devices/arvel/arvel_tables.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

using enum CardQuantity::Kind;

struct Row {
  std::array<int, 3> texts;
  int decimals;
  const wchar_t* unit = L"";
  CardQuantity::Kind kind = kGeneral;
};

constexpr int kL1 = 153_text, kL2 = 154_text, kL3 = 155_text, kIII = 156_text;
constexpr int kTariffTexts[] = {216_text,   219_text,   222_text,   34385_text, 34386_text,
                                34387_text, 34388_text, 34389_text, 34390_text};
constexpr int kFirstEnergy = 129, kFirstDemand = 300, kFirstCounter = 400;

constexpr Row kOfPhase[] = {
    {{122_text}, 2, L"(V)"},      {{126_text}, 4, L"(A)"},      {{240_text}, 4, L"(kW)"},
    {{345_text}, 4, L"(kVarL)"},  {{344_text}, 4, L"(kVarC)"},  {{241_text}, 4, L"(Kva)"},
    {{133_text}, 3, L"", kRatio}, {{134_text}, 3, L"", kRatio},
};
constexpr Row kOfNetwork[] = {
    {{32929_text}, 2, L"(V)"},          {{272_text}, 4, L"(A)"},
    {{135_text}, 2, L"(Hz)"},           {{122_text, 929_text}, 2, L"(V)"},
    {{122_text, 930_text}, 2, L"(V)"},  {{122_text, 931_text}, 2, L"(V)"},
    {{122_text, 934_text}, 2, L"(V)"},  {{122_text, 932_text}, 2, L"(V)"},
    {{126_text, 932_text}, 4, L"(A)"},  {{240_text, kIII}, 4, L"(kW)"},
    {{345_text, kIII}, 4, L"(kVar)"},   {{344_text, kIII}, 4, L"(kVar)"},
    {{241_text, kIII}, 4, L"(Kva)"},    {{133_text, kIII}, 3, L"", kRatio},
    {{134_text, kIII}, 3, L"", kRatio},
};
constexpr Row kDistortions[] = {
    {{346_text, kL1}, 1, L"(%)", kPercentage}, {{346_text, kL2}, 1, L"(%)", kPercentage},
    {{346_text, kL3}, 1, L"(%)", kPercentage}, {{34381_text}, 1, L"(%)", kPercentage},
    {{347_text, kL1}, 1, L"(%)", kPercentage}, {{347_text, kL2}, 1, L"(%)", kPercentage},
    {{347_text, kL3}, 1, L"(%)", kPercentage}, {{34382_text}, 1, L"(%)", kPercentage},
};
constexpr Row kUnbalancesAndTemperature[] = {
    {{33905_text}, 1, L"", kPercentage},       {{33906_text}, 1, L"", kPercentage},
    {{33907_text}, 1, L"", kPercentage},       {{33908_text}, 1, L"", kPercentage},
    {{32750_text}, 1, L"(\u00B0C / \u00B0F)"},
};
// Each of these for one phase after the other.
constexpr Row kFactors[] = {
    {{34333_text}, 1, L"", kPercentage}, {{34335_text}, 1}, {{34327_text}, 2}, {{34330_text}, 2}};
constexpr Row kReactivePowers[] = {
    {{933_text}, 4, L"(kVar)"}, {{34467_text}, 4, L"(kVar)"}, {{34468_text}, 4, L"(kVar)"}};
constexpr Row kEnergies[] = {
    {{547_text}, 3, L"(kWh)", kEnergy},        {{521_text}, 3, L"(kVarhL)", kEnergy},
    {{520_text}, 3, L"(kVarhC)", kEnergy},     {{32235_text}, 3, L"(kVAh)", kEnergy},
    {{34391_text}, 3, L"(kWh -)", kEnergy},    {{34392_text}, 3, L"(kVarhL -)", kEnergy},
    {{34393_text}, 3, L"(kVarhC -)", kEnergy}, {{34394_text}, 3, L"(kVAh -)", kEnergy},
};
constexpr Row kDemands[] = {
    {{271_text, 240_text}, 4, L"(kW)"},      {{271_text, 241_text}, 4, L"(Kva)"},
    {{271_text, 126_text, kIII}, 4, L"(A)"}, {{271_text, 126_text, kL1}, 4, L"(A)"},
    {{271_text, 126_text, kL2}, 4, L"(A)"},  {{271_text, 126_text, kL3}, 4, L"(A)"},
};

// The row's texts, one more unless that is 0, and its unit.
QDWString TextOf(const Row& row, int last) {
  QDWString text = QDLoadString(row.texts[0]);
  for (const int more : {row.texts[1], row.texts[2], last}) {
    if (more != 0) (text += L' ') += QDLoadString(more);
  }
  return *row.unit ? (text += L' ') += row.unit : text;
}

}  // namespace

double CardQuantity::Shown(const wchar_t* held) const {
  return ReadInt(held) / std::pow(10, decimals);
}

int CardQuantity::Held(double shown) const {
  return static_cast<int>(
      std::clamp<double>(std::round(shown * std::pow(10, decimals)), INT32_MIN, INT32_MAX));
}

double CardQuantity::Largest() const {
  return std::min(9'999'999.0, INT32_MAX / std::pow(10, decimals));
}

CardQuantities::CardQuantities(bool for_alarms) : all_{{0, QDLoadString(281), 0}} {
  int code = 1;
  const auto add = [&](std::span<const Row> rows, int last = 0) {
    for (const Row& row : rows) all_.push_back({code++, TextOf(row, last), row.decimals, row.kind});
  };
  for (const int phase : {kL1, kL2, kL3}) add(kOfPhase, phase);
  add(kOfNetwork);
  for (const int orders : {0, 34383_text, 34384_text}) add(kDistortions, orders);
  add(kUnbalancesAndTemperature);
  for (const Row& row : kFactors) {
    for (const int phase : {kL1, kL2, kL3}) add({&row, 1}, phase);
  }
  for (const Row& row : kReactivePowers) {
    for (const int phase : {kL1, kL2, kL3, kIII}) add({&row, 1}, phase);
  }
  if (for_alarms) {
    code = kFirstEnergy;
    for (const int tariff : kTariffTexts) add(kEnergies, tariff);
    add(kEnergies);
  }
  code = kFirstDemand;
  for (const int tariff : kTariffTexts) add(kDemands, tariff);
  code = kFirstCounter;
  for (const int text : {32065_text, 565_text}) {
    for (int n = 1; n <= kArvelInputs; ++n) {
      all_.push_back({code++, QDFormat(QDLoadString(text).Text(), n), 0});
    }
  }
}

void CardQuantities::Fill(CComboBox& list, int code) const {
  for (const CardQuantity& quantity : all_) list.AddString(quantity.text, quantity.code);
  list.SetCurSel(std::max(list.FindItemData(code), 0));
}

const CardQuantity& CardQuantities::Selected(const CComboBox& list) const {
  return all_[std::max(list.GetCurSel(), 0)];
}
