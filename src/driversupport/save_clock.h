#pragma once

#include <functional>
#include <optional>
#include <string>

#include "platform/system/time/time.h"
#include "tools/dates/date_time.h"

// Tells when a record is due: as soon as a save period has ended. One at a time also when the clock
// jumps, and the next one in the present period also when it is set back.
//
// What a clock that was ahead has stored counts twice, as its time comes again. It leaves the
// history once that is certain: an hour at most as soon as a time server has corrected the clock,
// which may have been set back by mistake otherwise; all the rest period by period.
class SaveClock {
 public:
  // `is_right` tells whether a clock that was set back is right beyond doubt.
  explicit SaveClock(bool (*is_right)() = &ClockIsSynchronized) : is_right_(is_right) {}

  // The first record is due when the present period has ended.
  void Start(const QDDateTime& now, const QDDateTimeSpan& period);
  // After that: goes on with what an earlier clock of the device has stored ahead, as its time may
  // come weeks later. It is noted among the user's settings.
  void Load(const wchar_t* device_id);

  // The end of the period whose record is due now; nothing for a period of 0. The records that
  // ended from the one time to the other have to leave the history before: `remove` is told.
  struct Times {
    QDDateTime first, last;
    bool operator==(const Times&) const = default;
  };
  using Remove = std::function<void(const Times& stored)>;
  std::optional<QDDateTime> Due(const QDDateTime& now, const QDDateTimeSpan& period,
                                const Remove& remove);
  // The record that was due last is stored. When the clock is then set back by an hour at most,
  // none is due until that time has come again: it would lie before this one, with later readings.
  void NoteStored() { stored_ = begin_; }
  // Whether the present period has less than a minute left.
  static bool IsNearlyDue(const QDDateTime& now, const QDDateTimeSpan& period);

 private:
  void NoteNext(const QDDateTime& time);
  void NoteDue(const QDDateTime& time, const QDDateTimeSpan& period);
  std::optional<Times> TakeStoredAhead(const QDDateTime& due);

  void Save() const;

  bool (*const is_right_)();
  std::wstring device_id_;
  QDDateTime begin_;                  // of the present period
  std::optional<Times> due_;          // of the records that were due since the last leap
  std::optional<QDDateTime> stored_;  // the end of the last of those that was stored
  std::optional<Times> ahead_;        // of those that are still to come, as the clock was set back
};
