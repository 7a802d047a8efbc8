#pragma once

#include <vector>

#include "platform/system/time/time.h"
#include "tools/string.h"

// A time zone as users choose it.
struct TimeZoneInfo {
  QDWString olson_name;  // what is stored: "Europe/Brussels"
  REG_TZI_FORMAT rules;
  QDWString standard_name;
  QDWString display_name;
};

// From west to east, and then by the names shown.
bool LessTimeZone(const TimeZoneInfo& a, const TimeZoneInfo& b);

// The zones that this computer knows, in that order.
class TimeZoneList {
 public:
  TimeZoneList();

  const std::vector<TimeZoneInfo>& Zones() const { return zones_; }
  // The place of the zone of that Olson name, or of the computer's own for an empty one; -1 when
  // the list lacks it.
  int Find(const QDWString& olson_name) const;

 private:
  std::vector<TimeZoneInfo> zones_;
  QDWString system_zone_;
};
