#pragma once

#include <list>
#include <mutex>

#include "driversupport/devices/common/kept_number.h"
#include "driversupport/driver_thread.h"
#include "driversupport/locked_driver.h"
#include "driversupport/parking/detectors.h"
#include "driversupport/save_clock.h"
#include "driversupport/virtual/driver_virtual.h"

class QDDriverDeviceCadwel;

// The sensors and modules that a counter's element names, but that are not there.
std::vector<QDWString> MissingDevices(const XmlNode& counter);

// The places of one zone of a car park, counted twice a second by a thread of its own. Either each
// place has a sensor, whose states it adds up; or it is a zone without sensors, which counts the
// cars that come and go, and stores its occupancy each minute.
//
// Its name is "R$PKC_" and the user's. It keeps its sensors and modules alive.
class QDDriverVirtualParkingCounter : public QDDriverVirtual {
  RUNTIME_CLASS_OF(QDDriverVirtualParkingCounter, QDDriverVirtual)

  QDDriverVirtualParkingCounter();
  ~QDDriverVirtualParkingCounter() override;

  const wchar_t* Class() const override;
  bool CanLockDriver(const wchar_t* name) override;
  // Once, when the devices are there: its element "counter", and the one that holds all of them.
  // What names no fitting device is passed over; the log tells which are not there. Always true.
  bool LoadCfg(const XmlNode& counter, const XmlNode& counters);
  // The car park's editor keeps the configuration: both answer false.
  bool LoadCfg(const XmlNode&) override { return false; }

  DWORD ParkingId() const { return parking_id_; }
  bool HasZoneNoSensor() const { return has_no_sensors_; }
  // Appends its id, and on demand its places; gives how many bytes that is.
  int GenerateParkingSetup(std::vector<BYTE>& out, bool with_places) const;

  bool VariableInfo(unsigned index, tagSVariableInfo& info) override;
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  // While it runs, what was forced is stored when this returns.
  bool SetValue(unsigned index, const QDValue& value) override;

  // A zone without sensors goes on from the count that it had.
  bool Start() override;
  void Stop() override;
  bool Stopped() override { return thread_.Stopped(); }

  // Its own thread calls it after each count: stores a record when one is due.
  void OneHzCall(const QDDateTime& now) override;
  void FileName(QDWString& out, const QDDateTime& date) const;
  // With sensors it has only totals, movements and occupancy, made from the sensors' files.
  using QDDriverVirtual::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;

 protected:
  // Start without the thread, and what the thread does each time.
  void Prepare(const QDDateTime& now);
  void Count();

 private:
  // A count has a variable for the normal places, the reserved ones and both, and a percentage of
  // each.
  enum Tally { kFreePlaces, kFullPlaces, kLostPlaces, kUnknownPlaces, kTallies };
  enum Index {
    kEmpty = kFreePlaces,
    kFull = kFullPlaces,
    kFirstReserved = kTallies,
    kEmptyTotal = 2 * kTallies,
    kFullTotal,
    kTotal = 3 * kTallies,
    kEmptyPercent,
    kFullPercent,
    kEmptyTotalPercent = kEmptyPercent + kEmptyTotal,
    kFullTotalPercent,
    kCrossingZone = kEmptyPercent + kTotal,
    kMovements,
    kOccupancy,
    kBright,
    kOffset,
    kTime,
  };
  static constexpr QDDateTimeSpan kPeriod{0, 0, 1, 0, 0, 0};

  struct Sensor {
    LockedDriver held;
    QDDriverDeviceCadwel* device;
    QDDriverVariable state, mode;
  };

  void AddSensors(const XmlNode* counter);
  void AddSensor(const wchar_t* name);
  void OfferVariables();

  void Work();
  using QDDriverVirtual::Work;
  void WorkForceVariables();
  // False while free and full places are not known yet: it then tells only the others.
  bool WorkWithSensors();
  bool Awaits(Sensor& sensor);
  void WorkWithZoneNoSensors();
  bool ReadDetectors();
  int32_t TakenPlaces() const;
  void KeepCount(int64_t taken, int64_t surplus = 0);
  void ForceBrightness(double percent);
  void ForceFreePlaces(int places);
  void SetCount(int index, int count);

  bool LoadZoneNoSensor(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to);
  bool LoadSensors(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to);
  bool LoadTotal(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to);
  // How often its history has a value: its own, or its sensors' if it has any.
  QDDateTimeSpan StoredPeriod() const;
  // What the variable is at that occupancy of all places, if it follows from it.
  std::optional<double> FromOccupancy(int index, double percent) const;

  // Fixed once it is loaded.
  DWORD parking_id_;
  bool has_no_sensors_ = false;
  int places_ = 0;
  std::list<Sensor> sensors_;

  std::mutex count_mutex_;  // held for each count; guards these
  std::list<CrossingZone> crossing_zones_;
  std::list<Detector> entries_, exits_;
  DWORD started_ = 0;                      // ticks
  std::optional<KeptNumber> kept_offset_;  // of a zone without sensors: its offset, with totals
  int64_t offset_ = 0;                     // places taken before the detectors began to count
  int64_t surplus_ = 0;  // cars beyond its places when it was last stopped, full since

  // The thread's.
  SaveClock save_clock_;
  std::atomic<bool> record_due_{false};
  DriverThread thread_;
};
