#pragma once

#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/table_relay.h"

// Earth-leakage relay of one channel. The plain variant has a pre-alarm and the output DO1; the one
// that reconnects has the state ST and four counters.
class QDDriverDeviceRastel : public QDTableRelay {
  RUNTIME_CLASS_OF(QDDriverDeviceRastel, QDTableRelay)

  class CDeviceCfg : public QDCfgRecord {
    CFG_VALUE(uint8_t, Version, 0)
    CFG_VALUE(uint8_t, WorkHz, 0)
    // Rows of the tables of thresholds and of delays.
    CFG_VALUE(uint16_t, FiredCurrent, 0)
    CFG_VALUE(uint16_t, FiredDelay, 0)

    CFG_VALUE(bool, HasInductivePolarity, true)
    CFG_VALUE(uint8_t, InductivePolarity, 0)
    CFG_VALUE(bool, HasPrealarm, true)
    CFG_VALUE(uint8_t, PreAlarmThreshold, 0)
    CFG_VALUE(uint16_t, PreAlarmDelay, 0)
    CFG_VALUE(uint8_t, PreAlarmPolarity, 0)
    CFG_VALUE(uint8_t, PreAlarmWorkMode, 0)
    CFG_VALUE(bool, HasPreAlarmMain, false)

    CFG_VALUE(bool, HasReconnection, false)
    // Rows of the two tables of sequences.
    CFG_VALUE(uint8_t, ReconnectionDifferentialTime, 1)
    CFG_VALUE(uint8_t, ReconnectionShortCircuitTime, 2)
    CFG_VALUE(uint8_t, ReconnectionLatchPolarity, 0)
    CFG_VALUE(uint8_t, ReconnectionWorkMode, 0)
    CFG_VALUE(uint8_t, ReconnectionCutElement, 0)
  };

  QDDriverDeviceRastel();

  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;

  // What identification has found. Any thread.
  // Amperes, and a delay; none for a row that their table lacks.
  std::optional<double> Threshold() const { return ThresholdAt(threshold_index_); }
  std::optional<int> DelayTime() const { return Row(delays_, delay_index_); }
  bool ReconnectionEnabled() const { return reconnection_enabled_; }
  int CutElement() const { return cut_element_; }
  Sequences ReconnectionDifferentialSequenceTable() const { return Copy(differential_); }
  Sequences ReconnectionShortCircuitSequenceTable() const { return Copy(short_circuit_); }
  static QDWString& ReconnectionCutElementString(int element, QDWString& text);

  // From any thread but the polling one: they wait behind a progress dialog.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);
  // Only threshold and delay.
  bool SetChannelCfg(CDeviceCfg& cfg);
  // These wait without a dialog. Only threshold and delay are written.
  bool ServiceReadChannel(CDeviceCfg& cfg);
  bool ServiceWriteChannel(CDeviceCfg& cfg);

 protected:
  std::vector<int> Settings() const override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  bool WriteCommand(ModbusStation& station, unsigned variable, bool trip) override;
  bool ReadTables(ModbusStation& station) override;
  void ForgetTables() override;

 private:
  bool Reconnects() const { return driver_type_ == kReconnecting; }
  bool ReadThresholdDelayTables(ModbusStation& station);
  bool ReadSequenceTables(ModbusStation& station);
  bool ReadDeviceCfg(QDDriverConnection& connection, CDeviceCfg& cfg) const;
  bool WriteChannelCfg(QDDriverConnection& connection, const CDeviceCfg& cfg);

  std::atomic<int> threshold_index_{0}, delay_index_{0}, cut_element_{0};
  std::atomic<bool> reconnection_enabled_{true};
  Sequences differential_, short_circuit_;  // through Copy, Row and Replace
  // The rest belongs to the polling thread.
  bool tells_tables_ = true;
  int status_word_ = 0, reconnection_state_ = 0;
};
