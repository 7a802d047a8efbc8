#pragma once

#include <chrono>
#include <map>

#include "driversupport/devices/common/model_device.h"
#include "driversupport/devices/common/once_per_period.h"
#include "driversupport/devices/morvath/morvath_session.h"

// Copies a billing meter's load curve and closures into its device's files. Each download asks for
// one window of time behind what is stored, so that repeated ones catch up after an outage. Times
// are UTC. On the polling thread.
class MorvathDownloads {
 public:
  explicit MorvathDownloads(QDModelDevice& device) : device_(device) {}

  // Both downloads are due, and ask the files where to go on.
  void Start();
  // Asks the meter for the length of its intervals and its summer time. Downloads need both; when
  // it does not tell, they are due again an hour later.
  bool Identify(QDDriverConnection& connection, const MorvathLink& link,
                const REG_TZI_FORMAT& zone);

  // Curve and closures take turns. Whether the one whose turn it is has something to do.
  bool Due(const QDDateTime& now) const {
    return schedules_[turn_].rounds.IsDue(now) && Clock::now() >= refused_until_;
  }
  // Runs it if so, and passes the turn on.
  void TakeTurn(QDDriverConnection& connection, const QDDateTime& now);

 private:
  using Clock = std::chrono::steady_clock;
  struct Schedule {
    OncePerPeriod rounds;
    QDDateTime last = {};  // all up to here is stored; invalid: the files tell
  };
  enum Turn { kCurve, kBills };
  // From the minute after `after` to `end`.
  struct Window {
    QDDateTime after, end;
  };

  // True when there is no more to ask until the next period.
  bool DownloadCurveFile(QDDriverConnection& connection, const QDDateTime& now);
  bool DownloadBillFile(QDDriverConnection& connection, const QDDateTime& now);

  enum class Fetched { kRefused, kInPart, kWhole };
  Fetched FetchCurve(MorvathSession& session, const Window& window,
                     std::vector<MorvathCurveRecord>& curve);
  bool FetchBills(MorvathSession& session, const Window& window,
                  std::vector<MorvathBillRecord>& bills);
  std::vector<uint8_t> WithWindow(std::vector<uint8_t> data, const Window& window) const;
  bool NoteStored(bool stored);
  // Where the stored curve ends, after the meter was asked. Tells once when that stays long ago.
  QDDateTime NoteCurveEnd(const QDDateTime& now);
  bool MustPassOver(MorvathFrame damaged);

  QDModelDevice& device_;
  MorvathLink link_;
  MorvathClock clock_;
  QDDateTimeSpan integration_period_;
  Schedule schedules_[2] = {{OncePerPeriod({0, 1, 0, 0, 0, 0})},
                            {OncePerPeriod({1, 0, 0, 0, 0, 0})}};
  Clock::time_point refused_until_;
  Turn turn_ = kCurve;
  bool failing_[2] = {};  // the last records of that kind could not be stored
  int vain_rounds_ = 0;   // in a row, without a curve of the last hours
  std::map<std::vector<uint8_t>, int> damaged_;  // answers, and how often each has come
};
