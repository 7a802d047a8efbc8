#pragma once

#include "driversupport/history/parking_file.h"
#include "driversupport/history/std_file.h"
#include "driversupport/history/virtual_file.h"

// How often the file's records were stored: what its header says, else `missing`.
QDDateTimeSpan StoredPeriod(const QDStdFile& file, const QDDateTimeSpan& missing);
QDDateTimeSpan StoredPeriod(const QDVirtualFile& file, const QDDateTimeSpan& missing);
QDDateTimeSpan StoredPeriod(const QDStdParkingFile& file, const QDDateTimeSpan& missing);

// The date under which the file takes the record of a period that ends at `end`. Readers work out a
// record's begin from the period in the file's header, and the device's own may have changed since
// the month began.
template <typename File>
QDDateTime RecordDateFor(const File& file, const QDDateTime& end, const QDDateTimeSpan& period) {
  const QDDateTimeSpan own = StoredPeriod(file, period);
  const QDDateTime date = end - period + own, last = file.EndTime();
  // After a change to a longer period, the first record's date may lie among those of earlier
  // records: it then comes right behind the last one. A last one that is further ahead was stored
  // by a clock that was wrong, and does not count.
  constexpr QDDateTimeSpan kRow(0, 0, 0, 5, 0, 0);
  return file.NRecords() > 0 && date <= last && last < end + own ? last + kRow : date;
}
