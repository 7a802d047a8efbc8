#include "tablesupport/calendar_table.h"

#include "tools/locale_information.h"
#include "tools/text_id.h"

namespace {

constexpr QDDateTimeSpan kDay(1, 0, 0, 0, 0, 0);
constexpr QDDateTimeSpan kWeek(7, 0, 0, 0, 0, 0);

constexpr struct {
  const char* word;
  int text;
} kGroupings[] = {{"DAY", 754_text},
                  {"WEEK", 755_text},
                  {"MONTH", 756_text},
                  {"3MONTH", 842_text},
                  {"YEAR", 432_text}};

// The month may be one of the year before or after.
QDDateTime FirstOfMonth(int year, int month) {
  if (month < 1) return FirstOfMonth(year - 1, month + 12);
  if (month > 12) return FirstOfMonth(year + 1, month - 12);
  QDDateTime date;
  date.SetDate(year, month, 1);
  return date;
}

struct Period {
  QDDateTime begin, end;  // local time
};

// The period that holds the local time; a week for a word that names none.
Period PeriodAround(const QDDateTime& time, std::string_view word) {
  const int year = time.Year(), month = time.Month();
  if (word == "YEAR") return {FirstOfMonth(year, 1), FirstOfMonth(year + 1, 1)};
  if (word == "MONTH") return {FirstOfMonth(year, month), FirstOfMonth(year, month + 1)};
  if (word == "3MONTH") {
    const int first = (month - 1) / 3 * 3 + 1;
    return {FirstOfMonth(year, first), FirstOfMonth(year, first + 3)};
  }
  QDDateTime day;
  day.SetDate(year, month, time.Day());
  if (word == "DAY") return {day, day + kDay};
  const int days_before = LocaleInformationWide().WeekPosition(day) - 1;
  const QDDateTime begin = day - QDDateTimeSpan(days_before, 0, 0, 0, 0, 0);
  return {begin, begin + kWeek};
}

// The same UTC time a period earlier (-1) or later (1).
QDDateTime Moved(const QDDateTime& utc, int direction, std::string_view word,
                 const QDDateTimeSpan& chosen) {
  const QDDateTime time = utc.UTC2LTC();
  const int year = time.Year(), month = time.Month();
  const auto by = [direction](const QDDateTime& from, const QDDateTimeSpan& span) {
    return direction < 0 ? from - span : from + span;
  };
  if (word == "YEAR") return FirstOfMonth(year + direction, 1).LTC2UTC();
  if (word == "MONTH") return FirstOfMonth(year, month + direction).LTC2UTC();
  if (word == "3MONTH") {
    // A quarter that a request began in its middle is left for a whole one at the year's end.
    const int moved = month + 3 * direction;
    if (moved < 1) return FirstOfMonth(year - 1, 10).LTC2UTC();
    return (moved > 12 ? FirstOfMonth(year + 1, 1) : FirstOfMonth(year, moved)).LTC2UTC();
  }
  if (word == "WEEK") return by(time, kWeek).LTC2UTC();
  if (word == "DAY") return by(time, kDay).LTC2UTC();
  QDDateTime moved = by(utc, chosen);
  // Before or after all dates there are.
  if (direction < 0 ? moved > utc : moved < utc) moved.Invalidate();
  return moved;
}

void AppendDatePart(std::string& out, const QDDateTime& utc, const char* pattern) {
  out += "<textDate>";
  AppendDate(out, "date", utc);
  out.append("<pattern>").append(pattern).append("</pattern></textDate>");
}

}  // namespace

bool QDXmlCalendarTable::CompletePeriod() {
  if (!begin_.Valid() || !end_.Valid()) {
    const Period present = PeriodAround(QDDateTime::LTC(), group_by_.View());
    begin_ = present.begin.LTC2UTC();
    end_ = present.end.LTC2UTC();
  }
  return begin_.Valid() && end_.Valid();
}

void QDXmlCalendarTable::AppendPeriodTitle(std::string& out) const {
  const std::string_view word = group_by_.View();
  const QDDateTime last_day = end_ - kDay;
  out += "<title><text>";
  if (word == "DAY") {
    AppendDatePart(out, begin_, "EEEE, d MMMM yyyy");
  } else if (word == "WEEK") {
    AppendTextId(out, 755_text);
    AppendDatePart(out, begin_, " w, d MMMM yyyy - ");
    AppendDatePart(out, last_day, "d MMMM yyyy");
  } else if (word == "MONTH") {
    AppendDatePart(out, begin_, "MMMM yyyy");
  } else if (word == "3MONTH") {
    AppendTextId(out, 842_text);
    AppendDatePart(out, begin_, " MMMM - ");
    AppendDatePart(out, last_day, "MMMM yyyy");
  } else if (word == "YEAR") {
    AppendTextId(out, 432_text);
    AppendDatePart(out, begin_, " yyyy");
  } else {
    AppendDatePart(out, begin_, "d MMMM yyyy - ");
    AppendDatePart(out, end_, "d MMMM yyyy");
  }
  out += "</text>";
  AppendTitleStyle(out);
}

void QDXmlCalendarTable::AppendToolbar(std::string& out) const {
  const std::string_view word = group_by_.View();
  const QDDateTimeSpan span = end_ - begin_;
  std::string grouping;
  AppendElement(grouping, "groupBy", word);
  out += "<toolbar>";
  CreateToolbarPreviousButton(out, Moved(begin_, -1, word, span), begin_, "", grouping);
  CreateToolbarNextButton(out, end_, Moved(end_, 1, word, span), "", grouping);
  CreateToolbarGoToButton(out, begin_, end_, "", "<groupBy>USER</groupBy>");
  AppendGroupings(out);
  out += "</toolbar>";
}

void QDXmlCalendarTable::AppendGroupings(std::string& out) const {
  BeginButton(out, "BSTD", true, 233_text, 180);
  out += "<params>";
  AppendVariables(out);
  out += "</params>";
  for (const auto& grouping : kGroupings) {
    const Period period = PeriodAround(begin_.UTC2LTC(), grouping.word);
    out += "<option><type>RADIO</type>";
    AppendElement(out, "checked", group_by_ == grouping.word ? "T" : "F");
    out += "<text>";
    AppendTextId(out, grouping.text);
    out += "</text><params>";
    AppendDate(out, "begin", period.begin.LTC2UTC());
    AppendDate(out, "end", period.end.LTC2UTC());
    AppendElement(out, "groupBy", grouping.word);
    out += "</params></option>";
  }
  out += "</button>";
}
