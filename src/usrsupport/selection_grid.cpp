#include "usrsupport/selection_grid.h"

#include "tools/texts/text_id.h"

using magnitude::kThreePhase;

namespace {

std::vector<Words> Phases() { return {L"L1", L"L2", L"L3"}; }

bool CountsByTariff(int quantity) {
  using namespace magnitude;
  constexpr int kGeneratedDemand = kDemand + 1;
  constexpr int kCounted[] = {kDemand, kGeneratedDemand, kActiveEnergy, kCapacitiveEnergy,
                              kInductiveEnergy};
  return std::ranges::count(kCounted, quantity) > 0;
}

}  // namespace

Words LabelOf(const QDAnalyserSelection::SelectionRow& row) {
  Words label = row.HasNumberInLabel() ? Words(row.label, row.number) : Words(row.label);
  if (row.suffix) label.text += row.suffix;
  return label;
}

Grid PhaseGrid(std::span<const QDAnalyserSelection::SelectionRow> rows, int last_kind) {
  Grid grid;
  for (const int title : {138_text, 184_text, 185_text}) {
    grid.blocks.push_back({title, {L"L1", L"L2", L"L3", L"III"}, kThreePhase});
  }
  grid.blocks.resize(last_kind + 1);
  for (const auto& quantity : rows) {
    GridLine& line = grid.lines.emplace_back();
    line.label = LabelOf(quantity);
    line.tariffs = CountsByTariff(quantity.magnitude);
    for (const auto& codes : QDAnalyserSelection::CodesOf(quantity, magnitude::kInstant)) {
      line.codes.insert(line.codes.end(), codes.begin(), codes.end());
    }
    line.codes.resize(std::min(line.codes.size(), grid.blocks.size() * (kThreePhase + 1)));
  }
  return grid;
}

Grid HarmonicGrid(int magnitude, int first, int last, int highest) {
  Grid grid{{{138_text, Phases(), kThreePhase}}, {}};
  for (int order = first; order <= last; ++order) {
    GridLine& line = grid.lines.emplace_back();
    line.label = order == 1 ? Words(816_text) : Words(564_text, order);
    for (int phase = 0; phase < kThreePhase && order <= highest; ++phase) {
      line.codes.push_back(VariableCode(magnitude, order, phase));
    }
  }
  return grid;
}

std::vector<Grid> HarmonicGrids(int magnitude, int orders, int highest) {
  const int half = (orders + 1) / 2;
  return {HarmonicGrid(magnitude, 1, half, highest),
          HarmonicGrid(magnitude, half + 1, orders, highest)};
}

Grid SpectrumGrid(int magnitude, const Words& label) {
  constexpr int kAllOrders = 0;
  Grid grid{{{{}, Phases(), 0, false}}, {{label, {}}}};
  for (int phase = 0; phase < kThreePhase; ++phase) {
    grid.lines[0].codes.push_back(VariableCode(magnitude, kAllOrders, phase));
  }
  return grid;
}
