#pragma once

#include <cstdint>
#include <vector>

#include "tools/dates/date_time.h"

// The dates of a group of records in ascending order, each once, with the row that holds the
// record's values. Rows are numbered as the records come. Dates that come in order, or in several
// runs in order (a device after the other), cost a step each.
class RecordDates {
 public:
  struct Entry {
    QDDateTime time;
    uint32_t row;
  };

  // The row of that date. A new date gets the next free row, and `added` is true.
  uint32_t Row(const QDDateTime& time, bool& added);

  int Count() const { return static_cast<int>(sorted_.size() + late_.size()); }
  // By place in order of time, below Count().
  const Entry& operator[](int place) const { return Sorted()[place]; }
  // The place of the first date that is not earlier; Count() when all are.
  int FirstNotBefore(const QDDateTime& time) const;

 private:
  using Entries = std::vector<Entry>;
  const Entries& Sorted() const {
    if (!late_.empty()) Merge();
    return sorted_;
  }
  void Merge() const;
  static size_t Find(const Entries& entries, size_t& hint, const QDDateTime& time);

  // Merged when they are looked at next: dates in between would move all that follow.
  mutable Entries sorted_;
  mutable Entries late_;  // all earlier than the last one of sorted_
  size_t sorted_hint_ = 0;
  size_t late_hint_ = 0;
};
