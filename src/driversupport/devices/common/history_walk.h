#pragma once

#include <set>
#include <vector>

#include "driversupport/device.h"
#include "driversupport/devices/common/device_model.h"
#include "driversupport/history/monthly_files.h"
#include "driversupport/history/record_column.h"
#include "driversupport/history/stored_period.h"
#include "driversupport/history/virtual_file.h"
#include "driversupport/logged/logger_data.h"

// A variable of this device that a data set asks for, and its place there.
struct WantedVariable {
  int position;
  int index;
};

// Those of the device, but for names with a tariff filter, which the data set works out itself.
std::vector<WantedVariable> WantedVariables(const QDLoggerInfo& info, const QDDriver& device);

// What a variable of that kind has of a counter's readings.
inline const std::optional<double>& ValueOf(const CounterReadings& readings, ValueKind kind) {
  return kind == ValueKind::kBegin ? readings.Begin()
         : kind == ValueKind::kEnd ? readings.End()
                                   : readings.Increase();
}

// Opens the newest of the device's monthly files that is sound, to tell what it had before it is
// asked again; gives its month, which is invalid when there is none.
QDDateTime OpenNewestMonth(const QDDriverDevice& device, QDStdFile& file);

// Takes the records out that were stored at those times, with that period.
template <typename File>
void RemoveRecords(const MonthPath& path_of, const QDDateTimeSpan& period,
                   const SaveClock::Times& stored) {
  for (const QDWString& path : std::set{path_of(stored.first), path_of(stored.last)}) {
    File file;
    if (!file.Open(path, false)) continue;
    const QDDateTimeSpan own = StoredPeriod(file, period);
    const QDDateTime first = stored.first - period + own, last = stored.last - period + own;
    QDDateTime date;
    int begin = file.SearchByTime(first, kSearchBefore);
    if (file.GoRecord(begin) && file.RecordDate(date) && date < first) ++begin;
    int end = begin;
    while (file.GoRecord(end) && file.RecordDate(date) && date <= last) ++end;
    if (end > begin) file.RemoveRecords(path, begin, end);
  }
}

// The current record's row in a data set: its date, to five seconds, less the shift.
template <typename File>
QDDateTime RowTime(const File& file, const QDDateTimeSpan& shift) {
  QDDateTime date;
  if (!file.RecordDate(date)) return date;
  return QDDateTime::FromSeconds(date.Seconds() - date.Seconds() % 5) - shift;
}

// Goes through the readable records with row times from `from` on and before `to`: row(time,
// record).
template <typename File, typename Row>
void WalkRecords(File& file, const QDDateTimeSpan& shift, const QDDateTime& from,
                 const QDDateTime& to, Row row) {
  const int found = file.SearchByTime(from + shift, 1);
  if (found < 0) return;
  for (int i = std::max(found - 1, 0); i < file.NRecords(); ++i) {
    if (!file.GoRecord(i)) continue;
    const QDDateTime time = RowTime(file, shift);
    if (time >= to) break;
    if (time >= from) row(time, i);
  }
}

// A column of a file, and the place of its variable in a data set.
struct PlacedColumn {
  int position;
  RecordColumn read;
  // The value was gained since the record before: where two records make one row, they are added.
  bool is_increase = false;
};
using PlacedColumns = std::vector<PlacedColumn>;

// Makes a row of each of these records. Before its columns are read, `begin(time, record)` is told.
struct NothingBefore {
  void operator()(const QDDateTime&, int) const {}
};
template <typename File, typename Begin = NothingBefore>
void AddRows(QDLoggerData& data, const PlacedColumns& columns, File& file,
             const QDDateTimeSpan& shift, const QDDateTime& from, const QDDateTime& to,
             Begin begin = {}) {
  WalkRecords(file, shift, from, to, [&](const QDDateTime& time, int record) {
    begin(time, record);
    QDLoggerData::CDataRecord row = data.NewRecord(time);
    for (const auto& [position, read, is_increase] : columns) {
      const std::optional<double> value = read();
      if (value == QDVirtualFile::kTakenBack) {
        row.ClearValue(position);
      } else if (value) {
        is_increase ? row.AddValue(position, *value) : row.SetValue(position, *value);
      }
    }
  });
}
