#include "plugins/arvel/select_variables.h"

#include "driversupport/locked_driver.h"
#include "usrsupport/probe.h"

using namespace ui;
using namespace arvel;

namespace {

constexpr Quantity kDemands[] = {
    {kActiveDemand, 240_text, L" (+)"},
    {Generated(kActiveDemand), 240_text, L" (-)"},
    {kApparentDemand, 241_text, L" (+)"},
    {Generated(kApparentDemand), 241_text, L" (-)"},
    {kCurrentDemand, 160_text},
    {kCurrentDemand, 160_text, L" L1", 0},
    {kCurrentDemand, 160_text, L" L2", 1},
    {kCurrentDemand, 160_text, L" L3", 2},
};

Words LabelOf(const Quantity& quantity) {
  if (quantity.magnitude == kFlicker) return L"Pst";
  if (quantity.magnitude == kLongFlicker) return L"Plt";
  return Words(quantity.magnitude == kCurrent ? 160_text : quantity.label).text += quantity.suffix;
}

GridLine LineOf(const Quantity& quantity) {
  GridLine line{LabelOf(quantity), {}};
  for (const int kind : {kInstant, kMaximum, kMinimum}) {
    std::ranges::copy(PhaseCodes(quantity.magnitude, kind), std::back_inserter(line.codes));
  }
  return line;
}

Grid PowerGrid() {
  Grid grid = PhaseGrid({});
  for (const Quantity& power : kPowers) grid.lines.push_back(LineOf(power));
  return grid;
}

GridBlock ChannelsBlock() { return {{}, {std::begin(kChannelNames), std::end(kChannelNames)}}; }

GridLine HarmonicLine(const Words& label, int magnitude, int order) {
  const Codes codes = HarmonicCodes(magnitude, order);
  return {label, {codes.begin(), codes.end()}};
}

std::vector<Grid> HarmonicBlocks(int magnitude) {
  std::vector<Grid> grids(3, {{ChannelsBlock()}, {}});
  for (int order = 1; order <= kOrders; ++order) {
    grids[(order - 1) / kOrdersOfBlock].lines.push_back(
        HarmonicLine(QDFormat(L"%d", order), magnitude, order));
  }
  return grids;
}

}  // namespace

CDlgSelectVarArvel::CDlgSelectVarArvel(const SelectionCall& call, bool lock_initial)
    : SelectionDialog(call), analyser_(static_cast<QDDriverDeviceArvel&>(call.driver)) {
  returns_earlier_ = !lock_initial;
}

int CDlgSelectVarArvel::DoModal() {
  return Asks(kValueKinds | kFlagHarmonics | kFlagDurationEvents) ? SelectionDialog::DoModal()
                                                                  : IDCANCEL;
}

bool CDlgSelectVarArvel::IsOffered(const wchar_t* code) const {
  if (!returns_earlier_) return SelectionDialog::IsOffered(code);
  bool stored = false;
  WithVariable(analyser_, code, [&](unsigned index, const tagSVariableInfo&) {
    stored = analyser_.VarIndex2StdCode(static_cast<int>(index)) >= 0;
  });
  return stored;
}

void CDlgSelectVarArvel::AddPages() {
  if (Asks(kValueKinds)) {
    const std::vector<int> demands =
        Asks(kLiveKinds) ? std::vector<int>{kInstant, kMaximum} : std::vector<int>{kInstant};
    AddGrids({825_text}, {GeneralGrid()});
    AddGrids({128_text}, {PowerGrid()});
    AddGrids({271_text}, {TariffGrid(kDemands, demands)});
    AddGrids({181_text}, {TariffGrid(kEnergies, {kNoKind})});
    AddGrids({808_text}, HarmonicBlocks(kVoltageHarmonic));
    AddGrids({809_text}, HarmonicBlocks(kCurrentHarmonic));
    const Words inputs = 570_text, counters = 487_text;
    AddInputs(Asks(kFlagReport | kFlagStandard)
                  ? counters
                  : Words(QDFormat(L"%s / %s", inputs.text, counters.text)),
              {{kDigitalInput, inputs}, {kCounter, counters}});
    AddInputs(540_text, {{kAnalogInput, 540_text}});
  }
  if (Asks(kFlagHarmonics)) {
    AddGrids({63281_text}, {{{ChannelsBlock()},
                             {HarmonicLine(809_text, kCurrentHarmonic, 0),
                              HarmonicLine(808_text, kVoltageHarmonic, 0)}}});
  }
  if (Asks(kFlagDurationEvents)) {
    AddGrids({32680_text},
             {{{{{}, {L"L1", L"L2", L"L3"}}}, {{32726_text, {L"DEVQ1", L"DEVQ2", L"DEVQ3"}}}}});
  }
}

// The lines of what only screens and events know, or only the history, come and go.
Grid CDlgSelectVarArvel::GeneralGrid() const {
  Grid grid = PhaseGrid({});
  for (const auto rows : {std::span<const Quantity>(kNetwork), {kQuality}, {kFactors}}) {
    for (const Quantity& row : rows) {
      const GridLine line = LineOf(row);
      const bool optional = row.magnitude == kLongFlicker || row.magnitude == kCrestFactor ||
                            row.magnitude == kTemperature;
      const auto offered = [this](const QDWString& code) { return IsOffered(code); };
      if (!optional || std::ranges::any_of(line.codes, offered)) grid.lines.push_back(line);
    }
  }
  if (IsOffered(L"HEVQ1")) grid.lines.push_back(LineOf({kHalfCycleEvents, 32680_text}));
  return grid;
}

// A block for each kind. Energies have none, and their total behind the tariffs.
Grid CDlgSelectVarArvel::TariffGrid(std::span<const Quantity> rows,
                                    const std::vector<int>& kinds) const {
  const bool energies = kinds[0] == kNoKind;
  std::vector<int> tariffs;
  std::vector<Words> heads;
  for (int t = 1; FindVariable(analyser_, TariffCode(rows[0].magnitude, kinds[0], kNoPhase, t));
       ++t) {
    tariffs.push_back(t);
    heads.push_back(QDFormat(L"T%d", t));
  }
  Grid grid;
  if (energies) {
    if (!heads.empty()) heads.push_back(32312_text);
    tariffs.push_back(0);
    grid.blocks.push_back({{}, heads, 0, heads.empty()});
  } else {
    for (const int kind : kinds) {
      grid.blocks.push_back(
          {kind == kInstant ? 138_text : 184_text, heads, static_cast<int>(tariffs.size()), false});
    }
  }
  for (const Quantity& row : rows) {
    GridLine& line = grid.lines.emplace_back(GridLine{LabelOf(row), {}, true});
    for (const int kind : kinds) {
      for (const int t : tariffs)
        line.codes.push_back(TariffCode(row.magnitude, kind, row.phase, t));
    }
  }
  return grid;
}

// A frame for each family that offers an input; without any, no page.
void CDlgSelectVarArvel::AddInputs(const Words& caption,
                                   std::initializer_list<std::pair<int, Words>> families) {
  Groups groups;
  for (const auto& [magnitude, title] : families) {
    std::vector<VariableChoice> inputs;
    for (int n = 1; n <= kArvelInputs; ++n) {
      const QDWString code = ChannelCode(magnitude, n);
      const std::optional<FoundVariable> input = FindVariable(analyser_, code);
      if (input && IsOffered(code)) inputs.push_back({code, VariableTitle(input->info)});
    }
    if (inputs.empty()) continue;
    if (groups.empty()) BeginPage({caption});
    groups.emplace_back(groups.empty() ? L"first" : L"second", AddInputBoxes(inputs, title));
  }
  if (!groups.empty()) EndPage(InLines(groups, L"first second"));
}

FormDialog::Group CDlgSelectVarArvel::AddInputBoxes(const std::vector<VariableChoice>& inputs,
                                                    const Words& title) {
  constexpr size_t kMostInOneColumn = 12;
  constexpr int kMarkWidth = 40;
  const size_t lines = inputs.size() > kMostInOneColumn ? (inputs.size() + 1) / 2 : inputs.size();
  const int frame = Add(kGroupBox, title);
  std::vector<Cell> columns;
  int widest = 0;
  for (size_t first = 0; first < inputs.size(); first += lines) {
    std::vector<Cell> boxes;
    for (size_t i = first; i < std::min(first + lines, inputs.size()); ++i) {
      boxes.push_back(Put(AddBox(inputs[i].code, inputs[i].caption)));
      widest = std::max(widest, inputs[i].caption.Width() + kMarkWidth);
    }
    columns.push_back(Column(std::move(boxes)));
  }
  const int width = widest * static_cast<int>(columns.size());
  return {Box(frame, {Row(std::move(columns))}), width};
}
