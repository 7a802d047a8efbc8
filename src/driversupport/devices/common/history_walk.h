#pragma once

#include <vector>

#include "driversupport/device.h"
#include "driversupport/devices/common/device_model.h"
#include "driversupport/history/std_file.h"
#include "driversupport/history/virtual_file.h"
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
QDDateTimeSpan StoredPeriod(const QDVirtualFile& file, const QDDateTimeSpan& missing);

// The date under which the file takes a record that ends then. Readers work out its begin from the
// period in the file's header, and the device may have got another one since the month began.
template <typename File>
QDDateTime RecordDateFor(const File& file, const QDDateTime& end, const QDDateTimeSpan& period) {
  const QDDateTime date = end - period + StoredPeriod(file, period);
  // The first record of a longer period would come to lie among those before it.
  return file.NRecords() == 0 || date > file.EndTime() ? date : end;
}

// What a counter has added from one reading to the next; empty when it was reset in between.
std::optional<double> CounterIncrease(const Counter& counter, double previous, double current);

// The current record's row in a data set: its date, to five seconds, less the shift.
template <typename File>
QDDateTime RowTime(const File& file, const QDDateTimeSpan& shift) {
  QDDateTime date;
  if (!file.RecordDate(date)) return date;
  return QDDateTime::FromSeconds(date.Seconds() - date.Seconds() % 5) - shift;
}

// Goes through the readable records with row times from `from` on and before `to`: row(time,
// record). Before them it shows what stands in front: before(), with the record as the current one.
template <typename File, typename Before, typename Row>
void WalkRecords(File& file, const QDDateTimeSpan& shift, const QDDateTime& from,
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

// Opens the device's file of the month before that of the current record, at its last record.
template <typename File>
bool OpenMonthBefore(const QDDriverDevice& device, const File& month, File& before,
                     QDDriverDevice::FileType type = QDDriverDevice::kFileStd) {
  QDDateTime date;
  if (!month.RecordDate(date)) return false;
  date.SetDate(date.Year(), date.Month(), 1);
  date -= QDDateTimeSpan(1, 0, 0, 0, 0, 0);
  QDWString path;
  device.FileName(path, date, type);
  return before.Open(path, true) && before.GoLast();
}
