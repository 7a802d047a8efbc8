// The screen of Ostrak and Pelmar: a box for each of the eight channels.
#include "driversupport/devices/protection/ostrak.h"
#include "plugins/relays/documents_screen.h"
#include "tools/texts/text_id.h"
#include "xmlsupport/drawn_controls.h"

using namespace screen;

namespace relay {
namespace {

class QDViewXmlCreatorLogging : public RelayScreen {
 public:
  QDViewXmlCreatorLogging(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
      : RelayScreen(driver, metrics, HasWorkModes(driver) ? kOstrakLamps : kPelmarLamps),
        relay_(static_cast<const QDLoggingRelay&>(driver)) {}

 private:
  static constexpr LampPictures kOstrakLamps{937, 935, 938, 936};
  static constexpr LampPictures kPelmarLamps{907, 905, 909, 906};
  static constexpr int kModePictures[] = {939, 940};
  static constexpr int kLockedOut = 3, kReset = 16;  // of a channel's state

  bool IsInUse(int channel) const { return relay_.ChannelType(channel - 1) != 0; }

  Piece CreateTextView() override {
    constexpr int kInARow = 4;
    if (HasWorkModes(relay_)) {
      for (const int picture : kModePictures) mode_ids_.push_back(EmbedPicture(picture));
    }
    EmbedLamps();
    Vertical view{kGap, {kLabelLine, StatusRow()}, kGap};
    for (int first = 1; first <= QDLoggingRelay::kChannels; first += kInARow) {
      Horizontal row{kGap};
      for (int n = first; n < first + kInARow; ++n) {
        row.Add({{25, IsInUse(n) ? CreateChannelBox(n) : CreateChannelOffBox(n)}, kGap});
      }
      view.Add({{50, row}, kGap});
    }
    return PaddedAcross(view.Add({{kEditLine, CreateResetRow()}, kGap}));
  }

  Piece CreateChannelOffBox(int n) const { return ChannelBox(n, Vertical{{100, UnusedNotice(n)}}); }

  Piece CreateChannelBox(int n) const {
    const Leakage leakage =
        LeakageOf(Code(L"AELI", n), relay_.ChannelThreshold(n - 1), relay_.PreAlarm());
    const Piece bar = LeakageBar(leakage, 32141_text, leakage.Text(leakage.pre_alarm));
    const Piece detected =
        Detected(Code(L"AELD", n), Code(kShowDetectedVar, n), leakage, 32295_text);
    const Piece mark = Mark(n - 1);
    const QDWString state = Code(L"ST", n);

    Vertical column{kGap};
    AddState(column, n);
    column.Add({{kLabelLine, Information(n)}});
    column.Add({50, {kLabelLine, detected}, 50, {mark ? kLabelLine : line_, mark}, kGap});
    for (const Piece& button :
         {ResetCommand({state, kReset, {kLockedOut}, 32292_text}, state, kLeft),
          TripCommand({Code(L"RFC", n), 1, {0, 1}, 32294_text}, state, kLeft),
          SetupButton(n, 32293_text)}) {
      column.Add({{kEditLine, button}, kGap});
    }
    return ChannelBox(n, Horizontal{kGap, {50, bar}, kGap, {50, column}, kGap});
  }

  // Beside the picture of a work mode, which is as large as the lamp, a small screen has no room
  // for the word: it stands below.
  void AddState(Vertical& column, int n) const {
    const Piece led = Following(Code(kLedVar, n),
                                {{kLedNormal, {Lit(kGreenLamp)}},
                                 {kLedPreAlarm, {Lit(kYellowLamp)}},
                                 {kLedTripped, {Lit(kRedLamp)}},
                                 {kLedReconnecting, {Lit(kRedLamp), Lit(kGreyLamp)}}},
                                {Lit(kGreyLamp)});
    const int align = mode_ids_.empty() ? kRight : kCenter;
    const Objects on{Said(TextId(32179_text), 0, align)}, off{Said(TextId(32180_text), 0, align)};
    const Piece state = Following(Code(L"ST", n), {{0, on}, {1, on}, {2, off}, {3, off}});
    if (mode_ids_.empty()) {
      column.Add({{led_.cy, Horizontal{{led_.cx, led}, kGap, {100, state}}}, kGap});
      return;
    }
    const QDDriverControlImage mode(mode_ids_[relay_.ChannelWorkMode(n - 1) != 0]);
    column.Add({{led_.cy, Horizontal{{led_.cx, led}, 100, {led_.cx, mode}}}, {kLabelLine, state}});
  }

  Piece Information(int n) const {
    return Following(Code(kInfoVar, n),
                     {{kInfoPreAlarm, {Said(TextId(335_text), 32297_text, kCenter)}},
                      {kInfoReconnecting, {Said(TextId(32288_text), 32298_text, kCenter)}},
                      {kInfoRemoteTrip, {Said(TextId(32287_text), 32299_text, kCenter)}}});
  }

  Piece Mark(int i) const {
    if (relay_.ChannelIsLatch(i)) return Note(TextId(32300_text), 32301_text, kCenter);
    if (relay_.ChannelHasReconnection(i)) return Note(TextId(32286_text), 32296_text, kCenter);
    return {};
  }

  Piece CreateResetRow() const {
    QDDriverControlForceValues reset;
    reset.text = TextId(32168_text);
    QDDriverControlShowLogger trips;
    trips.text = TextId(32209_text);
    trips.table = true;
    for (int n = 1; n <= QDLoggingRelay::kChannels; ++n) {
      const QDWString state = Code(L"ST", n);
      if (!IsInUse(n) || !Find(state)) continue;
      AddToResetAll(reset, state, kReset, state, kLockedOut);
      trips.variables.push_back(FullName(Code(L"HST", n)));
    }
    return Horizontal{kGap, {50, reset}, kGap, {50, trips}, kGap};
  }

  const QDLoggingRelay& relay_;
  std::vector<QDWString> mode_ids_;  // of the pictures; none without work modes
};

}  // namespace

bool LoggingScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics, QDString& xml,
                   const QDWString& type) {
  return Screen<QDViewXmlCreatorLogging>(driver, metrics, xml, type);
}

}  // namespace relay
