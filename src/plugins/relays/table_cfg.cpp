// The set-up dialogs of Quenby and Rastel. Their lists give rows of the drivers' tables.
#include "driversupport/devices/protection/quenby.h"
#include "driversupport/devices/protection/rastel.h"
#include "plugins/relays/relay_cfg.h"
#include "tools/format.h"

using namespace ui;

namespace relay {
namespace {

template <typename Driver>
class TableCfgDialog : public RelayCfgDialog {
 protected:
  using Cfg = typename Driver::CDeviceCfg;

  TableCfgDialog(const OptionsCall& call, int channels)
      : RelayCfgDialog(call, cfg_, channels), relay_(static_cast<Driver&>(call.device)) {}

  Cell AddIdentity() {
    QDWString model = TypeName();
    if (relay_.DriverType() == kReconnecting) model += L" Zel";
    return AddInformation(
        {cfg_.StNum(), cfg_.Id(), model, QDFormat(L"%.1f", cfg_.Version() / 10.0)});
  }

  Cell AddFrequency() {
    return AddBox(32129_text, [this] {
      return AddRadios(kFrequency, {}, {&Cfg::WorkHz, &Cfg::SetWorkHz},
                       {{50, L"50 Hz"}, {60, L"60 Hz"}});
    });
  }

  static Choices Polarities() { return {{0, 32885_text}, {1, 32886_text}}; }

  // `text` is one of the driver's functions that name an entry.
  template <typename Entry, typename Text>
  static Choices RowsOf(const std::vector<Entry>& table, Text text) {
    Choices choices;
    for (const Entry& entry : table) {
      QDWString words;
      choices.push_back({static_cast<int>(choices.size()), text(entry, words)});
    }
    return choices;
  }

  Choices Thresholds() const {
    return RowsOf(thresholds_, [](int milliamperes, QDWString&) {
      return milliamperes == 0 ? 32149_text : Number(milliamperes / 1000.0, -3);
    });
  }
  Choices Delays() const { return RowsOf(relay_.DelayTimeTable(), QDTableRelay::DelayTimeString); }
  static Choices Sequences(const QDTableRelay::Sequences& table) {
    return RowsOf(table, QDTableRelay::ReconnectionSequenceString);
  }

  static Choices PreAlarmLevels(bool of_main) {
    Choices choices;
    for (const int level : kPreAlarmLevels) {
      choices.push_back(
          {static_cast<int>(choices.size()), level == 0 ? 32149_text : Number(level, 0)});
    }
    if (of_main) choices.push_back({kPreAlarmOfMain, 32991_text});
    return choices;
  }

  Cfg cfg_;  // as it was read
  Driver& relay_;

 private:
  bool ReadConfiguration() override {
    if (!relay_.GetDeviceCfg(cfg_)) return false;
    thresholds_ = relay_.ThresholdCurrentTable();
    return true;
  }

  int Milliamperes(int i) const override {
    const size_t row = Value(kThreshold, i);
    return row < thresholds_.size() ? thresholds_[row] : 0;
  }

  bool WriteConfiguration() override {
    Cfg wanted = cfg_, present;
    Store(wanted);
    if (!relay_.GetDeviceCfg(present)) return false;
    PutChanges(wanted, present);
    return relay_.SetDeviceCfg(present);
  }

  std::vector<int> thresholds_;
};

class QDDeviceCfgQuenby : public TableCfgDialog<QDDriverDeviceQuenby> {
 public:
  explicit QDDeviceCfgQuenby(const OptionsCall& call)
      : TableCfgDialog(call, QDDriverDeviceQuenby::kChannels) {}

 private:
  void AddPages() override {
    constexpr int kWidth = 640;
    const auto pre_alarm = [this] {
      return AddList(kPreAlarm, 32133_text,
                     {&Cfg::PreAlarmThresholdIndex, &Cfg::SetPreAlarmThresholdIndex},
                     PreAlarmLevels(true));
    };
    BeginPage({});
    const Row above{Sized(70, AddIdentity()),
                    Column{AddBox(32137_text, pre_alarm), AddFrequency()}};
    AddChannelTabs();
    const Column left{
        AddChannelName(false),
        AddList(kThreshold, WithUnit(32887_text, L"A"),
                {&Cfg::ChannelThresholdIndex, &Cfg::SetChannelThresholdIndex}, Thresholds()),
        AddList(kDelay, 32888_text, {&Cfg::ChannelDelayIndex, &Cfg::SetChannelDelayIndex},
                Delays())};
    const Column right = cfg_.Type() == kReconnecting ? Column{AddSequence(), AddPolarity()}
                                                      : Column{AddPolarity(), AddReconnection()};
    EndFields(above, Row{Sized(40, left), right}, kWidth);
  }

  Cell AddSequence() {
    return AddList(
        kSequence, 33817_text,
        {&Cfg::ChannelReconnectionSequenceIndex, &Cfg::SetChannelReconnectionSequenceIndex},
        Sequences(relay_.ReconnectionSequenceTable()));
  }
  Cell AddPolarity() {
    return AddRadios(kPolarity, 32884_text, {&Cfg::ChannelPolarity, &Cfg::SetChannelPolarity},
                     Polarities());
  }
  Cell AddReconnection() {
    return AddCheck(kReconnection, 32136_text,
                    {&Cfg::ChannelReconnectionEnabled, &Cfg::SetChannelReconnectionEnabled});
  }

  // The first threshold switches the channel off.
  bool IsInUse(int id, int i) const override {
    const bool follows = id == kDelay || id == kPolarity || id == kSequence || id == kReconnection;
    return !follows || Value(kThreshold, i) != 0;
  }
};

class QDDeviceCfgRastel : public TableCfgDialog<QDDriverDeviceRastel> {
 public:
  explicit QDDeviceCfgRastel(const OptionsCall& call) : TableCfgDialog(call, 1) {}

 private:
  void AddPages() override {
    constexpr int kWidth = 560, kWidthWithSequences = 720;
    BeginPage({});
    std::vector<Cell> rows{AddIdentity(), AddTrip()};
    if (cfg_.HasPrealarm()) rows.push_back(AddBox(32137_text, [this] { return AddPreAlarm(); }));
    if (cfg_.HasReconnection()) {
      rows.push_back(AddBox(32953_text, [this] { return AddReconnection(); }));
    }
    EndFields(Column(std::move(rows)), cfg_.HasReconnection() ? kWidthWithSequences : kWidth);
  }

  Cell AddListBox(int id, const Words& title, const Setting& setting, const Choices& choices) {
    return AddBox(title, [&] { return AddList(id, {}, setting, choices); });
  }
  Cell AddRadioBox(int id, const Words& title, const Setting& setting, const Choices& two) {
    return AddBox(title, [&] { return AddRadios(id, {}, setting, two); });
  }

  Cell AddTrip() {
    const auto lists = [this] {
      return Row{AddListBox(kThreshold, WithUnit(32887_text, L"A"),
                            {&Cfg::FiredCurrent, &Cfg::SetFiredCurrent}, Thresholds()),
                 AddListBox(kDelay, 32888_text, {&Cfg::FiredDelay, &Cfg::SetFiredDelay}, Delays())};
    };
    if (!cfg_.HasInductivePolarity()) return Row{Sized(35, AddFrequency()), lists()};
    return Column{
        Row{AddFrequency(),
            AddRadioBox(kPolarity, 32884_text,
                        {&Cfg::InductivePolarity, &Cfg::SetInductivePolarity}, Polarities())},
        lists()};
  }

  Cell AddPreAlarm() {
    Choices delays;
    for (int row = kFirstPreAlarmDelay; const int delay : kPreAlarmDelays) {
      delays.push_back({row++, Number(delay / 1000.0, 2)});
    }
    return Row{
        Column{AddList(kPreAlarm, 32133_text, {&Cfg::PreAlarmThreshold, &Cfg::SetPreAlarmThreshold},
                       PreAlarmLevels(cfg_.HasPreAlarmMain())),
               AddRadios(kPreAlarmPolarity, 32891_text,
                         {&Cfg::PreAlarmPolarity, &Cfg::SetPreAlarmPolarity}, Polarities())},
        Column{AddList(kPreAlarmDelay, WithUnit(32890_text, L"s"),
                       {&Cfg::PreAlarmDelay, &Cfg::SetPreAlarmDelay}, delays),
               AddRadios(kPreAlarmMode, 32197_text,
                         {&Cfg::PreAlarmWorkMode, &Cfg::SetPreAlarmWorkMode},
                         {{0, 714_text}, {1, 32892_text}})}};
  }

  Cell AddReconnection() {
    const auto sequences = [this] {
      return Column{
          AddList(kSequence, 32955_text,
                  {&Cfg::ReconnectionDifferentialTime, &Cfg::SetReconnectionDifferentialTime},
                  Sequences(relay_.ReconnectionDifferentialSequenceTable())),
          AddList(kShortCircuitSequence, 32956_text,
                  {&Cfg::ReconnectionShortCircuitTime, &Cfg::SetReconnectionShortCircuitTime},
                  Sequences(relay_.ReconnectionShortCircuitSequenceTable()))};
    };
    const Choices elements =
        RowsOf(std::vector{0, 1, 2}, QDDriverDeviceRastel::ReconnectionCutElementString);
    const Column left{
        AddBox(32954_text, sequences),
        AddListBox(kCutElement, 32947_text,
                   {&Cfg::ReconnectionCutElement, &Cfg::SetReconnectionCutElement}, elements)};
    const Column right{
        AddRadioBox(kLatch, 32957_text,
                    {&Cfg::ReconnectionLatchPolarity, &Cfg::SetReconnectionLatchPolarity},
                    {{0, 32131_text}, {1, 32132_text}}),
        AddRadioBox(kWorkMode, 32197_text,
                    {&Cfg::ReconnectionWorkMode, &Cfg::SetReconnectionWorkMode},
                    {{0, 32958_text}, {1, 714_text}})};
    return Row{Sized(62, left), right};
  }
};

}  // namespace

bool SetupQuenby(const OptionsCall& call) { return Open<QDDeviceCfgQuenby>(call); }
bool SetupRastel(const OptionsCall& call) { return Open<QDDeviceCfgRastel>(call); }

}  // namespace relay
