#include "driversupport/devices/meters/varrow.h"
#include "plugins/common/documents_spread.h"
#include "plugins/varrow/quantities.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"

using namespace screen;

namespace {

struct Measure {
  const VarrowLine& line;
  int title;
  QDXmlCreatorView::SVariableLimitData limits;
};
constexpr Measure kMeasure{kVarrowLines[0], 822_text, {L"ME", kBothLimits}};
constexpr Measure kVoltage{kVarrowLines[1], 122_text, {L"V", kBothLimits}};
constexpr Measure kCurrent{kVarrowLines[2], 126_text, {L"A", kUpperLimits}};
constexpr Measure kPower{kVarrowLines[3], 148_text, {L"AP", kUpperLimits}};

class QDViewXmlCreatorVarrow : public QDDeviceScreen {
 public:
  using QDDeviceScreen::QDDeviceScreen;

 private:
  Piece CreateRow(QDText label, const FoundVariable& variable, const Limits& limits = {}) const {
    return Beside(Label(std::move(label), kLabelFont), 50, Value(variable, limits));
  }

  static Piece OneRowBox(QDText title, const Piece& row) {
    return Box(std::move(title), Spread({&row, 1}), kLabelFont);
  }

  // What the user calls the counter or the flow.
  static QDText TitleOf(const FoundVariable& variable, int otherwise) {
    const char* title = variable.info.title_xml;
    return WithUnitPieces(*title ? QDText::FromUtf8(title) : TextId(otherwise), variable);
  }

  Piece CreateMeasureBox(const Measure& measure, bool analog) {
    const auto& codes = measure.line.codes;
    const auto instant = Find(codes[0]);
    if (!instant) return {};
    const Limits limits = LimitsOf(measure.limits);
    Pieces rows;
    for (size_t kind = 0; kind < codes.size(); ++kind) {
      const auto variable = Find(codes[kind]);
      if (variable) rows.push_back(CreateRow(TextId(kVarrowKinds[kind]), *variable, limits));
    }
    max_min_shown_ |= rows.size() > 1;
    if (analog) rows = {PaddedAcross(Bar(*instant, L" ", limits, codes[1], codes[2]))};
    return Box(WithUnitPieces(TextId(measure.title), *instant),
               Spread(rows, analog ? kBarLine : kLabelLine), kLabelFont);
  }

  Piece CreateEnergyBox() const {
    const auto energy = Find(L"AE");
    if (!energy) return {};
    return OneRowBox(WithUnitPieces(TextId(166_text), *energy),
                     CreateRow(TextId(796_text), *energy));
  }

  Piece CreateCounterBox() const {
    const auto counter = Find(L"C1");
    if (!counter) return {};
    return OneRowBox(TextId(668_text), CreateRow(TitleOf(*counter, 668_text), *counter));
  }

  Piece CreateFlowBox(bool analog) const {
    const auto flow = Find(L"F1");
    if (!flow) return {};
    const Limits limits = LimitsOf({L"F1", kBothLimits});
    const QDText title = TitleOf(*flow, 669_text);
    if (!analog) return OneRowBox(TextId(669_text), CreateRow(title, *flow, limits));
    return Box(title, PaddedDown(PaddedAcross(Bar(*flow, L" ", limits))), kLabelFont);
  }

  static Piece BoxesRow(const Piece& left, const Piece& right = {}) {
    if (left && right) return Beside(left, 50, right);
    if (!left && !right) return {};
    return Horizontal{kGap, 25, {50, left ? left : right}, 25, kGap};
  }

  // The button stands below the left edge of the boxes.
  Piece CreateResetRow(bool centred) const {
    const Piece button = ResetButton(801_text);
    return centred ? Horizontal{kGap, 25, {30, button}, 45, kGap}
                   : Horizontal{kGap, {30, button}, 70, kGap};
  }

  Piece CreateScreenLayout(bool analog) {
    const Piece measure = CreateMeasureBox(kMeasure, analog);
    const Pieces rows = Present({
        BoxesRow(measure),
        BoxesRow(CreateMeasureBox(kVoltage, analog), CreateMeasureBox(kCurrent, analog)),
        BoxesRow(CreateMeasureBox(kPower, analog), CreateEnergyBox()),
        BoxesRow(CreateCounterBox()),
        BoxesRow(CreateFlowBox(analog)),
    });
    Vertical view{kGap, {kLabelLine, StatusRow()}, kGap};
    if (rows.empty()) return PaddedAcross(view);

    // A lone row takes half of the height.
    const int count = static_cast<int>(rows.size());
    const int share = 100 / std::max(count, 2), rest = 100 - count * share;
    view.AddRemainder(rest / 2);
    for (const Piece& row : rows) view.Add({{share, row}, kGap});
    if (max_min_shown_) view.Add({{kEditLine, CreateResetRow(static_cast<bool>(measure))}, kGap});
    return PaddedAcross(view.AddRemainder(rest - rest / 2));
  }

  Piece CreateTextView() override { return CreateScreenLayout(false); }
  Piece CreateAnalogView() override { return CreateScreenLayout(true); }

  bool max_min_shown_ = false;
};

// Also the selection of extremes, which lacks the first column.
class QDSelectionXmlCreatorVarrow : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  static constexpr size_t kKinds = std::size(kVarrowKinds);

  // The cells that are missing keep their place.
  Piece CreateLine(const Piece& label, const Pieces& cells) const {
    const int label_share = max_min_ ? 40 : 25;
    Horizontal line{kGap, {label_share, label}, kGap};
    for (const Piece& cell : cells) {
      line.Add({{(100 - label_share) / static_cast<int>(cells.size()), cell}, kGap});
    }
    return line;
  }

  Piece CreateRow(const VarrowLine& line) {
    Pieces checks;
    Names names;
    QDText label = TextId(line.label);
    for (size_t kind = first_kind_; kind < kKinds; ++kind) {
      const std::optional<Offered> offered = Offer(line.codes[kind]);
      checks.push_back(offered ? offered->check : Piece());
      if (!offered) continue;
      names.push_back(offered->name);
      columns_[kind].push_back(offered->name);
      if (offered->HasVariants()) label += L"*";
      has_variants_ |= offered->HasVariants();
    }
    if (names.empty()) return {};
    return CreateLine(MultiCheck(label, names, kCentredFont), checks);
  }

  Pieces CreateHeads() const {
    Names all;
    Pieces heads;
    for (size_t kind = first_kind_; kind < kKinds; ++kind) {
      all.insert(all.end(), columns_[kind].begin(), columns_[kind].end());
      heads.push_back(MultiCheck(TextId(kVarrowKinds[kind]), columns_[kind]));
    }
    if (all.empty()) return {};
    return {CreateLine({}, {AllCheck(all)}), CreateLine({}, heads)};
  }

  Piece CreateSelection() override {
    Pieces rows;
    for (const VarrowLine& line : kVarrowLines) rows.push_back(CreateRow(line));
    Vertical column{50};
    for (const Pieces& lines : {CreateHeads(), Present(rows)}) {
      for (const Piece& line : lines) column.Add({kGap, {kEditLine, line}});
    }
    if (has_variants_) {
      column.Add(
          {kHalfGap, {kLabelLine, Label(TextId(32400_text), SansSerif(kNormal, kLeft, 60))}});
    }
    return Horizontal{15, {70, column.Add({50})}, 15};
  }

  const size_t first_kind_ = max_min_ ? 1 : 0;
  std::array<Names, kKinds> columns_;  // what the rows have offered
  bool has_variants_ = false;
};

const PluginDocuments kDocuments(QDDriverDeviceVarrow::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorVarrow>,
                                  .selection = Selection<QDSelectionXmlCreatorVarrow>,
                                  .max_min = Selection<QDSelectionXmlCreatorVarrow>});

}  // namespace
