#include <algorithm>
#include <cmath>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <map>
#include <numbers>
#include <sstream>

#include "platform/system/time/time.h"

namespace {

// The registry's key name and the name in the zone files.
struct TimeZoneNames {
  const wchar_t* key;
  const wchar_t* olson;
};

constexpr TimeZoneNames kZones[] = {
    {L"Tonga Standard Time", L"Pacific/Tongatapu"},
    {L"Fiji Standard Time", L"Pacific/Fiji"},
    {L"New Zealand Standard Time", L"Pacific/Auckland"},
    {L"Central Pacific Standard Time", L"Asia/Magadan"},
    {L"Vladivostok Standard Time", L"Asia/Vladivostok"},
    {L"Tasmania Standard Time", L"Australia/Hobart"},
    {L"West Pacific Standard Time", L"Pacific/Guam"},
    {L"AUS Eastern Standard Time", L"Australia/Sydney"},
    {L"E. Australia Standard Time", L"Australia/Brisbane"},
    {L"Cen. Australia Standard Time", L"Australia/Adelaide"},
    {L"AUS Central Standard Time", L"Australia/Darwin"},
    {L"Yakutsk Standard Time", L"Asia/Yakutsk"},
    {L"Korea Standard Time", L"Asia/Seoul"},
    {L"Tokyo Standard Time", L"Asia/Tokyo"},
    {L"Taipei Standard Time", L"Asia/Taipei"},
    {L"W. Australia Standard Time", L"Australia/Perth"},
    {L"Singapore Standard Time", L"Asia/Kuala_Lumpur"},
    {L"North Asia East Standard Time", L"Asia/Irkutsk"},
    {L"China Standard Time", L"Asia/Hong_Kong"},
    {L"North Asia Standard Time", L"Asia/Krasnoyarsk"},
    {L"SE Asia Standard Time", L"Asia/Bangkok"},
    {L"Myanmar Standard Time", L"Asia/Rangoon"},
    {L"Sri Lanka Standard Time", L"Asia/Colombo"},
    {L"Central Asia Standard Time", L"Asia/Dhaka"},
    {L"N. Central Asia Standard Time", L"Asia/Almaty"},
    {L"Nepal Standard Time", L"Asia/Katmandu"},
    {L"India Standard Time", L"Asia/Calcutta"},
    {L"West Asia Standard Time", L"Asia/Karachi"},
    {L"Ekaterinburg Standard Time", L"Asia/Yekaterinburg"},
    {L"Afghanistan Standard Time", L"Asia/Kabul"},
    {L"Caucasus Standard Time", L"Asia/Baku"},
    {L"Arabian Standard Time", L"Asia/Dubai"},
    {L"Iran Standard Time", L"Asia/Tehran"},
    {L"E. Africa Standard Time", L"Africa/Nairobi"},
    {L"Russian Standard Time", L"Europe/Moscow"},
    {L"Arab Standard Time", L"Asia/Kuwait"},
    {L"Arabic Standard Time", L"Asia/Baghdad"},
    {L"Israel Standard Time", L"Asia/Jerusalem"},
    {L"FLE Standard Time", L"Europe/Helsinki"},
    {L"South Africa Standard Time", L"Africa/Harare"},
    {L"Egypt Standard Time", L"Africa/Cairo"},
    {L"E. Europe Standard Time", L"Europe/Bucharest"},
    {L"GTB Standard Time", L"Europe/Athens"},
    {L"W. Central Africa Standard Time", L"Africa/Lagos"},
    {L"Central European Standard Time", L"Europe/Warsaw"},
    {L"Romance Standard Time", L"Europe/Brussels"},
    {L"Central Europe Standard Time", L"Europe/Belgrade"},
    {L"W. Europe Standard Time", L"Europe/Amsterdam"},
    {L"Greenwich Standard Time", L"Africa/Casablanca"},
    {L"GMT Standard Time", L"Europe/Dublin"},
    {L"Azores Standard Time", L"Atlantic/Azores"},
    {L"Cape Verde Standard Time", L"Atlantic/Cape_Verde"},
    {L"Mid-Atlantic Standard Time", L"Atlantic/South_Georgia"},
    {L"E. South America Standard Time", L"America/Sao_Paulo"},
    {L"SA Eastern Standard Time", L"America/Buenos_Aires"},
    {L"Greenland Standard Time", L"America/Thule"},
    {L"Newfoundland Standard Time", L"America/St_Johns"},
    {L"Atlantic Standard Time", L"America/Montreal"},
    {L"SA Western Standard Time", L"America/Caracas"},
    {L"Pacific SA Standard Time", L"America/Santiago"},
    {L"SA Pacific Standard Time", L"America/Bogota"},
    {L"Eastern Standard Time", L"America/New_York"},
    {L"US Eastern Standard Time", L"America/Indianapolis"},
    {L"Central America Standard Time", L"America/Costa_Rica"},
    {L"Central Standard Time", L"America/Chicago"},
    {L"Mexico Standard Time", L"America/Mexico_City"},
    {L"Canada Central Standard Time", L"America/Winnipeg"},
    {L"US Mountain Standard Time", L"America/Phoenix"},
    {L"Mexico Standard Time 2", L"America/Tegucigalpa"},
    {L"Mountain Standard Time", L"America/Denver"},
    {L"Pacific Standard Time", L"America/Los_Angeles"},
    {L"Alaskan Standard Time", L"America/Anchorage"},
    {L"Hawaiian Standard Time", L"Pacific/Honolulu"},
    {L"Samoa Standard Time", L"Pacific/Apia"},
    {L"Dateline Standard Time", L"Pacific/Kwajalein"},
};

std::string Narrow(const wchar_t* ascii) { return {ascii, ascii + std::wcslen(ascii)}; }

// "(GMT+01:00) Brussels"
std::wstring DisplayName(int bias, const std::wstring& olson) {
  const int minutes = std::abs(bias);
  char shift[16] = "";
  if (bias != 0) {
    std::snprintf(shift, sizeof(shift), "%c%02d:%02d", bias < 0 ? '+' : '-', minutes / 60,
                  minutes % 60);
  }
  std::wstring place = olson.substr(olson.rfind(L'/') + 1);
  std::replace(place.begin(), place.end(), L'_', L' ');
  return L"(GMT" + std::wstring(shift, shift + std::strlen(shift)) + L") " + place;
}

std::vector<TimeZoneKey> ReadTimeZoneKeys() {
  std::vector<TimeZoneKey> keys;
  for (const TimeZoneNames& names : kZones) {
    const std::shared_ptr<const TimeZone> zone = TimeZone::Load(Narrow(names.olson));
    if (!zone) continue;
    TimeZoneKey key;
    key.key = key.standard = key.daylight = names.key;
    key.olson = names.olson;
    key.daylight.replace(key.daylight.find(L"Standard"), 8, L"Daylight");
    key.display = DisplayName(zone->Rules().Bias, names.olson);
    key.tzi = zone->Rules();
    key.zone = zone;
    keys.push_back(std::move(key));
  }
  std::sort(keys.begin(), keys.end(),
            [](const TimeZoneKey& a, const TimeZoneKey& b) { return a.key < b.key; });
  return keys;
}

// In degrees, north and east.
struct Place {
  double latitude, longitude;
};

// "+4024" or "-0034115": degrees of so many digits, minutes, and maybe seconds.
double Degrees(const std::string& text, size_t digits) {
  const auto number = [&](size_t at, size_t count) {
    return at < text.size() ? std::atoi(text.substr(at, count).c_str()) : 0;
  };
  const double degrees =
      number(1, digits) + number(1 + digits, 2) / 60.0 + number(3 + digits, 2) / 3600.0;
  return text[0] == '-' ? -degrees : degrees;
}

// Of the zones' towns, as far as the machine's list has them.
std::map<std::string, Place> ReadPlaces() {
  std::map<std::string, Place> places;
  std::ifstream file(TimeZone::Folder() + "zone.tab");
  for (std::string line; std::getline(file, line);) {
    std::istringstream in(line);
    std::string country, at, name;
    if (line.starts_with('#') || !(in >> country >> at >> name)) continue;
    const size_t east = at.find_first_of("+-", 1);
    if (east != at.npos) places[name] = {Degrees(at, 2), Degrees(at.substr(east), 3)};
  }
  return places;
}

// Older names lead to the present ones, which the places have.
std::string PresentName(const std::string& name) {
  std::error_code failed;
  const std::string folder = std::filesystem::canonical(TimeZone::Folder(), failed).string() + "/";
  const std::string path = std::filesystem::canonical(folder + name, failed).string();
  return path.starts_with(folder) ? path.substr(folder.size()) : name;
}

// Good enough to compare.
double Distance(const Place& a, const Place& b) {
  const double radians = std::numbers::pi / 180;
  const double east = std::remainder(a.longitude - b.longitude, 360) *
                      std::cos((a.latitude + b.latitude) / 2 * radians);
  return std::hypot(a.latitude - b.latitude, east);
}

}  // namespace

const std::vector<TimeZoneKey>& TimeZoneKeys() {
  static const std::vector<TimeZoneKey> keys = ReadTimeZoneKeys();
  return keys;
}

const TimeZoneKey* ListedLocalZone() {
  const TimeZone& zone = TimeZone::Local();
  const std::vector<TimeZoneKey>& keys = TimeZoneKeys();
  for (const TimeZoneKey& key : keys) {
    if (key.zone->Name() == zone.Name()) return &key;
  }
  // Browsers show the past by it, too, and Casablanca's clocks have told UTC only since 2026.
  const std::shared_ptr<const TimeZone> utc = TimeZone::Load("UTC0");
  if (utc && zone.HasSameClock(*utc, std::time(nullptr))) return nullptr;
  const std::map<std::string, Place> places = ReadPlaces();
  const auto distance = [&](const TimeZoneKey& key) {
    const auto from = places.find(PresentName(zone.Name()));
    const auto to = places.find(PresentName(key.zone->Name()));
    constexpr double kFarthest = 360;
    return from == places.end() || to == places.end() ? kFarthest
                                                      : Distance(from->second, to->second);
  };
  const TimeZoneKey* nearest = nullptr;
  for (const TimeZoneKey& key : keys) {
    if (!key.zone->HasSameClock(zone, std::time(nullptr))) continue;
    if (!nearest || distance(key) < distance(*nearest)) nearest = &key;
  }
  return nearest;
}
