#include "plugins/quality/select_variables.h"

#include "tools/format.h"
#include "tools/texts/text_id.h"

using namespace quality;

namespace {

constexpr size_t kWithTotal = kPhaseCount + 1;  // columns

Words WordsOf(const LabelPieces& label) {
  QDWString text;
  for (const LabelPiece& piece : label) text += piece.text ? Words(piece.text).text : piece.literal;
  return text;
}

std::vector<Grid> Joined(std::vector<Grid> grids, const std::vector<Grid>& more) {
  grids.insert(grids.end(), more.begin(), more.end());
  return grids;
}

VariableRows UnbalanceRows() {
  return {{{33079_text}, InTotal(L"KDV")},
          {{33080_text}, InTotal(L"KAV")},
          {{33081_text}, InTotal(L"KDA")},
          {{33082_text}, InTotal(L"KAA")}};
}

VariableRows EventVoltageRows() {
  return {{{32680_text, L" - ", 32209_text}, EachPhase(L"HEVQ")},
          {{L"% ", 33043_text}, EachPhase(L"VPNOMI")}};
}

VariableRows MultiFlickerRows() {
  VariableRows rows;
  for (int input = 1; input <= kDigitalInputs; ++input) {
    rows.push_back(
        {{Words(32066_text, input).text, L" - Pst"}, EachPhase(L"PST", QDFormat(L"DI%d", input))});
  }
  return rows;
}

// The week's statistics. Codes end in "T" for all records, in "V" for the valid ones.

constexpr std::pair<int, const wchar_t*> kStatistics[] = {
    {33113_text, L"MIN"}, {33114_text, L"MAX"}, {33115_text, L"INF"}, {33116_text, L"SUP"}};

VariableRows VoltageStatistics(const wchar_t* records) {
  VariableRows rows;
  for (const auto& [text, code] : kStatistics) {
    rows.push_back({{text}, EachPhase(L"V", QDWString(code) += records)});
  }
  return rows;
}

VariableRows FrequencyStatistics(const wchar_t* records) {
  VariableRows rows;
  for (const auto& [text, code] : kStatistics) {
    rows.push_back({{text}, {QDFormat(L"HZ%s%s", code, records)}});
  }
  return rows;
}

VariableRows FlickerStatistics(const wchar_t* records) {
  const QDWString upper = QDWString(L"SUP") += records;
  std::vector<QDWString> distortion = EachPhase(L"DV", upper);
  distortion.push_back(QDWString(L"DV") += upper);
  return {{{346_text}, distortion},
          {{L"Plt"}, EachPhase(L"PLT", upper)},
          {{L"Pst"}, EachPhase(L"PST", upper)},
          {{33089_text}, InTotal(QDWString(L"UB") += upper)}};
}

VariableRows CounterStatistics() {
  return {{{33099_text}, {L"NREGTOT"}},   {{33100_text}, {L"NREGEVQ"}},
          {{33101_text}, {L"CVHZ"}},      {{33102_text}, {L"CVHZEVQ"}},
          {{33103_text}, {L"CVPLT"}},     {{33104_text}, {L"CVPLT1EVQ"}},
          {{33105_text}, {L"CVPLT2EVQ"}}, {{33106_text}, {L"CVPLT3EVQ"}}};
}

}  // namespace

bool CDlgSelectVarQuality::Has(const wchar_t* code) const {
  return FindVariable(call_.driver, code).has_value();
}

VariableRows CDlgSelectVarQuality::OfferedOf(VariableRows rows) const {
  const auto is_offered = [this](const QDWString& code) { return IsOffered(code); };
  std::erase_if(rows, [&](auto& row) { return std::ranges::none_of(row.codes, is_offered); });
  return rows;
}

std::vector<Grid> CDlgSelectVarQuality::GridOf(const VariableRows& rows, size_t columns,
                                               const Words& title) const {
  std::vector<Words> heads{L"L1", L"L2", L"L3", L"III"};
  heads.resize(columns > 1 ? columns : 0);
  Grid grid{{{title, heads}}, {}};
  for (const VariableRow& row : OfferedOf(rows)) {
    grid.lines.push_back({WordsOf(row.label), row.codes});
  }
  if (grid.lines.empty()) return {};
  return {grid};
}

void CDlgSelectVarQuality::AddPages() {
  if (Asks(kValueKinds)) AddGeneralPage();
  if (Asks(kRecordedKinds)) AddRecordedPages();
  if (Asks(kLiveKinds) && Has(L"DI1")) AddDigitalPage();
  if (Asks(model_.special_kinds)) {
    const PageTab tab = SpecialTab(call_.mask & model_.special_kinds);
    AddGrids({tab.caption, tab.picture},
             GridOf(SpecialRows(model_, model_.lists_current_waveform_first), kPhaseCount));
  }
}

void CDlgSelectVarQuality::AddGeneralPage() {
  std::vector<Grid> energies = GridOf(EnergyRows(), 1, 181_text);
  for (Grid& grid : energies) {
    for (GridLine& line : grid.lines) line.tariffs = true;
  }
  AddGridBands({825_text, model_.magnitudes_picture},
               {Joined(GridOf(InstantRows(), kWithTotal, 825_text),
                       GridOf(PowerRows(), kWithTotal, 128_text)),
                Joined(energies, GridOf(EventRows(), kPhaseCount, 33024_text))});
}

void CDlgSelectVarQuality::AddRecordedPages() {
  if (Has(L"ARM1V1")) AddHarmonicPage({808_text, 142}, HarmonicRows(L"V"));
  if (Has(L"ARM1A1")) AddHarmonicPage({809_text, 143}, HarmonicRows(L"A"));
  AddGrids({32522_text, model_.magnitudes_picture},
           GridOf(VariousRows(UnbalanceRows()), kWithTotal));
  if (Has(L"HEVQ1")) AddGrids({32680_text, 165}, GridOf(EventVoltageRows(), kPhaseCount));
  if (options_.multi_flicker) AddGrids({33084_text, 160}, GridOf(MultiFlickerRows(), kPhaseCount));
  AddDayMaximaPages();
  if (options_.statistics) AddStatisticsPages();
}

void CDlgSelectVarQuality::AddHarmonicPage(const Tab& tab, const VariableRows& rows) {
  std::vector<Grid> grids;
  for (const VariableRows& third : InThirds(OfferedOf(rows))) {
    grids = Joined(grids, GridOf(third, kPhaseCount));
  }
  AddGrids(tab, grids);
}

void CDlgSelectVarQuality::AddDayMaximaPages() {
  constexpr int kFirstOrder = 2;
  const bool has_p = Has(L"ARM2MXPV1"), has_c = Has(L"ARM2MXCV1");
  if (!has_p && !has_c) return;
  BeginSubPages({L"H24", 159});
  if (has_p) AddHarmonicPage({33088_text, 142}, HarmonicRows(L"MXPV", kFirstOrder));
  if (has_c) AddHarmonicPage({33087_text, 142}, HarmonicRows(L"MXCV", kFirstOrder));
  EndSubPages();
}

void CDlgSelectVarQuality::AddStatisticsPages() {
  const struct {
    Tab tab;
    VariableRows (*rows)(const wchar_t* records);
    size_t columns;
    Words after_title = {};
  } pages[] = {
      {{122_text, 162}, VoltageStatistics, kPhaseCount},
      {{135_text, 163}, FrequencyStatistics, 1},
      {{WordsOf({346_text, L"/", 33098_text, L"/", 33089_text}), 160},
       FlickerStatistics,
       kWithTotal,
       WordsOf({L" - ", 33116_text})},
  };
  BeginSubPages({L"STP", 159});
  for (const auto& page : pages) {
    const auto box = [&](int title, const wchar_t* records) {
      return GridOf(page.rows(records), page.columns, WordsOf({title, page.after_title.text}));
    };
    AddGridBands(page.tab, {box(33117_text, L"T"), box(33118_text, L"V")});
  }
  AddGrids({487_text, 160}, GridOf(CounterStatistics(), 1));
  EndSubPages();
}

void CDlgSelectVarQuality::AddDigitalPage() {
  std::vector<VariableChoice> inputs;
  for (int n = 1; n <= kDigitalInputs; ++n) {
    const QDWString code = QDFormat(L"DI%d", n);
    if (IsOffered(code)) inputs.push_back({code, QDFormat(L"%d", n)});
  }
  AddChecks({32260_text, 412}, 570_text, inputs, inputs.size() > 1 ? 2 : 1);
}

// The inputs come last, though their tab does not.
std::vector<QDWString> CDlgSelectVarQuality::SelectVariables() const {
  std::vector<QDWString> codes = SelectionDialog::SelectVariables();
  std::ranges::stable_partition(
      codes, [](const QDWString& code) { return !code.View().starts_with(L"DI"); });
  return codes;
}
