#include "driversupport/devices/meters/dovrin.h"
#include "plugins/common/documents_spread.h"
#include "tools/pictures.h"
#include "tools/texts/text_id.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"
#include "xmlsupport/button_controls.h"

using namespace screen;

namespace {

struct Quantity {
  const wchar_t* code;
  int label;
  const wchar_t* unit = nullptr;
};
constexpr Quantity kValues[] = {
    {L"RC", 32236_text}, {L"RN", 32144_text}, {L"RT", 32237_text, L" (s)"}};
constexpr Quantity kState{L"ST", 32238_text};

// A value of "ST".
struct State {
  int value, text;
};
constexpr State kStates[] = {{0, 32179_text}, {1, 32240_text}, {2, 32241_text},
                             {4, 32242_text}, {8, 32243_text}, {10, 32244_text}};
constexpr State kCommands[] = {{16, 32168_text}, {17, 32180_text}};

class QDViewXmlCreatorDovrin : public QDDeviceScreen {
 public:
  QDViewXmlCreatorDovrin(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
      : QDDeviceScreen(driver, metrics, kAlwaysText) {}

 private:
  Piece CreateStateRow() const {
    constexpr STagFont kFont{"MS sans serif", 80, kBold, kRight};
    QDDriverControlCondition words;
    for (const auto& [value, text] : kStates) {
      words.NewCondition(FullName(kState.code), value, value, {{TextId(text), kFont}});
    }
    words.default_objects = {{L"???", kFont}};
    return Beside(Label(TextId(kState.label), kLabelFont), 50, words);
  }

  Piece CreateValueRow(const Quantity& quantity) const {
    const auto variable = Find(quantity.code);
    if (!variable) return {};
    QDText label = TextId(quantity.label);
    if (quantity.unit) label += quantity.unit;
    return Beside(Label(label, kLabelFont), 50, Value(*variable));
  }

  Piece CreateStatePicture(const QDWString& red_lamp) const {
    constexpr int kGreenLamp = 872, kDarkLamp = 874;
    QDDriverControlCondition lamp;
    for (const State& state : kStates) {
      const Picture picture = state.value == 0 ? Picture(kGreenLamp) : Picture(red_lamp);
      lamp.NewCondition(FullName(kState.code), state.value, state.value, {{.picture = picture}});
    }
    lamp.default_objects = {{.picture = kDarkLamp}};
    return PaddedAcross(lamp);
  }

  Piece CreateForceButtons() const {
    Pieces buttons;
    for (const State& command : kCommands) {
      QDDriverControlForceValues button;
      button.variables = {{FullName(kState.code), 1.0 * command.value}};
      button.text = TextId(command.text);
      button.font = kLabelFont;
      buttons.push_back(button);
    }
    return Beside(buttons[0], 50, buttons[1]);
  }

  Piece CreateScreen() {
    constexpr int kRedLamp = 873;
    const QDWString red_lamp = EmbedPicture(kRedLamp);
    const bool has_state = Find(kState.code).has_value();
    Pieces rows{has_state ? CreateStateRow() : Piece()};
    for (const Quantity& quantity : kValues) rows.push_back(CreateValueRow(quantity));
    rows = Present(std::move(rows));
    if (!has_state) return Spread(rows);

    const int gaps = static_cast<int>(rows.size()) + 2, between = 100 / gaps, rest = 100 % gaps;
    const int lamp_height = metrics_.Pixels2Size(2 * PictureHeight(kRedLamp)).cy;
    Vertical column;
    column.AddRemainder(rest / 2);
    for (const Piece& row : rows) column.Add({between, {kLabelLine, row}});
    column.Add({between, {lamp_height, CreateStatePicture(red_lamp)}, between});
    return column.AddRemainder(rest - rest / 2).Add({{kEditLine, CreateForceButtons()}, kGap});
  }

  Piece CreateTextView() override {
    const Horizontal content{kGap, 15, {70, Box({}, CreateScreen())}, 15, kGap};
    return PaddedAcross(
        Vertical{kGap, {kLabelLine, StatusRow()}, kGap, 25, {50, content}, 25, kGap});
  }
};

class QDSelectionXmlCreatorDovrin : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  Piece CreateRow(const Quantity& quantity) const {
    const std::optional<Offered> offered = Offer(quantity.code);
    if (!offered) return {};
    return Beside(MultiCheck(TextId(quantity.label), {offered->name}, kLabelFont), 70,
                  offered->check);
  }

  Piece CreateSelection() override {
    Pieces rows;
    for (const Quantity& quantity : kValues) rows.push_back(CreateRow(quantity));
    rows.push_back(CreateRow(kState));
    const Vertical spread = Spread(Present(std::move(rows)), kEditLine, 50);
    Vertical column{25};
    for (const auto& item : spread.Objects()) column.Add({item});
    return Horizontal{25, {50, column.Add({25})}, 25};
  }
};

const PluginDocuments kDocuments(QDDriverDeviceDovrin::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorDovrin>,
                                  .selection = Selection<QDSelectionXmlCreatorDovrin>});

}  // namespace
