#pragma once

#include "driversupport/devices/common/cfg_fields.h"
#include "driversupport/devices/common/table_relay.h"

// Earth-leakage relay of four channels. An index of a channel is 0 to 3, its number 1 to 4.
class QDDriverDeviceQuenby : public QDTableRelay {
  RUNTIME_CLASS_OF(QDDriverDeviceQuenby, QDTableRelay)

  static constexpr int kChannels = 4;

  class CDeviceCfg : public QDCfgRecord {
    CFG_VALUE(uint8_t, Type, 255)
    CFG_VALUE(uint8_t, Version, 0)
    CFG_VALUE(uint8_t, WorkHz, 0)
    CFG_VALUE(uint8_t, PreAlarmThresholdIndex, 0)
    CFG_FIELDS(uint8_t, ChannelThresholdIndex, SetChannelThresholdIndex, kChannels)
    CFG_FIELDS(uint8_t, ChannelDelayIndex, SetChannelDelayIndex, kChannels)
    CFG_FIELDS(uint8_t, ChannelReconnectionEnabled, SetChannelReconnectionEnabled, kChannels)
    CFG_FIELDS(uint8_t, ChannelReconnectionSequenceIndex, SetChannelReconnectionSequenceIndex,
               kChannels)
    CFG_FIELDS(uint8_t, ChannelPolarity, SetChannelPolarity, kChannels)
  };

  class CChannelCfg {
   public:
    explicit CChannelCfg(int number) : channel_(number) {}
    int Channel() const { return channel_; }
    CFG_VALUE(uint8_t, Type, 255)
    CFG_VALUE(uint8_t, ThresholdIndex, 0)
    CFG_VALUE(uint8_t, DelayIndex, 0)
    CFG_VALUE(bool, ReconnectionEnabled, false)
    CFG_VALUE(uint8_t, ReconnectionSequenceIndex, 0)
    CFG_VALUE(uint8_t, Polarity, 0)

   private:
    int channel_;
  };

  QDDriverDeviceQuenby();

  bool ReadVersion(QDDriverConnection& connection, bool probe) override;

  // What identification has found, by the channel's index. Any thread.
  // Amperes, and a delay; none for a row that their table lacks.
  std::optional<double> Threshold(int channel) const;
  std::optional<int> DelayTime(int channel) const;
  bool ChannelReconnectionEnabled(int channel) const;
  int ChannelReconnectionSequenceIndex(int channel) const;
  // Empty unless the relay reconnects.
  Sequences ReconnectionSequenceTable() const { return Copy(sequences_); }

  // From any thread but the polling one: they wait behind a progress dialog.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);
  // These wait without one. Only threshold and delay are written, and only rows of the tables.
  bool ServiceReadChannel(CChannelCfg& cfg);
  bool ServiceWriteChannel(CChannelCfg& cfg);

 protected:
  std::vector<int> Settings() const override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  bool WriteCommand(ModbusStation& station, unsigned variable, bool trip) override;
  bool ReadTables(ModbusStation& station) override;
  void ForgetTables() override;

 private:
  CDeviceCfg identified_;  // these two: through Copy, Row and Replace
  Sequences sequences_;
  // The rest belongs to the polling thread.
  Sequences arrived_ = Sequences(1);  // of the relay's sequences, until all have
  int status_word_ = 0;
};
