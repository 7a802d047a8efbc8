#pragma once

#include <deque>

#include "driversupport/device.h"

class ModbusStation;
class QDStdFile;

// Copies a relay's ring of trips into the device's monthly ".hst" files. It first goes back from
// the newest trip to one that is stored already, then follows those that come.
// On the polling thread, but for LoadHistoric.
class TripLog {
 public:
  // The first of the device's variables HST1 to HST8 has that index.
  TripLog(const QDDriverDevice& device, const char* file_tag, int first_variable)
      : device_(device), file_tag_(file_tag), first_variable_(first_variable) {}

  // The slot that the relay writes next.
  void SetWriteIndex(int slot);
  // How many slots ReadEvents would ask for.
  int BatchSize() const;
  // False without an answer; the same slots are then asked for again.
  bool ReadEvents(ModbusStation& station);
  // Stores what was read, once the way back has ended. What cannot be stored waits for the next
  // call.
  void SaveEvents();

  // Adds the trips of that time (UTC), in amperes; true when a file was read. Any thread.
  bool LoadHistoric(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) const;
  bool IsTripVariable(int index) const;

 private:
  struct tagEvent {
    uint32_t date;  // packed local time
    int current;    // mA
    int channel;
  };
  enum class State { kNotStarted, kCatchingUp, kFollowing };

  // False when the way back ends at that slot.
  bool TakeEarlier(const ModbusStation& reply, int slot);
  void EndCatchUp();
  int SlotsLeftBehind() const;
  static std::optional<tagEvent> EventAt(const ModbusStation& reply, int slot);
  bool IsStored(const tagEvent& event) const;
  static bool Store(QDStdFile& file, const tagEvent& event);
  QDWString HSTFileName(const QDDateTime& time) const;
  bool CreateHst(const wchar_t* path) const;
  bool LoadFile(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                const wchar_t* path) const;

  const QDDriverDevice& device_;
  const char* const file_tag_;
  const int first_variable_;
  State state_ = State::kNotStarted;
  int write_index_ = 0;
  int read_index_ = 0;            // stays where the way back began until that has ended
  int gone_back_ = 0;             // slots
  std::deque<tagEvent> pending_;  // oldest first
};

// A time as the relay's clock and its trips have it.
uint32_t PackRelayTime(const QDDateTime& time);
