#include "driversupport/history/stored_period.h"

QDDateTimeSpan StoredPeriod(const QDStdFile& file, const QDDateTimeSpan& missing) {
  return file.Period().TotalSeconds() > 0 ? file.Period() : missing;
}

QDDateTimeSpan StoredPeriod(const QDVirtualFile& file, const QDDateTimeSpan& missing) {
  return file.Period() > 0 ? QDDateTimeSpan(0, 0, 0, static_cast<int>(file.Period()), 0, 0)
                           : missing;
}

QDDateTimeSpan StoredPeriod(const QDStdParkingFile& file, const QDDateTimeSpan& missing) {
  return file.Period() > 0 ? QDDateTimeSpan(0, 0, 0, file.Period(), 0, 0) : missing;
}
