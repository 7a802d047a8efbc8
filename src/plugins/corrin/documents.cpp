#include "driversupport/devices/analysers/corrin.h"
#include "plugins/common/documents_quadrants.h"
#include "plugins/common/documents_three_columns.h"
#include "plugins/corrin/quantities.h"
#include "tools/format.h"
#include "usrsupport/documents/analyser_screen.h"

using namespace corrin;
using namespace magnitude;
using namespace screen;

namespace {

using ScreenRow = QDAnalyserScreen::ScreenRow;
using LimitData = QDXmlCreatorView::SVariableLimitData;

constexpr LimitData kVpn{L"VPN", kBothLimits}, kVpp{L"VPP", kBothLimits}, kHz{L"HZ", kBothLimits};
constexpr LimitData kDv{L"DV", kUpperLimits}, kDa{L"DA", kUpperLimits}, kA{L"A", kUpperLimits};

constexpr ScreenRow kVoltages[] = {{kVoltage, 123_text, kVpn},
                                   {kLineVoltage, 124_text, kVpp},
                                   {kVoltageDistortion, 125_text, kDv},
                                   {kFrequency, 135_text, kHz, kThreePhase}};
constexpr ScreenRow kCurrents[] = {{kCurrent, 126_text, kA}, {kCurrentDistortion, 127_text, kDa}};

constexpr ScreenRow kVoltageBars[] = {{kVoltage, 342_text, kVpn, 0, 2},
                                      {kLineVoltage, 343_text, kVpp, 0, 2},
                                      {kVoltageDistortion, 346_text, kDv, 0, 2}};
constexpr ScreenRow kCurrentBar{kCurrent, 126_text, kA, 0, 2};
constexpr ScreenRow kDistortionBar{kCurrentDistortion, 347_text, kDa, 0, 2};

class QDViewXmlCreatorCorrin : public QDAnalyserScreen {
 public:
  using QDAnalyserScreen::QDAnalyserScreen;

 private:
  bool HasExtremes() const override { return false; }

  Piece CreateTextView() override {
    QDDriverControlTab tabs;
    // The rows have a fourth place, for the totals that it does not measure.
    const Piece headings = Headings({L"L1", L"L2", L"L3", {}}, 16);
    const Pieces boxes{CreateTextBox({122_text, kInstant, kVoltages}, kInstant),
                       CreateTextBox({126_text, kInstant, kCurrents}, kInstant)};
    tabs.AddTab(PaddedAcross(CreateBoxColumn(headings, boxes)), 138, TextId(138_text));
    for (const Family& family : kFamilies) {
      tabs.AddTab(CreateHarmonicsPage(family), family.picture, TextId(family.title));
    }
    return CreateTabbedView(tabs);
  }

  Piece CreateHarmonicsPage(const Family& family) {
    if (!Find(VariableCode(family.magnitude, 1, 0))) return {};
    const Piece low = CreateHarmonicsColumn(family, 1, kOrders / 2);
    const Piece high = CreateHarmonicsColumn(family, kOrders / 2 + 1, kOrders);
    return high ? Horizontal{kGap, {50, low}, kGap, {50, high}, kGap} : PaddedAcross(low);
  }

  Piece CreateHarmonicsColumn(const Family& family, int first, int last) {
    Pieces rows;
    for (int order = first; order <= last; ++order) {
      rows.push_back(CreateValuesRow(order == 1 ? TextId(816_text) : TextId(564_text, order),
                                     PhasesOf(family.magnitude, order),
                                     {QDFormat(family.limits_key, order), kUpperLimits}));
    }
    const Piece box = CreateBoxLayout(TextId(family.title), rows);
    if (!box) return {};
    return Vertical{kGap, {kLabelLine, HiddenBox(PhaseHeadings(3, 20))}, {100, box}, kGap};
  }

  Piece CreateAnalogView() override {
    return CreateLinesView({
        BarLine(kVoltageBars, 3),
        BarLine({CreateBarBox(kCurrentBar), CreateBarBox(kDistortionBar), CreateFrequencyBox()}, 3),
        HarmonicsLine(kFamilies[0]),
        HarmonicsLine(kFamilies[1]),
    });
  }

  Piece CreateFrequencyBox() const {
    const std::optional<FoundVariable> frequency = Find(L"HZI");
    if (!frequency) return {};
    const Piece bar = Bar(*frequency, L"L1", LimitsOf(kHz));
    return Box(WithUnit(TextId(135_text), *frequency),
               Vertical{kHalfGap, 34, kHalfGap, {33, bar}, kHalfGap, 33, kHalfGap});
  }

  Line HarmonicsLine(const Family& family) {
    return ArmonicLine({family.magnitude, kOrders, family.limits_key, family.title});
  }
};

constexpr std::pair<int, int> kInstantRows[] = {
    {kVoltage, 342_text},   {kLineVoltage, 343_text}, {kVoltageDistortion, 346_text},
    {kFrequency, 135_text}, {kCurrent, 126_text},     {kCurrentDistortion, 347_text},
};

class QDSelectionXmlCreatorCorrin : public QDThreeColumnSelection {
 public:
  // Nothing of it is split by tariff.
  explicit QDSelectionXmlCreatorCorrin(const SelectionRequest& request)
      : QDThreeColumnSelection({request.driver, request.metrics, request.mask, {}, false}) {}

 private:
  Piece CreateSelection() override {
    QDDriverControlTab tabs;
    tabs.AddTab(CreateInstantPanel(), 139, TextId(3329_text));
    for (const Family& family : kFamilies) {
      tabs.AddTab(CreateHarmonicsPanel(family), family.picture, TextId(family.title));
    }
    tabs.AddTab(CreateSpectrumLayout(quadrant_rows::kBothSpectra), 140, TextId(562_text));
    return PaddedAcross(PaddedDown(tabs));
  }

  // Below what it has: so many lines, of which the last may be empty.
  Piece WithLines(Vertical column, Pieces lines, size_t count) const {
    lines.resize(count);
    for (const Piece& line : lines) column.Add({kHalfGap, {row_height_, line}});
    return column.Add({kHalfGap, 50});
  }

  Piece CreateTitleColumn(const Lines& lines, size_t count) const {
    return WithLines({50, kHalfGap, row_height_, kHalfGap, row_height_}, lines.labels, count);
  }

  Piece CreatePhaseChecks(const Lines& lines, size_t count) const {
    Pieces rows;
    for (const Pieces& cells : lines.cells) rows.push_back(PaddedThirds(cells));
    return WithLines({kHalfGap,
                      50,
                      {row_height_, PaddedAcross(AllCheck(lines.All()))},
                      kHalfGap,
                      {row_height_, PaddedThirds(ColumnChecks(lines, L'L'))}},
                     rows, count);
  }

  Piece CreateInstantPanel() const {
    Lines lines;
    for (const auto& [quantity, label] : kInstantRows) {
      AddLine(lines, TextId(label), PhasesOf(quantity));
    }
    const size_t count = lines.labels.size();
    if (count == 0) return {};
    return Horizontal{
        25, {25, CreateTitleColumn(lines, count)}, kGap, {25, CreatePhaseChecks(lines, count)}, 25};
  }

  Piece CreateHarmonicsRange(const Family& family, int first) const {
    Lines lines;
    for (int order = first; order < first + kOrdersInBlock && order <= kOrders; ++order) {
      AddLine(lines, QDFormat(L"%d", order), PhasesOf(family.magnitude, order));
    }
    if (lines.labels.empty()) return {};
    return PaddedDown(Horizontal{{15, CreateTitleColumn(lines, kOrdersInBlock)},
                                 kGap,
                                 {85, CreatePhaseChecks(lines, kOrdersInBlock)}});
  }

  Piece CreateHarmonicsPanel(const Family& family) const {
    Pieces blocks;
    for (int first = 1; first <= kOrders; first += kOrdersInBlock) {
      blocks.push_back(CreateHarmonicsRange(family, first));
      if (!blocks.back()) return {};
    }
    return PaddedThirds(blocks);
  }
};

const PluginDocuments kDocuments(QDDriverDeviceCorrin::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorCorrin>,
                                  .selection = Selection<QDSelectionXmlCreatorCorrin>});

}  // namespace
