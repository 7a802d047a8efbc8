#pragma once

#include "driversupport/devices/common/model_device.h"

// Single-phase meter with maxima, an energy counter and one output that can be an alarm.
class QDDriverDeviceTamrik : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceTamrik, QDModelDevice)

  // The meter's set-up, as its dialog shows it.
  class CDeviceCfg {
   public:
    virtual ~CDeviceCfg() = default;

    int Model() const { return model_; }
    void SetModel(int model) { model_ = model; }
    int Version() const { return version_; }
    void SetVersion(int version) { version_ = version; }
    int NumSerie() const { return serial_number_; }
    void SetNumSerie(int number) { serial_number_ = number; }
    int InputType() const { return input_type_; }
    void SetInputType(int type) { input_type_ = type; }
    int StNum() const { return st_num_; }
    void SetStNum(int station) { st_num_ = station; }
    const wchar_t* Id() const { return id_; }
    void SetId(const wchar_t* id) { id_ = id; }
    // The output works as an alarm. Only then do the fields below count.
    bool IsAlarm() const { return alarm_; }
    void SetAlarm(bool alarm) { alarm_ = alarm; }
    int AlarmCode() const { return alarm_code_; }
    void SetAlarmCode(int code) { alarm_code_ = code; }
    int AlarmDelay() const { return alarm_delay_; }
    void SetAlarmDelay(int delay) { alarm_delay_ = delay; }
    LONG AlarmMax() const { return alarm_max_; }
    void SetAlarmMax(LONG maximum) { alarm_max_ = maximum; }
    LONG AlarmMin() const { return alarm_min_; }
    void SetAlarmMin(LONG minimum) { alarm_min_ = minimum; }

   private:
    int model_ = 0;
    int version_ = 0;
    int serial_number_ = 0;
    int input_type_ = 0;
    int st_num_ = -1;
    QDWString id_ = L"?";
    bool alarm_ = false;
    int alarm_code_ = 0;
    int alarm_delay_ = 0;
    LONG alarm_max_ = 0;
    LONG alarm_min_ = 0;
  };

  QDDriverDeviceTamrik();

  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;

  // From any thread but the polling one: they wait behind a progress dialog. False when the meter
  // did not answer, or the user gave up; the record may then be filled in part.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);
  // Switches a reset coil on, and waits.
  bool SendDeviceReset(int coil);

 private:
  bool ReadCfg(QDDriverConnection& connection, QDProgress& progress, CDeviceCfg& cfg);
};
