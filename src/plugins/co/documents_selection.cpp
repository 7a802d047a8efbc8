#include "driversupport/devices/co_tables.h"
#include "plugins/co/documents.h"
#include "tools/format.h"
#include "usrsupport/documents/selection_creator.h"

using namespace screen;

namespace co {
namespace {

constexpr int kGeneralPicture = 138, kSensorsPicture = 2233;

constexpr struct GeneralRow {
  int label;
  std::array<const wchar_t*, 3> codes;  // the value, its maximum and its minimum
} kGeneralRows[] = {
    {32750_text, {L"TI", L"TMX", L"TMN"}}, {34568_text, {L"COI", L"COMX", L"COMN"}},
    {34575_text, {L"PWMCO", L"", L""}},    {303_text, {L"CALARM", L"", L""}},
    {34611_text, {L"CFAIL", L"", L""}},    {34612_text, {L"CEXT1", L"", L""}},
    {34613_text, {L"CEXT2", L"", L""}},
};

// What both selections are made of: lines of boxes, and what ticks a line or a column of them.
class COSelection : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 protected:
  struct Line {
    Piece label;
    Pieces cells;
  };
  struct Table {
    std::vector<Names> columns;
    std::vector<Line> lines = {};

    Names All() const {
      Names all;
      for (const Names& column : columns) all.insert(all.end(), column.begin(), column.end());
      return all;
    }
  };

  // Unless none of them is offered.
  void AddLine(Table& table, QDText label, const Names& codes) const {
    Pieces cells(codes.size());
    Names names;
    bool has_variants = false;
    for (size_t i = 0; i < codes.size(); ++i) {
      const std::optional<Offered> offered = Offer(codes[i]);
      if (!offered) continue;
      cells[i] = offered->check;
      names.push_back(offered->name);
      table.columns[i].push_back(offered->name);
      has_variants |= offered->HasVariants();
    }
    if (names.empty()) return;
    if (has_variants) label += L"*";
    const STagFont font = max_min_ ? kCentredFont : STagFont();
    table.lines.push_back({MultiCheck(std::move(label), std::move(names), font), std::move(cells)});
  }

  // In the middle of the height.
  Vertical Centred(const Pieces& lines) const {
    Vertical column{50};
    for (const Piece& line : lines) column.Add({kHalfGap, {row_height_, line}});
    column.Add({kHalfGap, 50});
    return column;
  }
};

class QDSelectionXmlCreatorCO : public COSelection {
 public:
  using COSelection::COSelection;

 private:
  Piece CreateSelection() override {
    EmbedCheckPictures();
    QDDriverControlTab tabs;
    tabs.AddTab(CreateGeneralPage(), kGeneralPicture, TextId(34614_text));
    for (const SensorKind& kind : kSensorKinds) {
      tabs.AddTab(CreateSensorsTab(kind), kSensorsPicture, TextId(kind.title));
    }
    return WithTariffNote(std::move(tabs));
  }

  // Heads that tick their columns.
  static void AddHeads(Horizontal& row, int share, const Table& table, std::vector<int> titles) {
    for (size_t i = 0; i < titles.size(); ++i) {
      row.Add({kGap, {share, MultiCheck(TextId(titles[i]), table.columns[i], kCentredFont)}});
    }
    row.Add({kGap});
  }

  Piece CreateGeneralPage() const {
    Table table{std::vector<Names>(3)};
    for (const GeneralRow& row : kGeneralRows) {
      AddLine(table, TextId(row.label), {row.codes.begin(), row.codes.end()});
    }
    if (table.lines.empty()) return {};
    Horizontal heads{kGap, 40, kGap, row_height_};
    AddHeads(heads, 20, table, {34622_text, 184_text, 185_text});
    Pieces rows{Horizontal{kGap, 40, row_height_, {60, AllCheck(table.All())}, kGap}, heads};
    for (const Line& line : table.lines) {
      Horizontal row{kGap, {40, line.label}, kGap};
      for (const Piece& cell : line.cells) row.Add({kGap, {20, cell}});
      rows.push_back(row.Add({kGap}));
    }
    return Centred(rows);
  }

  Piece CreateSensorsTab(const SensorKind& kind) const {
    const std::vector<int> sensors =
        static_cast<QDDriverDeviceCO&>(driver_).SensorsOfKind(kind.conventional);
    QDDriverControlTab tabs;
    for (const SensorPage page : Pages(sensors)) {
      tabs.AddTab(CreateSensorPage(page), -1, PageCaption(page));
    }
    return tabs.tabs.empty() ? Piece() : PaddedAcross(std::move(tabs));
  }

  Piece CreateSensorPage(SensorPage page) const {
    Table table{std::vector<Names>(2)};
    for (const int sensor : page) {
      AddLine(table, SensorName(sensor), {QDFormat(L"TI%d", sensor), QDFormat(L"COI%d", sensor)});
    }
    if (table.lines.empty()) return {};
    Horizontal heads{kGap, 34};
    AddHeads(heads, 33, table, {32750_text, 34568_text});
    Pieces rows{Horizontal{kGap, 34, kGap, {66, AllCheck(table.All())}, kGap}, heads};
    for (const Line& line : table.lines) {
      const Horizontal cells{{50, line.cells[0]}, kGap, {50, line.cells[1]}};
      rows.push_back(Horizontal{kGap, {34, line.label}, kGap, {66, cells}, kGap});
    }
    return Centred(rows);
  }
};

class QDSelectionXmlCreatorMaxMinCO : public COSelection {
 public:
  using COSelection::COSelection;

 private:
  Piece CreateSelection() override {
    EmbedCheckPictures();
    Table table{std::vector<Names>(2)};
    for (const GeneralRow& row : kGeneralRows) {
      AddLine(table, TextId(row.label), {row.codes[1], row.codes[2]});
    }
    Pieces labels;
    for (const Line& line : table.lines) labels.push_back(line.label);
    Horizontal columns{kGap, {34, Unframed(GridColumn({Piece()}, labels))}};
    columns.Add({kGap, {33, CreateValuesColumn(table, 0, 184_text)}});
    return columns.Add({kGap, {33, CreateValuesColumn(table, 1, 185_text)}, kGap});
  }

  Piece CreateValuesColumn(const Table& table, size_t column, int title) const {
    Pieces cells{PaddedAcross(AllCheck(table.columns[column]))};
    for (const Line& line : table.lines) {
      cells.push_back(line.cells[column] ? PaddedAcross(line.cells[column]) : Piece());
    }
    return Vertical{37, {26, Box(TextId(title), Centred(cells))}, 37};
  }
};

}  // namespace

bool WriteSelection(const SelectionRequest& request, QDString& xml) {
  return Selection<QDSelectionXmlCreatorCO>(request, xml);
}

bool WriteMaxMinSelection(const SelectionRequest& request, QDString& xml) {
  return Selection<QDSelectionXmlCreatorMaxMinCO>(request, xml);
}

}  // namespace co
