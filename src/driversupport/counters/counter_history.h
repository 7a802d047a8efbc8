#pragma once

#include <functional>
#include <limits>
#include <map>
#include <vector>

#include "driversupport/counters/counter_marks.h"
#include "driversupport/counters/counter_readings.h"
#include "driversupport/device.h"
#include "driversupport/history/record_column.h"
#include "driversupport/logged/month_files.h"

// The numbers of a column; empty for -1.
inline RecordColumn NumbersOf(const QDStdFile& file, int column) {
  if (column < 0) return {};
  return [&file, column] { return file.Number(column); };
}

// Gives a number where the file's current record has the counter's mark; empty where no record
// does.
inline RecordColumn MarksOf(const QDStdFile& file, int code) {
  if (file.StdCode2VarIndex(MarkColumnOf(code)) < 0) return {};
  return [&file, code] { return IsMarked(file, code) ? std::optional(1.0) : std::nullopt; };
}
inline RecordColumn MarksOf(const QDVirtualFile& file, int code) {
  return [&file, code] { return IsMarked(file, code) ? std::optional(1.0) : std::nullopt; };
}

// Opens a device's files of that type.
template <typename File>
auto MonthsOf(const QDDriverDevice& device,
              QDDriverDevice::FileType type = QDDriverDevice::kFileStd) {
  return [&device, type](File& file, const QDDateTime& date) {
    return file.Open(device.FilePath(date, type), true);
  };
}

// The counters of which one loading needs a month's file. What stands in front of its first row is
// looked for in the records before it and, as a file of the month before may be missing, in those
// of up to eleven months.
template <typename File>
class CounterHistory {
 public:
  // The counter's readings in a file; empty when the file lacks it.
  using Find = std::function<RecordColumn(const File& file, int counter)>;
  // Opens the file of the month in which the date lies.
  using Open = std::function<bool(File& file, const QDDateTime& date)>;

  // The month's file outlives it. `marks` gives a number where the counter begins anew.
  CounterHistory(
      File& month, CounterReadings::Zero zero, Find find, Open open,
      Find marks = [](const File&, int) { return RecordColumn(); })
      : month_(month),
        zero_(zero),
        find_(std::move(find)),
        open_(std::move(open)),
        marks_(std::move(marks)) {}
  CounterHistory(const CounterHistory&) = delete;
  CounterHistory& operator=(const CounterHistory&) = delete;

  // The counter's readings, which Next() moves on; null when the month's file lacks them.
  const CounterReadings* Follow(int counter, const CounterRange& range) {
    if (const auto known = followed_.find(counter); known != followed_.end()) {
      return &known->second.readings;
    }
    RecordColumn column = find_(month_, counter);
    if (!column) return nullptr;
    const Followed followed = {
        std::move(column), marks_(month_, counter), CounterReadings(range, zero_), {}};
    return &followed_.emplace(counter, followed).first->second.readings;
  }

  // The month's current record, which has that number, is the next row.
  void Next(int record) {
    if (followed_.empty()) return;
    for (auto& [counter, followed] : followed_) {
      followed.next = followed.readings.Known(followed.column());
    }
    if (zero_ != CounterReadings::Zero::kIsAReading) LookAhead(record);
    LookBack(record);
    const int64_t seconds = SecondsOf(month_);
    for (auto& [counter, followed] : followed_) {
      const bool is_marked = followed.mark && followed.mark(),
                 goes_on = followed.readings.GoesOnAt(followed.other);
      if (followed.next == 0 && goes_on && !is_marked) followed.next.reset();
      followed.readings.Next(followed.next, seconds, is_marked);
    }
  }

 private:
  struct Followed {
    RecordColumn column, mark;
    CounterReadings readings;
    std::optional<double> next;
    // Behind the last 0 that was looked at: the next other reading, and its record.
    double other = 0;
    int other_at = 0;

    CounterReadings::Search Missing() const { return readings.Missing(next == 0 ? other : next); }
  };
  using Missing = std::map<int, Followed*>;

  static int64_t SecondsOf(const File& file) {
    QDDateTime date;
    return file.RecordDate(date) ? date.Seconds() : 0;
  }

  void LookBack(int record) {
    constexpr int kMonthsBack = 11;
    Missing missing;
    for (auto& [counter, followed] : followed_) {
      if (followed.Missing() != CounterReadings::Search::kNothing) missing[counter] = &followed;
    }
    if (missing.empty()) return;
    QDDateTime date;
    month_.RecordDate(date);
    if (record > 0) {
      Search(month_, record - 1, missing);
      month_.GoRecord(record);
    }
    if (!missing.empty() && date.Valid()) {
      NewestMonth(MonthAway(date, -1), kMonthsBack, [&](const QDDateTime& month) {
        File file;
        if (open_(file, month)) Search(file, file.NRecords() - 1, missing);
        return missing.empty();
      });
    }
    for (auto& [counter, followed] : missing) followed->readings.Found({}, 0);
  }

  // A converter may have said 0 for hours. Only the next reading tells these from the 0 with which
  // others begin each day.
  void LookAhead(int record) {
    constexpr int64_t kWeek = 7 * 86400;
    Missing missing;
    int64_t all_until = SecondsOf(month_) + kWeek;
    for (auto& [counter, followed] : followed_) {
      if (followed.next != 0 || followed.other_at > record) continue;
      followed.other = 0;
      followed.other_at = month_.NRecords();
      missing[counter] = &followed;
      constexpr double kMost = std::numeric_limits<double>::max();
      if (followed.readings.GoesOnAt(kMost)) all_until = std::numeric_limits<int64_t>::max();
    }
    if (missing.empty()) return;
    QDDateTime date;
    month_.RecordDate(date);
    FindOther(month_, record + 1, all_until, missing);
    month_.GoRecord(record);
    File next;
    if (!missing.empty() && date.Valid() && open_(next, MonthAway(date, 1))) {
      FindOther(next, 0, all_until, missing);
    }
  }

  // From that record on; what is found is missing no longer. Many say 0 for ever: behind that time,
  // some of the records tell whether it is worth looking at all.
  void FindOther(File& file, int record, int64_t all_until, Missing& missing) const {
    constexpr int kSome = 50;
    std::map<int, RecordColumn> columns = ColumnsOf(file, missing);
    const int end = file.NRecords();
    int unseen = record;  // the first one that was left out, or else this one
    while (record < end && !columns.empty()) {
      const bool is_next = record == unseen;
      bool is_found = false;
      if (file.GoRecord(record)) {
        std::erase_if(columns, [&](const auto& column) {
          Followed& followed = *missing[column.first];
          followed.other = followed.readings.Known(column.second()).value_or(0);
          if (followed.other == 0) return false;
          is_found = true;
          if (is_next && &file == &month_) followed.other_at = record;
          return is_next && missing.erase(column.first) > 0;
        });
      }
      if (is_found && !is_next) {
        record = unseen;
        all_until = std::numeric_limits<int64_t>::max();
        continue;
      }
      unseen = ++record;
      if (SecondsOf(file) > all_until) record = std::min(record + kSome, std::max(record, end - 1));
    }
  }

  std::map<int, RecordColumn> ColumnsOf(const File& file, const Missing& missing) const {
    std::map<int, RecordColumn> columns;
    for (const auto& [counter, followed] : missing) {
      if (RecordColumn column = find_(file, counter)) columns[counter] = std::move(column);
    }
    return columns;
  }

  // From that record backwards; what is found is missing no longer.
  void Search(File& file, int record, Missing& missing) const {
    std::map<int, RecordColumn> columns = ColumnsOf(file, missing);
    for (; record >= 0 && !columns.empty(); --record) {
      if (!file.GoRecord(record)) continue;
      std::erase_if(columns, [&](const auto& column) {
        Followed& followed = *missing[column.first];
        std::optional<double> reading = followed.readings.Known(column.second());
        if (!reading) return false;
        if (followed.Missing() == CounterReadings::Search::kReading) {
          followed.readings.Found(reading, SecondsOf(file));
        }
        if (followed.Missing() == CounterReadings::Search::kNotZero) {
          if (*reading == 0) {
            const RecordColumn mark = marks_(file, column.first);
            if (!mark || !mark()) return false;
            reading.reset();  // it began anew with this 0: what lies before is of something else
          }
          followed.readings.Found(reading, SecondsOf(file));
        }
        missing.erase(column.first);
        return true;
      });
    }
  }

  File& month_;
  const CounterReadings::Zero zero_;
  const Find find_;
  const Open open_;
  const Find marks_;
  std::map<int, Followed> followed_;  // whoever follows one keeps a pointer to its readings
};
