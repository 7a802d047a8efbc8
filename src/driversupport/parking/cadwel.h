#pragma once

#include <atomic>
#include <mutex>

#include "driversupport/devices/common/kept_number.h"
#include "driversupport/devices/common/once_per_period.h"
#include "driversupport/parking/bus_device.h"
#include "driversupport/parking/occupancy.h"

// The sensor of one place, with the lamp above it. It may stand for a group of further addresses:
// the place is then occupied when any of them sees a car, and all get what it is told.
//
// The kind of place that was forced outlives the program, until the configuration has another one.
//
// It stores each change of its state as an event, and its movements and occupancy every five
// minutes. Its set-up has "brightness" (Cadwel3 from firmware 1.2 on) and "height" (in centimetres;
// Cadwel2 and Cadwel3), each with "value", "minValue" and "maxValue"; only those that a document
// has are written.
class QDDriverDeviceCadwel : public QDParkingDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceCadwel, QDParkingDevice)

  enum ModelCode { kCadwel1 = 2, kCadwel2 = 29, kCadwel3 = 43 };
  // Values of STATE, and but for the first the events of its file.
  enum State { kNotAsked = -1, kLost = 0, kFree = 1, kOccupied = 2 };
  // Values of MODE.
  enum Mode { kNormal = 0, kReserved = 1, kForbidden = 2 };

  QDDriverDeviceCadwel();
  ~QDDriverDeviceCadwel() override;

  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  bool TakesValue(unsigned index, double number) override;
  // Also "Handicapped", "Mode" and "Addresses".
  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  // Whether it stands for a group.
  bool IsVirtual();
  // After how many seconds a stay raises ALARM, 0 never; false for less. Any thread.
  bool SetAlarmTime(int seconds);

  bool Start() override;
  void Stop() override;
  // Whether it runs: its state is then none of before the start. Any thread.
  bool IsStarted() const { return is_started_; }
  // Sends what was forced, then asks for the state.
  int Work(QDDriverConnection& connection) override;
  bool CanSetBaudRate() const override;
  bool SetDeviceCfg(const QDDeviceCfg& cfg) override;
  // From any thread but the polling one, which it waits for without a dialog. False as for
  // SetDeviceCfg, and when a sensor does not answer or refuses.
  bool SetDeviceHeight(int centimetres);
  int GenerateParkingSetup(std::vector<BYTE>& out) override;

  // Stores a record when one is due and the sensor has answered since the last.
  void DoOneHzCall(const QDDateTime& now) override;
  using QDParkingDevice::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
            const wchar_t* path) override;
  // The events when TEVE is asked for, else the stays when TMOV is.
  bool Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;
  bool Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to,
            const wchar_t* path) override;
  // The stays that begin in that time, as intervals; each end has its event as flags. One without a
  // time has 0 while the car is still there, and another event if nobody has seen it leave. False
  // when that time has no file.
  bool LoadMovements(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to);

 protected:
  bool Identified(QDDriverConnection& connection) override;
  bool ReadDeviceCfg(BusStation& station, int model, int firmware, XmlNode& root,
                     QDProgress& progress) override;
  // A controller looks after the group itself.
  std::vector<int> Addresses(const QDDriverConnection& connection) override;
  void GiveUp(QDDriverConnection& connection) override;
  // The time (UTC) of what the sensor tells.
  virtual QDDateTime Now() const { return QDDateTime::UTC(); }

 private:
  static Family TheFamily();
  std::vector<int> Group();
  // Now, but another time for each sensor: a controller takes a while for each order, and would
  // else get those of all at once.
  QDDateTime OrderTime() const;
  void WorkForceVariables(QDDriverConnection& connection);
  void KeepMode(int mode);
  std::optional<int> AskState(QDDriverConnection& connection, const std::vector<int>& addresses);
  void TakeState(int state);
  // Whether a car stands there, as far as is known. It is still the same one after a silence, or a
  // new start, of less than two record periods; the end of a longer one is that it was lost.
  bool HasStay(const QDDateTime& now);
  // Nobody sees the car from now on.
  void LoseSight(const QDDateTime& now);
  // Finds the stay of the time before the start, and the movements that no record has.
  void FindStay(const QDDateTime& now);
  // When the car came that its last event tells of. Counts those that came after `recorded`.
  std::optional<QDDateTime> StayBefore(const QDDateTime& now, const QDDateTime& recorded);
  // The end of its last record, `from` without a later one.
  QDDateTime RecordedUntil(const QDDateTime& from, const QDDateTime& now);
  void ShowStay(const QDDateTime& now);
  void ClearStay();
  bool SaveEveRegister(State event, const QDDateTime& time);
  bool CreateEve(const wchar_t* path) const;

  std::atomic<bool> is_started_{false};
  std::vector<int> group_;  // guarded by the driver's mutex
  std::mutex files_mutex_;  // held while an event file is written or read
  // Fixed once it is loaded.
  int usual_mode_ = kNormal;
  std::optional<KeptNumber> forced_mode_;
  // The polling thread's.
  QDDateTime stay_begin_;  // invalid without a stay
  QDDateTime lost_at_;     // since when nobody has seen the car; invalid while the sensor tells
  OccupancySums sums_;
  OncePerPeriod mode_orders_{{0, 0, 5, 0, 0, 0}};
  bool events_fail_ = false;
};
