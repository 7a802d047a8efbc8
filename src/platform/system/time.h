#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/system/types.h"

// Local time, the dates of OLE automation and the zones of the time-zone registry.

// A calendar time as system calls pass it.
struct SYSTEMTIME {
  WORD wYear = 0;
  WORD wMonth = 0;      // 1 to 12
  WORD wDayOfWeek = 0;  // 0 is Sunday
  WORD wDay = 0;  // 1 to 31; in a rule of a zone, which such weekday of the month (5: the last)
  WORD wHour = 0;
  WORD wMinute = 0;
  WORD wSecond = 0;
  WORD wMilliseconds = 0;
};

// An OLE date counts days since 1899-12-30, the fraction being the time of day, before that date
// too. The nearest second is meant: a date that was computed never comes out a second early.
// False, and `time` unchanged, outside the years 100 to 9999.
bool VariantTimeToSystemTime(double date, SYSTEMTIME* time);
// False, and `date` unchanged, when there is no such day or time. Milliseconds are left out.
bool SystemTimeToVariantTime(const SYSTEMTIME* time, double* date);

// An OLE date with its status.
class COleDateTime {
 public:
  enum DateTimeStatus { valid, invalid, null };

  COleDateTime() = default;
  COleDateTime(double date) : m_dt(date) {}

  DateTimeStatus GetStatus() const { return m_status; }
  void SetStatus(DateTimeStatus status) { m_status = status; }
  operator double() const { return m_dt; }

  double m_dt = 0;
  DateTimeStatus m_status = valid;
};

// When a zone's clocks change, year after year, in the layout of the registry's value "TZI".
// Minutes; UTC = local time + Bias + the bias of the season. Months of 0: no change of clock.
struct REG_TZI_FORMAT {
  LONG Bias = 0;
  LONG StandardBias = 0;
  LONG DaylightBias = 0;
  SYSTEMTIME StandardDate;
  SYSTEMTIME DaylightDate;
};
static_assert(sizeof(REG_TZI_FORMAT) == 44);

// One zone of the system's zone files, with all its changes of clock. Never changes once made, so
// any thread may read it.
class TimeZone {
 public:
  // By its name in the zone files ("Europe/Madrid"), or the full path of such a file; null when
  // there is none or it is damaged.
  static std::shared_ptr<const TimeZone> Load(const std::string& name);

  // Seconds since 1970 in UTC to the same on the wall clock, and back. A wall-clock time that comes
  // twice, or not at all, is read as standard time.
  int64_t ToLocal(int64_t utc) const;
  int64_t ToUtc(int64_t local) const;

  // The rules that hold from now on.
  const REG_TZI_FORMAT& Rules() const { return rules_; }
  // "Europe/Madrid"; empty when only a file was given that is in no folder of zones.
  const std::string& Name() const { return name_; }

 private:
  struct Span {  // from `begin` until the next span's
    int64_t begin;
    int32_t offset;
  };
  friend class ZoneFileReader;

  std::string name_;
  std::vector<Span> spans_;
  REG_TZI_FORMAT rules_;
};

// The computer's zone: TZ, else what the machine is set to, else UTC. Read at first use.
int64_t UtcToLocalTime(int64_t utc);
int64_t LocalToUtcTime(int64_t local);
// Makes another zone the computer's, for the whole process: tests. False when there is none such.
bool SetLocalTimeZone(const std::string& name);

// The fixed table of zones: the registry's key name and the name in the zone files.
struct TimeZoneNames {
  const wchar_t* key;
  const wchar_t* olson;
};
const std::vector<TimeZoneNames>& TimeZoneTable();

// What the registry holds of a zone, below ...\CurrentVersion\Time Zones\<key>.
struct TimeZoneKey {
  std::wstring key;
  std::wstring display;   // "Display"
  std::wstring standard;  // "Std"
  std::wstring daylight;  // "Dlt"
  REG_TZI_FORMAT tzi;     // "TZI"
};
// Every zone of the table that this machine knows, sorted by key name. Made once.
const std::vector<TimeZoneKey>& TimeZoneKeys();

constexpr DWORD TIME_ZONE_ID_UNKNOWN = 0;
constexpr DWORD TIME_ZONE_ID_STANDARD = 1;
constexpr DWORD TIME_ZONE_ID_DAYLIGHT = 2;
constexpr DWORD TIME_ZONE_ID_INVALID = 0xFFFFFFFF;

struct TIME_ZONE_INFORMATION : REG_TZI_FORMAT {
  std::wstring StandardName;
  std::wstring DaylightName;
};
// The computer's zone with the names of its registry key. A zone that the table lacks takes the
// names of a listed one with the same rules, of the same continent if there is one. Answers the
// season that holds now, TIME_ZONE_ID_UNKNOWN in a zone without seasons.
DWORD GetTimeZoneInformation(TIME_ZONE_INFORMATION* zone);
