#include "usrsupport/documents/analyser_selection.h"

#include <utility>

#include "tools/texts/text_id.h"

using namespace screen;
using magnitude::kInstant, magnitude::kMaximum, magnitude::kMinimum, magnitude::kNoKind,
    magnitude::kThreePhase;

namespace {

constexpr const wchar_t* kPhaseNames[] = {L"L1", L"L2", L"L3", L"III"};

Horizontal Thirds(const Pieces& three) {
  return {{34, three[0]}, kGap, {33, three[1]}, kGap, {33, three[2]}};
}

}  // namespace

// A framed column while it is built.
struct QDAnalyserSelection::Block {
  std::vector<Names> names;  // by cell
  Pieces lines;
};

// The small check of the line, then its cells.
Piece QDAnalyserSelection::CellsLine(Piece first, const Pieces& cells) const {
  const int count = static_cast<int>(cells.size());
  Horizontal line{kGap, {row_height_, std::move(first)}};
  line.AddRemainder(100 % count);
  for (const Piece& cell : cells) line.Add({kGap, {100 / count, cell}});
  return line.Add({kGap});
}

// Adds what it offers to the block's names and to the group's.
Piece QDAnalyserSelection::CreateBlockLine(const Group& group, size_t index, Block& block,
                                           Names& names, bool& has_variants) const {
  Pieces cells(block.names.size());
  Names phases;
  for (size_t cell = 0; cell < group.codes[index].size(); ++cell) {
    const std::optional<Offered> offered = Offer(group.codes[index][cell], group.with_tariffs);
    if (!offered) continue;
    cells[cell] = offered->check;
    block.names[cell].push_back(offered->name);
    names.push_back(offered->name);
    if (cell != kThreePhase) phases.push_back(offered->name);
    has_variants |= offered->HasVariants();
  }
  if (Present(cells).empty()) return {};
  return CellsLine(phases.empty() ? Piece() : RowCheck(phases), cells);
}

Piece QDAnalyserSelection::CreatePhaseChecks(int title, const Block& block) const {
  const STagFont font = block.names.size() > kThreePhase ? kCentredFont : STagFont();
  Names all;
  Pieces heads;
  for (const Names& names : block.names) {
    heads.push_back(MultiCheck(kPhaseNames[heads.size()], names, font));
    all.insert(all.end(), names.begin(), names.end());
  }
  return CreateGridColumn(Box(TextId(title)),
                          {CellsLine({}, {AllCheck(all)}), CellsLine({}, heads)}, block.lines);
}

Piece QDAnalyserSelection::CreateGridColumn(Box frame, const Pieces& heads,
                                            const Pieces& lines) const {
  frame.layout = GridColumn(heads, lines);
  return PaddedDown(std::move(frame));
}

QDAnalyserSelection::Grid QDAnalyserSelection::CreateGrid(const std::vector<int>& titles, int cells,
                                                          const std::vector<Group>& groups,
                                                          int empty_lines) const {
  std::vector<Block> blocks(titles.size(), {std::vector<Names>(cells), {}});
  Pieces labels;
  for (const Group& group : groups) {
    Names names;
    bool has_variants = false;
    Pieces lines(blocks.size());
    for (size_t i = 0; i < group.codes.size(); ++i) {
      lines[i] = CreateBlockLine(group, i, blocks[i], names, has_variants);
    }
    if (names.empty()) continue;
    labels.push_back(MultiCheck(has_variants ? group.label + L"*" : group.label, std::move(names),
                                max_min_ ? kCentredFont : STagFont()));
    for (size_t i = 0; i < blocks.size(); ++i) blocks[i].lines.push_back(lines[i]);
  }

  Grid grid{{}, static_cast<int>(labels.size())};
  labels.resize(grid.lines + empty_lines);
  grid.columns.push_back(CreateGridColumn(HiddenBox({}, L"X"), Pieces(2), labels));
  for (size_t i = 0; i < blocks.size(); ++i) {
    grid.offers.push_back(!Present(blocks[i].lines).empty());
    blocks[i].lines.resize(labels.size());
    grid.columns.push_back(CreatePhaseChecks(titles[i], blocks[i]));
  }
  return grid;
}

QDText QDAnalyserSelection::LabelOf(const SelectionRow& row) {
  const QDText label = row.HasNumberInLabel() ? TextId(row.label, row.number) : TextId(row.label);
  return row.suffix ? label + row.suffix : label;
}

std::vector<QDAnalyserSelection::Group> QDAnalyserSelection::GroupsOf(
    std::span<const SelectionRow> rows, int first_kind, int last_kind) {
  std::vector<Group> groups;
  for (const SelectionRow& row : rows) {
    groups.push_back({LabelOf(row), CodesOf(row, first_kind), row.cells != kInL1});
    groups.back().codes.resize(last_kind - first_kind + 1);
  }
  return groups;
}

std::vector<QDAnalyserSelection::Group> QDAnalyserSelection::HarmonicGroups(int magnitude,
                                                                            int first_order,
                                                                            int last_order) {
  std::vector<Group> groups;
  for (int order = first_order; order <= last_order; ++order) {
    groups.push_back({order == 1 ? TextId(816_text) : TextId(564_text, order), {{}}, false});
    for (int phase = 0; phase < kThreePhase; ++phase) {
      groups.back().codes[0].push_back(VariableCode(magnitude, order, phase));
    }
  }
  return groups;
}

std::vector<std::vector<QDWString>> QDAnalyserSelection::CodesOf(const SelectionRow& row,
                                                                 int first_kind) {
  std::vector<std::vector<QDWString>> kinds;
  const int last_kind = row.cells == kTotal || row.cells == kOutput ? kInstant
                        : row.cells == kNoMinimum                   ? kMaximum
                                                                    : kMinimum;
  for (int kind = first_kind; kind <= last_kind; ++kind) {
    std::vector<QDWString>& codes = kinds.emplace_back(kThreePhase + 1);
    if (row.cells == kInL1) {
      codes[0] = VariableCode(row.magnitude, kind, kThreePhase);
    } else if (row.cells == kTotal) {
      codes[kThreePhase] = VariableCode(row.magnitude, kNoKind, magnitude::kNoPhase);
    } else if (row.cells == kOutput) {
      codes[kThreePhase] = VariableCode(row.magnitude, kNoKind, row.number);
    } else if (row.cells == kNumbered || row.cells == kOneInput) {
      codes[kThreePhase] = VariableCode(row.magnitude, kind, row.number);
    } else {
      for (int i = 0; i <= kThreePhase; ++i) codes[i] = VariableCode(row.magnitude, kind, i);
    }
  }
  return kinds;
}

Piece QDAnalyserSelection::CreateGeneralLayout(std::span<const SelectionRow> rows) const {
  const Grid grid = CreateGrid({138_text, 184_text, 185_text}, 4, GroupsOf(rows, kInstant));
  if (grid.lines == 0) return {};
  Horizontal layout{kGap};
  for (const Piece& column : grid.columns) layout.Add({{25, column}, kGap});
  return layout;
}

Piece QDAnalyserSelection::CreateMaxMinLayout(std::span<const SelectionRow> rows) {
  EmbedCheckPictures();
  const Pieces columns = CreateGrid({184_text, 185_text}, 4, GroupsOf(rows, kMaximum)).columns;
  return Horizontal{kGap, {34, columns[0]}, kGap, {33, columns[1]}, kGap, {33, columns[2]}, kGap};
}

Piece QDAnalyserSelection::CreateHarmonicsLayout(int magnitude, int orders) const {
  const int half = (orders + 1) / 2;
  Pieces columns;
  for (const int first : {1, half + 1}) {
    const std::vector<Group> groups =
        HarmonicGroups(magnitude, first, std::min(first + half - 1, orders));
    const Grid grid = CreateGrid({138_text}, 3, groups, half - static_cast<int>(groups.size()));
    if (grid.lines > 0) columns.insert(columns.end(), grid.columns.begin(), grid.columns.end());
  }
  if (columns.empty()) return {};
  if (columns.size() == 2) columns = {{}, columns[0], columns[1], {}};
  Horizontal layout{kGap};
  for (const Piece& column : columns) layout.Add({{25, column}, kGap});
  return layout;
}

Piece QDAnalyserSelection::CreateOutputsLayout(int outputs) const {
  Pieces rows;
  for (int n = 1; n <= outputs; ++n) {
    auto offered = Offer(VariableCode(magnitude::kDigitalOutput, kNoKind, n), false);
    if (!offered) continue;
    offered->check.text = TextId(573_text, n);
    rows.push_back(PaddedAcross(offered->check));
  }
  if (rows.empty()) return {};
  const int gaps = static_cast<int>(rows.size()) + 1;
  const int between = 100 / gaps, rest = 100 - gaps * between;
  Vertical column;
  column.AddRemainder(rest / 2).Add({between});
  for (const Piece& row : rows) column.Add({{kEditLine, row}, between});
  const Box box(TextId(571_text), column.AddRemainder(rest - rest / 2));
  return Horizontal{30, {40, Vertical{20, {60, box}, 20}}, 30};
}

Piece QDAnalyserSelection::CreateSpectrumLayout(int magnitude, int label) const {
  const Spectrum only[] = {{magnitude, label}};
  return CreateSpectrumLayout(only);
}

Piece QDAnalyserSelection::CreateSpectrumLayout(std::span<const Spectrum> spectra) const {
  constexpr int kAllOrders = 0;
  if (!Asks(kFlagHarmonics)) return {};
  const auto line = [](Piece left, Piece right) {
    return QDDriverLayout::CObject(kEditLine, Halves(std::move(left), std::move(right)));
  };
  Names by_phase[kThreePhase];
  std::vector<QDDriverLayout::CObject> rows;
  for (const Spectrum& spectrum : spectra) {
    Names names;
    Pieces cells(kThreePhase);
    for (int phase = 0; phase < kThreePhase; ++phase) {
      const auto offered = Offer(VariableCode(spectrum.magnitude, kAllOrders, phase));
      if (!offered) continue;
      names.push_back(offered->name);
      by_phase[phase].push_back(offered->name);
      cells[phase] = offered->check;
    }
    if (!names.empty())
      rows.push_back(line(MultiCheck(TextId(spectrum.label), names), Thirds(cells)));
  }
  if (rows.empty()) return {};

  Names all;
  Pieces heads;
  for (const Names& names : by_phase) {
    heads.push_back(MultiCheck(kPhaseNames[heads.size()], names, kCentredFont));
    all.insert(all.end(), names.begin(), names.end());
  }
  Vertical lines{50, line({}, AllCheck(all)), kGap, line({}, Thirds(heads))};
  for (const auto& row : rows) lines.Add({kGap, row});
  return Horizontal{10, {80, lines.Add({50})}, 10};
}
