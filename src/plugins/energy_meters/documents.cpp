#include "driversupport/devices/meters/energy_meter.h"
#include "plugins/common/documents_spread.h"
#include "plugins/energy_meters/quantities.h"
#include "tools/pictures.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"

using namespace screen;

namespace {

// Active, inductive and capacitive energy.
constexpr int kEnergyLabels[] = {129_text, 131_text, 130_text};
constexpr int kEnergies = std::size(kEnergyLabels);
enum Direction { kImported, kExported };

QDWString EnergyCode(int energy, Direction direction, int column) {
  return kMeterRows[direction * kEnergies + energy].CodeIn(column);
}

QDText EnergyTitle(int text, Direction direction) {
  return TextId(text) + L" - " + TextId(direction == kImported ? 32271_text : 32270_text);
}

// Both meters have one form only.
class EnergyMeterScreen : public QDDeviceScreen {
 public:
  EnergyMeterScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
      : QDDeviceScreen(driver, metrics, kNoType) {}

 protected:
  // What is no energy shows as it is counted, whatever the user's units are.
  Piece CreateVariableRow(const wchar_t* code, const QDText& label, bool in_users_units) const {
    std::optional<FoundVariable> variable = Find(code);
    if (!variable) return {};
    if (!in_users_units) variable->shown = {variable->shown.name, variable->shown.flags};
    return Beside(Label(WithUnit(label, *variable), kLabelFont), 40, Value(*variable));
  }

  Piece CreateOutputsBox() {
    return CreateBoxLayout(TextId(571_text),
                           {CreateVariableRow(L"DO1", TextId(573_text, 1), false),
                            CreateVariableRow(L"DO2", TextId(573_text, 2), false)});
  }

  // Two boxes side by side, or one of that share in the middle.
  static Piece BoxesRow(const Piece& left, const Piece& right, int share_of_one) {
    if (left && right) return Horizontal{{50, left}, kGap, {50, right}};
    if (!left && !right) return {};
    const int margin = (100 - share_of_one) / 2;
    Horizontal row;
    return row.AddRemainder(margin).Add({{share_of_one, left ? left : right}}).AddRemainder(margin);
  }

  // Adds the rows that are there, equally high, with gaps between them.
  static void Stack(Vertical& column, const Pieces& all_rows) {
    const Pieces rows = Present(all_rows);
    const int count = static_cast<int>(rows.size());
    for (int i = 0; i < count; ++i) {
      if (i > 0) column.Add({kGap});
      column.Add({{100 / count + (i == 0 ? 100 % count : 0), rows[i]}});
    }
  }
};

class QDViewXmlCreatorUlvane : public EnergyMeterScreen {
 public:
  using EnergyMeterScreen::EnergyMeterScreen;

 private:
  Piece CreateEnergyBox(Direction direction, int column) {
    Pieces rows;
    for (int i = 0; i < kEnergies; ++i) {
      rows.push_back(
          CreateVariableRow(EnergyCode(i, direction, column), TextId(kEnergyLabels[i]), true));
    }
    return CreateBoxLayout(EnergyTitle(column == kTotalColumn ? 181_text : 33867_text, direction),
                           rows);
  }

  Piece CreateTextView() override {
    Pieces rows;
    for (const int column : {kTotalColumn, kPartialColumn}) {
      rows.push_back(
          BoxesRow(CreateEnergyBox(kImported, column), CreateEnergyBox(kExported, column), 50));
    }
    rows.push_back(BoxesRow(CreateOutputsBox(), {}, 50));
    Vertical view{kGap, {kLabelLine, StatusRow()}, kGap};
    Stack(view, rows);
    return PaddedAcross(view.Add({kGap}));
  }
};

class QDViewXmlCreatorSorvan : public EnergyMeterScreen {
 public:
  using EnergyMeterScreen::EnergyMeterScreen;

 private:
  // Shows while that tariff counts.
  Piece CreateTariffMarker(int tariff) const {
    QDDriverControlCondition marker;
    marker.NewCondition(FullName(L"ACTTARIFF"), tariff, tariff,
                        {{.picture = marker_, .horizontal_align = kRight}});
    return marker;
  }

  Piece CreateEnergyColumn(int column, Direction direction) const {
    const int tariff = column - kPartialColumn;
    const QDText heading =
        tariff > 0 ? QDText(QDFormat(L"T%d", tariff)) : TextId(kMeterColumnTitles[column]);
    Vertical cells{kGap};
    if (marker_height_ != 0) {
      cells.Add({{marker_height_, tariff > 0 ? CreateTariffMarker(tariff) : Piece()}, kHalfGap});
    }
    cells.Add({{kLabelLine, Label(heading, kHeadingFont)}});
    bool any = false;
    for (int i = 0; i < kEnergies; ++i) {
      const auto energy = Find(EnergyCode(i, direction, column));
      any |= energy.has_value();
      energy ? cells.Add({kGap, {kLabelLine, Value(*energy)}}) : cells.Add({kGap, kHalfGap});
      cells.Add({i + 1 < kEnergies ? 50 : LAYOUT_GAP_MEDIUM});
    }
    return any ? cells : Piece();
  }

  // With tariffs, the energies of some directions have no total.
  std::optional<FoundVariable> FindEnergy(int energy, Direction direction) const {
    std::optional<FoundVariable> found = Find(EnergyCode(energy, direction, kTotalColumn));
    for (int column = kPartialColumn; !found && column < kMeterColumns; ++column) {
      found = Find(EnergyCode(energy, direction, column));
    }
    return found;
  }

  Piece CreateLabelColumn(Direction direction) const {
    constexpr int kBesideHeadings = -11;  // millimetres
    Vertical labels{marker_height_, kBesideHeadings};
    for (int i = 0; i < kEnergies; ++i) {
      QDText label = TextId(kEnergyLabels[i]);
      if (const auto energy = FindEnergy(i, direction)) label = WithUnitPieces(label, *energy);
      if (i > 0) labels.Add({kGap, 50});
      labels.Add({{kLabelLine, Label(label, kLabelFont)}});
    }
    return labels.Add({LAYOUT_GAP_MEDIUM});
  }

  Piece CreateEnergyBox(Direction direction) const {
    Pieces columns;
    for (int tariff = 1; tariff <= kMeterTariffs; ++tariff) {
      columns.push_back(CreateEnergyColumn(kPartialColumn + tariff, direction));
    }
    columns.push_back(CreateEnergyColumn(kPartialColumn, direction));
    columns.push_back(CreateEnergyColumn(kTotalColumn, direction));
    columns = Present(std::move(columns));
    if (columns.empty()) return {};

    const int count = static_cast<int>(columns.size());
    Horizontal table;
    table.AddRemainder(100 % count).Add({kGap});
    for (const Piece& column : columns) table.Add({{100 / count, column}, kGap});
    return Box(EnergyTitle(181_text, direction),
               Beside(CreateLabelColumn(direction), 15, table.Add({LAYOUT_GAP_BIG})));
  }

  // An input either counts or has a state.
  Piece CreateInputsBox() {
    Pieces rows;
    for (const int n : {1, 2}) {
      const Piece counter = CreateVariableRow(QDFormat(L"C%d", n), TextId(32065_text, n), false);
      rows.push_back(counter ? counter
                             : CreateVariableRow(QDFormat(L"DI%d", n), TextId(572_text, n), false));
    }
    return CreateBoxLayout(TextId(570_text), rows);
  }

  Piece CreateTextView() override {
    constexpr int kMarker = 2158, kMargin = 2;
    marker_ = EmbedPicture(kMarker);
    if (!marker_.IsEmpty())
      marker_height_ = metrics_.Pixels2Size(PictureHeight(kMarker) + kMargin).cy;
    Vertical boxes;
    Stack(boxes, {BoxesRow(CreateEnergyBox(kImported), {}, 100),
                  BoxesRow(CreateEnergyBox(kExported), {}, 100),
                  BoxesRow(CreateOutputsBox(), CreateInputsBox(), 100)});
    return PaddedAcross(
        Vertical{kHalfGap, {kLabelLine, StatusRow()}, kHalfGap, {100, PaddedAcross(boxes)}, kGap});
  }

  QDWString marker_;  // the id of its picture
  int marker_height_ = 0;
};

// The rows and columns of the grid that offer something.
class EnergyMeterSelection : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 protected:
  // The labels and at least one column, side by side.
  virtual Piece CreateSelectionLayout(const Piece& labels, const Pieces& columns) const = 0;

  bool HasColumn(int column) const { return !names_[column].empty(); }

 private:
  void AddVariableRow(const MeterRow& row) {
    Names names;
    std::array<Piece, kMeterColumns> cells;
    bool has_variants = false;
    for (int column = 0; column < kMeterColumns; ++column) {
      const std::optional<Offered> offered = Offer(row.CodeIn(column));
      if (!offered) continue;
      cells[column] = Horizontal{50, {row_height_, offered->check}, 50};
      names.push_back(offered->name);
      names_[column].push_back(offered->name);
      has_variants |= offered->HasVariants();
    }
    if (names.empty()) return;
    QDText label =
        row.direction ? TextId(row.label) + row.direction : TextId(row.label, row.number);
    if (has_variants) label += L"*";
    labels_.push_back(MultiCheck(std::move(label), std::move(names)));
    for (int column = 0; column < kMeterColumns; ++column) cells_[column].push_back(cells[column]);
  }

  Piece BelowHead(const Piece& head, const Pieces& lines) const {
    const int count = static_cast<int>(lines.size()), between = 100 / (count + 2);
    Vertical column{between, {row_height_, head}, 100 - between * (count + 1)};
    for (const Piece& line : lines) column.Add({{row_height_, line}, between});
    return column;
  }

  Piece CreateCheckColumn(int column) const {
    const QDText title = column > kPartialColumn ? QDText(TariffColumnTitle(column))
                                                 : TextId(kMeterColumnTitles[column]);
    return PaddedDown(
        Box(title, PaddedAcross(BelowHead(AllCheck(names_[column]), cells_[column]))));
  }

  Piece CreateSelection() override {
    for (const MeterRow& row : kMeterRows) AddVariableRow(row);
    Pieces columns;
    for (int column = 0; column < kMeterColumns; ++column) {
      if (HasColumn(column)) columns.push_back(CreateCheckColumn(column));
    }
    if (columns.empty()) return WithTariffNote({});
    return WithTariffNote(CreateSelectionLayout(Unframed(BelowHead({}, labels_)), columns));
  }

  Pieces labels_;
  std::array<Pieces, kMeterColumns> cells_;  // one for each label
  std::array<Names, kMeterColumns> names_;
};

class QDSelectionXmlCreatorUlvane : public EnergyMeterSelection {
 public:
  using EnergyMeterSelection::EnergyMeterSelection;

 private:
  Piece CreateSelectionLayout(const Piece& labels, const Pieces& columns) const override {
    if (columns.size() == 1) {
      return Horizontal{kGap, 17, {33, labels}, kGap, {33, columns[0]}, 17, kGap};
    }
    return Horizontal{kGap, {34, labels}, kGap, {33, columns[0]}, kGap, {33, columns[1]}, kGap};
  }
};

class QDSelectionXmlCreatorSorvan : public EnergyMeterSelection {
 public:
  using EnergyMeterSelection::EnergyMeterSelection;

 private:
  Piece CreateSelectionLayout(const Piece& labels, const Pieces& columns) const override {
    constexpr int kLabels = 30, kColumns = 100 - kLabels;
    const int count = static_cast<int>(columns.size());
    const int share = count > 1 ? kColumns / count : kLabels, rest = kColumns - count * share;
    Horizontal row{kGap, rest / 2, {kLabels + rest % 2, labels}};
    for (const Piece& column : columns) {
      row.Add({{share, column}});
      if (&column != &columns.back() || !HasColumn(kMeterColumns - 1)) row.Add({kGap});
    }
    return row.AddRemainder(rest / 2).Add({kGap});
  }
};

const PluginDocuments kUlvane(QDDriverDeviceUlvane::GetThisClass(),
                              {.screen = Screen<QDViewXmlCreatorUlvane>,
                               .selection = Selection<QDSelectionXmlCreatorUlvane>});
const PluginDocuments kSorvan(QDDriverDeviceSorvan::GetThisClass(),
                              {.screen = Screen<QDViewXmlCreatorSorvan>,
                               .selection = Selection<QDSelectionXmlCreatorSorvan>});

}  // namespace
