#include "driversupport/devices/protection/co_tables.h"
#include "plugins/co/documents.h"
#include "plugins/common/documents_three_columns.h"
#include "tools/format.h"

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

// What both selections share.
class COSelection : public QDThreeColumnSelection {
 public:
  using QDThreeColumnSelection::QDThreeColumnSelection;

 protected:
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
  static void AddHeads(Horizontal& row, int share, const Lines& table, std::vector<int> titles) {
    for (size_t i = 0; i < titles.size(); ++i) {
      row.Add({kGap, {share, MultiCheck(TextId(titles[i]), table.columns[i], kCentredFont)}});
    }
    row.Add({kGap});
  }

  Piece CreateGeneralPage() const {
    Lines table;
    for (const GeneralRow& row : kGeneralRows) {
      AddLine(table, TextId(row.label), {row.codes.begin(), row.codes.end()});
    }
    if (table.labels.empty()) return {};
    Horizontal heads{kGap, 40, kGap, row_height_};
    AddHeads(heads, 20, table, {34622_text, 184_text, 185_text});
    Pieces rows{Horizontal{kGap, 40, row_height_, {60, AllCheck(table.All())}, kGap}, heads};
    for (size_t i = 0; i < table.labels.size(); ++i) {
      Horizontal row{kGap, {40, table.labels[i]}, kGap};
      for (const Piece& cell : table.cells[i]) row.Add({kGap, {20, cell}});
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
    Lines table;
    for (const int sensor : page) {
      AddLine(table, SensorName(sensor), {QDFormat(L"TI%d", sensor), QDFormat(L"COI%d", sensor)});
    }
    if (table.labels.empty()) return {};
    Horizontal heads{kGap, 34};
    AddHeads(heads, 33, table, {32750_text, 34568_text});
    Pieces rows{Horizontal{kGap, 34, kGap, {66, AllCheck(table.All())}, kGap}, heads};
    for (size_t i = 0; i < table.labels.size(); ++i) {
      const Horizontal cells{{50, table.cells[i][0]}, kGap, {50, table.cells[i][1]}};
      rows.push_back(Horizontal{kGap, {34, table.labels[i]}, kGap, {66, cells}, kGap});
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
    Lines table;
    for (const GeneralRow& row : kGeneralRows) {
      AddLine(table, TextId(row.label), {row.codes[1], row.codes[2]}, kCentredFont);
    }
    Horizontal columns{kGap, {34, Unframed(GridColumn({Piece()}, table.labels))}};
    columns.Add({kGap, {33, CreateValuesColumn(table, 0, 184_text)}});
    return columns.Add({kGap, {33, CreateValuesColumn(table, 1, 185_text)}, kGap});
  }

  Piece CreateValuesColumn(const Lines& table, size_t column, int title) const {
    Pieces cells{PaddedAcross(AllCheck(table.columns[column]))};
    for (const Pieces& line : table.cells) {
      cells.push_back(line[column] ? PaddedAcross(line[column]) : Piece());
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
