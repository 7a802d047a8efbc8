#include "driversupport/devices/common/history_walk.h"

std::vector<WantedVariable> WantedVariables(const QDLoggerInfo& info, const QDDriver& device) {
  std::vector<WantedVariable> wanted;
  int position = 0;
  for (auto i = info.VarsBegin(); i != info.VarsEnd(); ++i, ++position) {
    const auto* variable = dynamic_cast<const QDDriverVariable*>(i->get());
    if (!variable || !variable->Driver() || variable->Flags() != 0) continue;
    // Those of a line of its own come after the device's.
    if (QDWideChar::Compare(variable->Driver()->Id(), device.Id()) == 0 &&
        static_cast<int>(variable->Id()) < device.NVars()) {
      wanted.push_back({position, static_cast<int>(variable->Id())});
    }
  }
  return wanted;
}

QDDateTime OpenNewestMonth(const QDDriverDevice& device, QDStdFile& file) {
  constexpr int kMonthsBack = 20 * 12;
  QDDateTime month = QDDateTime::UTC();
  for (int i = 0; i < kMonthsBack; ++i) {
    month.SetDate(month.Year(), month.Month(), 1);
    QDWString path;
    device.FileName(path, month, QDDriverDevice::kFileStd);
    if (file.Open(path, true)) return month;
    month -= QDDateTimeSpan(1, 0, 0, 0, 0, 0);
  }
  return {};
}

QDDateTimeSpan StoredPeriod(const QDStdFile& file, const QDDateTimeSpan& missing) {
  return file.Period().TotalSeconds() > 0 ? file.Period() : missing;
}

QDDateTimeSpan StoredPeriod(const QDVirtualFile& file, const QDDateTimeSpan& missing) {
  return file.Period() > 0 ? QDDateTimeSpan(0, 0, 0, static_cast<int>(file.Period()), 0, 0)
                           : missing;
}
