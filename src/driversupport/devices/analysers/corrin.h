#pragma once

#include "driversupport/devices/common/cfg_fields.h"
#include "driversupport/devices/common/two_protocols.h"

// Three-phase analyser of the harmonics 1 to 50, of voltages and of currents.
class QDDriverDeviceCorrin : public QDTwoProtocols<QDModelDevice> {
  RUNTIME_CLASS_OF(QDDriverDeviceCorrin, QDModelDevice)

  static constexpr int kAlarmCard = 242;

  class CDeviceCfg : public TransformerCfg {
   public:
    CFG_VALUE(int, Card, 255)
    // The model and its firmware, two characters each.
    CFG_TEXT(Version, L"?")
    CFG_FIELD(bool, DistortionAsTHD, SetDistortion, false)
    // Of the alarm card: 0 watches the voltage, 1 the current.
    CFG_FIELDS(bool, IsAlarm, SetAlarm, 2)
    CFG_FIELDS(int, AlarmDelay, SetAlarmDelay, 2)
    CFG_FIELDS(LONG, AlarmMax, SetAlarmMax, 2)
  };

  QDDriverDeviceCorrin();

  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  // True also of a firmware that is too old; the status is then 258.
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  // Has the instrument work out its harmonics anew.
  bool UpdateArmonic(QDDriverConnection& connection);

  // From any thread but the polling one: they wait behind a progress dialog. False when the
  // instrument did not answer, or the user gave up; a record may then be filled in part.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);

 protected:
  int ReadBlock(QDDriverConnection& connection) override;
  double FieldScale(int variable) const override;
  void AddHeader(StdFileTemplate& header) const override;

 private:
  std::atomic<bool> distortion_is_thd_{true};
};
