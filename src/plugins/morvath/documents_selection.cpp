#include "plugins/morvath/documents.h"
#include "plugins/morvath/quantities.h"

using namespace screen;
using namespace morvath;

namespace {

constexpr const wchar_t* kPhaseNames[] = {L"L1", L"L2", L"L3", L"III"};
constexpr size_t kTariffColumns = std::size(kColumnTariffs);

// The row goes on with the cells, each behind a gap.
Horizontal WithCells(Horizontal row, const Pieces& cells, int share) {
  for (const Piece& cell : cells) row.Add({kGap, {share, cell}});
  row.Add({kGap});
  return row;
}

// A label, and a cell for each tariff.
Horizontal TariffRow(Piece label, const Pieces& cells) {
  Horizontal tariffs;
  for (const Piece& cell : cells) {
    if (!tariffs.Objects().empty()) tariffs.Add({kGap});
    tariffs.Add({{10, cell}});
  }
  return {kGap, {30, std::move(label)}, kGap, {70, tariffs}, kGap};
}

}  // namespace

Piece QDSelectionXmlCreatorMorvath::CreateSelection() {
  EmbedCheckPictures();
  const bool by_tariff = Asks(kFlagDiscriminable);
  QDDriverControlTab tabs;
  const auto add_contracts = [&](Piece (QDSelectionXmlCreatorMorvath::*create)(int) const) {
    for (const int contract : ContractsOf(driver_)) {
      tabs.AddTab((this->*create)(contract), kContractPicture, TextId(32308_text, contract));
    }
  };
  tabs.AddTab(CreateGeneralTab(), 139, TextId(3329_text));
  if (!by_tariff) add_contracts(&QDSelectionXmlCreatorMorvath::CreateContractTab);
  if (Asks(kLiveKinds)) {
    tabs.AddTab(CreateOutputsTab(), 784, TextId(32260_text));
    add_contracts(&QDSelectionXmlCreatorMorvath::CreateContractEnergiesTab);
  }
  const Label note(TextId(by_tariff ? 32400_text : 34362_text), SansSerif(kNormal, kLeft, 60));
  return PaddedAcross(Vertical{kGap, {100, tabs}, kHalfGap, {kLabelLine, note}, kHalfGap});
}

QDSelectionXmlCreatorMorvath::Cells QDSelectionXmlCreatorMorvath::AddCells(
    Table& table, const Names& codes, bool with_tariffs) const {
  Cells cells{Pieces(codes.size())};
  for (size_t i = 0; i < codes.size(); ++i) {
    const std::optional<Offered> offered = Offer(codes[i], with_tariffs);
    if (!offered) continue;
    cells.checks[i] = offered->check;
    cells.names.push_back(offered->name);
    cells.has_variants |= offered->HasVariants();
    table.columns[i].push_back(offered->name);
  }
  return cells;
}

Piece QDSelectionXmlCreatorMorvath::AllOf(const Table& table) {
  Names all;
  for (const Names& column : table.columns) all.insert(all.end(), column.begin(), column.end());
  return AllCheck(std::move(all));
}

Piece QDSelectionXmlCreatorMorvath::Sheet(Pieces heads, const Pieces& rows) const {
  if (rows.empty()) return {};
  heads.insert(heads.end(), rows.begin(), rows.end());
  return GridColumn({}, heads);
}

void QDSelectionXmlCreatorMorvath::AddGeneralRow(Table& table, const QDText& label,
                                                 const Names& codes) const {
  const Cells cells = AddCells(table, codes, true);
  if (cells.names.empty()) return;
  Names phases = cells.names;
  if (cells.checks[magnitude::kThreePhase]) phases.pop_back();
  const Piece caption = MultiCheck(cells.has_variants ? label + L"*" : label, cells.names);
  const Piece selector = phases.empty() ? Piece() : RowCheck(phases);
  table.rows.push_back(
      WithCells({kGap, {40, caption}, kGap, {row_height_, selector}}, cells.checks, 15));
}

Piece QDSelectionXmlCreatorMorvath::CreateGeneralTab() const {
  Table table{std::vector<Names>(std::size(kPhaseNames))};
  for (const Measure& measure : kMeasures) {
    AddGeneralRow(table, TextId(measure.label), PhaseCodes(measure.magnitude, magnitude::kInstant));
  }
  for (const Energy& energy : kEnergyKinds) {
    AddGeneralRow(table, HeadingOf(energy), PhaseCodes(energy.magnitude, magnitude::kNoKind));
  }
  Pieces heads;
  for (const Names& column : table.columns) {
    heads.push_back(MultiCheck(kPhaseNames[heads.size()], column, kCentredFont));
  }
  return Sheet({Horizontal{kGap, 40, row_height_, {60, AllOf(table)}, kGap},
                WithCells({kGap, 40, kGap, row_height_}, heads, 15)},
               table.rows);
}

Piece QDSelectionXmlCreatorMorvath::CreateOutputsTab() const {
  Table table{std::vector<Names>(1)};
  for (int n = 1; n <= kOutputs; ++n) {
    const Cells cell =
        AddCells(table, {VariableCode(magnitude::kDigitalOutput, magnitude::kNoKind, n)}, false);
    if (cell.names.empty()) continue;
    const Piece caption = MultiCheck(TextId(573_text, n), cell.names, kCentredFont);
    table.rows.push_back(Horizontal{25, {25, caption}, kGap, {25, cell.checks[0]}, 25});
  }
  return Sheet({Horizontal{25, 25, kGap, {25, AllOf(table)}, 25}}, table.rows);
}

void QDSelectionXmlCreatorMorvath::AddContractRow(Table& table, const QDText& label,
                                                  const Names& codes) const {
  const Cells cells = AddCells(table, codes, false);
  if (cells.names.empty()) return;
  table.rows.push_back(TariffRow(MultiCheck(label, cells.names), cells.checks));
}

Piece QDSelectionXmlCreatorMorvath::ContractSheet(const Table& table) const {
  Pieces checks;
  for (const Names& column : table.columns) {
    checks.push_back(MultiCheck(TariffName(kColumnTariffs[checks.size()]), column, kCentredFont));
  }
  return Sheet({Horizontal{kGap, 30, kGap, {70, AllOf(table)}, kGap}, TariffRow({}, checks)},
               table.rows);
}

Piece QDSelectionXmlCreatorMorvath::CreateContractTab(int contract) const {
  Table table{std::vector<Names>(kTariffColumns)};
  for (const Closure& closure : kClosureKinds) {
    if (closure.magnitude == kContractedPower) continue;
    QDText label = TextId(closure.label);
    if (closure.second_label) label += QDText(L" ") + TextId(closure.second_label);
    if (closure.calculated) label += L"~";
    AddContractRow(table, label, ContractCodes(closure.magnitude, contract));
  }
  return ContractSheet(table);
}

Piece QDSelectionXmlCreatorMorvath::CreateContractEnergiesTab(int contract) const {
  Table table{std::vector<Names>(kTariffColumns)};
  for (const Energy& energy : kEnergyKinds) {
    AddContractRow(table, HeadingOf(energy), ContractCodes(energy.magnitude, contract));
  }
  return ContractSheet(table);
}
