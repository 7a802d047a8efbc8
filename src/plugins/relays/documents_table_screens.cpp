// The screens of Quenby and Rastel.
#include "driversupport/devices/protection/quenby.h"
#include "driversupport/devices/protection/rastel.h"
#include "plugins/relays/documents_screen.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "xmlsupport/drawn_controls.h"

using namespace screen;

namespace relay {
namespace {

constexpr int kReset = 0, kTrip = 1;  // what RST is forced to

QDText DelayText(std::optional<int> delay) {
  QDWString text;
  return delay ? QDTableRelay::DelayTimeString(*delay, text) : L"?";
}

class TableRelayScreen : public RelayScreen {
 protected:
  enum PreAlarmType { kPerCent = 1, kOfMain = 2 };

  TableRelayScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics,
                   const LampPictures& lamps)
      : RelayScreen(driver, metrics, lamps),
        pre_alarm_type_(static_cast<const QDTableRelay&>(driver).PreAlarmType()),
        pre_alarm_(pre_alarm_type_ == kPerCent
                       ? static_cast<const QDTableRelay&>(driver).PreAlarmValue()
                       : 100) {}

  Piece PreAlarmBar(const Leakage& leakage) const {
    return LeakageBar(leakage, 32141_text,
                      pre_alarm_type_ == kPerCent  ? leakage.Text(leakage.pre_alarm)
                      : pre_alarm_type_ == kOfMain ? TextId(32991_text)
                                                   : QDText());
  }

  Piece PreAlarmLamp() const {
    if (pre_alarm_type_ != kPerCent && pre_alarm_type_ != kOfMain) {
      return Centred(led_.cy, QDDriverControlImage(lamp_ids_[kGreyLamp]));
    }
    const std::vector<Case> cases{{0, {Lit(kGreyLamp, 33000_text)}},
                                  {1, {Lit(kYellowLamp, 32297_text)}}};
    return Centred(led_.cy, Following(L"DO0", cases, {Lit(kGreyLamp)}));
  }

  Piece PreAlarmText() const {
    if (pre_alarm_type_ == kOfMain) return Note(TextId(32991_text), 33004_text);
    if (pre_alarm_type_ != kPerCent) return Note(TextId(32180_text), 33003_text);
    return Following(L"DO0", {{0, {Said(TextId(32935_text), 33000_text)}},
                              {1, {Said(TextId(335_text), 32297_text)}}});
  }

  // Lamp, state and detected current side by side, in the middle of a column.
  Piece TripState(const wchar_t* code, int remote_trip, Piece detected, int gap) const {
    const Piece lamp = Following(code,
                                 {{0, {Lit(kGreenLamp, 33000_text)}},
                                  {1, {Lit(kRedLamp, 33001_text)}},
                                  {2, {Lit(kRedLamp, 33002_text)}}},
                                 {Lit(kGreyLamp)});
    const Piece text = Following(code, {{0, {Said(TextId(32935_text), 33000_text)}},
                                        {1, {Said(TextId(32937_text), 33001_text)}},
                                        {2, {Said(TextId(remote_trip), 33002_text)}}});
    return Centred(
        std::min(led_.cy, TallLine()),
        Horizontal{{led_.cx, lamp}, gap, {50, text}, gap, {50, std::move(detected)}, gap});
  }

  int TallLine() const { return line_ * 5 / 4; }

  static Piece CreateSettingsBox(const Leakage& leakage, const QDText& delay, Piece button,
                                 int gap) {
    const QDWString threshold =
        leakage.threshold ? NumberText(leakage.Scaled(*leakage.threshold), -3) : L"?";
    const Vertical labels{
        50,
        {kLabelLine, Note(QDText(L"Id: ") + threshold + L" " + leakage.unit, 32997_text)},
        kHalfGap,
        {kLabelLine, Note(L"td: " + delay, 32998_text)},
        50};
    return Box(
        {}, Horizontal{gap, {50, labels}, gap, {50, Centred(kEditLine, std::move(button))}, gap});
  }

  // Reset and trip, and the values of `state` in which each can be pressed.
  Piece ButtonRow(const wchar_t* command, const wchar_t* state, std::vector<int> tripped,
                  std::vector<int> closed) const {
    return Horizontal{
        {50, ResetCommand({command, kReset, std::move(tripped), 32994_text}, state, kCenter)},
        kGap,
        {50, TripCommand({command, kTrip, std::move(closed), 32995_text}, state, kCenter)}};
  }

  const int pre_alarm_type_;
  const double pre_alarm_;  // per cent of the threshold
};

class QDViewXmlCreatorQuenby : public TableRelayScreen {
 public:
  QDViewXmlCreatorQuenby(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
      : TableRelayScreen(driver, metrics, {1608, 1606, 1610, 1607}),
        relay_(static_cast<const QDDriverDeviceQuenby&>(driver)) {}

 private:
  Piece CreateTextView() override {
    EmbedLamps();
    QDDriverControlForceValues reset;
    reset.text = TextId(32168_text);
    Pieces boxes;
    for (int n = 1; n <= QDDriverDeviceQuenby::kChannels; ++n) {
      const std::optional<double> threshold = relay_.Threshold(n - 1);
      boxes.push_back(threshold != 0 ? CreateChannelBox(n, threshold) : CreateChannelOffBox(n));
      if (threshold == 0) continue;
      for (const int tripped : {1, 2}) {
        AddToResetAll(reset, Code(L"RST", n), kReset, Code(L"ST", n), tripped);
      }
    }
    const auto pair = [](const Piece& left, const Piece& right) {
      return Horizontal{kGap, {50, left}, kHalfGap, {50, right}, kGap};
    };
    return Vertical{kGap,     {kLabelLine, StatusRow()},
                    kHalfGap, {43, pair(boxes[0], boxes[1])},
                    kHalfGap, {43, pair(boxes[2], boxes[3])},
                    kHalfGap, {14, pair(CreatePreAlarmBox(), Centred(kEditLine, reset))},
                    kHalfGap};
  }

  Piece CreateChannelBox(int n, std::optional<double> threshold) const {
    const Leakage leakage = LeakageOf(Code(L"AELI", n), threshold, pre_alarm_);
    const Piece settings = CreateSettingsBox(leakage, DelayText(relay_.DelayTime(n - 1)),
                                             SetupButton(n, 32996_text), kHalfGap);
    const Vertical column{
        kHalfGap, {55, CreateStateBox(n, leakage)},
        kHalfGap, {45, settings},
        kHalfGap, {kEditLine, ButtonRow(Code(L"RST", n), Code(L"ST", n), {1, 2}, {0})},
        kHalfGap};
    return ChannelBox(
        n, Horizontal{kHalfGap, {40, PreAlarmBar(leakage)}, kHalfGap, {60, column}, kHalfGap});
  }

  Piece CreateStateBox(int n, const Leakage& leakage) const {
    const Piece detected =
        Detected(Code(L"AELD", n), Code(kShowDetectedVar, n), leakage, 32887_text);
    Piece state = TripState(Code(L"ST", n), 33816_text, detected, kHalfGap);
    if (Reconnects(n - 1)) {
      state = Vertical{{100, state}, {kLabelLine, Note(TextId(32286_text), 32999_text, kCenter)}};
    }
    return Box(QDLoadString(32896_text), state);
  }

  bool Reconnects(int i) const {
    if (relay_.DriverType() != kReconnecting) return relay_.ChannelReconnectionEnabled(i);
    return relay_.ChannelReconnectionSequenceIndex(i) != 0;
  }

  // It keeps the button that switches it on.
  Piece CreateChannelOffBox(int n) const {
    constexpr int kButtonWidth = -25;
    const Horizontal button{100, {kButtonWidth, SetupButton(n, 32996_text)}, kHalfGap};
    return ChannelBox(n, Vertical{{100, UnusedNotice(n)}, {kEditLine, button}, kHalfGap});
  }

  Piece CreatePreAlarmBox() const {
    const Piece text = Centred(kLabelLine, PreAlarmText());
    return Box(TextId(32934_text),
               Horizontal{kGap, {led_.cx, PreAlarmLamp()}, kGap, {100, text}, kGap});
  }

  const QDDriverDeviceQuenby& relay_;
};

class QDViewXmlCreatorRastel : public TableRelayScreen {
 public:
  QDViewXmlCreatorRastel(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
      : TableRelayScreen(driver, metrics, {1467, 1465, 1469, 1466}),
        relay_(static_cast<const QDDriverDeviceRastel&>(driver)) {}

 private:
  Piece CreateTextView() override {
    EmbedLamps();
    const Piece panel =
        relay_.DriverType() == kReconnecting ? CreateReconnectionPanel() : CreatePreAlarmPanel();
    return Vertical{
        kGap, {kLabelLine, StatusRow()}, kGap, 10, {80, Horizontal{10, {80, panel}, 10}}, 10, kGap};
  }

  Piece DetectedValue(const Leakage& leakage) const {
    return Detected(L"AELD", kShowDetectedVar, leakage, 32887_text);
  }

  Piece Settings(const Leakage& leakage) const {
    const std::optional<int> delay = relay_.DelayTime();
    const int name = delay ? DelayName(*delay) : 0;
    return CreateSettingsBox(leakage, name ? TextId(name) : DelayText(delay),
                             SetupButton(1, 32996_text, kCenter), kGap);
  }

  Piece CreatePreAlarmPanel() const {
    const Leakage leakage = LeakageOf(L"AELI", relay_.Threshold(), pre_alarm_);
    const Box output(QDLoadString(32896_text),
                     TripState(L"DO1", 32936_text, DetectedValue(leakage), kGap));
    const Vertical column{kGap, {34, output},
                          kGap, {33, CreateDO0Box()},
                          kGap, {33, Settings(leakage)},
                          kGap, {kEditLine, ButtonRow(L"RST", L"DO1", {1, 2}, {0})},
                          kGap};
    return Box({}, Horizontal{kGap, {50, PreAlarmBar(leakage)}, kGap, {50, column}, kGap});
  }

  Piece CreateDO0Box() const {
    Vertical texts{50, {kLabelLine, PreAlarmText()}};
    if (relay_.ReconnectionEnabled()) {
      texts.Add({kHalfGap, {kLabelLine, Note(TextId(32286_text), 32999_text)}});
    }
    return Box(TextId(32934_text),
               Horizontal{{led_.cx, PreAlarmLamp()}, kGap, {100, texts.Add({50})}, kGap});
  }

  Piece CreateReconnectionPanel() const {
    const Leakage leakage = LeakageOf(L"AELI", relay_.Threshold(), 100);
    const Piece buttons = ButtonRow(L"RST", L"ST", {2, 4, 3, 5, 6, 7, 8, 9}, {0, 1});
    const Vertical column{
        kHalfGap, {20, CreateStateBox(leakage)}, kHalfGap, {50, CreateCountersBox()},
        kHalfGap, {15, CreateCutElementBox()},   kHalfGap, {15, Settings(leakage)},
        kHalfGap, {kEditLine, buttons},          kHalfGap};
    return Box(
        {}, Horizontal{kGap, {30, LeakageBar(leakage, 32992_text, {})}, kGap, {70, column}, kGap});
  }

  Piece CreateStateBox(const Leakage& leakage) const {
    constexpr struct {
      int state;
      Lamp lamp;
      int text, tooltip;
    } kStates[] = {
        {0, kGreenLamp, 32935_text, 0},        {1, kGreenLamp, 32935_text, 33000_text},
        {2, kRedLamp, 33001_text, 33015_text}, {4, kRedLamp, 33001_text, 33015_text},
        {3, kRedLamp, 33001_text, 33006_text}, {5, kRedLamp, 33001_text, 33006_text},
        {6, kRedLamp, 32936_text, 33002_text}, {7, kRedLamp, 33007_text, 33016_text},
        {8, kRedLamp, 33008_text, 33017_text}, {9, kRedLamp, 33009_text, 33018_text},
        {10, kRedLamp, 33010_text, 0},         {11, kRedLamp, 33011_text, 0},
    };
    std::vector<Case> lamps, words;
    for (const auto& [state, lamp, text, tooltip] : kStates) {
      lamps.push_back({state, {Lit(lamp, tooltip)}});
      words.push_back({state, {Said(TextId(text), tooltip)}});
    }
    const Piece lamp = Centred(led_.cy, Following(L"ST", lamps, {Lit(kGreyLamp)}));
    Vertical texts{50, {kLabelLine, Following(L"ST", words)}};
    if (relay_.ReconnectionEnabled()) {
      texts.Add({{kLabelLine, Note(TextId(32286_text), 33005_text)}});
    }
    const Piece value = Centred(TallLine(), DetectedValue(leakage));
    return Box(QDLoadString(32896_text),
               Horizontal{{led_.cx, lamp}, kGap, {50, texts.Add({50})}, kGap, {50, value}, kGap});
  }

  Piece ReconnectionState() const {
    const auto cases = [](const Objects& idle, const Objects& waits, const Objects& acts) {
      return std::vector<Case>{{0, idle}, {1, idle}, {2, waits}, {4, waits}, {3, acts}, {5, acts}};
    };
    const auto lamps = cases({Lit(kGreyLamp, 33000_text)}, {Lit(kYellowLamp, 32990_text)},
                             {Lit(kYellowLamp, 33006_text), Lit(kGreyLamp, 33006_text)});
    const auto words = cases({Said(L"", 33000_text)}, {Said(TextId(32990_text), 32990_text)},
                             {Said(TextId(32981_text), 33006_text)});
    return Horizontal{{led_.cx, Centred(led_.cy, Following(L"ST", lamps, {Lit(kGreyLamp)}))},
                      kGap,
                      {100, Centred(kLabelLine, Following(L"ST", words, {Said(L"")}))}};
  }

  Piece CreateCountersBox() const {
    const auto cell = [](auto control) -> Piece {
      control.font = kCentredFont;
      control.border = QDDriverControl::Border();
      return control;
    };
    const auto label = [&](int text) { return cell(Label(TextId(text))); };
    const auto counter = [&](const wchar_t* code) {
      QDDriverControlValue value;
      value.AddVariable({.name = FullName(code), .decimals = 0});
      return cell(value);
    };
    const auto pair = [](const Piece& left, const Piece& right) {
      return Horizontal{{50, left}, {50, right}};
    };
    const auto row = [](const Piece& left, const Piece& right) {
      return Horizontal{kGap, {50, left}, {50, right}, kGap};
    };
    const Vertical header{{50, label(668_text)}, {50, pair(label(32944_text), label(32943_text))}};
    return Box(
        QDLoadString(32939_text),
        Vertical{kGap,
                 {40, row(ReconnectionState(), header)},
                 {20, row(label(32940_text), pair(counter(L"RCPD"), counter(L"RCTD")))},
                 {20, row(label(32941_text), pair(counter(L"RCPM"), counter(L"RCTM")))},
                 {20, row(label(32942_text), pair(cell(Label(L"")), counter(kTotalCounterVar)))},
                 kGap});
  }

  Piece CreateCutElementBox() const {
    const QDText names[] = {TextId(32945_text), TextId(32941_text),
                            TextId(32941_text) + L" + " + TextId(32946_text)};
    const size_t element = relay_.CutElement();
    const Label label(element < std::size(names) ? names[element] : L"?", kCentredFont);
    return Box(QDLoadString(32947_text), PaddedAcross(label));
  }

  const QDDriverDeviceRastel& relay_;
};

}  // namespace

bool QuenbyScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics, QDString& xml,
                  const QDWString& type) {
  return Screen<QDViewXmlCreatorQuenby>(driver, metrics, xml, type);
}

bool RastelScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics, QDString& xml,
                  const QDWString& type) {
  return Screen<QDViewXmlCreatorRastel>(driver, metrics, xml, type);
}

}  // namespace relay
