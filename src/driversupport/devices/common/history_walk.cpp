#include "driversupport/devices/common/history_walk.h"

#include "driversupport/logged/month_files.h"
#include "platform/system/storage/files.h"
#include "tools/format.h"

std::vector<WantedVariable> WantedVariables(const QDLoggerInfo& info, const QDDriver& device) {
  std::vector<WantedVariable> wanted;
  int position = 0;
  for (auto i = info.VarsBegin(); i != info.VarsEnd(); ++i, ++position) {
    const auto* variable = dynamic_cast<const QDDriverVariable*>(i->get());
    if (!variable || !variable->Driver() || variable->Flags() != 0) continue;
    // A device's variables come first in its table, those of its own line behind them.
    if (QDWideChar::Compare(variable->Driver()->Id(), device.Id()) == 0 &&
        static_cast<int>(variable->Id()) < device.NVars()) {
      wanted.push_back({position, static_cast<int>(variable->Id())});
    }
  }
  return wanted;
}

QDDateTime OpenNewestMonth(const QDDriverDevice& device, QDStdFile& file) {
  // Goes back far, as an instrument may have been away for years.
  constexpr int kMonths = 20 * 12;
  int missing_year = 0;  // it has no folder
  return NewestMonth(QDDateTime::UTC(), kMonths, [&](const QDDateTime& month) {
    if (month.Year() == missing_year) return false;
    const QDWString path = device.FilePath(month, QDDriverDevice::kFileStd);
    if (file.Open(path, true)) return true;
    const std::wstring year = Format(L"%s%04d", device.STDPath(), month.Year());
    if (_waccess(year.c_str(), 0) != 0) missing_year = month.Year();
    return false;
  });
}
