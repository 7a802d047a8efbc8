#include "driversupport/logged/record_dates.h"

#include <algorithm>

#include "tools/dates/date_time.h"

namespace {

bool IsEarlier(const RecordDates::Entry& entry, const QDDateTime& time) {
  return entry.time < time;
}

}  // namespace

// The first place at or after the time. Starts where the last search ended, since dates are mostly
// asked for in order.
size_t RecordDates::Find(const Entries& entries, size_t& hint, const QDDateTime& time) {
  size_t low = hint < entries.size() && entries[hint].time <= time ? hint : 0;
  size_t high = low;
  for (size_t step = 1; high < entries.size() && entries[high].time < time; step *= 2) {
    low = high + 1;
    high += step;
  }
  const auto end = entries.begin() + static_cast<ptrdiff_t>(std::min(high, entries.size()));
  hint = static_cast<size_t>(
      std::lower_bound(entries.begin() + static_cast<ptrdiff_t>(low), end, time, IsEarlier) -
      entries.begin());
  return hint;
}

uint32_t RecordDates::Row(const QDDateTime& time, bool& added) {
  const uint32_t row = static_cast<uint32_t>(Count());
  added = false;
  if (!sorted_.empty() && time <= sorted_.back().time) {
    const size_t known = Find(sorted_, sorted_hint_, time);
    if (sorted_[known].time == time) return sorted_[known].row;
    size_t place = Find(late_, late_hint_, time);
    if (place < late_.size()) {
      if (late_[place].time == time) return late_[place].row;
      // Out of order among the late ones, too: so few that moving them costs little.
      constexpr size_t kFew = 4096;
      if (late_.size() > kFew) {
        Merge();
        place = 0;
      }
    }
    late_.insert(late_.begin() + static_cast<ptrdiff_t>(place), {time, row});
  } else {
    sorted_.push_back({time, row});
  }
  added = true;
  return row;
}

int RecordDates::FirstNotBefore(const QDDateTime& time) const {
  const Entries& entries = Sorted();
  return static_cast<int>(std::lower_bound(entries.begin(), entries.end(), time, IsEarlier) -
                          entries.begin());
}

void RecordDates::Merge() const {
  const auto middle = static_cast<ptrdiff_t>(sorted_.size());
  sorted_.insert(sorted_.end(), late_.begin(), late_.end());
  std::inplace_merge(sorted_.begin(), sorted_.begin() + middle, sorted_.end(),
                     [](const Entry& a, const Entry& b) { return a.time < b.time; });
  late_ = {};
}
