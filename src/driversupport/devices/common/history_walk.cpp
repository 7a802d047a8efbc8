#include "driversupport/devices/common/history_walk.h"

std::vector<WantedVariable> WantedVariables(const QDLoggerInfo& info, const QDDriver& device) {
  std::vector<WantedVariable> wanted;
  int position = 0;
  for (auto i = info.VarsBegin(); i != info.VarsEnd(); ++i, ++position) {
    const auto* variable = dynamic_cast<const QDDriverVariable*>(i->get());
    if (!variable || !variable->Driver() || variable->Flags() != 0) continue;
    // A container answers with its device's id and hands on its indexes; its line's come after.
    if (QDWideChar::Compare(variable->Driver()->Id(), device.Id()) == 0 &&
        static_cast<int>(variable->Id()) < device.NVars()) {
      wanted.push_back({position, static_cast<int>(variable->Id())});
    }
  }
  return wanted;
}

QDDateTimeSpan StoredPeriod(const QDStdFile& file, const QDDateTimeSpan& missing) {
  return file.Period().TotalSeconds() > 0 ? file.Period() : missing;
}

QDDateTimeSpan StoredPeriod(const QDVirtualFile& file, const QDDateTimeSpan& missing) {
  return file.Period() > 0 ? QDDateTimeSpan(0, 0, 0, static_cast<int>(file.Period()), 0, 0)
                           : missing;
}

std::optional<double> CounterIncrease(const Counter& counter, double previous, double current) {
  if (current >= previous) return current - previous;
  if (previous <= counter.wraps_above) return std::nullopt;
  return current + (counter.top - previous + counter.step);
}
