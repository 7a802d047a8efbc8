#include "documentsupport/calendar_period.h"

#include "documentsupport/document.h"
#include "tools/dates/local_days.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kDay = 86400;
constexpr char kDate[] = "d MMMM yyyy";

// clang-format off
constexpr Grouping kGroupings[] = {
    // word    text      days months seconds  named  first day              last day     rows
    {"DAY",    754_text, 1, 0,  kDay,       false, "EEEE, d MMMM yyyy",  nullptr,     "HH:mm:ss"},
    {"WEEK",   755_text, 7, 0,  7 * kDay,   true,  " w, d MMMM yyyy - ", kDate,       "EEEE dd HH:mm:ss"},
    {"MONTH",  756_text, 0, 1,  31 * kDay,  false, "MMMM yyyy",          nullptr,     ""},
    {"3MONTH", 842_text, 0, 3,  90 * kDay,  true,  " MMMM - ",           "MMMM yyyy", ""},
    {"YEAR",   432_text, 0, 12, 365 * kDay, true,  " yyyy",              nullptr,     ""},
};
// clang-format on

// Null for a word that names none.
const Grouping* GroupingOf(const QDString& word) {
  for (const Grouping& grouping : kGroupings) {
    if (word == grouping.word) return &grouping;
  }
  return nullptr;
}

// The month counts from 0, and may be one of the following year.
QDDateTime FirstOfMonth(int year, int month) {
  return FromDayClock(QDDateTime(year + month / 12, month % 12 + 1, 1, 0, 0, 0, 0, 0));
}

}  // namespace

QDDateTime Shifted(const QDDateTime& time, int64_t seconds) {
  const int64_t shifted = time.Seconds() + seconds;
  if (!time.Valid() || shifted < 0 || shifted >= QDDateTime::kInvalid) return {};
  return QDDateTime::FromSeconds(static_cast<uint32_t>(shifted), time.USecondInS());
}

std::span<const Grouping> Groupings() { return kGroupings; }

TimeRange Grouping::Around(const QDDateTime& utc) const {
  const QDDateTime local = utc.UTC2LTC();
  if (months) {
    const int first = (local.Month() - 1) / months * months;
    return {FirstOfMonth(local.Year(), first), FirstOfMonth(local.Year(), first + months)};
  }
  const QDDateTime day(local.Year(), local.Month(), local.Day(), 0, 0, 0, 0, 0);
  const int before = (LocaleInformationWide().WeekPosition(day) - 1) % days;
  return {FromDayClock(Shifted(day, -before * kDay)),
          FromDayClock(Shifted(day, (days - before) * kDay))};
}

QDDateTime Grouping::Moved(const QDDateTime& utc, int direction) const {
  const QDDateTime local = ToDayClock(utc);
  if (days) return FromDayClock(Shifted(local, direction * days * kDay));
  // A period that a request began in its middle is left for a whole one at the turn of the year.
  const int month = local.Month() - 1 + direction * months;
  if (month < 0) return FirstOfMonth(local.Year() - 1, 12 - months);
  return FirstOfMonth(local.Year(), std::min(month, 12));
}

bool CalendarPeriod::Complete() {
  if (!begin.Valid() || !end.Valid()) {
    const Grouping* grouping = GroupingOf(group_by);
    if (!grouping) grouping = GroupingOf("WEEK");
    static_cast<TimeRange&>(*this) = grouping->Around(QDDateTime::UTC());
  }
  return begin.Valid() && end.Valid();
}

TimeRange CalendarPeriod::Previous(Future future) const {
  if (const Grouping* grouping = GroupingOf(group_by)) return {grouping->Moved(begin, -1), begin};
  QDDateTime earlier = MovedByLength(begin, -1);
  if (future == kNotIntoFuture && earlier > QDDateTime::UTC()) earlier.Invalidate();
  return {earlier, begin};
}

TimeRange CalendarPeriod::Next() const {
  const Grouping* grouping = GroupingOf(group_by);
  return {end, grouping ? grouping->Moved(end, 1) : MovedByLength(end, 1)};
}

// A range of whole days is moved by days, over a change of clock too.
QDDateTime CalendarPeriod::MovedByLength(const QDDateTime& time, int direction) const {
  const QDDateTime first = ToDayClock(begin), last = ToDayClock(end);
  if (first.Seconds() % kDay != 0 || last.Seconds() % kDay != 0) {
    return Shifted(time, direction * Seconds());
  }
  const int64_t length = int64_t{last.Seconds()} - first.Seconds();
  return FromDayClock(Shifted(ToDayClock(time), direction * length));
}

void CalendarPeriod::AppendTitle(std::string& out) const {
  const Grouping* grouping = GroupingOf(group_by);
  if (!grouping) {
    AppendTextDate(out, begin, "d MMMM yyyy - ");
    AppendTextDate(out, end, kDate);
    return;
  }
  if (grouping->is_named) AppendTextId(out, grouping->text);
  AppendTextDate(out, begin, grouping->first_day);
  // A day of 23 hours ends a week in spring: the day before is found on the clock of days.
  if (grouping->last_day) {
    AppendTextDate(out, FromDayClock(Shifted(ToDayClock(end), -kDay)), grouping->last_day);
  }
}

std::string_view CalendarPeriod::RowPattern() const {
  const Grouping* grouping = GroupingOf(group_by);
  return grouping ? grouping->row_pattern : "";
}
