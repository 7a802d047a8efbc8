#include "driversupport/device.h"
#include "driversupport/history/device_event_file.h"
#include "driversupport/logged/eve_logger_data.h"
#include "driversupport/logged/logger_data.h"

namespace {

// Calls `load` with the device's file of each month that can hold records of that time. A record is
// stored at the end of its period, which may be in the next month.
template <typename LoadFile>
bool LoadMonths(const QDDriverDevice& device, const QDDateTime& from, const QDDateTime& to,
                int type, LoadFile load) {
  if (!from.Valid() || !to.Valid()) return false;
  constexpr QDDateTimeSpan kMonth(31, 0, 0, 0, 0, 0);
  const QDDateTime last = to + device.Period();
  bool loaded = false;
  QDDateTime month;
  month.SetDate(from.Year(), from.Month(), 1);
  while (month <= last) {
    QDWString path;
    device.FileName(path, month, type);
    loaded = load(path) || loaded;
    const QDDateTime next = month + kMonth;
    month.SetDate(next.Year(), next.Month(), 1);
  }
  return loaded;
}

template <typename File>
bool LoadEvents(QDEveLoggerData& data, int index, const QDDateTime& from, const QDDateTime& to,
                const wchar_t* path) {
  File file;
  if (!file.Open(path, true)) return false;
  const int first = file.SearchByTime(from, 1);
  for (int i = first; i >= 0 && i < file.NRecords(); ++i) {
    if (!file.GoRecord(i)) continue;
    QDDateTime time;
    file.RecordDate(time);
    if (time >= to) break;
    if (time < from) continue;
    QDValue event;
    file.EventStringXmlValue(event);
    data.NewRecord(time).SetValue(index, event);
  }
  return true;
}

}  // namespace

bool QDDriverDevice::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) {
  data.SetPeriod(Period());
  return LoadMonths(*this, from, to, kFileStd,
                    [&](const wchar_t* path) { return Load(data, from, to, path); });
}

bool QDDriverDevice::Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to) {
  return LoadMonths(*this, from, to, kFileEve,
                    [&](const wchar_t* path) { return Load(data, from, to, path); });
}

bool QDDriverDevice::Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                          const wchar_t* path) {
  QDWString variable;
  JoinDriverVariable(Name(), L"TEVE", variable);
  const int index = data.Info().VariableIndex(variable);
  if (index < 0) return false;
  const QDWString extension = QDWString(path).Right(4);
  if (CompareNoCase(extension, L".eve") == 0) {
    return LoadEvents<QDEveFile>(data, index, from, to, path);
  }
  return CompareNoCase(extension, L".eva") == 0 &&
         LoadEvents<QDEvaFile>(data, index, from, to, path);
}
