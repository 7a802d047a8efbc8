#include <algorithm>
#include <cstring>
#include <ctime>

#include "platform/system/time/time.h"

namespace {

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
    key.daylight.replace(key.daylight.find(L"Standard"), 8, L"Daylight");
    key.display = DisplayName(zone->Rules().Bias, names.olson);
    key.tzi = zone->Rules();
    keys.push_back(std::move(key));
  }
  std::sort(keys.begin(), keys.end(),
            [](const TimeZoneKey& a, const TimeZoneKey& b) { return a.key < b.key; });
  return keys;
}

// How well a listed zone speaks for `zone`: 0 not at all, 3 when it is the zone itself.
int Likeness(const TimeZone& zone, const TimeZone& listed) {
  if (zone.Name() == listed.Name()) return 3;
  if (zone.RuleText().empty() || zone.RuleText() != listed.RuleText()) return 0;
  const std::string continent = zone.Name().substr(0, zone.Name().find('/') + 1);
  return !continent.empty() && listed.Name().starts_with(continent) ? 2 : 1;
}

const wchar_t* KeyOf(const TimeZone& zone) {
  const wchar_t* key = nullptr;
  int best = 0;
  for (const TimeZoneNames& names : kZones) {
    const std::shared_ptr<const TimeZone> listed = TimeZone::Load(Narrow(names.olson));
    const int likeness = listed ? Likeness(zone, *listed) : 0;
    if (likeness > best) {
      best = likeness;
      key = names.key;
    }
  }
  return key;
}

}  // namespace

std::span<const TimeZoneNames> TimeZoneTable() { return kZones; }

const std::vector<TimeZoneKey>& TimeZoneKeys() {
  static const std::vector<TimeZoneKey> keys = ReadTimeZoneKeys();
  return keys;
}

DWORD GetTimeZoneInformation(TIME_ZONE_INFORMATION* information) {
  const TimeZone& zone = TimeZone::Local();
  static_cast<REG_TZI_FORMAT&>(*information) = zone.Rules();
  information->StandardName.assign(zone.Name().begin(), zone.Name().end());
  information->DaylightName = information->StandardName;
  if (const wchar_t* name = KeyOf(zone)) {
    for (const TimeZoneKey& key : TimeZoneKeys()) {
      if (key.key != name) continue;
      information->StandardName = key.standard;
      information->DaylightName = key.daylight;
    }
  }
  if (zone.Rules().DaylightDate.wMonth == 0) return TIME_ZONE_ID_UNKNOWN;
  const int64_t now = std::time(nullptr);
  const int64_t standard_minutes = -(zone.Rules().Bias + zone.Rules().StandardBias);
  return zone.ToLocal(now) - now == standard_minutes * 60 ? TIME_ZONE_ID_STANDARD
                                                          : TIME_ZONE_ID_DAYLIGHT;
}
