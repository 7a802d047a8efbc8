#include "deviceconfig/time_zone_list.h"

#include <algorithm>

#include "tools/dates/date_text.h"

bool LessTimeZone(const TimeZoneInfo& a, const TimeZoneInfo& b) {
  if (a.rules.Bias != b.rules.Bias) return a.rules.Bias > b.rules.Bias;
  return a.display_name.View() < b.display_name.View();
}

TimeZoneList::TimeZoneList() {
  TIME_ZONE_INFORMATION own;
  if (GetTimeZoneInformation(&own) == TIME_ZONE_ID_INVALID) return;
  for (const TimeZoneKey& key : TimeZoneKeys()) {
    zones_.push_back({Win32TimeZoneToOlsonTimeZone(key.key.c_str()), key.tzi, key.standard.c_str(),
                      key.display.c_str()});
    if (key.tzi.Bias == own.Bias && key.tzi.StandardBias == own.StandardBias &&
        key.standard == own.StandardName) {
      system_zone_ = zones_.back().olson_name;
    }
  }
  std::sort(zones_.begin(), zones_.end(), LessTimeZone);
}

int TimeZoneList::Find(const QDWString& olson_name) const {
  const QDWString& wanted = olson_name.IsEmpty() ? system_zone_ : olson_name;
  int place = static_cast<int>(zones_.size()) - 1;
  while (place >= 0 && zones_[place].olson_name != wanted) --place;
  return place;
}
