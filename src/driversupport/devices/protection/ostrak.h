#pragma once

#include "driversupport/devices/common/cfg_fields.h"
#include "driversupport/devices/common/leakage_relay.h"
#include "driversupport/devices/protection/ostrak_trips.h"

// Earth-leakage relay of eight channels, with a clock in local time and a log of its trips. An
// index of a channel is 0 to 7, its number 1 to 8.
class QDLoggingRelay : public QDLeakageRelay {
  RUNTIME_CLASS_OF(QDLoggingRelay, QDLeakageRelay)

  static constexpr int kChannels = 8;
  // In mA; a channel of type 2 has ten times these.
  static constexpr int kThresholds[] = {30,   50,   100,  200,  300,  400,  500,  600,
                                        700,  800,  900,  1000, 1500, 2000, 2500, 3000,
                                        3500, 4000, 4500, 5000, 5500, 6000};
  // In ms, but for the settings 1 and 2. The last one is for work mode 1 alone.
  static constexpr int kDelays[] = {1, 2, 100, 400, 800, 1000, 3000, 5000, 10000, 60000};
  static constexpr auto kDelaysOff = std::span(kDelays).subspan<2>();

  class CDeviceCfg : public QDCfgRecord {
    CFG_VALUE(uint8_t, PreAlarmRelay, 0)
    CFG_VALUE(uint32_t, PreAlarmThreshold, 0)
    CFG_VALUE(uint32_t, Version, 0)
    CFG_VALUE(uint8_t, WorkHz, 0)
    CFG_VALUE(int, UserCurrent, 0)
    CFG_VALUE(int, UserDelay, 0)
    CFG_FIELDS(int, ChannelType, SetChannelType, kChannels)
    CFG_FIELDS(int, ChannelThreshold, SetChannelThreshold, kChannels)
    CFG_FIELDS(int, ChannelDelay, SetChannelDelay, kChannels)
    CFG_FIELDS(int, ChannelRelay, SetChannelRelay, kChannels)

    // Without it the reconnection is not written.
    CFG_FIELD(bool, NeedSendReconnection, SendReconnection, false)
    CFG_VALUE(uint8_t, ReconnectionEnabled, 0)
    CFG_FIELDS(int, ChannelReconnectionTime, SetChannelReconnectionTime, kChannels)
    CFG_FIELDS(int, ChannelReconnectionNumber, SetChannelReconnectionNumber, kChannels)
    CFG_FIELDS(int, ChannelReconnectionType, SetChannelReconnectionType, kChannels)

    // Only of a relay with work modes.
    CFG_VALUE(int, RelayThreshold, 0)
    CFG_FIELDS(int, ChannelDelayOFF, SetChannelDelayOFF, kChannels)
    CFG_FIELDS(int, ChannelWorkMode, SetChannelWorkMode, kChannels)
    // Those of each work mode as they were read; ChannelDelay is that of the present one.
    CFG_FIELDS(int, ChannelFirstModeDelay, SetChannelFirstModeDelay, kChannels)
    CFG_FIELDS(int, ChannelSecondModeDelay, SetChannelSecondModeDelay, kChannels)
    CFG_FIELDS(int, ChannelLatch, SetChannelLatch, kChannels)
    CFG_FIELDS(int, ChannelRelayDetection, SetChannelRelayDetection, kChannels)
  };

  class CChannelCfg {
   public:
    explicit CChannelCfg(int number) : channel_(number) {}
    int Channel() const { return channel_; }
    CFG_VALUE(int, Type, 0)
    CFG_VALUE(int, Threshold, 0)
    CFG_VALUE(int, Delay, 0)
    CFG_VALUE(int, Relay, 0)
    CFG_VALUE(int, ReconnectionTime, 0)
    CFG_VALUE(int, ReconnectionNumber, 0)
    CFG_VALUE(int, ReconnectionType, 0)
    CFG_VALUE(int, UserCurrent, 0)
    CFG_VALUE(int, UserDelay, 0)
    // Only of a relay with work modes.
    CFG_VALUE(int, DelayOFF, 0)
    CFG_VALUE(int, WorkMode, 0)
    CFG_VALUE(int, Latch, 0)
    CFG_VALUE(int, RelayDetection, 0)

   private:
    int channel_;
  };

  ~QDLoggingRelay() override { trips_.SaveEvents(); }

  using QDLeakageRelay::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  bool TakesValue(unsigned index, double number) override;
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;

  // What identification has found, by the channel's index. Any thread.
  bool HasReconnection() const { return has_reconnection_; }
  double PreAlarm() const { return pre_alarm_; }
  // 0: the channel is absent.
  int ChannelType(int i) const { return found_.at(i).type; }
  double ChannelThreshold(int i) const { return found_.at(i).milliamperes * 0.001; }
  int ChannelWorkMode(int i) const { return found_.at(i).work_mode; }
  bool ChannelHasReconnection(int i) const {
    return ChannelWorkMode(i) == 0 && found_[i].reconnects;
  }
  bool ChannelIsLatch(int i) const { return ChannelWorkMode(i) == 1 && found_[i].latch; }

  // With the next poll that the relay answers. Any thread.
  void ResetAllChannels() { reset_all_ = true; }

  // From any thread but the polling one: they wait behind a progress dialog. After a write the
  // relay is identified again. Of a channel only the threshold and the delays are written.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);
  bool GetChannelCfg(CChannelCfg& cfg);
  bool SetChannelCfg(CChannelCfg& cfg);
  // These wait without a dialog. The write refuses values that the channel does not offer.
  bool ServiceReadChannel(CChannelCfg& cfg);
  bool ServiceWriteChannel(CChannelCfg& cfg);
  bool SendDeviceClock();

 protected:
  struct Variant {
    int lowest_version;  // 0: any
    int attempts;
    bool has_work_modes;
  };
  QDLoggingRelay(const ModelTables& tables, const Variant& variant);

  void WriteForcedOutputs(QDDriverConnection& connection) override;
  std::vector<int> Settings() const override;
  bool SkipsBlock(int block) const override;
  int ReadBlock(QDDriverConnection& connection) override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  bool EndCycle(QDDriverConnection& connection, int& status) override;

 private:
  struct FoundChannel {
    std::atomic<int> type{0}, milliamperes{0}, work_mode{0};
    std::atomic<bool> reconnects{false}, latch{false};
  };

  void TakeChannel(int i, int type, int threshold);
  // Tries the writes so many times within an edit sequence, which a failure abandons. True once the
  // relay has taken them over. It cannot tell so where it leaves its station or its speed by them.
  bool Edit(QDDriverConnection& connection, int tries,
            const std::function<bool(ModbusStation&)>& writes, bool moves = false);
  bool ReadChannelCfg(ModbusStation& station, CChannelCfg& cfg) const;
  bool WriteChannelCfg(QDDriverConnection& connection, const CChannelCfg& cfg, int work_mode);
  // What the channel has at present may stay, though no list holds it.
  bool Offers(const CChannelCfg& cfg, const CChannelCfg& present) const;

  const Variant variant_;
  bool edit_refused_ = false;  // by the relay, in the last Edit that failed
  TripLog trips_;
  std::array<FoundChannel, kChannels> found_;
  std::atomic<bool> has_reconnection_{false}, reset_all_{false};
  std::atomic<int> pre_alarm_{0};
  std::atomic<int> user_current_{-1}, user_delay_{-1};  // -1: not read
};

class QDDriverDeviceOstrak : public QDLoggingRelay {
  RUNTIME_CLASS_OF(QDDriverDeviceOstrak, QDLoggingRelay)
  QDDriverDeviceOstrak();
};

// It has no work modes: its channels are all in mode 0.
class QDDriverDevicePelmar : public QDLoggingRelay {
  RUNTIME_CLASS_OF(QDDriverDevicePelmar, QDLoggingRelay)
  QDDriverDevicePelmar();
};
