#pragma once

#include "driversupport/devices/common/leakage_relay.h"
#include "plugins/relays/channels.h"
#include "usrsupport/setup_dialog.h"

namespace relay {

// A value of a driver's set-up record, of the relay or by the index of a channel.
struct Setting {
  template <typename Cfg, typename T>
  Setting(T (Cfg::*getter)() const, void (Cfg::*setter)(T))
      : get([=](const QDCfgRecord& cfg, int) { return (static_cast<const Cfg&>(cfg).*getter)(); }),
        set([=](QDCfgRecord& cfg, int, int value) {
          (static_cast<Cfg&>(cfg).*setter)(static_cast<T>(value));
        }) {}
  template <typename Cfg, typename T>
  Setting(T (Cfg::*getter)(int) const, void (Cfg::*setter)(int, T))
      : get([=](const QDCfgRecord& cfg, int i) {
          return (static_cast<const Cfg&>(cfg).*getter)(i);
        }),
        set([=](QDCfgRecord& cfg, int i, int value) {
          (static_cast<Cfg&>(cfg).*setter)(i, static_cast<T>(value));
        }),
        of_channel(true) {}

  std::function<int(const QDCfgRecord&, int)> get;
  std::function<void(QDCfgRecord&, int, int)> set;
  bool of_channel = false;
};

// The frame of the relays' set-up dialogs. Each field stands for one value of the record; those of
// the channels show the channel whose tab is chosen. What the user leaves alone goes back to the
// relay as it was read, also a value that its field does not offer: a list shows that as "? (250)".
class RelayCfgDialog : public DeviceSetupDialog {
 public:
  // The ids of all models' fields. The second of two radio buttons follows the first.
  enum {
    kChannelTabs = 5100,
    kChannelName,
    kType,
    kThreshold,
    kDelay,
    kDelayOff,
    kPreAlarm,
    kPreAlarmDelay,
    kUserCurrent,
    kUserDelay,
    kRelayThreshold,
    kReconnection,
    kReconnectionTime,
    kReconnectionNumber,
    kSequence,
    kShortCircuitSequence,
    kCutElement,
    kSendClock,
    kFrequency = 5200,
    kPolarity = kFrequency + 2,
    kPreAlarmPolarity = kPolarity + 2,
    kPreAlarmMode = kPreAlarmPolarity + 2,
    kWorkMode = kPreAlarmMode + 2,
    kLatch = kWorkMode + 2,
    kDetection = kLatch + 2,
    kReconnectionType = kDetection + 2,
  };

 protected:
  struct Choice {
    int value;
    Words text;
  };
  using Choices = std::vector<Choice>;

  // `read` is the derived class's record, filled before the pages are added.
  RelayCfgDialog(const OptionsCall& call, QDCfgRecord& read, int channels);

  // What a model tells; `i` is the index of a channel.

  // A field that is not in use is grey, and its value stays as it was read.
  virtual bool IsInUse(int /*id*/, int /*i*/) const { return true; }
  virtual int Milliamperes(int i) const = 0;  // of the chosen threshold
  // For lists that depend on other fields.
  virtual Choices ChoicesOf(int id, int i) const;
  // The user has changed a list or a button of the shown channel, or of the relay.
  virtual void OnChanged(int /*id*/, int /*before*/) {}

  // Fields. An empty caption gives no label.

  ui::Cell AddList(int id, const Words& caption, const Setting& setting, Choices choices = {});
  ui::Cell AddRadios(int id, const Words& caption, const Setting& setting, const Choices& two);
  ui::Cell AddCheck(int id, const Words& caption, const Setting& setting);
  // With `thousandths` the user sees amperes and seconds of a value in mA and ms.
  ui::Cell AddNumber(int id, const Words& caption, const Setting& setting, int limit,
                     bool thousandths = false);
  // The channels' descriptions, which the device's node keeps. With `named`, those that have none
  // begin with their usual name.
  ui::Cell AddChannelName(bool named);
  // A group box around cells that are made by `content`.
  ui::Cell AddBox(const Words& title, const std::function<ui::Cell()>& content);
  // Between the relay's fields and the channels'.
  void AddChannelTabs();
  // In place of EndPage.
  void EndFields(const ui::Cell& relay, int width);
  void EndFields(const ui::Cell& relay, const ui::Cell& channel, int width);

  static Words Number(double value, int decimals);

  // Values

  int Value(int id, int i = 0) const { return EntryOf(id, i).value; }
  int ValueRead(int id, int i = 0) const { return EntryOf(id, i).read; }
  const QDWString& TextOf(int id, int i = 0) const { return EntryOf(id, i).text; }
  void SetValue(int id, int i, int value) { EntryOf(id, i).value = value; }
  // Before the field is shown: that is what the value read means.
  void Reinterpret(int id, int i, int value);
  // In any channel where it is in use.
  bool IsChanged(int id) const;
  // Whether it is for us to judge: in use, and not as the relay already used it.
  bool IsTouched(int id, int i = 0) const;
  bool Offers(int id, int i, int value) const;
  int ShownChannel() const { return channel_; }

  // Takes what was typed. A model's own checks follow it.
  bool IsValid() override;
  // Refuses on the tab of that channel.
  bool RefuseChannel(int id, int i, const Words& message);
  // Puts the values that are in use into a copy of the record read.
  void Store(QDCfgRecord& cfg) const;
  // Into the relay's record of this moment: what the user has changed of the one read. What
  // somebody has set at the relay's keys meanwhile stays.
  void PutChanges(const QDCfgRecord& wanted, QDCfgRecord& present);

 private:
  enum Kind { kList, kRadios, kCheck, kNumber, kThousandths, kText };
  struct Entry {
    int read = 0, value = 0;
    QDWString text = {}, text_read = {};  // of what is typed
    bool was_in_use = false;
    bool was_sent = false;  // so the relay may have it, though the user has gone back since
  };
  struct SetupField {
    Kind kind;
    std::optional<Setting> setting;
    Choices choices;
    std::vector<int> controls = {};
    std::vector<Entry> entries = {};  // one, or one a channel
  };

  Change IsModified() override;
  void KeepInDevice() override;

  ui::Cell AddField(int id, const Words& caption, SetupField field,
                    std::initializer_list<ui::Control> controls);
  const Entry& EntryOf(int id, int i) const;
  Entry& EntryOf(int id, int i);
  bool NeedsFirstDelay() const { return ProtectsPeople(Milliamperes(channel_)); }
  void BeginUse();
  void KeepTexts();
  void ShowFields();
  void ShowList(int id);
  void OnField(int id);
  void TurnTo(int i);
  void OnChannelTab(const ui::Notice& notice) { TurnTo(notice.item); }

  QDLeakageRelay& relay_;
  const QDCfgRecord& read_;
  const int channels_;
  int channel_ = 0;                   // the index of the one shown
  std::map<int, SetupField> fields_;  // by id
};

// What the models have behind the Device button.
bool SetupLoggingRelay(const OptionsCall& call);
bool SetupQuenby(const OptionsCall& call);
bool SetupRastel(const OptionsCall& call);

}  // namespace relay
