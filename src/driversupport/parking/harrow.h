#pragma once

#include "driversupport/parking/display.h"

// A display of one number. From firmware 1.4 on its set-up has "brightness", with "value",
// "minValue" and "maxValue".
class QDDriverDeviceHarrow : public QDParkingDisplay {
  RUNTIME_CLASS_OF(QDDriverDeviceHarrow, QDParkingDisplay)

  enum ModelCode { kHarrock = 2, kHarrowin = 30, kHarrowel = 45, kHarrune = 46 };

  QDDriverDeviceHarrow();

  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  // Polls, then sends the free places if it may show others.
  int Work(QDDriverConnection& connection) override;
  bool CanSetBaudRate() const override;
  bool SetDeviceCfg(const QDDeviceCfg& cfg) override;

 protected:
  bool ReadDeviceCfg(BusStation& station, int model, int firmware, XmlNode& root,
                     QDProgress& progress) override;

 private:
  static Family TheFamily();
  // The largest that the model can show.
  int LargestNumber() const;
  void WorkForceVariables(QDDriverConnection& connection);

  DWORD told_at_ = 0;  // ticks; the polling thread's
};
