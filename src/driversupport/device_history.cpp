#include "driversupport/device.h"
#include "driversupport/history/device_event_file.h"
#include "driversupport/logged/logger_data.h"
#include "driversupport/logged/month_files.h"
#include "driversupport/variable_names.h"

bool QDDriverDevice::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) {
  data.SetPeriod(Period());
  // A record is stored at the end of its period, which may be in the next month.
  return LoadMonths(from, to + Period(), [&](const QDDateTime& month) {
    return Load(data, from, to, FilePath(month, kFileStd));
  });
}

bool QDDriverDevice::Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to) {
  return LoadMonths(from, to + Period(), [&](const QDDateTime& month) {
    return Load(data, from, to, FilePath(month, EventFile()));
  });
}

bool QDDriverDevice::Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                          const wchar_t* path) {
  const int index = data.Info().VariableIndex(JoinDriverVariable(Name(), L"TEVE"));
  if (index < 0) return false;
  const QDWString extension = QDWString(path).Right(4);
  if (CompareNoCase(extension, L".eve") == 0) {
    return LoadEvents(QDEveFile(), path, data, index, from, to);
  }
  return CompareNoCase(extension, L".eva") == 0 &&
         LoadEvents(QDEvaFile(), path, data, index, from, to);
}
