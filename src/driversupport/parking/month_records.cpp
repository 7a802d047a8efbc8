#include "driversupport/parking/month_records.h"

#include "driversupport/devices/common/history_walk.h"

namespace {

bool CreateStd(const wchar_t* path, const char* tag, const QDDateTimeSpan& period,
               std::span<const ParkingColumn> columns) {
  QDStdParkingFile::CNewFileTemplate header(tag, "Alpha", 1);
  header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, period.TotalSeconds());
  header.AddHeaderVariable(kStdSigned8, 392, 1);
  for (const ParkingColumn& column : columns) header.AddRecordVariable(column.type, column.code);
  return QDStdParkingFile::Create(path, header);
}

}  // namespace

bool StoreParkingRecord(const wchar_t* path, const char* tag, const QDDateTimeSpan& period,
                        const QDDateTime& date, std::span<const ParkingColumn> columns) {
  QDStdParkingFile file;
  const auto create = [&] { return CreateStd(path, tag, period, columns); };
  if (!OpenToAdd(file, path, create) || !file.NewRecord()) return false;
  file.SetValue(file.DateIndex(), RecordDateFor(file, date, period).OleDateTime());
  for (const ParkingColumn& column : columns) {
    file.SetValue(file.StdCode2VarIndex(column.code), column.value);
  }
  return file.Update();
}

bool WalkParkingRecords(const wchar_t* path, const QDDateTimeSpan& period, const QDDateTime& from,
                        const QDDateTime& to, const ParkingRow& row) {
  QDStdParkingFile file;
  if (!file.Open(path, true)) return false;
  WalkRecords(file, StoredPeriod(file, period), from, to,
              [&](const QDDateTime& time, int) { row(time, file); });
  return true;
}
