#pragma once

#include "driversupport/counters/counter_marks.h"
#include "driversupport/history/continued_file.h"

class QDDriverDevice;

// The path of the month's file for a record of that time.
using MonthPath = std::function<QDWString(const QDDateTime&)>;
// Of a device's files of that type.
MonthPath MonthPathOf(const QDDriverDevice& device, int type);

// Puts a row of records into monthly files, each into that of its month. `file` is the present one,
// and stays open until a record of another month comes.
template <typename File>
class MonthlyFiles {
 public:
  // Opens the file for records of that time and later ones, and makes it when it is missing; false
  // when it cannot be written. One that has the record already may be left closed.
  using Open = std::function<bool(const wchar_t* path, const QDDateTime& first)>;

  MonthlyFiles(File& file, MonthPath path_of, Open open)
      : file_(file), path_of_(std::move(path_of)), open_(std::move(open)) {}

  // Opens the file for that date and calls `add`, which adds the record; gives the result of `add`,
  // or true when the file was left closed.
  template <typename Add>
  bool Store(const QDDateTime& date, Add add) {
    return OpenFor(date) && (!file_.IsOpen() || add());
  }
  // True once all is on the disk. Each change of the month does it, too.
  bool Close() {
    if (file_.IsOpen()) is_on_disk_ &= file_.Commit();
    file_.Close();
    month_ = 0;
    return is_on_disk_;
  }

 private:
  bool OpenFor(const QDDateTime& date) {
    const int month = date.Year() * 12 + date.Month();
    // A file that is open for records within what it had may not fit later ones: it is opened anew,
    // as it may have to change, or give way to another.
    const bool serves = is_later_ || (file_.IsOpen() && date <= file_.EndTime());
    if (month == month_ && serves) return true;
    if (!Close() || !open_(path_of_(date), date)) return false;
    month_ = month;
    is_later_ = file_.IsOpen() && (!file_.EndTime().Valid() || date > file_.EndTime());
    return true;
  }

  File& file_;
  const MonthPath path_of_;
  const Open open_;
  int month_ = 0;
  bool is_later_ = false;  // the records are later than what the file had
  bool is_on_disk_ = true;
};

// Puts the records of one file, such as an instrument's own, into monthly files, which take their
// layout. A record that is there already counts as stored.
class MonthlyRecords {
 public:
  // Gives the marks of records of that layout.
  using MarksOf = std::function<KeptRecordMarks(const StdLayout&)>;

  MonthlyRecords(
      const QDStdFile& source, MonthPath path_of,
      MarksOf marks_of = [](const StdLayout&) { return KeptRecordMarks(); });
  MonthlyRecords(const MonthlyRecords&) = delete;
  MonthlyRecords& operator=(const MonthlyRecords&) = delete;

  // Stores the source's current record, of that date; false when it could not be.
  bool Store(const QDDateTime& date);
  bool Close() { return files_.Close(); }

 private:
  bool Add(const QDDateTime& date);

  const QDStdFile& source_;
  QDStdFile file_;
  std::optional<StdRecordCopy> copy_;
  std::optional<KeptRecordMarks> marks_;  // once the source has told its layout
  MonthlyFiles<QDStdFile> files_;
};

// The index of the stored record with the date and phase of the one that was just filled; negative
// without one.
int RecordInItsPlace(QDStdFile& file);
