#include "usrsupport/selection_grid.h"

#include "tools/text_id.h"

using magnitude::kThreePhase;

namespace {

std::vector<Words> Phases() { return {L"L1", L"L2", L"L3"}; }

}  // namespace

Grid PhaseGrid(std::span<const GridRow> rows) {
  Grid grid;
  for (const int title : {138_text, 184_text, 185_text}) {
    grid.blocks.push_back({title, {L"L1", L"L2", L"L3", L"III"}, kThreePhase});
  }
  for (const auto& [quantity, tariffs] : rows) {
    GridLine& line = grid.lines.emplace_back();
    line.label = quantity.cells == QDAnalyserSelection::kNumbered
                     ? Words(quantity.label, quantity.number)
                     : Words(quantity.label);
    line.tariffs = tariffs;
    for (const auto& codes : QDAnalyserSelection::CodesOf(quantity, magnitude::kInstant)) {
      line.codes.insert(line.codes.end(), codes.begin(), codes.end());
    }
  }
  return grid;
}

std::vector<Grid> HarmonicGrids(int magnitude, int orders, int highest) {
  std::vector<Grid> halves(2, {{{138_text, Phases(), kThreePhase}}, {}});
  for (int order = 1; order <= orders; ++order) {
    GridLine& line = halves[order <= (orders + 1) / 2 ? 0 : 1].lines.emplace_back();
    line.label = order == 1 ? Words(816_text) : Words(564_text, order);
    for (int phase = 0; phase < kThreePhase && order <= highest; ++phase) {
      line.codes.push_back(VariableCode(magnitude, order, phase));
    }
  }
  return halves;
}

Grid SpectrumGrid(int magnitude, const Words& label) {
  constexpr int kAllOrders = 0;
  Grid grid{{{{}, Phases(), 0, false}}, {{label, {}}}};
  for (int phase = 0; phase < kThreePhase; ++phase) {
    grid.lines[0].codes.push_back(VariableCode(magnitude, kAllOrders, phase));
  }
  return grid;
}
