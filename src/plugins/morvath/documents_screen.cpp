#include "plugins/common/analyser_rows.h"
#include "plugins/morvath/documents.h"
#include "plugins/morvath/quantities.h"
#include "tools/format.h"

using namespace screen;
using namespace morvath;
using namespace analyser_rows;

namespace {

constexpr int kTariffMarker = 775, kQuadrantMarker = 792;
constexpr int kMarkerWidth = 13, kMarkerHeight = 14;  // pixels, with a margin
constexpr int kLabelShare = 10, kColumnShare = 15;

constexpr ScreenRow kVoltageRows[] = {{kVoltage, 123_text, kVpn},
                                      {kLineVoltage, 124_text, kVpp},
                                      {kFrequency, 135_text, kHz, kThreePhase}};
constexpr ScreenRow kCurrentRows[] = {{kCurrent, 126_text, kA}};
constexpr auto kPowerRows = std::span(kPowers).first(5);  // without cos phi

constexpr ScreenRow kFirstBars[] = {
    {kVoltage, 342_text, kVpn}, {kLineVoltage, 343_text, kVpp}, kFrequencyBar};
constexpr ScreenRow kSecondBars[] = {
    {kCurrent, 126_text, kA}, {kActivePower, 240_text, kAp}, {kApparentPower, 241_text, kVa}};
constexpr ScreenRow kThirdBars[] = {{kCapacitivePower, 344_text, kCp},
                                    {kInductivePower, 345_text, kIp},
                                    {magnitude::kPowerFactor, 133_text, kPf}};

// The quadrants in which the energy of a column grows.
struct Quadrants {
  int column;
  int first, last;
};
constexpr Quadrants kGrowing[] = {{0, 1, 1}, {0, 4, 4}, {1, 2, 3}, {2, 1, 1},
                                  {3, 2, 2}, {4, 3, 3}, {5, 4, 4}};

// A piece above each column of a contract's table.
Horizontal AboveColumns(Horizontal row, const Pieces& pieces) {
  row.Add({kLabelShare, kGap});
  for (const Piece& piece : pieces) row.Add({{kColumnShare, piece}, kGap});
  return row;
}

}  // namespace

Piece QDViewXmlCreatorMorvath::CreateTextView() {
  QDDriverControlTab tabs;
  tabs.AddTab(CreateGeneralTab(), 138, TextId(138_text));
  AddContractTabs(tabs);
  return PaddedAcross(Vertical{kGap, {kLabelLine, StatusRow()}, kGap, {100, tabs}, kGap});
}

Piece QDViewXmlCreatorMorvath::CreateAnalogView() {
  QDDriverControlTab contracts;
  AddContractTabs(contracts);
  const Line lines[] = {
      BarLine(kFirstBars, 3),
      BarLine(kSecondBars, 4),
      BarLine(kThirdBars, 4),
      {TextHeight(10, 8), PaddedAcross(CreateEnergyBox())},
      {TextHeight(4, 3), PaddedAcross(CreateOutputsBox())},
      {TextHeight(20, 16), contracts.tabs.empty() ? Piece() : PaddedAcross(contracts)},
  };
  Vertical view{kGap, {kLabelLine, StatusRow()}, kGap};
  for (const Line& line : lines) {
    if (line.piece) view.Add({line, kGap});
  }
  return view;
}

Piece QDViewXmlCreatorMorvath::CreateGeneralTab() {
  const auto box = [this](int title, std::span<const ScreenRow> rows) {
    return CreateTextBox({title, kInstant, rows}, kInstant);
  };
  const Line headings{kLabelLine, HiddenBox(PhaseHeadings(4, 16))};
  const Vertical left{
      headings, {70, box(122_text, kVoltageRows)}, kGap, {30, box(126_text, kCurrentRows)}};
  const Vertical right{headings, {100, box(128_text, kPowerRows)}};
  const Horizontal top{kGap, {50, left}, kGap, {50, right}, kGap};
  const Piece middle = PaddedAcross(Vertical{headings, {100, CreateEnergyBox()}});
  const Piece bottom = PaddedAcross(CreateOutputsBox());
  return Vertical{kGap, {40, top}, kGap, {45, middle}, kGap, {15, bottom}, kGap};
}

Piece QDViewXmlCreatorMorvath::CreateEnergyBox() {
  Pieces rows;
  for (const Energy& energy : kEnergyKinds) {
    QDText label = TextId(energy.row_label);
    if (energy.quadrant) label += energy.suffix;
    rows.push_back(CreateVariableLayout({energy.magnitude, kNoKind, 0, kThreePhase, label}));
  }
  return CreateBoxLayout(TextId(181_text), rows);
}

Piece QDViewXmlCreatorMorvath::CreateOutputsBox() {
  const auto output = [this](int n) {
    return CreateOneVariableLayout({kDigitalOutput, kNoKind, n, n, TextId(573_text, n)});
  };
  const auto line = [&](int left, int right) {
    return Horizontal{{50, output(left)}, LAYOUT_GAP_MEDIUM, {50, output(right)}};
  };
  return CreateBoxLayout(TextId(571_text), {line(1, 3), line(2, 4)});
}

void QDViewXmlCreatorMorvath::AddContractTabs(QDDriverControlTab& tabs) {
  tariff_marker_ = EmbedPicture(kTariffMarker);
  quadrant_marker_ = EmbedPicture(kQuadrantMarker);
  for (const int contract : ContractsOf(driver_)) {
    tabs.AddTab(CreateContractTab(contract), kContractPicture, TextId(32308_text, contract));
  }
}

Piece QDViewXmlCreatorMorvath::CreateContractTab(int contract) const {
  constexpr int kBetweenRows = 11;
  Vertical table{kGap};
  if (const Piece markers = CreateQuadrantRow()) {
    table.Add({{metrics_.Pixels2Size(kMarkerHeight).cy, markers}, kGap});
  }
  for (const int tariff : kColumnTariffs) {
    if (tariff != kColumnTariffs[0]) table.Add({kBetweenRows});
    table.Add({{kLabelLine, CreateTariffRow(contract, tariff)}});
  }
  table.Add({100 % kBetweenRows, kGap});

  Pieces headings, units;
  for (const Energy& energy : kEnergyKinds) {
    headings.push_back(Label(HeadingOf(energy), kHeadingFont));
    const auto total = Find(VariableCode(energy.magnitude, kNoKind, kThreePhase));
    units.push_back(total ? Label(QDText(L"(") + total->Unit() + L")", kHeadingFont) : Piece());
  }
  return PaddedAcross(Vertical{kGap,
                               {kLabelLine, AboveColumns({kGap}, headings)},
                               {kLabelLine, AboveColumns({kGap}, units)},
                               kHalfGap,
                               {100, Box({}, table)},
                               kGap});
}

// The rows of a table have a narrow column for the marker of the running tariff.
Horizontal QDViewXmlCreatorMorvath::BeginTableRow(Piece marker) const {
  if (tariff_marker_.IsEmpty()) return {kGap};
  return {kGap, {metrics_.Pixels2Size(kMarkerWidth).cx, std::move(marker)}, kHalfGap};
}

Piece QDViewXmlCreatorMorvath::CreateTariffRow(int contract, int tariff) const {
  QDDriverControlCondition running;
  running.NewCondition(FullName(QDFormat(L"TC%d", contract)), tariff, tariff,
                       {{.picture = tariff_marker_}});
  Horizontal row = BeginTableRow(tariff == morvath::kTotal ? Piece() : running);
  row.Add({{kLabelShare, Label(TariffName(tariff), kLabelFont)}});
  for (const Energy& energy : kEnergyKinds) {
    const auto variable = Find(ContractCode(energy.magnitude, contract, tariff));
    row.Add({kGap, {kColumnShare, variable ? Value(*variable) : Piece()}});
  }
  return row.Add({kGap});
}

Piece QDViewXmlCreatorMorvath::CreateQuadrantRow() const {
  if (quadrant_marker_.IsEmpty()) return {};
  std::vector<QDDriverControlCondition> markers(std::size(kEnergyKinds));
  for (const auto& [column, first, last] : kGrowing) {
    markers[column].NewCondition(
        FullName(L"QUAD"), first, last,
        {{.picture = quadrant_marker_, .horizontal_align = column == 0 ? kCenter : kRight}});
  }
  return AboveColumns(BeginTableRow({}), Pieces(markers.begin(), markers.end()));
}
