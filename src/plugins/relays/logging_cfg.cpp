// The set-up dialog of Ostrak and Pelmar.
#include "driversupport/devices/protection/ostrak.h"
#include "platform/ui/message_box.h"
#include "plugins/relays/relay_cfg.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace relay {
namespace {

using Cfg = QDLoggingRelay::CDeviceCfg;

constexpr int kChannels = QDLoggingRelay::kChannels;
// In a list of thresholds or delays: the relay's user current, or its user delay.
constexpr int kUser = -1;
constexpr int kFirstDelay = QDLoggingRelay::kDelays[0];
// Of the user values, in mA and ms.
constexpr int kMostCurrent = 60000, kShortestDelay = 20;

int TimesOf(int type) { return type == 2 ? 10 : 1; }
int LongestDelay(int work_mode) { return DelaysOf(work_mode).back(); }

class QDDeviceCfgLogging : public RelayCfgDialog {
 public:
  explicit QDDeviceCfgLogging(const OptionsCall& call)
      : RelayCfgDialog(call, cfg_, kChannels),
        relay_(static_cast<QDLoggingRelay&>(call.device)),
        has_modes_(HasWorkModes(relay_)) {
    OnClick(kSendClock, &QDDeviceCfgLogging::OnSendClock);
  }

 private:
  // What the relay had or the user has chosen since. Another type or work mode always starts from
  // it, so the way there and back changes nothing.
  struct Wanted {
    int type;  // for which the threshold is meant
    int threshold, delay;
  };

  bool ReadConfiguration() override { return relay_.GetDeviceCfg(cfg_); }

  void AddPages() override {
    constexpr int kWidth = 760;
    BeginPage({});
    const Cell information = AddInformation(
        {cfg_.StNum(), cfg_.Id(), TypeName(), QDFormat(L"%.2f", cfg_.Version() / 100.0)});
    const Cell settings = AddRelaySettings();
    AddChannelTabs();
    const Cell channel = has_modes_ ? AddOstrakChannel() : AddPelmarChannel();
    for (int i = 0; i < kChannels; ++i) FindUserValues(i);
    EndFields(Column{information, settings}, channel, kWidth);
  }

  static Choices Contacts() { return {{0, 32131_text}, {1, 32132_text}}; }

  Cell AddRelaySettings() {
    if (!has_modes_) return Row{Sized(35, AddGeneral()), Sized(35, AddPreAlarm()), AddUserValues()};
    const auto threshold = [this] {
      const Setting setting(&Cfg::RelayThreshold, &Cfg::SetRelayThreshold);
      return Row{25, Sized(50, AddNumber(kRelayThreshold, {}, setting, 3)), 25};
    };
    return Row{Sized(30, AddPreAlarm()), Sized(30, AddUserValues()),
               Column{AddGeneral(), AddBox(32211_text, threshold)}};
  }

  Cell AddGeneral() {
    static constexpr Control kClock[] = {{kSendClock, kImageButton, Text(32920), {.image = 156}}};
    return AddBox(825_text, [this] {
      const Cell reconnection = AddCheck(kReconnection, 32136_text,
                                         {&Cfg::ReconnectionEnabled, &Cfg::SetReconnectionEnabled});
      Add(kClock);
      return Column{reconnection, Put(kSendClock)};
    });
  }

  Cell AddPreAlarm() {
    Choices levels;
    for (int level = 50; level <= 100; level += 10) levels.push_back({level, Number(level, 0)});
    return AddBox(32137_text, [&] {
      return Column{AddRadios(kPreAlarmPolarity, 32130_text,
                              {&Cfg::PreAlarmRelay, &Cfg::SetPreAlarmRelay}, Contacts()),
                    AddList(kPreAlarm, 32133_text,
                            {&Cfg::PreAlarmThreshold, &Cfg::SetPreAlarmThreshold}, levels)};
    });
  }

  Cell AddUserValues() {
    return AddBox(32170_text, [this] {
      return Column{AddNumber(kUserCurrent, WithUnit(126_text, L"A"),
                              {&Cfg::UserCurrent, &Cfg::SetUserCurrent}, 5, true),
                    AddNumber(kUserDelay, WithUnit(32139_text, L"s"),
                              {&Cfg::UserDelay, &Cfg::SetUserDelay}, 5, true)};
    });
  }

  Cell AddPelmarChannel() {
    return Row{Column{AddChannelName(true), AddType(), AddThreshold(), AddDelay()},
               Column{AddOutput(), AddReconnection()}};
  }

  Cell AddOstrakChannel() {
    return Row{
        Column{AddChannelName(true), AddType(),
               AddRadios(kWorkMode, 32197_text, {&Cfg::ChannelWorkMode, &Cfg::SetChannelWorkMode},
                         {{0, 32212_text}, {1, 32213_text}}),
               AddOutput()},
        Column{AddThreshold(), AddDelay(),
               AddList(kDelayOff, WithUnit(32223_text, L"s"),
                       {&Cfg::ChannelDelayOFF, &Cfg::SetChannelDelayOFF},
                       Delays(QDLoggingRelay::kDelaysOff)),
               AddRadios(kLatch, 32214_text, {&Cfg::ChannelLatch, &Cfg::SetChannelLatch},
                         {{0, 32215_text}, {1, 32216_text}})},
        Column{AddRadios(kDetection, 32220_text,
                         {&Cfg::ChannelRelayDetection, &Cfg::SetChannelRelayDetection},
                         {{0, 32221_text}, {1, 32222_text}}),
               AddReconnection()}};
  }

  Cell AddType() {
    return AddList(kType, 32140_text, {&Cfg::ChannelType, &Cfg::SetChannelType},
                   {{0, 32149_text}, {1, 32184_text}, {2, 32185_text}});
  }
  Cell AddThreshold() {
    return AddList(kThreshold, WithUnit(32141_text, L"A"),
                   {&Cfg::ChannelThreshold, &Cfg::SetChannelThreshold});
  }
  Cell AddDelay() {
    return AddList(kDelay, WithUnit(32139_text, L"s"), {&Cfg::ChannelDelay, &Cfg::SetChannelDelay});
  }
  Cell AddOutput() {
    return AddRadios(kPolarity, 32142_text, {&Cfg::ChannelRelay, &Cfg::SetChannelRelay},
                     Contacts());
  }

  Cell AddReconnection() {
    return Column{
        AddNumber(kReconnectionNumber, 32144_text,
                  {&Cfg::ChannelReconnectionNumber, &Cfg::SetChannelReconnectionNumber}, 2),
        AddNumber(kReconnectionTime, 32143_text,
                  {&Cfg::ChannelReconnectionTime, &Cfg::SetChannelReconnectionTime}, 3),
        AddRadios(kReconnectionType, 32145_text,
                  {&Cfg::ChannelReconnectionType, &Cfg::SetChannelReconnectionType},
                  {{0, 714_text}, {1, 32146_text}})};
  }

  int WorkMode(int i) const { return has_modes_ ? Value(kWorkMode, i) : 0; }
  int Milliamperes(int i) const override {
    return Value(Value(kThreshold, i) == kUser ? kUserCurrent : kThreshold, i);
  }

  bool IsInUse(int id, int i) const override {
    const bool on = Value(kType, i) != 0;
    switch (id) {
      case kWorkMode:
      case kThreshold:
      case kDelay:
      case kPolarity:
        return on;
      case kReconnectionTime:
      case kReconnectionNumber:
      case kReconnectionType:
        return on && WorkMode(i) == 0 && Value(kReconnection);
      case kLatch:
      case kDetection:
      case kDelayOff:
        return on && WorkMode(i) == 1;
      default:
        return true;
    }
  }

  static Choices Delays(std::span<const int> delays) {
    Choices choices;
    for (const int delay : delays) {
      choices.push_back({delay, DelayName(delay) ? DelayName(delay) : Number(delay / 1000.0, -1)});
    }
    choices.push_back({kUser, 32159_text});
    return choices;
  }

  Choices ChoicesOf(int id, int i) const override {
    if (id == kDelay) return Delays(DelaysOf(WorkMode(i)));
    if (id != kThreshold) return RelayCfgDialog::ChoicesOf(id, i);
    Choices choices;
    for (const int entry : QDLoggingRelay::kThresholds) {
      const int milliamperes = entry * times_[i];
      choices.push_back({milliamperes, Number(milliamperes / 1000.0, -2)});
    }
    choices.push_back({kUser, 32159_text});
    return choices;
  }

  // The relay holds a user value as a copy.
  void FindUserValues(int i) {
    times_[i] = TimesOf(Value(kType, i));
    const auto find = [&](int id, int user) {
      if (!Offers(id, i, Value(id, i)) && Value(id, i) == user) Reinterpret(id, i, kUser);
    };
    find(kThreshold, cfg_.UserCurrent());
    find(kDelay, cfg_.UserDelay());
    if (has_modes_) find(kDelayOff, cfg_.UserDelay());
    wanted_[i] = {Value(kType, i), Value(kThreshold, i), Value(kDelay, i)};
  }

  void OnChanged(int id, int before) override {
    const int i = ShownChannel();
    Wanted& wanted = wanted_[i];
    if (id == kThreshold) {
      wanted.type = Value(kType, i);
      wanted.threshold = Value(kThreshold, i);
    }
    if (id == kThreshold || id == kDelay) {
      wanted.delay = ProtectsPeople(Milliamperes(i)) ? kFirstDelay : Value(kDelay, i);
    }
    if ((id == kType || id == kWorkMode) && Value(id, i) != before && Value(kType, i) != 0) {
      times_[i] = TimesOf(Value(kType, i));
      SetValue(kThreshold, i, ThresholdInRange(i));
      SetValue(kDelay, i, AllowsWantedDelay(i) ? wanted.delay : kFirstDelay);
      // A channel that had no use for its off delay may hold one that the relay does not know.
      const bool had_use = ValueRead(kType, i) != 0 && has_modes_ && ValueRead(kWorkMode, i) == 1;
      if (!had_use && IsInUse(kDelayOff, i) && !Offers(kDelayOff, i, Value(kDelayOff, i))) {
        SetValue(kDelayOff, i, QDLoggingRelay::kDelaysOff[0]);
      }
    }
  }

  // In the other range 0.2 A becomes 2 A. A channel that was off tells no range, and keeps its
  // current. What the range cannot hold becomes its lowest.
  int ThresholdInRange(int i) const {
    const int type = wanted_[i].type, threshold = wanted_[i].threshold;
    if (threshold == kUser || type == Value(kType, i)) return threshold;
    const std::span<const int> rows = QDLoggingRelay::kThresholds;
    for (const int row : rows) {
      if (type != 0 && row * TimesOf(type) == threshold) return row * times_[i];
    }
    // In the high range a value that no row holds would count tenfold.
    const bool fits = times_[i] == 1 ? threshold >= rows.front() && threshold <= rows.back()
                                     : Offers(kThreshold, i, threshold);
    return fits ? threshold : rows.front() * times_[i];
  }

  bool AllowsWantedDelay(int i) const {
    if (ProtectsPeople(Milliamperes(i))) return false;
    const int delay = wanted_[i].delay;
    return delay == kUser || (delay > 0 && delay <= LongestDelay(WorkMode(i)));
  }

  bool IsValid() override {
    if (!RelayCfgDialog::IsValid() || !CheckUserValues()) return false;
    if (has_modes_ && IsTouched(kRelayThreshold) &&
        (TextOf(kRelayThreshold).IsEmpty() || Value(kRelayThreshold) > 100)) {
      return Refuse(kRelayThreshold, 32225_text);
    }
    for (int i = 0; i < kChannels; ++i) {
      if (TextOf(kChannelName, i).IsEmpty()) {
        return RefuseChannel(kChannelName, i, {32161_text, i + 1});
      }
      if (!CheckUseOfUserValues(i) || !CheckReconnection(i)) return false;
    }
    return true;
  }

  bool CheckUserValues() {
    return (!IsTouched(kUserCurrent) || CheckUserCurrent()) &&
           (!IsTouched(kUserDelay) || CheckUserDelay());
  }

  bool CheckUserCurrent() {
    constexpr int kDecimals = 2;
    if (TextOf(kUserCurrent).IsEmpty()) return Refuse(kUserCurrent, 32157_text);
    if (!IsValidNumber(TextOf(kUserCurrent), kDecimals)) {
      return Refuse(kUserCurrent, QDFormat(L"%s\n\n%s", Words(32153_text).text.Text(),
                                           Words(551_text, kDecimals).text.Text()));
    }
    return (Value(kUserCurrent) >= 0 && Value(kUserCurrent) <= kMostCurrent) ||
           Refuse(kUserCurrent, 32153_text);
  }

  bool CheckUserDelay() {
    if (TextOf(kUserDelay).IsEmpty()) return Refuse(kUserDelay, 32158_text);
    const int delay = Value(kUserDelay), longest = LongestDelay(has_modes_);
    if (!IsValidNumber(TextOf(kUserDelay), -1) ||
        (delay != 0 && (delay < kShortestDelay || delay > longest))) {
      return Refuse(kUserDelay, {32154_text, longest / 1000});
    }
    return true;
  }

  // To another type or work mode.
  bool IsMoved(int i) const {
    return IsTouched(kType, i) || (has_modes_ && IsTouched(kWorkMode, i));
  }

  bool CheckUseOfUserValues(int i) {
    // What the relay uses already is judged only when something of it was changed.
    const auto uses = [&](int id) {
      const int user = id == kThreshold ? kUserCurrent : kUserDelay;
      return IsInUse(id, i) && Value(id, i) == kUser &&
             (IsMoved(i) || IsTouched(id, i) || IsTouched(user));
    };
    const int current = Value(kUserCurrent), delay = Value(kUserDelay);
    const int lowest = QDLoggingRelay::kThresholds[0] * times_[i];
    const int highest = std::span(QDLoggingRelay::kThresholds).back() * times_[i];
    if (uses(kThreshold) && (current < lowest || current > highest)) {
      return RefuseChannel(
          kUserCurrent, i,
          QDFormat(Words(32160_text).text.Text(), i + 1, Number(lowest / 1000.0, -2).text.Text(),
                   Number(highest / 1000.0, 0).text.Text()));
    }
    if ((uses(kThreshold) || uses(kDelay)) && ProtectsPeople(Milliamperes(i)) &&
        Value(kDelay, i) != kFirstDelay) {
      return RefuseChannel(kDelay, i, {64050_text, i + 1});
    }
    const int longest = LongestDelay(WorkMode(i));
    if (has_modes_ && uses(kDelay) && (delay == 0 || delay > longest)) {
      return RefuseChannel(kUserDelay, i,
                           QDFormat(Words(32224_text).text.Text(), i + 1, longest / 1000));
    }
    if (delay == 0 && (uses(kDelay) || uses(kDelayOff))) {
      return RefuseChannel(kUserDelay, i, {32204_text, i + 1});
    }
    return true;
  }

  bool CheckReconnection(int i) {
    constexpr struct {
      int id, lowest, highest, if_empty, if_outside;
    } kChecks[] = {{kReconnectionTime, 1, 900, 32155_text, 32151_text},
                   {kReconnectionNumber, 0, 10, 32156_text, 32152_text}};
    for (const auto& [id, lowest, highest, if_empty, if_outside] : kChecks) {
      if (!IsTouched(id, i)) continue;
      if (TextOf(id, i).IsEmpty()) return RefuseChannel(id, i, {if_empty, i + 1});
      if (Value(id, i) < lowest || Value(id, i) > highest) {
        return RefuseChannel(id, i, {if_outside, i + 1});
      }
    }
    return true;
  }

  bool IsReconnectionChanged() const {
    return IsChanged(kReconnection) || IsChanged(kReconnectionTime) ||
           IsChanged(kReconnectionNumber) || IsChanged(kReconnectionType);
  }

  bool MayWrite() override {
    if (!IsReconnectionChanged()) return true;
    if (!Confirm(this, 32205_text)) return false;
    if (Value(kReconnection) && !ValueRead(kReconnection)) {
      AfxMessageBox(32162_text, MB_ICONWARNING, this);
    }
    return true;
  }

  bool WriteConfiguration() override {
    Cfg wanted = cfg_, cfg;
    Store(wanted);
    for (int i = 0; i < kChannels; ++i) {
      if (wanted.ChannelThreshold(i) == kUser) wanted.SetChannelThreshold(i, wanted.UserCurrent());
      if (wanted.ChannelDelay(i) == kUser) wanted.SetChannelDelay(i, wanted.UserDelay());
      if (wanted.ChannelDelayOFF(i) == kUser) wanted.SetChannelDelayOFF(i, wanted.UserDelay());
    }
    if (!relay_.GetDeviceCfg(cfg)) return false;
    PutChanges(wanted, cfg);
    for (int i = 0; i < kChannels; ++i) {
      const int threshold = wanted.ChannelThreshold(i);
      if (ProtectsPeople(threshold) && (IsMoved(i) || threshold != cfg_.ChannelThreshold(i))) {
        // Also for who changes the work mode at the relay.
        cfg.SetChannelFirstModeDelay(i, kFirstDelay);
        cfg.SetChannelSecondModeDelay(i, kFirstDelay);
      }
    }
    cfg.SendReconnection(IsReconnectionChanged());
    return relay_.SetDeviceCfg(cfg);
  }

  void OnSendClock() {
    SendClock([this] { return relay_.SendDeviceClock(); });
  }

  Cfg cfg_;  // as it was read
  QDLoggingRelay& relay_;
  const bool has_modes_;
  // What each channel's list of thresholds is multiplied by. Switching it off changes nothing.
  std::array<int, kChannels> times_{};
  std::array<Wanted, kChannels> wanted_{};
};

}  // namespace

bool SetupLoggingRelay(const OptionsCall& call) { return Open<QDDeviceCfgLogging>(call); }

}  // namespace relay
