#include "driversupport/devices/morvath/morvath_downloads.h"

#include <algorithm>

#include "driversupport/devices/morvath/morvath_files.h"
#include "tools/log_file.h"

namespace {

constexpr QDDateTimeSpan kMinute(0, 0, 1, 0, 0, 0), kHour(0, 1, 0, 0, 0, 0);
constexpr QDDateTimeSpan kDay(1, 0, 0, 0, 0, 0), kThirtyDays(30, 0, 0, 0, 0, 0);
// So much may the meter's clock be behind ours: one of them can stand in another time zone.
constexpr QDDateTimeSpan kClocksDiffer(0, 12, 0, 0, 0, 0);

QDDateTime StartOf(const QDDateTimeSpan& period, QDDateTime time) {
  time.AdjustToPeriod(period);
  return time;
}

// Hands each answer of the running request to `take`; true once the meter has said that there are
// no more.
template <typename Take>
bool ReceiveAll(MorvathSession& session, Take take) {
  // More than any window holds: a meter that never ends must not keep the line.
  constexpr int kMostAnswers = 3000;
  for (int i = 0; i < kMostAnswers && session.DownloadNextRegister(); ++i) {
    if (session.LastCause() == MorvathSession::kFinished) return true;
    if (session.LastCause() != MorvathSession::kData || !take(session.Answer())) break;
  }
  return false;
}

}  // namespace

void MorvathDownloads::Start() {
  for (Schedule& schedule : schedules_) {
    schedule.rounds.Restart();
    schedule.last.Invalidate();
  }
}

bool MorvathDownloads::Identify(QDDriverConnection& connection, const MorvathLink& link,
                                const REG_TZI_FORMAT& zone) {
  link_ = link;
  clock_ = MorvathClock(zone);
  refused_until_ = {};
  MorvathSession session(connection, link_);
  if (session.Accepted()) {
    const int minutes = ReadMorvathIntegrationPeriod(session.Ask(MorvathSession::kConfiguration));
    integration_period_ = {0, 0, minutes, 0, 0, 0};
    if (minutes > 0 && clock_.ReadDaylightDates(session.Ask(MorvathSession::kDaylightDates))) {
      return true;
    }
  }
  refused_until_ = Clock::now() + std::chrono::hours(1);
  return false;
}

void MorvathDownloads::TakeTurn(QDDriverConnection& connection, const QDDateTime& now) {
  if (Due(now) &&
      (turn_ == kCurve ? DownloadCurveFile(connection, now) : DownloadBillFile(connection, now))) {
    schedules_[turn_].rounds.Done(now);
  }
  turn_ = turn_ == kCurve ? kBills : kCurve;
}

std::vector<uint8_t> MorvathDownloads::WithWindow(std::vector<uint8_t> data,
                                                  const Window& window) const {
  clock_.AppendTag(window.after + kMinute, data);
  clock_.AppendTag(window.end, data);
  return data;
}

bool MorvathDownloads::NoteStored(bool stored) {
  if (!std::exchange(failing_[turn_], !stored) && !stored) {
    AnnounceInLog(Format(L"The %s of \"%s\" cannot be stored, and will be asked for again\n",
                         turn_ == kCurve ? L"load curve" : L"closures", device_.Name()));
  }
  return stored;
}

// The energies' history comes with the curve. A meter that is new, or was without power too, has
// yet to end its first interval.
QDDateTime MorvathDownloads::NoteCurveEnd(const QDDateTime& now) {
  constexpr int kVainRounds = 3;
  const QDDateTime end = morvath::StoredCurveEnd(device_, now, integration_period_);
  vain_rounds_ = end < now - kClocksDiffer ? vain_rounds_ + 1 : 0;
  if (vain_rounds_ == kVainRounds) {
    AnnounceInLog(
        Format(L"\"%s\" has no load curve of the last hours: its energies have no history\n",
               device_.Name()));
  }
  return end;
}

// A meter that tells the same impossible thing again and again has it in its memory. What follows
// must not wait for it.
bool MorvathDownloads::MustPassOver(MorvathFrame damaged) {
  constexpr int kTimes = 3;
  const int times = ++damaged_[{damaged.begin(), damaged.end()}];
  if (times == kTimes) {
    AnnounceInLog(Format(L"A damaged record of the %s of \"%s\" is passed over\n",
                         turn_ == kCurve ? L"load curve" : L"closures", device_.Name()));
  }
  return times >= kTimes;
}

bool MorvathDownloads::DownloadCurveFile(QDDriverConnection& connection, const QDDateTime& now) {
  QDDateTime& last = schedules_[kCurve].last;
  const QDDateTime hour = StartOf(kHour, now);
  const QDDateTime after =
      last.Valid() ? last : morvath::StoredCurveEnd(device_, now, integration_period_);
  const Window window = {after, after + (last.Valid() && hour - after > kDay ? kDay : kHour)};

  std::vector<MorvathCurveRecord> curve;
  Fetched fetched;
  {
    MorvathSession session(connection, link_);
    if (!session.Accepted()) return false;
    fetched = FetchCurve(session, window, curve);
  }
  if (fetched == Fetched::kRefused) {
    NoteCurveEnd(now);
    return true;
  }

  const size_t stored = morvath::StoreCurve(device_, curve, integration_period_);
  const bool all_stored = NoteStored(stored == curve.size());
  if (stored > 0 && curve[stored - 1].time > after) {
    last = std::min(curve[stored - 1].time, window.end);
  } else if (fetched == Fetched::kWhole && all_stored) {
    // A gap is passed over. The latest hours are none yet: the meter may have still to close them.
    last = window.end;
    if (window.end >= hour) {
      last = std::min(after, std::max(NoteCurveEnd(now), hour - kClocksDiffer));
      return true;
    }
  }
  return window.end > hour;
}

MorvathDownloads::Fetched MorvathDownloads::FetchCurve(MorvathSession& session,
                                                       const Window& window,
                                                       std::vector<MorvathCurveRecord>& curve) {
  constexpr uint8_t kCurveAddress = 12;
  const struct {
    MorvathSession::Request request;
    std::vector<uint8_t> addresses;
    MorvathCurveFormat format;
  } ways[] = {
      {MorvathSession::kCurveInBlocks, {kCurveAddress, 9}, MorvathCurveFormat::kBlocks},
      {MorvathSession::kCurveInObjects, {kCurveAddress, 1, 8}, MorvathCurveFormat::kObjects},
  };
  for (const auto& way : ways) {
    if (!session.RecvASDU(way.request, WithWindow(way.addresses, window))) continue;
    if (session.LastCause() == MorvathSession::kNoData) return Fetched::kWhole;
    if (session.LastCause() != MorvathSession::kConfirmed) continue;
    const bool whole = ReceiveAll(session, [&](MorvathFrame answer) {
      if (ReadMorvathCurve(answer, way.format, clock_, curve)) return true;
      if (!MustPassOver(answer)) return false;
      ReadMorvathCurve(answer, way.format, clock_, curve, true);
      return true;
    });
    return whole ? Fetched::kWhole : Fetched::kInPart;
  }
  return Fetched::kRefused;
}

bool MorvathDownloads::DownloadBillFile(QDDriverConnection& connection, const QDDateTime& now) {
  QDDateTime& last = schedules_[kBills].last;
  const QDDateTime day = StartOf(kDay, now);
  // The newest closure of the files is asked for again: the program may have ended before all its
  // contracts and tariffs were stored.
  const QDDateTime after = last.Valid() ? last : morvath::StoredBillsEnd(device_, day) - kMinute;
  const Window window = {after, after + (day - after > kThirtyDays ? kThirtyDays : kDay)};

  std::vector<MorvathBillRecord> bills;
  bool whole = false;
  {
    MorvathSession session(connection, link_);
    if (!session.Accepted()) return false;
    // It tells those of the present year only. After a failure the former ones hold.
    clock_.ReadDaylightDates(session.Ask(MorvathSession::kDaylightDates));
    whole = FetchBills(session, window, bills);
  }
  // Oldest first, so that none is missing before the newest one stored.
  std::ranges::stable_sort(bills, {}, &MorvathBillRecord::end);
  if (whole && NoteStored(morvath::StoreBills(device_, bills) == bills.size())) {
    // What has not happened yet by the meter's clock is asked again.
    last = std::min(window.end, now - kClocksDiffer);
  }
  return window.end > day;
}

bool MorvathDownloads::FetchBills(MorvathSession& session, const Window& window,
                                  std::vector<MorvathBillRecord>& bills) {
  constexpr uint8_t kContractAddresses[] = {134, 135, 136};
  const auto take = [&](MorvathFrame answer) {
    const std::optional<MorvathBillRecord> bill = ReadMorvathBill(answer, clock_);
    if (bill) bills.push_back(*bill);
    return bill || MustPassOver(answer);
  };
  return std::ranges::all_of(kContractAddresses, [&](uint8_t address) {
    if (!session.RecvASDU(MorvathSession::kClosures, WithWindow({address}, window))) return false;
    if (session.LastCause() == MorvathSession::kConfirmed) return ReceiveAll(session, take);
    return session.LastCause() != MorvathSession::kNoAsdu;
  });
}
