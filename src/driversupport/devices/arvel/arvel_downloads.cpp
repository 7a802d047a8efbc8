// What the analyser has recorded itself: the days of its memory card, and its quality events. At
// the end of each cycle one schedule has its turn, and a long file some of its blocks.
#include "driversupport/devices/arvel/arvel.h"
#include "driversupport/devices/arvel/arvel_registers.h"
#include "driversupport/devices/common/instrument_file.h"
#include "support/meridane_setup.h"
#include "tools/log_file.h"

namespace {

using arvel::kPace;

constexpr QDDateTimeSpan kDay(1, 0, 0, 0, 0, 0), kMonth(30, 0, 0, 0, 0, 0);
constexpr int kMostIdleTurns = 20;  // until a file is taken for one that never comes

// Registers.
constexpr int kFirstDay = 18500, kLastDay = 18503, kChosenDays = 18506, kChosenFile = 18512;
constexpr int kEventsOnCard = 18521, kEventsWithoutCard = 11202;
constexpr int kBeginEventsAnew = 18001;  // a coil
constexpr int kMostEventWords = 95'000;

QDDateTime Midnight(const QDDateTime& time) {
  return {time.Year(), time.Month(), time.Day(), 0, 0, 0, 0, 0};
}

QDDateTime DayAt(const ModbusStation& reply, int at) {
  return {reply.Register(at + 2), reply.Register(at + 1), reply.Register(at), 0, 0, 0, 0, 0};
}

// By the devices' ids: from which day on a card's records may be missing, as what was polled is
// stored in their place. The newest stored record does not tell it.
RegistryKey MissingSince() { return UserSettings().Subkey(L"MissingSince"); }

bool ReadFileInfo(ModbusStation& station, int at, InstrumentFile& file) {
  if (!station.ReadRegisters(at, 3)) return false;
  file = {station.Register(at), station.Pair(at + 1)};
  return true;
}

bool ChooseDay(ModbusStation& station, const QDDateTime& date, InstrumentFile& file) {
  const uint16_t day = LowWord(date.Day()), month = LowWord(date.Month());
  const uint16_t year = LowWord(date.Year());
  station.Pause(kPace);
  if (!station.WriteRegisters(kChosenDays, {day, month, year, day, month, year})) return false;
  station.Pause(kPace);
  return ReadFileInfo(station, kChosenFile, file);
}

}  // namespace

void QDDriverDeviceArvel::StartDownloads() {
  schedules_.fill({});
  download_turn_ = -1;
}

void QDDriverDeviceArvel::Stop() {
  QDModelDevice::Stop();
  StopDownload();
}

// The connection goes on to end the present request, and waits itself.
void QDDriverDeviceArvel::StopWork() {
  QDModelDevice::StopWork();
  AskDownloadToStop();
}

void QDDriverDeviceArvel::AskDownloadToStop() {
  int downloading = kDownloading;
  download_state_.compare_exchange_strong(downloading, kStopAsked);
}

void QDDriverDeviceArvel::StopDownload() {
  AskDownloadToStop();
  download_state_.wait(kStopAsked);
}

bool QDDriverDeviceArvel::EndCycle(QDDriverConnection& connection, int& status) {
  ModbusStation station = Station(connection);
  if (const QDDateTime now = QDDateTime::UTC(); clock_checks_.IsDue(now)) {
    if (!CheckClock(station)) return false;
    clock_checks_.Done(now);
  }
  if (HasMemoryCard()) {
    const bool answered =
        arvel::AskOrRestart(station, [&] { return station.ReadRegisters(arvel::kCardStatus, 1); });
    const bool faulty = answered && station.Register(arvel::kCardStatus) != 0;
    if (!faulty && IsHistoryOnCard()) fresh_values_ = false;
    if (!answered) return false;
    if (faulty) status = kStatusMemoryCardError;
  }
  if (download_turn_ >= 0 && status != kStatusMemoryCardError && TakeDownloadTurn(station)) {
    status = kStatusDownloading;
  } else {
    download_turn_ = (download_turn_ + 1) % kSchedules;
  }
  if (IsCardStuck()) status = kStatusMemoryCardError;
  return true;
}

bool QDDriverDeviceArvel::IsCardStuck() const {
  return HasMemoryCard() && schedules_[kRecords].idle_turns >= kMostIdleTurns;
}

bool QDDriverDeviceArvel::IsHistoryOnCard() const {
  return HasMemoryCard() && !IsCardStuck() && !schedules_[kRecords].is_empty;
}

bool QDDriverDeviceArvel::TakeDownloadTurn(ModbusStation& station) {
  const int turn = download_turn_;
  const bool enabled = turn == kQualityEvents || (turn == kRecords && HasMemoryCard());
  const QDDateTime now = QDDateTime::UTC();
  if (!enabled || !schedules_[turn].rounds.IsDue(now)) return false;
  tagSDownloadSchedule& schedule = schedules_[turn];
  const size_t fetched_before = schedule.fetched.size();
  download_state_ = kDownloading;
  const bool done = turn == kRecords ? DownLoadStdFile(station) : DownLoadEvqFile(station);
  if (done) {
    schedule.rounds.Done(now);
    schedule.fetched.clear();
  }
  download_state_ = kIdle;
  download_state_.notify_all();
  const bool has_more = schedule.fetched.size() > fetched_before;
  if (done || has_more) {
    schedule.idle_turns = 0;
  } else if (++schedule.idle_turns >= kMostIdleTurns) {
    schedule.rounds.Done(now);
    if (turn == kRecords && schedule.idle_turns == kMostIdleTurns) {
      if (!MissingSince().ReadDword(Id())) {
        MissingSince().WriteDword(Id(), DayToGoOnFrom().Seconds());
      }
      AnnounceInLog(
          Format(L"The memory card of \"%s\" does not give its records: what is polled is stored\n",
                 Name()));
    }
  }
  // One that is stuck leaves its turn to the other.
  return has_more;
}

QDDateTime QDDriverDeviceArvel::DayToGoOnFrom() const {
  if (const QDDateTime& day = schedules_[kRecords].last_day; day.Valid()) return day;
  const std::optional<DWORD> missing = MissingSince().ReadDword(Id());
  return missing ? QDDateTime::FromSeconds(*missing) : Midnight(NewestStoredDate(*this, kFileStd));
}

// One day at most.
bool QDDriverDeviceArvel::DownLoadStdFile(ModbusStation& station) {
  tagSDownloadSchedule& schedule = schedules_[kRecords];
  const QDDateTime now = QDDateTime::UTC();
  const auto ask_days = [&] { return station.ReadRegisters(kFirstDay, 6); };
  if (!arvel::AskOrRestart(station, ask_days)) return false;
  const QDDateTime first = DayAt(station, kFirstDay), newest = DayAt(station, kLastDay);
  QDDateTime day = DayToGoOnFrom();
  schedule.is_empty = !first.Valid() || !newest.Valid();
  if (schedule.is_empty) {
    // It may only have to start: what it has recorded meanwhile comes before what is now polled.
    schedule.last_day = day;
    return true;
  }
  // Later days are of a clock that was ahead. The first one may be of them too, if it was written
  // first.
  const QDDateTime last = std::min(newest, Midnight(now));
  if (last < first && last < newest) return true;

  // Such a first day does not tell which ones the card has: without a recent one to go on from, the
  // newest.
  if (first <= last || day + kMonth < last) day = std::max(day, first);
  day = std::min(day, last);
  // The words were those of a day that the card has lost.
  if (day != schedule.last_day) {
    schedule = {.rounds = schedule.rounds, .last_day = day, .idle_turns = schedule.idle_turns};
  }

  InstrumentFile file;
  const auto choose = [&] { return ChooseDay(station, day, file); };
  if (!arvel::AskOrRestart(station, choose)) return false;
  const Copied copied = CopyNewRecords(station, file, kFileStd, schedule, day);
  if (copied != Copied::kAll) return copied == Copied::kGivenUp;
  schedule.idle_turns = 0;
  schedule.words_done = day < last ? 0 : file.words;
  if (day < last) {
    schedule.last_day += kDay;
    return false;
  }
  MissingSince().DeleteValue(Id());
  return true;
}

bool QDDriverDeviceArvel::DownLoadEvqFile(ModbusStation& station) {
  tagSDownloadSchedule& schedule = schedules_[kQualityEvents];
  int64_t& words_done = schedule.words_done;
  const int info = HasMemoryCard() ? kEventsOnCard : kEventsWithoutCard;
  InstrumentFile file;
  const auto ask_file = [&] { return ReadFileInfo(station, info, file); };
  if (!arvel::AskOrRestart(station, ask_file)) return false;
  if (file.words != words_done) {
    // Looks at all events, not only those since the last one stored: an event that has lasted for
    // long comes late, with an early date.
    const Copied copied =
        CopyNewRecords(station, file, kFileEvq, schedule, QDDateTime::FromSeconds(0));
    if (copied != Copied::kAll) return copied == Copied::kGivenUp;
  }
  if (file.words <= kMostEventWords) {
    words_done = file.words;
  } else if (InstrumentFile now; ReadFileInfo(station, info, now) && now.words == file.words) {
    // It is nearly full, and we have all of it.
    station.Pause(kPace);
    station.WriteCoil(kBeginEventsAnew);
    words_done = 0;
  }
  return true;
}

QDDriverDeviceArvel::Copied QDDriverDeviceArvel::CopyNewRecords(ModbusStation& station,
                                                                const InstrumentFile& file,
                                                                FileType type,
                                                                tagSDownloadSchedule& schedule,
                                                                const QDDateTime& since) {
  int64_t& words_done = schedule.words_done;
  if (file.words < schedule.words) schedule.Restart();
  schedule.words = file.words;
  if (file.words == words_done) return Copied::kAll;
  if (!IsCardStuck()) SetStatus(kStatusDownloading);
  const auto stopped = [this] { return download_state_ == kStopAsked; };
  FileTransfer transfer(station, request_tries_, stopped, schedule.fetched);
  std::string image;
  const bool fetched = words_done == 0
                           ? transfer.DownloadModbusFile(file, image)
                           : transfer.DownloadModbusPartialFile(file, words_done, image);
  if (!fetched) return stopped() ? Copied::kGivenUp : Copied::kInterrupted;
  schedule.fetched.clear();
  // By its clock, which may be a little ahead of ours.
  const QDDateTime now =
      type == kFileStd ? QDDateTime::UTC() + arvel::kClockTolerance : QDDateTime();
  const Saved saved = SaveStdFileDownloaded(*this, type, image, since, now);
  if (saved == Saved::kTooEarly) return Copied::kGivenUp;
  const bool stored = saved == Saved::kAll;
  // Events that were stored tell nothing of the records.
  if (type == kFileStd || !stored) SaveDone(stored);
  return stored ? Copied::kAll : Copied::kGivenUp;
}
