#include "plugins/common/analyser_dialogs.h"

#include <ranges>

#include "plugins/common/analyser_rows.h"
#include "tools/format.h"

using namespace magnitude;

namespace {

LimitsRow PowerFactorRow(const wchar_t* key, int title, int range_text) {
  return {.key = key,
          .title = title,
          .unit = {},
          .sides = Sides::kPowerFactor,
          .head = title,
          .range_text = range_text};
}

QDWString HarmonicMessage(const LimitsRow& row, LimitField, const QDWString& reason) {
  const Words page = row.key.EndsWith(L"V") ? 808_text : 809_text;
  return QDFormat(L"%s\n\n%s\n\n%s", page.text.Text(), row.title.text.Text(), reason.Text());
}

}  // namespace

UnitsTable UsualUnits() {
  return {{
              {L"V", 122_text, units::kVolts, 2},
              {L"HZ", 135_text, units::kHertz, 2},
              {L"D", 398_text, units::kPercent, 1},
              {L"A", 126_text, units::kAmperes},
              {L"AP-VA", 399_text, units::kPowers},
              {L"CP-IP", 400_text, units::kReactivePowers},
              {L"AE", 401_text, units::kWattHours},
              {L"CE-IE", 402_text, units::kReactiveEnergies},
          },
          L"V HZ D|A AP-VA CP-IP|AE CE-IE ARM"};
}

std::vector<LimitsRow> UsualLimitRows(std::wstring_view keys) {
  const LimitsRow known[] = {
      {L"VPN", 342_text, L"(V)", Sides::kBoth},
      {L"VPP", 343_text, L"(V)", Sides::kBoth},
      {L"HZ", 135_text, L"(Hz)", Sides::kBoth},
      {L"A", 126_text, L"(A)"},
      {.key = L"AN", .title = 272_text, .unit = L"(A)", .probe = {L"ANI"}},
      {L"DA", 347_text, L"(%)", Sides::kUpper, Nominal::kBelow100},
      {L"DV", 346_text, L"(%)", Sides::kUpper, Nominal::kBelow100},
      {.key = L"MD", .title = 271_text, .unit = {}, .probe = {L"MDI MDI1", true}},
      PowerFactorRow(L"PF", 133_text, 911_text),
      PowerFactorRow(L"COS", 32961_text, 32965_text),
      {L"AP", 240_text, L"(Kw)"},
      {L"IP", 345_text, L"(Kvar)"},
      {L"CP", 344_text, L"(Kvar)"},
      {L"VA", 241_text, L"(Kva)"},
  };
  std::vector<LimitsRow> rows;
  for (const auto key : std::views::split(keys, L' ')) {
    for (const LimitsRow& row : known) {
      if (std::ranges::equal(row.key.View(), key)) rows.push_back(row);
    }
  }
  return rows;
}

LimitsRules UsualLimitRules() { return {.accepts_100 = true, .side_by_side = true}; }

LimitsTable UsualLimits(const UsualLimitsPage& general, const UsualLimitsPage& powers) {
  const auto page = [](int caption, const UsualLimitsPage& its) {
    return LimitsPage{
        {caption, its.picture}, UsualLimitRows(its.keys), its.lines, UsualLimitRules()};
  };
  return {.pages = {page(3329_text, general), page(128_text, powers)},
          .missing = Missing::kGreyed,
          .stores_changed_pages = true,
          .unit_format = L"(%s)"};
}

LimitsTable PanelAnalyserLimits(int orders) {
  LimitsTable table = UsualLimits(
      {459, L"VPN VPP HZ A AN DA DV MD", L"VPN=67 A=33|VPP=67 AN=33|HZ=67 MD=33|DV=33 DA=33"},
      {460, L"PF COS AP IP CP VA", L"PF=66 VA=34|COS=66 AP=34|CP=33 IP=33"});
  if (orders > 0) {
    table.pages.push_back(
        HarmonicLimits({562_text, 140}, L"ARM%dA", orders, L"(A)", UsualLimitRules()));
  }
  return table;
}

LimitsTable SmallAnalyserLimits(const UsualLimitsPage& general, int power_picture) {
  LimitsTable table =
      UsualLimits(general, {power_picture, L"PF AP IP CP VA", L"PF=66|VA=33 AP=33|CP=33 IP=33"});
  LimitsRow& power_factor = table.pages.back().rows.front();
  power_factor.head = {};
  power_factor.nominal_text = 918_text;
  return table;
}

std::array<LimitsPage, 2> BothHarmonicLimits(int orders) {
  const LimitsRules rules{.accepts_100 = true, .side_by_side = true, .message = HarmonicMessage};
  return {HarmonicLimits({808_text, 142}, L"ARM%dV", orders, L"(V)", rules),
          HarmonicLimits({809_text, 143}, L"ARM%dA", orders, L"(A)", rules)};
}

std::span<const QDAnalyserSelection::SelectionRow> UsualGridRows() {
  return analyser_rows::kSelection;
}

Grid EnergyGrid(const Words& title, std::span<const QDAnalyserSelection::SelectionRow> energies) {
  constexpr bool kTariffs = true;
  Grid grid{{{title, {}}}, {}};
  for (const auto& row : energies) {
    grid.lines.push_back(
        {LabelOf(row), {VariableCode(row.magnitude, kNoKind, kNoPhase)}, kTariffs});
  }
  return grid;
}

Grid BothSpectraGrid(bool all_button) {
  Grid grid = SpectrumGrid(kCurrentHarmonic, 809_text);
  grid.lines.push_back(SpectrumGrid(kVoltageHarmonic, 808_text).lines.front());
  grid.blocks.front().all_button = all_button;
  return grid;
}
