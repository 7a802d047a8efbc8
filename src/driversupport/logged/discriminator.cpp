#include "driversupport/logged/discriminator.h"

#include <mutex>
#include <set>

#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "tools/log_file.h"

namespace {

// Hours and minutes, "07:30": the first and the last two characters.
int MinuteOfDay(const QDWString& time) {
  return ReadInt(time.Left(2)) * 60 + ReadInt(time.Right(2));
}

}  // namespace

TariffDiscriminator::TariffDiscriminator(const wchar_t* file_name) : file_name_(file_name) {
  // The name may come from a web request.
  if (!SafeName(file_name)) return;
  XmlDocument document;
  if (!document.Load(QDMeridaneSetup::Get().CfgFile(file_name))) return;
  const XmlDocument& file = document;
  const auto* hour_types = file.Node(L"hourTypes");
  const auto* days = file.Node(L"dayTypes");
  if (!hour_types || !days) return;
  ReadDayTypes(*days, *hour_types);
  if (const auto* calendar = file.Node(L"calendar")) ReadCalendar(*calendar);
}

void TariffDiscriminator::ReadDayTypes(const XmlNode& days, const XmlNode& hour_types) {
  for (const auto* day : days.Childs()) {
    DayType type{day->Value(L"id"), {}};
    if (type.id.IsEmpty() || day->Value(L"name").IsEmpty()) continue;
    for (const auto* slot : day->Childs()) {
      if (slot->Tag() != L"slot") continue;
      const auto* hour = hour_types.NodeV(L"hour?id=%s?", slot->Value(L"id").Text());
      if (!hour) continue;
      type.slots.push_back({MinuteOfDay(slot->Value(L"from")), MinuteOfDay(slot->Value(L"to")),
                            hour->Value(L"name")});
    }
    day_types_.push_back(std::move(type));
  }
}

void TariffDiscriminator::ReadCalendar(const XmlNode& calendar) {
  for (const auto* node : calendar.Childs()) {
    const int year = ReadInt(node->Value(L"year"));
    // Of two calendars for a year, the first counts.
    if (year < 1999 || year > 2135 || years_.contains(year)) continue;
    Calendar& days = years_[year];
    for (int month = 0; month < 12; ++month) {
      const auto* month_node = node->NodeV(L"month%d", month + 1);
      for (int day = 0; day < 31; ++day) {
        const auto* day_node = month_node ? month_node->NodeV(L"day%d", day + 1) : nullptr;
        const QDWString id = day_node ? day_node->Value() : QDWString();
        const auto type = std::find_if(day_types_.begin(), day_types_.end(),
                                       [&id](const DayType& t) { return t.id == id; });
        days[month][day] = type == day_types_.end() ? -1 : int(type - day_types_.begin());
      }
    }
  }
  std::erase_if(years_, [](const auto& year) {
    return std::ranges::all_of(year.second, [](const auto& month) {
      return std::ranges::all_of(month, [](int type) { return type < 0; });
    });
  });
}

// Once for each tariff and year. Who never filled a year may want it so.
void TariffDiscriminator::TellOfEnd(int year) const {
  if (years_.empty() || year < years_.rbegin()->first) return;
  static std::mutex mutex;
  static std::set<std::pair<QDWString, int>> told;
  const std::lock_guard lock(mutex);
  if (!told.emplace(file_name_, year).second) return;
  LogLine(
      L"The calendar of the tariff \"%s\" ends before %d: energy counts for none of its hours\n",
      file_name_.Text(), year);
}

TariffDiscriminator::Hours TariffDiscriminator::At(const QDDateTime& time) const {
  const QDDateTime midnight = QDDateTime::FromSeconds(time.Seconds() / 86400 * 86400);
  const auto hours = [&](int from, int to, const QDWString& type) {
    return Hours{midnight + QDDateTimeSpan(0, 0, from, 0, 0, 0),
                 midnight + QDDateTimeSpan(0, 0, to, 0, 0, 0), type};
  };
  constexpr int kDay = 24 * 60;
  const auto year = years_.find(time.Year());
  if (year == years_.end()) TellOfEnd(time.Year());
  const int type = year == years_.end() ? -1 : year->second[time.Month() - 1][time.Day() - 1];
  if (type < 0) return hours(0, kDay, L"");
  const int minute = time.Hour() * 60 + time.Minute();
  int next = kDay;
  for (const Slot& slot : day_types_[type].slots) {
    if (minute >= slot.from && minute < slot.to) return hours(slot.from, slot.to, slot.type);
    if (slot.from > minute) next = std::min(next, slot.from);
  }
  return hours(minute, next, L"");
}

double TariffDiscriminator::Share(const QDWString& type, const QDDateTime& from,
                                  const QDDateTime& to) const {
  // The night in which summer time begins is an hour shorter.
  const auto length = [](const QDDateTime& begin, const QDDateTime& end) {
    return (end.LTC2UTC() - begin.LTC2UTC()).TotalSeconds();
  };
  int seconds = 0;
  for (QDDateTime time = from; time < to;) {
    const Hours hours = At(time);
    const QDDateTime end = std::min(hours.to, to);
    if (hours.type == type) seconds += length(time, end);
    time = end;
  }
  return static_cast<double>(seconds) / length(from, to);
}
