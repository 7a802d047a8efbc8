#pragma once

#include "driversupport/history/continued_file.h"

// Puts the records of one file, such as an instrument's own, into a device's monthly files, which
// take their layout. A record that is there already counts as stored.
class MonthlyRecords {
 public:
  // The path of the month's file for a record of that time.
  using PathOf = std::function<QDWString(const QDDateTime&)>;

  MonthlyRecords(const QDStdFile& source, PathOf path_of)
      : source_(source), path_of_(std::move(path_of)) {}

  // Stores the source's current record, of that date; false when it could not be.
  bool Store(const QDDateTime& date);
  // True once all is on the disk. Each change of the month does it, too.
  bool Close();

 private:
  bool Open(const QDDateTime& date);

  const QDStdFile& source_;
  const PathOf path_of_;
  QDStdFile file_;
  std::optional<StdRecordCopy> copy_;
  int month_ = 0;
  bool is_later_ = false;  // than what the file had before
};
