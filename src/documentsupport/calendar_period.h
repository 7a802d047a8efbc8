#pragma once

#include <span>
#include <string>

#include "tools/dates/date_time.h"
#include "tools/string.h"

// From `begin` on and before `end`, in UTC. What lies outside the calendar is invalid.
struct TimeRange {
  // Negative when the end lies before the begin.
  int64_t Seconds() const { return int64_t{end.Seconds()} - begin.Seconds(); }

  QDDateTime begin, end;
};

// So many seconds later; invalid outside the calendar.
QDDateTime Shifted(const QDDateTime& time, int64_t seconds);

// One way to cut time into periods, which begin at local midnight.
struct Grouping {
  // The period that holds the time.
  TimeRange Around(const QDDateTime& utc) const;
  // Where the period before (-1) or after (1) the one that begins at this time begins.
  QDDateTime Moved(const QDDateTime& utc, int direction) const;

  const char* word;  // as requests name it
  int text;
  int days, months;  // its length: one of them is 0
  int seconds;       // rows this long, or longer, make no sense in it
  // A period's title: its first day, behind the text if `is_named`, and its last one, if it has a
  // pattern.
  bool is_named;
  const char* first_day;
  const char* last_day;
  const char* row_pattern;  // of a date within the period; empty for the viewer's own
};

// Day, week, month, quarter and year.
std::span<const Grouping> Groupings();

// The time that a table or graph shows, and how its user moves on: by a grouping or, with any other
// word, by the length of the range.
struct CalendarPeriod : TimeRange {
  // Without both ends it becomes the grouping's present period, a week for any other word. False
  // when the clock is outside the calendar.
  bool Complete();

  // Whether a range that the user chose leads back to one that has not begun yet.
  enum Future { kNotIntoFuture, kAlsoIntoFuture };
  // The periods beside this one. The begin is invalid when there is none to go back to.
  TimeRange Previous(Future future) const;
  TimeRange Next() const;

  // The pieces of a text that names the period: "Week 23, 1 June 2009 - 7 June 2009".
  void AppendTitle(std::string& out) const;
  // How a row shows its date; empty for the viewer's own way.
  std::string_view RowPattern() const;

  QDString group_by = "WEEK";

 private:
  QDDateTime MovedByLength(const QDDateTime& time, int direction) const;
};
