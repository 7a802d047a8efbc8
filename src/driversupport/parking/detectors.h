#pragma once

#include <deque>
#include <optional>
#include <string>

#include "driversupport/driver_variable.h"

class QDDriverDeviceGaldor;

// What counts the cars that pass a point: one counter of a module, which it keeps alive.
class Detector {
 public:
  // Of an element with "fennickId" and "fennickInput".
  explicit Detector(const XmlNode& element);
  // False when that is no counter of a module: nothing else may be called then.
  bool IsBound() { return pulses_.IsLocked(); }

  // Cars count from now on; behind a controller, which keeps its totals, from their zero on. What
  // was kept has a line for each detector of the zone.
  void Start(const std::string& kept = {});
  // Its line for a restart, such as "5000 0 +D9-1": the last total of a controller, whether the
  // next count is the base, whether it is of an entrance (+) or an exit (-), and whose they are.
  // Empty when it needs none.
  std::string ToKeep(char sign) const;
  // How many more cars have come than gone by the totals of those lines.
  static int64_t KeptCars(const std::string& kept);
  // Takes the module's count. While the module is lost, the last one stays. When its count falls,
  // the cars so far stay counted.
  void Read();
  // The cars so far no longer count. Nor do those that the module tells of next, if it has not
  // answered for a while: nobody knows which of them have come since.
  void Rebase();

  // Whether the module answered when it was last read: no cars are still on their way from it.
  bool Answers() const { return answers_; }
  int64_t Cars() const { return Count() - base_; }
  // What it will count again after a restart.
  int64_t LastingCount() const { return keeps_totals_ ? Count() : 0; }
  // Whether no total has yet to be told for the first time.
  bool IsKnown() const { return count_ || !keeps_totals_; }
  // Whether a total is about to be told, without which the cars cannot be counted.
  bool IsAwaited() const;

 private:
  int64_t Count() const { return count_.value_or(0); }

  const std::string id_;
  QDDriverVariable pulses_;
  QDDriverDeviceGaldor* module_ = nullptr;
  bool keeps_totals_ = false;
  bool answers_ = false;
  // From a start or a Rebase until the module answers: when it had answered before, 0 if never.
  std::optional<DWORD> answered_before_;
  bool begins_anew_ = false;  // its next count is the base
  std::optional<int64_t> count_;
  int64_t base_ = 0;
};

// The cars that have passed a detector lately, and are still on their way to a place.
class CrossingZone {
 public:
  // The element of a detector, with "time" in seconds.
  explicit CrossingZone(const XmlNode& element);
  bool IsBound() { return detector_.IsBound(); }

  void Start();
  int64_t Cars();

 private:
  struct Passage {
    DWORD tick;
    int64_t cars;
  };

  Detector detector_;
  const int64_t window_;  // milliseconds
  std::deque<Passage> passages_;
};
