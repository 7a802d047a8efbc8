#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <limits>
#include <mutex>
#include <sstream>

#include "platform/system/time/time.h"

namespace {

using std::chrono::days;
using std::chrono::sys_days;

constexpr int kLastYear = 2137;  // beyond every date of the program

// Seconds between a wall clock and UTC; more than that is damage.
bool IsOffset(int seconds) { return std::abs(seconds) < 26 * 3600; }

// One yearly change of clock, "M10.5.0/3".
struct YearlyChange {
  int month = 0;
  int week = 0;  // 5 is the last
  int weekday = 0;
  int seconds = 2 * 3600;  // of that day, on the clock before the change; may lie outside the day

  int64_t At(int year) const {
    const auto first = std::chrono::year(year) / month;
    const std::chrono::weekday day(weekday);
    const sys_days date = week == 5 ? sys_days(first / day[std::chrono::last])
                                    : sys_days(first / day[static_cast<unsigned>(week)]);
    return std::chrono::seconds(date.time_since_epoch()).count() + seconds;
  }

  // The registry knows hours within a day only: midnight at the day's end is its last millisecond,
  // other hours belong to the neighbouring weekday.
  SYSTEMTIME Rule() const {
    SYSTEMTIME rule;
    rule.wMonth = static_cast<WORD>(month);
    rule.wDay = static_cast<WORD>(week);
    if (seconds == 86400) {
      rule.wDayOfWeek = static_cast<WORD>(weekday);
      rule.wHour = 23;
      rule.wMinute = rule.wSecond = 59;
      rule.wMilliseconds = 999;
      return rule;
    }
    const int days_off = (seconds + 7 * 86400) / 86400 - 7;  // rounded down
    const int in_day = seconds - days_off * 86400;
    rule.wDayOfWeek = static_cast<WORD>((weekday + days_off + 7) % 7);
    rule.wHour = static_cast<WORD>(in_day / 3600);
    rule.wMinute = static_cast<WORD>(in_day / 60 % 60);
    rule.wSecond = static_cast<WORD>(in_day % 60);
    return rule;
  }
};

// What holds after the last change that a zone file lists: "CET-1CEST,M3.5.0,M10.5.0/3".
struct ZoneRule {
  int standard = 0;  // seconds east of UTC
  int daylight = 0;
  bool has_seasons = false;
  YearlyChange to_daylight;
  YearlyChange to_standard;

  bool Parse(const std::string& text) {
    std::istringstream in(text);
    if (!Name(in) || !Offset(in, standard)) return false;
    standard = -standard;
    if (in.peek() == EOF) return IsOffset(standard);
    if (!Name(in)) return false;
    daylight = standard + 3600;
    if (in.peek() != ',' && in.peek() != EOF) {
      if (!Offset(in, daylight)) return false;
      daylight = -daylight;
    }
    if (!IsOffset(standard) || !IsOffset(daylight)) return false;
    if (in.peek() == EOF) {
      // The dates that the system's library takes when there are none.
      to_daylight = {.month = 3, .week = 2};
      to_standard = {.month = 11, .week = 1};
      return has_seasons = true;
    }
    has_seasons = Change(in, to_daylight) && Change(in, to_standard) && in.peek() == EOF;
    // Ireland's file calls its winter the special season.
    if (daylight < standard) {
      std::swap(standard, daylight);
      std::swap(to_standard, to_daylight);
    }
    return has_seasons;
  }

  REG_TZI_FORMAT Registry() const {
    REG_TZI_FORMAT rules;
    rules.Bias = -standard / 60;
    if (has_seasons) {
      rules.DaylightBias = (standard - daylight) / 60;
      rules.StandardDate = to_standard.Rule();
      rules.DaylightDate = to_daylight.Rule();
    }
    return rules;
  }

 private:
  static bool Name(std::istream& in) {
    int letters = 0;
    if (in.peek() == '<') {
      while (in.get() != '>') {
        if (!in) return false;
        ++letters;
      }
      return letters > 0;
    }
    for (; std::isalpha(in.peek()); ++letters) in.get();
    return letters > 0;
  }
  // [+-]hh[:mm[:ss]] in seconds
  static bool Offset(std::istream& in, int& seconds) {
    const int sign = in.peek() == '-' ? -1 : 1;
    if (in.peek() == '-' || in.peek() == '+') in.get();
    seconds = 0;
    for (int unit = 3600; unit > 0; unit /= 60) {
      int part = 0;
      if (!std::isdigit(in.peek()) || !(in >> part) || part > 167) return false;
      seconds += part * unit;
      if (in.peek() != ':') break;
      in.get();
    }
    seconds *= sign;
    return true;
  }
  static bool Change(std::istream& in, YearlyChange& change) {
    char comma = 0, m = 0, dot1 = 0, dot2 = 0;
    if (!(in >> comma >> m >> change.month >> dot1 >> change.week >> dot2 >> change.weekday)) {
      return false;
    }
    if (comma != ',' || m != 'M' || change.month < 1 || change.month > 12 || change.week < 1 ||
        change.week > 5 || change.weekday < 0 || change.weekday > 6) {
      return false;
    }
    if (in.peek() != '/') return true;
    in.get();
    return Offset(in, change.seconds);
  }
};

// The content of a zone file, in front of what is still to be read.
class Bytes {
 public:
  explicit Bytes(std::string bytes) : bytes_(std::move(bytes)) {}

  bool Has(uint64_t count) const { return count <= bytes_.size() - at_; }
  void Skip(size_t count) { at_ += count; }
  uint8_t Byte() { return static_cast<uint8_t>(bytes_[at_++]); }
  int64_t Number(int bytes) {
    uint64_t value = bytes_[at_] < 0 ? ~uint64_t{0} : 0;
    for (int i = 0; i < bytes; ++i) value = value << 8 | Byte();
    return static_cast<int64_t>(value);
  }
  std::string Rest() const { return bytes_.substr(at_); }

 private:
  std::string bytes_;
  size_t at_ = 0;
};

}  // namespace

std::string TimeZone::Folder() {
  const char* folder = std::getenv("TZDIR");
  return folder && *folder ? std::string(folder) + "/" : "/usr/share/zoneinfo/";
}

struct TimeZoneBuilder {
  TimeZone* zone;

  void AddSpan(int64_t begin, int32_t offset) {
    auto& spans = zone->spans_;
    if (!spans.empty() && spans.back().offset == offset) return;
    spans.push_back({begin, begin + offset, offset});
  }
  // What is before the first change has no begin; the sum with an offset must not overflow.
  static constexpr int64_t kAlways = std::numeric_limits<int64_t>::min() / 2;
  static constexpr int64_t kNever = -kAlways;

  bool AddRule(const std::string& text, int64_t after) {
    ZoneRule rule;
    if (!rule.Parse(text)) return false;
    zone->rules_ = rule.Registry();
    if (!rule.has_seasons) {
      AddSpan(after, rule.standard);
      return true;
    }
    if (zone->spans_.empty()) AddSpan(after, rule.standard);
    using std::chrono::floor;
    const std::chrono::year_month_day last(
        floor<days>(std::chrono::sys_seconds(std::chrono::seconds(std::max<int64_t>(after, 0)))));
    for (int year = int(last.year()); year <= kLastYear; ++year) {
      std::pair<int64_t, int32_t> changes[] = {
          {rule.to_daylight.At(year) - rule.standard, rule.daylight},
          {rule.to_standard.At(year) - rule.daylight, rule.standard}};
      if (changes[1].first < changes[0].first) std::swap(changes[0], changes[1]);
      for (const auto& [at, offset] : changes) {
        if (at > after) AddSpan(at, offset);
      }
    }
    return true;
  }

  // The format of RFC 8536.
  bool ReadFile(Bytes file) {
    constexpr int kHeader = 44;
    if (!file.Has(kHeader) || file.Number(4) != 0x545A6966) return false;
    const int version = file.Byte();
    int time_bytes = 4;
    for (bool second_part = false;; second_part = true) {
      file.Skip(15);
      uint64_t counts[6];  // UTC flags, standard flags, leap seconds, changes, types, letters
      for (uint64_t& count : counts) count = static_cast<uint32_t>(file.Number(4));
      const auto& [utc_flags, standard_flags, leaps, changes, types, letters] = counts;
      const uint64_t tail = letters + leaps * (time_bytes + 4) + standard_flags + utc_flags;
      const uint64_t size = changes * (time_bytes + 1) + types * 6 + tail;
      if (!file.Has(size)) return false;
      if (version >= '2' && !second_part) {
        file.Skip(size);
        if (!file.Has(kHeader) || file.Number(4) != 0x545A6966) return false;
        file.Skip(1);
        time_bytes = 8;
        continue;
      }
      if (types == 0) return false;
      std::vector<int64_t> times(changes);
      for (int64_t& time : times) time = file.Number(time_bytes);
      std::vector<uint8_t> kinds(changes);
      for (uint8_t& kind : kinds) kind = file.Byte();
      std::vector<int32_t> offsets(types);
      for (int32_t& offset : offsets) {
        offset = static_cast<int32_t>(file.Number(4));
        if (!IsOffset(offset)) return false;
        file.Skip(2);
      }
      file.Skip(tail);
      AddSpan(kAlways, offsets[0]);
      for (size_t i = 0; i < times.size(); ++i) {
        if (kinds[i] >= types || (i > 0 && times[i] <= times[i - 1])) return false;
        AddSpan(std::clamp(times[i], kAlways, kNever), offsets[kinds[i]]);
      }
      zone->rules_.Bias = -zone->spans_.back().offset / 60;
      const std::string rest = file.Rest();
      const size_t end = rest.find('\n', 1);
      if (version >= '2' && end != std::string::npos) {
        AddRule(rest.substr(1, end - 1), times.empty() ? 0 : times.back());
      }
      return true;
    }
  }

  static std::shared_ptr<const TimeZone> Load(const std::string& name) {
    if (name.empty() || name.find("..") != std::string::npos) return nullptr;
    const std::string folder = TimeZone::Folder();
    const std::string path = name[0] == '/' ? name : folder + name;
    auto zone = std::make_shared<TimeZone>();
    TimeZoneBuilder builder{zone.get()};
    std::ifstream file(path, std::ios::binary);
    std::stringstream content;
    if (file && content << file.rdbuf()) {
      if (path.starts_with(folder)) zone->name_ = path.substr(folder.size());
      return builder.ReadFile(Bytes(content.str())) ? zone : nullptr;
    }
    return builder.AddRule(name, kAlways) ? zone : nullptr;
  }

  static std::shared_ptr<const TimeZone> LoadMachines() {
    if (const char* name = std::getenv("TZ")) {
      if (auto zone = TimeZone::Load(*name == ':' ? name + 1 : name)) return zone;
    }
    char link[4096];
    const ssize_t length = readlink("/etc/localtime", link, sizeof(link));
    if (length > 0) {
      const std::string target(link, static_cast<size_t>(length));
      const size_t folder = target.find("zoneinfo/");
      if (folder != std::string::npos) {
        if (auto zone = TimeZone::Load(target.substr(folder + 9))) return zone;
      }
    }
    if (auto zone = TimeZone::Load("/etc/localtime")) return zone;
    return TimeZone::Load("UTC0");
  }
};

namespace {

std::atomic<const TimeZone*> local_zone = nullptr;

// Zones that were the computer's stay for good: another thread may still use one.
void MakeLocal(const std::shared_ptr<const TimeZone>& zone) {
  static std::mutex mutex;
  static auto& kept = *new std::vector<std::shared_ptr<const TimeZone>>;
  const std::lock_guard lock(mutex);
  kept.push_back(zone);
  local_zone = zone.get();
}

}  // namespace

std::shared_ptr<const TimeZone> TimeZone::Load(const std::string& name) {
  return TimeZoneBuilder::Load(name);
}

const TimeZone& TimeZone::Local() {
  if (const TimeZone* zone = local_zone.load(std::memory_order_acquire)) return *zone;
  static std::once_flag once;
  std::call_once(once, [] {
    if (!local_zone) MakeLocal(TimeZoneBuilder::LoadMachines());
  });
  return *local_zone.load();
}

// The offset of the last span that begins, by one clock or the other, at or before `time`. That
// very choice gives the wall clock's doubled hour its standard time, and a skipped one too.
int64_t TimeZone::OffsetAt(int64_t time, int64_t Span::*begin) const {
  const size_t last = last_span_.load(std::memory_order_relaxed);
  if (time >= spans_[last].*begin &&
      (last + 1 == spans_.size() || time < spans_[last + 1].*begin)) {
    return spans_[last].offset;
  }
  const auto next =
      std::upper_bound(spans_.begin() + 1, spans_.end(), time,
                       [begin](int64_t t, const Span& span) { return t < span.*begin; });
  last_span_.store(static_cast<size_t>(next - spans_.begin() - 1), std::memory_order_relaxed);
  return std::prev(next)->offset;
}

int64_t TimeZone::ToLocal(int64_t utc) const { return utc + OffsetAt(utc, &Span::begin); }
int64_t TimeZone::ToUtc(int64_t local) const { return local - OffsetAt(local, &Span::local_begin); }

bool TimeZone::HasSameClock(const TimeZone& other, int64_t from) const {
  const auto next = [from](const TimeZone& zone) {
    return std::upper_bound(zone.spans_.begin() + 1, zone.spans_.end(), from,
                            [](int64_t t, const Span& span) { return t < span.begin; });
  };
  return ToLocal(from) == other.ToLocal(from) &&
         std::equal(next(*this), spans_.end(), next(other), other.spans_.end(),
                    [](const Span& a, const Span& b) {
                      return a.begin == b.begin && a.offset == b.offset;
                    });
}

int64_t UtcToLocalTime(int64_t utc) { return TimeZone::Local().ToLocal(utc); }
int64_t LocalToUtcTime(int64_t local) { return TimeZone::Local().ToUtc(local); }

bool SetLocalTimeZone(const std::string& name) {
  const std::shared_ptr<const TimeZone> zone = TimeZone::Load(name);
  if (!zone) return false;
  MakeLocal(zone);
  return true;
}
