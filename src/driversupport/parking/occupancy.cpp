#include "driversupport/parking/occupancy.h"

#include <algorithm>

void OccupancySums::Restart(const QDDateTime& time) {
  begin_ = time;
  stays_.clear();
  since_.Invalidate();
}

void OccupancySums::Come(const QDDateTime& time) {
  since_ = time;
  ++movements_;
}

void OccupancySums::Leave(const QDDateTime& time) {
  if (since_.Valid()) stays_.push_back({since_, time});
  since_.Invalidate();
}

double OccupancySums::Percent(const QDDateTime& end) const {
  const int covered = (end - begin_).TotalSeconds();
  // The clock was set back: all that is known is how it is now.
  if (covered <= 0) return since_.Valid() ? 100 : 0;
  const auto seconds = [&](const QDDateTime& from, const QDDateTime& to) {
    return std::max(0, (std::min(to, end) - std::max(from, begin_)).TotalSeconds());
  };
  double occupied = since_.Valid() ? seconds(since_, end) : 0;
  for (const Stay& stay : stays_) occupied += seconds(stay.begin, stay.end);
  return std::min(100.0, 100 * occupied / covered);
}

void OccupancySums::DropUntil(const QDDateTime& end) {
  if (end < begin_) {
    stays_.clear();
    if (since_.Valid()) since_ = end;
  }
  std::erase_if(stays_, [&](const Stay& stay) { return stay.end <= end; });
  begin_ = end;
  movements_ = 0;
}
