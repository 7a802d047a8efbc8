#pragma once

#include "driversupport/history/std_record.h"
#include "support/data_file.h"

// The stored month of a car-park counter or sensor. It has the layout of a device's history, but no
// index: its records ascend in time. Used by one thread at a time; every reader opens its own.
class QDStdParkingFile : public StdRecord {
 public:
  using CNewFileTemplate = StdFileTemplate;
  using QDStdHeaderVariable = StdHeaderVariable;
  using QDStdRecordVariable = StdRecordVariable;

  // The flag has no effect: Open says how the file is used.
  explicit QDStdParkingFile(bool = true) {}
  virtual ~QDStdParkingFile() = default;
  QDStdParkingFile(const QDStdParkingFile&) = delete;
  QDStdParkingFile& operator=(const QDStdParkingFile&) = delete;

  // Makes a file without records, and the folders it needs. An existing file is moved aside.
  static bool Create(const wchar_t* path, const CNewFileTemplate& header);
  static bool RenameStdFile(const wchar_t* path) { return MoveAside(path); }
  // Answers whether there was a file to delete.
  static bool DeleteFileW(const wchar_t* path);

  // Closes what was open. False, and closed, when there is no such file, its header is damaged or
  // its records have no date.
  bool Open(const wchar_t* path, bool read_only);
  // After Open() has failed: see OpenToAdd in support/data_file.h.
  bool MayBeReplaced() const { return may_be_replaced_; }
  void Close();
  // Every stored record is on disk already.
  void Flush() {}
  bool IsOpen() const { return file_.IsOpen(); }
  // Whether the record has values that Update() has not stored yet.
  bool IsDirty() const { return dirty_; }

  // The seconds between two records, -1 when the file doesn't tell.
  int Period() const;
  // The place of the date among the record variables.
  int DateIndex() const { return date_index_; }

  // Whole records, damaged ones among them.
  int NRecords() const { return count_; }
  // The dates of the first and last sound records when the file was opened; invalid without any.
  const QDDateTime& BeginTime() const { return begin_time_; }
  const QDDateTime& EndTime() const { return end_time_; }

  // Makes a record the current one; values not stored yet are dropped. False for a damaged one.
  bool GoRecord(int record, bool = true);
  bool GoFirst() { return GoRecord(0); }
  bool GoLast() { return GoRecord(count_ - 1); }
  // The number of a record by its time, or -1. Mode 1 gives the last sound one at or before the
  // time (of a time before all records, the first), mode 2 the first one at or after it (of a time
  // after all, the last).
  int SearchByTime(const QDDateTime& time, int mode);

  // False, and the time invalid, without a date.
  bool RecordDate(QDDateTime& time) const;
  uint32_t RecordPhase() const { return 0; }

  // Begins an empty record; false in a read-only file.
  bool NewRecord();
  // Stores the record begun with NewRecord(); true once it is on disk, or when it holds nothing.
  // False, and the file as it was, if it is read-only, has a record of that time, the record has no
  // date, or the disk fails. A record before EndTime() makes the file anew, and closes it.
  bool Update();
  // Takes the records from `begin` on and before `end` out of the file of that path, and closes it.
  bool RemoveRecords(const wchar_t* path, int begin, int end) {
    return Replace(path, begin, end, {});
  }

 private:
  void Changed() override { dirty_ = true; }
  int CountRecords() const;
  int64_t Offset(int record) const;
  void FindSpan();
  int NextSound(int record, int end, QDDateTime& time);
  bool Insert(const QDDateTime& time);
  bool Replace(const wchar_t* path, int begin, int end, std::string_view records);

  DataFile file_;
  QDWString path_;
  bool read_only_ = true;
  bool may_be_replaced_ = false;
  bool dirty_ = false;
  int date_index_ = -1;
  int count_ = 0;
  int current_ = -1;
  int first_ = -1;
  int last_ = -1;
  QDDateTime begin_time_;
  QDDateTime end_time_;
};
