#include "plugins/arvel/documents.h"
#include "plugins/arvel/quantities.h"
#include "usrsupport/documents/selection_creator.h"

using namespace screen;
using namespace arvel;

namespace {

constexpr int kQuarterGap = LAYOUT_GAP_SMALL_QUARTER;
constexpr int kKindTitles[] = {138_text, 184_text, 185_text};

QDText LabelOf(const Quantity& quantity) {
  const QDText label = TextId(quantity.label);
  return *quantity.suffix ? label + quantity.suffix : label;
}

void Append(std::vector<QDWString>& names, const std::vector<QDWString>& more) {
  names.insert(names.end(), more.begin(), more.end());
}

// What both selections make their tables of.
class ArvelSelection : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 protected:
  // The names that a line offers.
  struct LineNames {
    Names names;
    bool has_variants = false;
  };
  // A framed table while it is built.
  struct Block {
    std::array<Names, 4> columns;
    Pieces lines;
  };

  // The check of a variable, whose name goes to its line and its column; no piece when the driver
  // lacks it. One that is not of the kinds asked for is disabled.
  Piece Cell(const QDWString& code, LineNames& line, Names& column, bool keeps_id) const {
    if (const std::optional<Offered> offered = Offer(code)) {
      line.names.push_back(offered->name);
      line.has_variants |= offered->HasVariants();
      column.push_back(offered->name);
      return offered->check;
    }
    if (!Find(code)) return {};
    QDDriverControlCheck check;
    check.enabled = false;
    if (keeps_id) check.variables = {FullName(code)};
    return check;
  }

  // A multi-check has no use without names.
  QDDriverControlCheck Selector(QDDriverControlCheck check) const {
    check.enabled = max_min_ || !check.variables.empty();
    return check;
  }
  QDDriverControlCheck LineCheck(const QDText& label, const LineNames& line) const {
    return Selector(MultiCheck(line.has_variants ? label + L"*" : label, line.names,
                               max_min_ ? kCentredFont : STagFont()));
  }

  // Cells of equal shares; in front of them the place of a small check, if the table has such.
  Piece CellsLine(const std::optional<Piece>& first, const Pieces& cells) const {
    const int gap = max_min_ ? kGap : kHalfGap;
    Horizontal line{gap};
    if (first) line.Add({{row_height_, *first}, gap});
    for (const Piece& cell : cells) line.Add({{100 / static_cast<int>(cells.size()), cell}, gap});
    return line;
  }

  // The checks of all and of the columns, above the block's lines.
  Piece CreateTable(const Block& block, const wchar_t* const (&heads)[4],
                    const std::optional<Piece>& first, const STagFont& all_font,
                    const STagFont& head_font) const {
    Names all;
    Pieces checks;
    for (const Names& names : block.columns) {
      checks.push_back(Selector(MultiCheck(heads[checks.size()], names, head_font)));
      Append(all, names);
    }
    const Piece all_check = Selector(MultiCheck(TextId(183_text), all, all_font));
    return GridColumn({CellsLine(first, {all_check}), CellsLine(first, checks)}, block.lines);
  }

  Piece CreateChecksBox(const Pieces& labels) const {
    return Unframed(GridColumn(Pieces(2), labels));
  }
};

class QDSelectionXmlCreatorArvel : public ArvelSelection {
 public:
  explicit QDSelectionXmlCreatorArvel(const SelectionRequest& request)
      : ArvelSelection(request, kLabelLine) {}

 private:
  // A table with a column for each tariff that the driver has.
  struct TariffTable {
    Pieces labels, heads;
    std::vector<Pieces> lines;
  };

  Piece CreateSelection() override {
    constexpr int kNoPicture = -1;
    EmbedCheckPictures();
    QDDriverControlTab tabs;
    const auto add = [&](Piece page, QDText caption) {
      tabs.AddTab(std::move(page), kNoPicture, std::move(caption));
    };
    if (Asks(kValueKinds)) {
      add(CreateGeneralTab(), TextId(825_text));
      add(CreatePhaseTab({std::begin(kPowers), std::end(kPowers)}), TextId(128_text));
      add(CreateMaxDemandTab(), TextId(271_text));
      add(CreateEnergyTab(), TextId(181_text));
      add(CreateArmonicTab(kVoltageHarmonic), TextId(808_text));
      add(CreateArmonicTab(kCurrentHarmonic), TextId(809_text));
      add(CreateDigitalsCountersTab(),
          Asks(kLiveKinds) ? TextId(570_text) + L" / " + TextId(487_text) : TextId(487_text));
      add(InputsPage({CreateInputChecks(kAnalogInput)}), TextId(540_text));
    } else if (Asks(kFlagHarmonics | kFlagDurationEvents)) {
      add(CreateArmonicSpecialTab(), TextId(Asks(kFlagHarmonics) ? 562_text : 32680_text));
    }
    return WithTariffNote(tabs);
  }

  Piece CreateGeneralTab() const {
    std::vector<Quantity> rows(std::begin(kNetwork), std::end(kNetwork));
    rows.insert(rows.end(), std::begin(kQuality), std::end(kQuality));
    rows.insert(rows.end(), std::begin(kFactors), std::end(kFactors));
    rows.push_back({kHalfCycleEvents, 32680_text});
    return CreatePhaseTab(rows);
  }

  Piece CreatePhaseTab(const std::vector<Quantity>& rows) const {
    constexpr STagFont kSmall = SansSerif(kNormal, kCenter, 60);
    Pieces labels;
    Block blocks[std::size(kKindTitles)];
    for (const Quantity& row : rows) {
      LineNames line;
      for (const int kind : {kInstant, kMaximum, kMinimum}) {
        AddPhaseChecks(PhaseCodes(row.magnitude, kind), line, blocks[kind]);
      }
      QDText label = LabelOf(row);
      if (row.magnitude == kHalfCycleEvents) label += QDText(L" - ") + TextId(32209_text);
      labels.push_back(LineCheck(label, line));
    }
    Horizontal page{kHalfGap, {25, CreateChecksBox(labels)}, kHalfGap};
    for (const int kind : {kInstant, kMaximum, kMinimum}) {
      const Piece table = CreateTable(blocks[kind], kPhaseNames, Piece(), kSmall, kSmall);
      page.Add({{25, Framed(kKindTitles[kind], table)}, kHalfGap});
    }
    return page;
  }

  // The small check leaves out the column III.
  void AddPhaseChecks(const Codes& codes, LineNames& line, Block& block) const {
    const auto before = line.names.size();
    Piece small;
    Pieces cells;
    for (int i = 0; i <= kThreePhase; ++i) {
      if (i == kThreePhase)
        small = Selector(RowCheck({line.names.begin() + before, line.names.end()}));
      cells.push_back(Cell(codes[i], line, block.columns[i], true));
    }
    block.lines.push_back(CellsLine(small, cells));
  }

  Piece CreateArmonicBlock(int magnitude, int first) const {
    Pieces labels;
    Block block;
    for (int order = first; order < first + kOrdersOfBlock && order <= kOrders; ++order) {
      LineNames line;
      Pieces cells;
      for (const QDWString& code : HarmonicCodes(magnitude, order)) {
        cells.push_back(Cell(code, line, block.columns[cells.size()], false));
      }
      block.lines.push_back(CellsLine(std::nullopt, cells));
      labels.push_back(LineCheck(QDFormat(L"%d", order), line));
    }
    labels.resize(kOrdersOfBlock);
    block.lines.resize(kOrdersOfBlock);
    const Box table(TextId(138_text),
                    CreateTable(block, kChannelNames, std::nullopt, {}, kCentredFont));
    return PaddedDown(Horizontal{{20, CreateChecksBox(labels)}, {80, Vertical{{100, table}}}});
  }

  Piece CreateArmonicTab(int magnitude) const {
    Horizontal page{kHalfGap};
    for (int i = 0; i < 3; ++i) {
      page.Add(
          {{i == 1 ? 34 : 33, CreateArmonicBlock(magnitude, 1 + i * kOrdersOfBlock)}, kHalfGap});
    }
    return page;
  }

  // Whole spectra, and the durations of quality events.
  Piece CreateArmonicSpecialTab() const {
    const std::pair<QDText, Codes> rows[] = {
        {TextId(809_text), HarmonicCodes(kCurrentHarmonic, 0)},
        {TextId(808_text), HarmonicCodes(kVoltageHarmonic, 0)},
        {TextId(32680_text) + L" - " + TextId(32726_text), {L"DEVQ1", L"DEVQ2", L"DEVQ3"}}};
    const auto quarters = [](const Pieces& four) {
      return Horizontal{{25, four[0]}, kGap, {25, four[1]}, kGap,
                        {25, four[2]}, kGap, {25, four[3]}};
    };
    const auto halves = [](Piece left, Piece right) -> QDDriverLayout::CObject {
      return {kEditLine, Horizontal{{50, left}, kGap, {50, right}}};
    };
    std::array<Names, 4> columns;
    std::vector<QDDriverLayout::CObject> lines;
    for (const auto& [label, codes] : rows) {
      LineNames line;
      Pieces cells;
      for (const QDWString& code : codes) {
        cells.push_back(Offer(code) ? Cell(code, line, columns[cells.size()], false) : Piece());
      }
      if (!line.names.empty()) lines.push_back(halves(LineCheck(label, line), quarters(cells)));
    }
    if (lines.empty()) return {};
    Names all;
    Pieces heads;
    for (const Names& names : columns) {
      heads.push_back(MultiCheck(kChannelNames[heads.size()], names, kCentredFont));
      Append(all, names);
    }
    Vertical page{50, halves({}, AllCheck(all)), kGap, halves({}, quarters(heads))};
    for (const auto& line : lines) page.Add({kGap, line});
    return Horizontal{10, {80, page.Add({50})}, 10};
  }

  // A line ends at the first tariff that is missing.
  TariffTable CreateTariffTable(std::span<const Quantity> rows, int kind, int first) const {
    TariffTable table;
    std::vector<Names> columns(kArvelTariffs + 1);
    size_t present = 0;
    for (const Quantity& row : rows) {
      LineNames line;
      Pieces cells;
      for (int t = first; t <= kArvelTariffs; ++t) {
        const Piece check =
            Cell(TariffCode(row.magnitude, kind, row.phase, t), line, columns[t], false);
        if (!check) break;
        cells.push_back(Horizontal{50, {row_height_, check}, 50});
      }
      if (cells.empty()) continue;
      present = std::max(present, cells.size());
      table.labels.push_back(LineCheck(LabelOf(row), line));
      table.lines.push_back(std::move(cells));
    }
    for (int t = first; table.heads.size() < present; ++t) {
      const QDText head = t == 0 ? TextId(32312_text) : QDText(QDFormat(L"T%d", t));
      table.heads.push_back(Selector(MultiCheck(head, columns[t])));
    }
    return table;
  }

  Vertical Centred(const Piece& head, const Pieces& lines) const {
    Vertical column{50, {row_height_, head}};
    for (const Piece& line : lines) column.Add({kHalfGap, {row_height_, line}});
    column.Add({50});
    return column;
  }

  Piece CreateMaxDemandTable(int kind) const {
    constexpr Quantity kRows[] = {{kActiveDemand, 33929_text},
                                  {Generated(kActiveDemand), 33929_text, L" (-)"},
                                  {kApparentDemand, 33930_text},
                                  {Generated(kApparentDemand), 33930_text, L" (-)"},
                                  {kCurrentDemand, 33931_text, L" III"},
                                  {kCurrentDemand, 33931_text, L" L1", 0},
                                  {kCurrentDemand, 33931_text, L" L2", 1},
                                  {kCurrentDemand, 33931_text, L" L3", 2}};
    const auto across = [](const Pieces& cells) -> Piece {
      const int count = static_cast<int>(cells.size());
      Horizontal line;
      for (int i = 0; i < count; ++i) {
        line.Add({i == 0 ? kHalfGap : kQuarterGap, {100 / count + (i < 100 % count), cells[i]}});
      }
      return line.Add({kHalfGap});
    };
    const TariffTable table = CreateTariffTable(kRows, kind, 1);
    if (table.lines.empty()) return {};
    Pieces lines;
    for (const Pieces& cells : table.lines) lines.push_back(across(cells));
    return Horizontal{kHalfGap,
                      {30, HiddenBox(Centred({}, table.labels), L"X")},
                      {70, Box(TextId(kKindTitles[kind]), Centred(across(table.heads), lines))},
                      kHalfGap};
  }

  Piece CreateMaxDemandTab() const {
    const Pieces tables = Present({CreateMaxDemandTable(kInstant), CreateMaxDemandTable(kMaximum)});
    if (tables.empty()) return {};
    const Vertical column = tables.size() == 1
                                ? Vertical{kGap, 25, {50, tables[0]}, 25}
                                : Vertical{kGap, {50, tables[0]}, kGap, {50, tables[1]}};
    return Horizontal{kHalfGap, {100, column}, kHalfGap};
  }

  // The total comes last.
  Piece CreateEnergyTab() const {
    const auto across = [](const Piece& label, const Pieces& cells) -> Piece {
      const int count = static_cast<int>(cells.size()), share = 80 / count;
      Horizontal line{{100 - count * share, label}};
      for (int i = 1; i <= count; ++i) line.Add({kQuarterGap, {share, cells[i % count]}});
      return line;
    };
    const TariffTable table = CreateTariffTable(kEnergies, kNoKind, 0);
    if (table.lines.empty()) return {};
    Pieces lines;
    for (const Pieces& cells : table.lines)
      lines.push_back(across(table.labels[lines.size()], cells));
    return PaddedAcross(Centred(across({}, table.heads), lines));
  }

  // In two columns, the first half at the left.
  Piece CreateInputChecks(int magnitude) const {
    Pieces checks;
    for (int n = 1; n <= kArvelInputs; ++n) {
      const QDWString code = ChannelCode(magnitude, n);
      std::optional<Offered> offered = Offer(code);
      const std::optional<FoundVariable> variable = Find(code);
      if (!offered || !variable) continue;
      offered->check.text = QDText::FromUtf8(variable->info.title_xml);
      if (offered->HasVariants()) offered->check.text += L"*";
      offered->check.font = kHeadingFont;
      offered->check.horizontal_align = kLeft;
      checks.push_back(offered->check);
    }
    if (checks.empty()) return {};
    const int rows = static_cast<int>(checks.size() + 1) / 2, rest = 100 % rows;
    checks.resize(2 * rows);
    Vertical column;
    column.AddRemainder(rest / 2);
    for (int i = 0; i < rows; ++i) {
      if (i > 0) column.Add({kGap});
      column.Add({{100 / rows, Horizontal{{50, checks[i]}, kGap, {50, checks[rows + i]}}}});
    }
    return column.AddRemainder(rest - rest / 2);
  }

  static Piece InputsPage(const Pieces& all) {
    const Pieces parts = Present(all);
    if (parts.empty()) return {};
    return PaddedDown(parts.size() == 1
                          ? Horizontal{kGap, 25, {50, parts[0]}, 25, kGap}
                          : Horizontal{kGap, {50, parts[0]}, kGap, {50, parts[1]}, kGap});
  }

  Piece CreateDigitalsCountersTab() const {
    const Piece inputs = CreateInputChecks(kDigitalInput), counters = CreateInputChecks(kCounter);
    return InputsPage({inputs ? Box(TextId(570_text), inputs) : Piece(),
                       counters ? Box(TextId(487_text), counters) : Piece()});
  }
};

class QDSelectionXmlCreatorMaxMinArvel : public ArvelSelection {
 public:
  using ArvelSelection::ArvelSelection;

 private:
  Piece CreateSelection() override {
    constexpr Quantity kDemands[] = {{kActiveDemand, 33929_text, L" (+)"},
                                     {Generated(kActiveDemand), 33929_text, L" (-)"},
                                     {kApparentDemand, 33930_text, L" (+)"},
                                     {Generated(kApparentDemand), 33930_text, L" (-)"},
                                     {kCurrentDemand, 33931_text}};
    EmbedCheckPictures();
    for (const Quantity& row : kNetwork) AddRow(row, false);
    for (const Quantity& row : kPowers) AddRow(row, false);
    for (const Quantity& row : kDemands) AddRow(row, true);
    for (const Quantity& row : kFactors) AddRow(row, false);
    Horizontal page{kGap, {34, CreateChecksBox(labels_)}, kGap};
    for (const int kind : {kMaximum, kMinimum}) {
      const Piece table = CreateTable(blocks_[kind], kPhaseNames, Piece(), {}, kCentredFont);
      page.Add({{33, Framed(kKindTitles[kind], table)}, kGap});
    }
    return page;
  }

  void AddRow(const Quantity& row, bool by_tariff) {
    LineNames line;
    const Piece maxima = CreateChecks(row.magnitude, kMaximum, by_tariff, line);
    const Piece minima = CreateChecks(row.magnitude, kMinimum, by_tariff, line);
    if (!maxima && !minima) return;
    blocks_[kMaximum].lines.push_back(maxima);
    blocks_[kMinimum].lines.push_back(minima);
    labels_.push_back(LineCheck(LabelOf(row), line));
  }

  // A demand is known by its first tariff; its check stands for them all.
  Piece CreateChecks(int magnitude, int kind, bool by_tariff, LineNames& line) {
    const Codes codes = PhaseCodes(magnitude, kind);
    Pieces cells(codes.size());
    Names phases;
    for (int i = 0; i <= kThreePhase; ++i) {
      auto offered = Offer(by_tariff ? TariffCode(magnitude, kind, i, 1) : codes[i]);
      if (!offered) continue;
      for (int t = 1; by_tariff && t <= kArvelTariffs; ++t) {
        const auto tariff = Offer(TariffCode(magnitude, kind, i, t));
        if (tariff) offered->check.variables.push_back(tariff->name);
      }
      cells[i] = offered->check;
      line.names.push_back(offered->name);
      blocks_[kind].columns[i].push_back(offered->name);
      if (i != kThreePhase || magnitude == kTemperature) phases.push_back(offered->name);
    }
    if (Present(cells).empty()) return {};
    return CellsLine(phases.empty() ? Piece() : RowCheck(phases), cells);
  }

  Pieces labels_;
  Block blocks_[std::size(kKindTitles)];  // by kind
};

}  // namespace

bool arvel::WriteSelection(const SelectionRequest& request, QDString& xml) {
  return Selection<QDSelectionXmlCreatorArvel>(request, xml);
}

bool arvel::WriteMaxMinSelection(const SelectionRequest& request, QDString& xml) {
  return Selection<QDSelectionXmlCreatorMaxMinArvel>(request, xml);
}
