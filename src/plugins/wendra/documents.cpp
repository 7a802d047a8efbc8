#include "driversupport/devices/meters/wendra.h"
#include "plugins/common/documents_spread.h"
#include "plugins/wendra/quantities.h"
#include "tools/format.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"
#include "xmlsupport/drawn_controls.h"

using namespace screen;

namespace {

QDWString OutputCode(int n) { return QDFormat(L"DO%d", n); }

struct Measure {
  const wchar_t* code;
  int label;
  QDXmlCreatorView::SVariableLimitData limits;
};
constexpr Measure kMeasures[] = {
    {L"AI", 126_text, {L"A", kUpperLimits}},
    {L"DAI", 127_text, {L"DA", kUpperLimits}},
    {L"COSI", 32961_text, {L"COS", kPowerFactor}},
};

class QDViewXmlCreatorWendra : public QDDeviceScreen {
 public:
  using QDDeviceScreen::QDDeviceScreen;

 private:
  using Object = QDDriverControlCondition::STagObject;
  // What shows while a variable has that value. While it has none, nothing does.
  using Cases = std::vector<std::pair<int, Object>>;

  static Object Saying(QDText text) { return {std::move(text), {"MS sans serif", 80, kBold}}; }
  static Object Showing(const QDWString& picture) { return {.picture = picture}; }

  Piece ByValue(const wchar_t* code, const Cases& cases, const Object& otherwise) const {
    QDDriverControlCondition control;
    for (const auto& [value, object] : cases) {
      control.NewCondition(FullName(code), value, value, {object});
    }
    control.NewCondition(FullName(code), INT_MIN, INT_MAX, {otherwise});
    return control;
  }

  Piece Lamp(const wchar_t* code) const {
    return ByValue(code, {{1, Showing(on_)}}, Showing(off_));
  }

  // The beginning of a line.
  Horizontal PictureFirst(const Piece& picture) const {
    return {kGap, {cell_.cx, Vertical{50, {cell_.cy, picture}, 50}}, kGap};
  }

  // The regulator's own cos phi runs from 0 over 1 to 2, as the zones do: it shows as it is.
  Piece CreateMeasureRow(const Measure& measure, bool analog) const {
    const auto variable = Find(measure.code);
    if (!variable) return {};
    const QDWString unit = variable->Unit();
    QDText label = TextId(measure.label);
    if (analog) {
      auto bar = Bar(*variable, unit.IsEmpty() ? L" " : unit.Text(), LimitsOf(measure.limits));
      bar.mode = 0;
      return Horizontal{kGap, {50, Label(label, kLabelFont)}, kHalfGap, {50, bar}, kGap};
    }
    if (!unit.IsEmpty()) label += QDFormat(L" (%s )", unit.Text());
    auto value = Value(*variable, LimitsOf(measure.limits));
    value.mode = 0;
    const Vertical centred{50, {kLabelLine, value}, 50};
    return Horizontal{kGap, {75, Label(label, kLabelFont)}, kHalfGap, {25, centred}, kGap};
  }

  Piece CreateMeasuresBox(bool analog) const {
    constexpr int kCount = std::size(kMeasures), kShare = 100 / kCount;
    Vertical column;
    for (const Measure& measure : kMeasures) {
      column.Add({kHalfGap, {kShare, CreateMeasureRow(measure, analog)}});
    }
    return Box(TextId(3329_text), column.Add({kHalfGap, 100 % kCount}), kLabelFont);
  }

  Piece CreateQuadrantBox() const {
    const Object coil = Showing(coil_), capacitor = Showing(capacitor_);
    const Object imported = Saying(TextId(32271_text)), exported = Saying(TextId(32270_text));
    const Piece picture = ByValue(
        L"QUADRANT", {{1, coil}, {5, coil}, {2, capacitor}, {6, capacitor}}, Showing(unknown_));
    const Piece words = ByValue(
        L"QUADRANT",
        {{0, imported}, {1, imported}, {2, imported}, {4, exported}, {5, exported}, {6, exported}},
        Saying(L"?"));
    return Box(TextId(32980_text), PictureFirst(picture).Add({{100, words}, kGap}), kLabelFont);
  }

  Piece CreateAlarmBox() const {
    Cases alarms{{0, Saying(L" ")}};
    for (const int text :
         {32974_text, 32975_text, 32976_text, 32977_text, 32978_text, 32979_text}) {
      alarms.emplace_back(static_cast<int>(alarms.size()), Saying(TextId(text)));
    }
    const Piece alarm = ByValue(L"ALARM", alarms, Saying(TextId(190_text)));
    const Piece state =
        ByValue(L"DO0", {{1, Saying(TextId(32179_text))}}, Saying(TextId(32180_text)));
    return Box(TextId(32053_text),
               PictureFirst(Lamp(L"DO0")).Add({{25, state}, kGap, {75, alarm}, kGap}), kLabelFont);
  }

  Piece CreateStepsBox() const {
    constexpr int kShare = 100 / kWendraSteps, kMargin = 100 % kWendraSteps / 2;
    Horizontal row{kMargin, kGap};
    for (int step = 1; step <= kWendraSteps; ++step) {
      Label number(QDFormat(L"%d", step), kCentredFont);
      number.enabled = Find(OutputCode(step)).has_value();
      const Piece lamp = number.enabled ? Lamp(OutputCode(step)) : QDDriverControlImage(absent_);
      row.Add({{kShare, Vertical{50, {cell_.cy, lamp}, kGap, {kLabelLine, number}, 50}}});
    }
    return Box(TextId(571_text), row.Add({kGap, kMargin}), kLabelFont);
  }

  void CreateImages() {
    constexpr int kLargestPicture = 32, kMargin = 2;  // pixels
    off_ = EmbedPicture(977);
    on_ = EmbedPicture(979);
    absent_ = EmbedPicture(983);
    coil_ = EmbedPicture(980);
    capacitor_ = EmbedPicture(981);
    unknown_ = EmbedPicture(982);
    // Sizes are negative: the lower one is the larger.
    const int line = HeightOfSize(metrics_, kLabelLine);
    const auto picture = metrics_.Pixels2Size(kLargestPicture + kMargin);
    cell_ = {std::min(line, picture.cx), std::min(line, picture.cy)};
  }

  Piece CreateScreenLayout(bool analog) {
    CreateImages();
    const Vertical right{{50, CreateQuadrantBox()}, kGap, {50, CreateAlarmBox()}};
    Vertical view{kGap, {kLabelLine, StatusRow()}, kGap};
    view.Add({{75, Beside(CreateMeasuresBox(analog), 50, right)}, kGap});
    return view.Add({{25, PaddedAcross(CreateStepsBox())}, kGap});
  }

  Piece CreateTextView() override { return CreateScreenLayout(false); }
  Piece CreateAnalogView() override { return CreateScreenLayout(true); }

  QDWString off_, on_, absent_, coil_, capacitor_, unknown_;  // ids of pictures
  QDDriverLayoutMetrics::Lengths cell_;                       // what the largest needs
};

class QDSelectionXmlCreatorWendra : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  static Piece BoxOf(int title, const Pieces& rows) {
    return rows.empty() ? Piece() : Box(TextId(title), Spread(rows, kEditLine), kLabelFont);
  }

  Piece CreateGeneralBox() const {
    Pieces rows;
    Names names;
    for (const WendraQuantity& quantity : kWendraQuantities) {
      const std::optional<Offered> offered = Offer(quantity.code);
      if (!offered) continue;
      const Piece label = MultiCheck(TextId(quantity.label), {offered->name});
      rows.push_back(Horizontal{20, {20, label}, 20, {20, offered->check}, 20});
      names.push_back(offered->name);
    }
    if (!rows.empty() && Asks(kFlagReport | kFlagStandard)) {
      rows.insert(rows.begin(), Horizontal{60, {20, AllCheck(names)}, 20});
    }
    return BoxOf(3329_text, rows);
  }

  Piece OutputCheck(int n, QDText text) const {
    std::optional<Offered> offered = Offer(OutputCode(n));
    if (!offered) return {};
    offered->check.text = std::move(text);
    offered->check.horizontal_align = kRight;
    return offered->check;
  }

  Piece CreateOutputsBox() const {
    constexpr int kBigGap = LAYOUT_GAP_BIG;
    Pieces rows, steps;
    if (const Piece alarm = OutputCheck(0, TextId(32053_text))) {
      rows.push_back(Horizontal{kBigGap, {100, alarm}, kBigGap});
    }
    for (int n = 1; n <= kWendraSteps; ++n) steps.push_back(OutputCheck(n, QDFormat(L"%d", n)));
    steps = Present(std::move(steps));
    for (size_t first = 0; first < steps.size(); first += kStepsInLine) {
      Horizontal row;
      for (size_t i = first; i < first + kStepsInLine; ++i) {
        row.Add({i == first ? kBigGap : kGap,
                 {100 / kStepsInLine, i < steps.size() ? steps[i] : Piece()}});
      }
      rows.push_back(row.Add({kBigGap}));
    }
    return BoxOf(571_text, rows);
  }

  Piece CreateSelection() override {
    const Piece general = CreateGeneralBox(), outputs = CreateOutputsBox();
    return PaddedAcross(outputs ? Vertical{kGap, {50, general}, kGap, {50, outputs}, kGap}
                                : PaddedDown(general));
  }
};

const PluginDocuments kDocuments(QDDriverDeviceWendra::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorWendra>,
                                  .selection = Selection<QDSelectionXmlCreatorWendra>});

}  // namespace
