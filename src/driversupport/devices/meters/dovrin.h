#pragma once

#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/model_device.h"

// A device that reconnects its circuit by itself. Forcing its state "ST" sends one of two commands.
// It keeps no history.
class QDDriverDeviceDovrin : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceDovrin, QDModelDevice)

  // The driver fills in none of the three numbers.
  class CDeviceCfg : public QDVersionRecord {
    CFG_VALUE(int, ReconnectionCounter, 0)
    CFG_VALUE(int, ReconnectionNumber, 0)
    CFG_VALUE(int, ReconnectionTime, 0)
  };

  QDDriverDeviceDovrin();

  // Asked about forcing, it answers for "ST" alone.
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  bool TakesValue(unsigned index, double number) override;
  bool CanSetBaudRate() const override { return false; }
  // The station number alone.
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;

  // From any thread but the polling one: waits behind a progress dialog.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  // The device has nothing to write.
  bool SetDeviceCfg(CDeviceCfg&) { return true; }

 protected:
  void WriteForcedOutputs(QDDriverConnection& connection) override;
};
