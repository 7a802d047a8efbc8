#include "tools/dates/local_days.h"

namespace {

bool IsMidnight(const QDDateTime& time) { return time.Seconds() % 86400 == 0; }

QDDateTime Midnight(const QDDateTime& local) {
  return QDDateTime::FromSeconds(local.Seconds() / 86400 * 86400);
}

}  // namespace

QDDateTime ToDayClock(const QDDateTime& utc) {
  const QDDateTime local = utc.UTC2LTC();
  if (!utc.Valid() || IsMidnight(local)) return local;
  return FromDayClock(Midnight(local)) == utc ? Midnight(local) : local;
}

QDDateTime FromDayClock(const QDDateTime& local) {
  const QDDateTime utc = local.LTC2UTC();
  if (!local.Valid() || !IsMidnight(local) || utc.Seconds() == 0) return utc;
  // Where clocks go back to midnight just then, it has been there already.
  const QDDateTime before = QDDateTime::FromSeconds(utc.Seconds() - 1);
  const QDDateTime earlier = local - (before.UTC2LTC() - before);
  return earlier < utc && earlier.UTC2LTC() == local ? earlier : utc;
}
