#include "deviceconfig/time_zone_list.h"

#include <algorithm>

bool LessTimeZone(const TimeZoneInfo& a, const TimeZoneInfo& b) {
  if (a.rules.Bias != b.rules.Bias) return a.rules.Bias > b.rules.Bias;
  return a.display_name.View() < b.display_name.View();
}

TimeZoneList::TimeZoneList() {
  for (const TimeZoneKey& key : TimeZoneKeys()) {
    zones_.push_back({key.olson.c_str(), key.tzi, key.standard.c_str(), key.display.c_str()});
  }
  if (const TimeZoneKey* own = ListedLocalZone()) system_zone_ = own->olson.c_str();
  std::sort(zones_.begin(), zones_.end(), LessTimeZone);
}

int TimeZoneList::Find(const QDWString& olson_name) const {
  const QDWString& wanted = olson_name.IsEmpty() ? system_zone_ : olson_name;
  int place = static_cast<int>(zones_.size()) - 1;
  while (place >= 0 && zones_[place].olson_name != wanted) --place;
  return place;
}
