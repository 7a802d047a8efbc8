#pragma once

#include "driversupport/logged/eve_logger_data.h"

// Calls `load(month)` with the first day of each month from that of `from` to that of `last`. True
// when any call was.
template <typename LoadMonth>
bool LoadMonths(const QDDateTime& from, const QDDateTime& last, LoadMonth load) {
  if (!from.Valid() || !last.Valid()) return false;
  constexpr QDDateTimeSpan kMonth(31, 0, 0, 0, 0, 0);
  bool loaded = false;
  QDDateTime month;
  month.SetDate(from.Year(), from.Month(), 1);
  while (month <= last) {
    loaded = load(month) || loaded;
    const QDDateTime next = month + kMonth;
    month.SetDate(next.Year(), next.Month(), 1);
  }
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
