#pragma once

#include <vector>

#include "support/data_file.h"
#include "support/value.h"
#include "tools/dates/date_time.h"
#include "tools/string.h"

// A month of events in one file: a header, then records of equal length that ascend in time. Each
// kind of event file derives from this and adds what its header and its records hold.
//
// Every header ends in the base year of the records' times (2 bytes), a zero and a check byte.
// Every record begins with its time (see support/packed_date.h) and ends in a check. Numbers are
// big-endian: see support/data_bytes.h.
//
// One thread uses an object; every writer and reader opens its own. A reader sees what was there
// when it opened. A damaged record, or one caught half-written, cannot be read; readers skip it.
class EventRecordFile {
 public:
  EventRecordFile(const EventRecordFile&) = delete;
  EventRecordFile& operator=(const EventRecordFile&) = delete;
  virtual ~EventRecordFile() = default;

  // False, and the object closed, when there is no such file or its header is damaged.
  bool Open(const QDWString& path, bool read_only);
  // After Open() has failed: see OpenToAdd in support/data_file.h.
  bool MayBeReplaced() const { return may_be_replaced_; }
  void Close();
  bool IsOpen() const { return file_.IsOpen(); }

  // Whole records, damaged ones among them.
  int NRecords() const { return count_; }
  // False when the rest of one that was cut follows them.
  bool EndsWithARecord() const {
    return file_.Length() == header_size_ + count_ * std::ssize(record_);
  }
  // The times of the first and the last sound record when the file was opened; invalid without any.
  const QDDateTime& BeginTime() const { return begin_time_; }
  const QDDateTime& EndTime() const { return end_time_; }
  int BaseYear() const { return base_year_; }

  // Makes a record the current one, and drops changes that were not written.
  bool GoRecord(int index);
  bool GoFirst() { return GoRecord(0); }
  bool GoLast() { return GoRecord(count_ - 1); }
  // -1 without one.
  int CurrentRecord() const { return current_; }
  // Begins an empty record at the end, over the rest of one that was cut. Update() writes it.
  bool NewRecord();
  // Whether the current record has changes that are not written.
  bool IsDirty() const { return dirty_; }
  // True once the current record is on the disk, or when nothing has changed. False for a file that
  // is read-only or cannot be written, and for a time before EndTime() or that is none; then the
  // file is as it was.
  bool Update();
  // For many records in a row: from now on only Commit() waits for the disk, once for all of them.
  void StoreTogether() { waits_for_disk_ = false; }
  bool Commit() { return file_.Commit(); }

  // The record to begin with for a reader of all from `time` on (mode 1): the first sound one at or
  // after it, or -1. Mode 2 differs outside the file's span: -1 before it, the last record after
  // it.
  int SearchByTime(const QDDateTime& time, int mode) const;

  // The time of the current record, to the second; as an OLE date unless asked otherwise.
  double DateValue() const;
  void DateValue(QDValue& value) const { value.SetNumeric(DateValue()); }
  void DateValue(QDDateTime& time) const;
  void SetDateValue(double date);
  void SetDateValue(const QDValue& value) { SetDateValue(value.Numeric()); }
  void SetDateValue(const QDDateTime& time);

 protected:
  enum class Check { kSum, kCrc16 };
  enum class Repeats { kRefused, kTaken };  // a record of the very time of the last one

  EventRecordFile(int header_size, int record_size, Repeats repeats)
      : header_size_(header_size), record_(record_size), repeats_(repeats) {}

  // Whether the header is sound; the place to keep what else it holds.
  virtual bool ReadHeader(const uint8_t* header);
  // Called right before a new or changed record is written.
  virtual void Complete() {}
  void SetCheck(Check check) { check_ = check; }

  // The current record.
  const uint8_t* Bytes() const { return record_.data(); }
  uint8_t* Change() {
    dirty_ = true;
    return record_.data();
  }

  // Ends a header that is otherwise filled.
  static void SealHeader(uint8_t* header, int size, int base_year);

 private:
  // Null for a record that is not there or not sound.
  const uint8_t* Read(int index) const;
  bool IsSound(const uint8_t* record) const;
  void Seal();
  void FindSpan();

  const int header_size_;
  std::vector<uint8_t> record_;
  const Repeats repeats_;
  Check check_ = Check::kSum;
  mutable DataFile file_;
  bool read_only_ = true;
  bool may_be_replaced_ = false;
  bool dirty_ = false;
  bool waits_for_disk_ = true;
  int base_year_ = 2000;
  int count_ = 0;
  int current_ = -1;
  int first_ = -1;
  int last_ = -1;
  QDDateTime begin_time_;
  QDDateTime end_time_;
};
