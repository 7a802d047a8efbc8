#pragma once

#include <vector>

#include "driversupport/history/std_file.h"
#include "driversupport/logged/logger_data.h"

// A variable of this device that a data set asks for, and its place there.
struct WantedVariable {
  int position;
  int index;
};

// Those of the device, but for names with a tariff filter, which the data set works out itself.
std::vector<WantedVariable> WantedVariables(const QDLoggerInfo& info, const QDDriver& device);

// How often the file's records were stored: what its header says, else `missing`.
QDDateTimeSpan StoredPeriod(const QDStdFile& file, const QDDateTimeSpan& missing);

// The current record's row in a data set: its date, to five seconds, less the shift.
QDDateTime RowTime(const QDStdFile& file, const QDDateTimeSpan& shift);

// Goes through the readable records with row times from `from` on and before `to`: row(time,
// record). Before them it shows what stands in front: before(), with the record as the current one.
template <typename Before, typename Row>
void WalkRecords(QDStdFile& file, const QDDateTimeSpan& shift, const QDDateTime& from,
                 const QDDateTime& to, Before before, Row row) {
  const int found = file.SearchByTime(from + shift, 1);
  if (found < 0) return;
  for (int i = std::max(found - 1, 0); i < file.NRecords(); ++i) {
    if (!file.GoRecord(i)) continue;
    const QDDateTime time = RowTime(file, shift);
    if (time < from) {
      before();
    } else if (time < to) {
      row(time, i);
    } else {
      break;
    }
  }
}

// Calls month(date) for each calendar month from that of `from` to that of `to`.
template <typename Month>
void ForEachMonth(const QDDateTime& from, const QDDateTime& to, Month month) {
  QDDateTime date(from.Year(), from.Month(), 1, 0, 0, 0, 0, 0);
  for (; date <= to; date += QDDateTimeSpan(date.DaysInMonth(), 0, 0, 0, 0, 0)) month(date);
}
