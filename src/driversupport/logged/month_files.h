#pragma once

#include "driversupport/logged/eve_logger_data.h"

// The first day of the month so many months later; invalid outside the calendar.
inline QDDateTime MonthAway(const QDDateTime& time, int months) {
  if (!time.Valid()) return {};
  const int month = time.Year() * 12 + time.Month() - 1 + months;
  return QDDateTime(month / 12, month % 12 + 1, 1, 0, 0, 0, 0, 0);
}

// The newest of so many months for which `has(month)` is true, from that of `time` backwards;
// invalid without one.
template <typename Has>
QDDateTime NewestMonth(const QDDateTime& time, int months, Has has) {
  for (int i = 0; i < months; ++i) {
    const QDDateTime month = MonthAway(time, -i);
    if (month.Valid() && has(month)) return month;
  }
  return {};
}

// Calls `use(month)` with the first day of each month from that of `from` to that of `last`.
template <typename Use>
void ForEachMonth(const QDDateTime& from, const QDDateTime& last, Use use) {
  if (!from.Valid() || !last.Valid()) return;
  // Counted, since a date would wrap around behind the calendar's last month.
  const int months = 12 * (last.Year() - from.Year()) + last.Month() - from.Month();
  for (int i = 0; i <= months; ++i) use(MonthAway(from, i));
}

// Calls `load(month)` as ForEachMonth does; true when any call was.
template <typename LoadMonth>
bool LoadMonths(const QDDateTime& from, const QDDateTime& last, LoadMonth load) {
  bool loaded = false;
  ForEachMonth(from, last, [&](const QDDateTime& month) { loaded = load(month) || loaded; });
  return loaded;
}

// Adds a file's events, from `from` on and before `to`, to the values of a variable. False when the
// file can't be opened.
template <typename EventFile>
bool LoadEvents(EventFile&& file, const wchar_t* path, QDEveLoggerData& data, int variable,
                const QDDateTime& from, const QDDateTime& to) {
  if (!file.Open(path, true)) return false;
  const int first = file.SearchByTime(from, 1);
  for (int i = first; i >= 0 && i < file.NRecords(); ++i) {
    if (!file.GoRecord(i)) continue;
    QDDateTime time;
    file.DateValue(time);
    if (time >= to) break;
    if (time < from) continue;
    QDValue event;
    file.EventStringXmlValue(event);
    data.NewRecord(time).SetValue(variable, event);
  }
  return true;
}
