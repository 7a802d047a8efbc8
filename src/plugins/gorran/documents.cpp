#include "driversupport/devices/analysers/gorran.h"
#include "plugins/gorran/quantities.h"
#include "usrsupport/documents/analyser_screen.h"
#include "usrsupport/documents/selection_creator.h"

using namespace magnitude;
using namespace screen;
using gorran::KindsOf;

namespace {

using ScreenRow = QDAnalyserScreen::ScreenRow;
using SingleRow = QDAnalyserScreen::SingleRow;
using LimitData = QDXmlCreatorView::SVariableLimitData;

// With one phase there is no total: no nominal is tripled.
constexpr LimitData kVpn{L"VPN", kBothLimits}, kHz{L"HZ", kBothLimits}, kA{L"A", kUpperLimits};
constexpr LimitData kDv{L"DV", kUpperLimits}, kDa{L"DA", kUpperLimits}, kMd{L"MD", kUpperLimits};
constexpr LimitData kAp{L"AP", kUpperLimits}, kCp{L"CP", kUpperLimits};
constexpr LimitData kIp{L"IP", kUpperLimits}, kVa{L"VA", kUpperLimits};
constexpr LimitData kPf{L"PF", screen::kPowerFactor};

constexpr ScreenRow kVoltages[] = {
    {kVoltage, 157_text, kVpn}, {kVoltageDistortion, 125_text, kDv}, {kFrequency, 135_text, kHz}};
constexpr ScreenRow kCurrents[] = {{kCurrent, 126_text, kA}, {kCurrentDistortion, 127_text, kDa}};
constexpr SingleRow kEnergies[] = {
    {kActiveEnergy, 129_text}, {kCapacitiveEnergy, 130_text}, {kInductiveEnergy, 131_text}};
constexpr ScreenRow kPowers[] = {{kActivePower, 129_text, kAp},
                                 {kCapacitivePower, 130_text, kCp},
                                 {kInductivePower, 131_text, kIp},
                                 {kApparentPower, 132_text, kVa},
                                 {magnitude::kPowerFactor, 133_text, kPf}};
constexpr ScreenRow kDemands[] = {{kDemand, 271_text, kMd}};
constexpr SingleRow kOutputRows[] = {{kDigitalOutput, 573_text, 1}, {kDigitalOutput, 573_text, 2}};
constexpr QDAnalyserScreen::ScreenBox kOutputBox{571_text, kInstant, {}, kOutputRows};

constexpr ScreenRow kVoltageBars[] = {
    {kVoltage, 342_text, kVpn}, {kVoltageDistortion, 346_text, kDv}, {kFrequency, 135_text, kHz}};
constexpr ScreenRow kCurrentBars[] = {
    {kCurrent, 126_text, kA}, {kCurrentDistortion, 347_text, kDa}, {kDemand, 271_text, kMd}};
constexpr ScreenRow kPowerBars[] = {{kActivePower, 240_text, kAp},
                                    {kCapacitivePower, 344_text, kCp},
                                    {kInductivePower, 345_text, kIp}};
constexpr ScreenRow kFactorBars[] = {{kApparentPower, 241_text, kVa},
                                     {magnitude::kPowerFactor, 133_text, kPf}};
constexpr SingleRow kEnergyBoxes[] = {
    {kActiveEnergy, 401_text}, {kCapacitiveEnergy, 520_text}, {kInductiveEnergy, 521_text}};

constexpr int kEnergyDecimals = 3;  // in every unit

// Where other analysers have a column for each phase, it has the value and its extremes.
class QDViewXmlCreatorGorran : public QDAnalyserScreen {
 public:
  using QDAnalyserScreen::QDAnalyserScreen;

 private:
  Piece CreateTextView() override {
    const Piece headings = Headings({TextId(138_text), TextId(136_text), TextId(137_text)}, 20);
    const Piece left =
        CreateBoxColumn(headings, {CreateMaxMinBox(122_text, kVoltages),
                                   CreateMaxMinBox(126_text, kCurrents), CreateEnergyBox()});
    const Piece right =
        CreateBoxColumn(headings,
                        {CreateMaxMinBox(128_text, kPowers), CreateMaxMinBox(271_text, kDemands),
                         CreateTextBox(kOutputBox, kInstant)},
                        true);
    return CreateTabbedView(Horizontal{kGap, {50, left}, kGap, {50, right}, kGap});
  }

  Piece CreateMaxMinBox(int title, std::span<const ScreenRow> table) {
    Pieces rows;
    for (const ScreenRow& row : table) {
      rows.push_back(CreateValuesRow(TextId(row.label), KindsOf(row.magnitude), row.limits));
    }
    return CreateBoxLayout(TextId(title), rows);
  }

  Piece CreateEnergyBox() {
    Pieces rows;
    for (const SingleRow& row : kEnergies) rows.push_back(CreateCounterRow(row));
    return CreateBoxLayout(TextId(181_text), rows);
  }

  Piece CreateCounterRow(const SingleRow& row) const {
    auto counter = Find(VariableCode(row.magnitude, kNoKind, kNoPhase));
    if (!counter) return {};
    counter->shown.decimals = kEnergyDecimals;
    const Label label(WithUnit(TextId(row.label), *counter), kLabelFont);
    return Horizontal{kGap, {40, label}, kGap, {20, Value(*counter)}, kGap, 20, kGap, 20, kGap};
  }

  Piece CreateAnalogView() override {
    return CreateLinesView({
        SingleBarsLine(kVoltageBars),
        SingleBarsLine(kCurrentBars),
        SingleBarsLine(kPowerBars),
        SingleBarsLine(kFactorBars),
        EnergyLine(kEnergyBoxes, kEnergyDecimals),
        {TextHeight(7, 6), LayoutAnalogBoxes({CreateTextBox(kOutputBox, kInstant)})},
    });
  }

  Line SingleBarsLine(std::span<const ScreenRow> table) const {
    Pieces boxes;
    for (const ScreenRow& row : table) boxes.push_back(CreateMaxMinBarBox(row));
    return {2 * HeightOfSize(metrics_, kBarLine), LayoutAnalogBoxes(boxes)};
  }

  Piece CreateMaxMinBarBox(const ScreenRow& row) const {
    const std::vector<QDWString> codes = KindsOf(row.magnitude);
    const std::optional<FoundVariable> variable = Find(codes[kInstant]);
    if (!variable) return {};
    const Piece bar = Bar(*variable, L"L1", LimitsOf(row.limits), codes[kMaximum], codes[kMinimum]);
    return Box(WithUnitPieces(TextId(row.label), *variable), Vertical{kGap, {kBarLine, bar}, kGap});
  }
};

// Those that have extremes.
constexpr SingleRow kMeasured[] = {
    {kVoltage, 122_text},
    {kVoltageDistortion, 346_text},
    {kFrequency, 135_text},
    {kCurrent, 126_text},
    {kCurrentDistortion, 347_text},
    {kActivePower, 240_text},
    {kCapacitivePower, 344_text},
    {kInductivePower, 345_text},
    {kApparentPower, 241_text},
    {magnitude::kPowerFactor, 133_text},
    {kDemand, 271_text},
};

class QDSelectionXmlCreatorGorran : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  Piece CreateSelection() override {
    std::vector<GridLine> lines;
    for (const SingleRow& row : kMeasured) {
      lines.push_back({TextId(row.label), KindsOf(row.magnitude)});
    }
    lines.insert(lines.end(), {{TextId(566_text), {L"AE"}},
                               {TextId(567_text), {L"CE"}},
                               {TextId(568_text), {L"IE"}},
                               {TextId(573_text, 1), {L"DO1"}}});
    Horizontal panel{kGap};
    for (const Piece& column : CreateColumns({138_text, 184_text, 185_text}, lines)) {
      panel.Add({{25, column}, kGap});
    }
    return WithTariffNote(panel);
  }
};

class QDSelectionXmlCreatorMaxMinGorran : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  // A framed column while it is built.
  struct Extremes {
    Names names;
    Pieces cells;
  };

  Piece CreateSelection() override {
    EmbedCheckPictures();
    Pieces labels;
    Extremes maxima, minima;
    for (const SingleRow& row : kMeasured) {
      const std::vector<QDWString> codes = KindsOf(row.magnitude);
      if (!Offer(codes[kMaximum]) && !Offer(codes[kMinimum])) continue;
      Names names;
      AddCell(maxima, codes[kMaximum], names);
      AddCell(minima, codes[kMinimum], names);
      labels.push_back(MultiCheck(TextId(row.label), std::move(names), kCentredFont));
    }
    const Vertical left{kGap, 50, {kOwnSize, HiddenBox(Stack({}, labels), L"X")}, 50, kGap};
    return Horizontal{kGap, {60, left},
                      kGap, {20, CreateMaxMinChecks(184_text, maxima)},
                      kGap, {20, CreateMaxMinChecks(185_text, minima)},
                      kGap};
  }

  void AddCell(Extremes& column, const wchar_t* code, Names& of_line) const {
    const std::optional<Offered> offered = Offer(code);
    column.cells.push_back(offered ? PaddedAcross(offered->check) : Piece());
    if (!offered) return;
    column.names.push_back(offered->name);
    of_line.push_back(offered->name);
  }

  Piece Stack(const Piece& head, const Pieces& lines) const {
    Vertical column{{row_height_, head}};
    for (const Piece& line : lines) column.Add({kHalfGap, {row_height_, line}});
    return column;
  }

  Piece CreateMaxMinChecks(int title, const Extremes& column) const {
    const Piece all = PaddedAcross(MultiCheck(TextId(183_text), column.names, kCentredFont));
    return Vertical{kGap, 50, {kOwnSize, Box(TextId(title), Stack(all, column.cells))}, kGap, 50};
  }
};

const PluginDocuments kDocuments(QDDriverDeviceGorran::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorGorran>,
                                  .selection = Selection<QDSelectionXmlCreatorGorran>,
                                  .max_min = Selection<QDSelectionXmlCreatorMaxMinGorran>});

}  // namespace
