#pragma once

#include "driversupport/counters/counter_marks.h"
#include "driversupport/history/stored_period.h"
#include "platform/system/locks.h"

// The record with which a save period ends, on its way into the file of its month. The device opens
// the file and fills in its values; here is what the energy after an exchanged meter depends on.
template <typename File>
class PeriodRecord {
 public:
  // The mutex guards what is noted of the readings.
  explicit PeriodRecord(CMutex& mutex) : mutex_(mutex) {}

  // The device opens it first.
  File& Month() { return file_; }

  // Begins the record of the period that ends at `end`, with its date; false when the file cannot
  // take it. The readings that it will have are of these sources: nothing may change a counter
  // until its value is filled in. Without sources the file has no counters.
  bool Begin(const wchar_t* path, const QDDateTime& end, const QDDateTimeSpan& period,
             CounterSources* noted = nullptr, CounterSources::ByCode sources = {}) {
    noted_ = noted;
    sources_ = std::move(sources);
    date_ = RecordDateFor(file_, end, period);
    if (noted_) anew_ = BeginningAnew(*noted_, sources_, date_, file_);
    return MakeRoomForMarks(file_, path, anew_, end) && BeginRecord(file_, date_);
  }

  // Marks the counters that begin anew; true once the record is on the disk.
  bool Store() {
    for (const int code : anew_) Mark(file_, code);
    if (!file_.Update()) return false;
    const CSingleLock lock(&mutex_, TRUE);
    if (noted_) noted_->Stored(sources_, date_);
    return true;
  }

 private:
  static bool BeginRecord(QDStdFile& file, const QDDateTime& date) {
    const int column = file.StdCode2VarIndex(kStdDate);
    if (column < 0 || !file.NewRecord()) return false;
    file.SetValue(column, date.OleDateTime());
    return true;
  }
  static bool BeginRecord(QDVirtualFile& file, const QDDateTime& date) {
    if (!file.NewRecord()) return false;
    file.SetDateRecord(date.OleDateTime());
    return true;
  }

  CMutex& mutex_;
  File file_;
  QDDateTime date_;
  CounterSources* noted_ = nullptr;
  CounterSources::ByCode sources_;
  std::vector<int> anew_;
};
