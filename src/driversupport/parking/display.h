#pragma once

#include <list>
#include <mutex>
#include <optional>

#include "driversupport/driver_variable.h"
#include "driversupport/parking/bus_device.h"

// A display of free places. Each of its slots shows the sum of the counters that are bound to it.
// It keeps no history.
class QDParkingDisplay : public QDParkingDevice {
  RUNTIME_CLASS_OF(QDParkingDisplay, QDParkingDevice)

  bool Start() override;
  void Stop() override;
  using QDParkingDevice::Load;
  bool Load(QDLoggerData&, const QDDateTime&, const QDDateTime&) override { return false; }

  // The bindings; any thread. Nothing happens for a driver that is no counter of a car park, a
  // counter that the slot has already, or a slot that the display lacks. A counter counts from the
  // next Start or LockParkingCounters on.
  void AddParkingCounter(const QDDriver* counter, int slot = 0);
  void ResetParkingCounters();
  void LockParkingCounters();

 protected:
  QDParkingDisplay(const Family& family, int slots);
  ~QDParkingDisplay() override;

  // Less the cars that are on their way to one; never negative. For some minutes after a start it
  // is empty until all counters know theirs: the display then keeps the number that it shows.
  std::optional<int> FreePlaces(int slot);
  // Appends the number as four digits, within 0 and the most.
  static void AppendDigits(std::vector<BYTE>& data, double number, int most);

 private:
  struct ParkingCounterBinding {
    QDWString counter_id;
    QDDriverVariable empty, crossing;
  };

  std::mutex bindings_mutex_;
  std::vector<std::list<ParkingCounterBinding>> bindings_;  // by slot
  DWORD locked_at_ = 0;                                     // ticks
};
