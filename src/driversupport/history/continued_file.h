#pragma once

#include "driversupport/history/std_file.h"

// A month's file that goes on when an instrument has gained or lost variables. It gets the columns
// that it lacks, and keeps its records. What a record has no value for, it lacks (see LacksValue).
//
// The header stays that of the file, but for what later records are of, such as the quantity of the
// demand: when that changes, earlier records lack those values, and the former file stays beside.

// Whether two layouts have the same columns, and headers with the same values.
bool IsSame(const StdLayout& a, const StdLayout& b);

// Opens a month's file for records of the layout `wanted`, the first one of that date; makes it
// when it is missing. One that is changed is replaced whole: a crash leaves the one or the other.
// A file that cannot go on so, such as one of events, is moved aside for a new one, unless the
// record is from before its end; then it is left as it is, and `file` closed. One that cannot be
// written anew, as on a full disk, goes on without the columns that it lacks, if nothing that it
// has gets another meaning. False when the file cannot be written.
bool OpenToContinue(QDStdFile& file, const wchar_t* path, const StdLayout& wanted,
                    const QDDateTime& date);

// The files with the events of a month: that of the path, and those which were moved aside since
// they could not go on. The oldest comes last: an instrument may tell an event once more, and only
// the first file with it has the header of that time.
std::vector<QDWString> EventFilesOf(const wchar_t* path);

// Copies records of one open file to another, by the codes of their columns. The values that the
// other layout takes for something else are left out. It serves as long as both stay open.
class StdRecordCopy {
 public:
  StdRecordCopy(const StdRecord& from, StdRecord& to);
  // From the current record of `from` into the record that `to` has begun.
  void Copy() const;

 private:
  struct Column {
    int from, to;
    bool as_stored;
  };
  bool is_same_;
  const StdRecord& from_;
  StdRecord& to_;
  std::vector<Column> columns_;
};
