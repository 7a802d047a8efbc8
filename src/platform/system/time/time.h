#pragma once

#include <atomic>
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

// Whether the machine's clock follows a time server. It doesn't for some minutes after it was set
// by hand.
bool ClockIsSynchronized();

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
  // By its name in the zone files ("Europe/Madrid"), the full path of such a file, or a rule in
  // their form ("CET-1CEST,M3.5.0,M10.5.0/3"); null when it is none of these or the file is
  // damaged.
  static std::shared_ptr<const TimeZone> Load(const std::string& name);
  // The computer's own: TZ, else what the machine is set to, else UTC. Read at first use.
  static const TimeZone& Local();

  // Seconds since 1970 in UTC to the same on the wall clock, and back. Of two readings that a
  // wall-clock time may have around a change of clock, the later holds: standard time.
  int64_t ToLocal(int64_t utc) const;
  int64_t ToUtc(int64_t local) const;

  // Whether both wall clocks show the same from that time (UTC) on.
  bool HasSameClock(const TimeZone& other, int64_t from) const;

  // The rules that hold from now on.
  const REG_TZI_FORMAT& Rules() const { return rules_; }
  // "Europe/Madrid"; empty when it is not known.
  const std::string& Name() const { return name_; }
  // Where the zone files lie, with a slash at its end.
  static std::string Folder();

 private:
  friend struct TimeZoneBuilder;

  // The offset to UTC from one change of clock to the next.
  struct Span {
    int64_t begin;        // in UTC
    int64_t local_begin;  // on the clock as changed
    int32_t offset;
  };
  int64_t OffsetAt(int64_t time, int64_t Span::*begin) const;

  std::string name_;
  std::vector<Span> spans_;  // never empty
  REG_TZI_FORMAT rules_;
  mutable std::atomic<size_t> last_span_ = 0;  // where the last question was answered
};

// Convert with the computer's own zone.
int64_t UtcToLocalTime(int64_t utc);
int64_t LocalToUtcTime(int64_t local);
// Makes another zone the computer's for the whole process, as tests need it. False, and nothing
// changed, when there is none such.
bool SetLocalTimeZone(const std::string& name);

// What the registry holds of a zone, below ...\CurrentVersion\Time Zones\<key>.
struct TimeZoneKey {
  std::wstring key;
  std::wstring olson;     // its name in the zone files
  std::wstring display;   // "Display"
  std::wstring standard;  // "Std"
  std::wstring daylight;  // "Dlt"
  REG_TZI_FORMAT tzi;     // "TZI"
  std::shared_ptr<const TimeZone> zone;
};
// Every zone of a fixed list that this machine knows, sorted by key name. Made once.
const std::vector<TimeZoneKey>& TimeZoneKeys();

// The one that is, or keeps the same time as, the computer's zone: of several the nearest, as
// Brussels is for Madrid. Null when there is none; TimeZone::Local().Name() tells the zone then.
const TimeZoneKey* ListedLocalZone();
