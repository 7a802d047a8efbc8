// The other installation's records: downloaded into this one's monthly files, and loaded from them.
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/outside/merdan.h"

namespace {

constexpr QDDateTimeSpan kDownloadStep(0, 2, 0, 0, 0, 0);
constexpr QDDateTimeSpan kDay(1, 0, 0, 0, 0, 0);
constexpr QDDateTimeSpan kSecond(0, 0, 0, 1, 0, 0);
// How far back a history is looked for that can be continued, the present month included.
constexpr int kMonthsSearched = 7;

QDDateTime StepOf(QDDateTime time) {
  time.AdjustToPeriod(kDownloadStep);
  return time;
}

QDDateTime MonthOf(const QDDateTime& time) { return {time.Year(), time.Month(), 1, 0, 0, 0, 0, 0}; }

}  // namespace

void QDDriverMerdan::PrepareDownloads() {
  next_download_ = StepOf(QDDateTime::UTC());
  continuation_.Invalidate();
  range_multiplier_ = 1;
}

void QDDriverMerdan::DownloadWhenDue() {
  if (next_download_ > QDDateTime::UTC()) return;
  SetStatus(kStatusDownloading);
  if (DownloadDataFile()) next_download_ += kDownloadStep;
}

// A range that brings nothing is asked for again, a day or a step longer each time.
bool QDDriverMerdan::DownloadDataFile() {
  const QDDateTime now = QDDateTime::UTC(), present = StepOf(now);
  const bool is_first = !continuation_.Valid();
  const QDDateTime start = is_first ? LastStoredDate(present) : continuation_;
  if (!start.Valid()) {
    continuation_ = next_download_;  // the history begins here
    return true;
  }
  const QDDateTimeSpan unit = present - start > kDay ? kDay : kDownloadStep;
  const int64_t end = start.Seconds() + int64_t{unit.TotalSeconds()} * range_multiplier_;
  const RecordRange range = {is_first ? start + kSecond : start,
                             end < now.Seconds() ? QDDateTime::FromSeconds(end) : now};
  if (range.begin >= range.end) return true;

  RemoteRecords records;
  if (!FetchRecords(range, records)) return false;
  range_multiplier_ = records.empty() ? range_multiplier_ + 1 : 1;
  if (!records.empty()) SaveDone(now, StoreRecords(records));
  return range.end > present;
}

// Invalid when there is none.
QDDateTime QDDriverMerdan::LastStoredDate(const QDDateTime& present) const {
  QDDateTime month = MonthOf(present);
  for (int i = 0; i < kMonthsSearched; ++i, month = MonthOf(month - kDay)) {
    QDWString path;
    FileName(path, month, kFileStd);
    QDVirtualFile file;
    if (file.Open(path, true) && file.EndTime().Valid()) return file.EndTime();
  }
  return {};
}

bool QDDriverMerdan::FetchRecords(const RecordRange& range, RemoteRecords& records) {
  const RemoteNames all = setup_->reported.names;
  for (const RemoteNames names : InRequests(all)) {
    const size_t first = names.data() - all.data();
    std::string answer;
    if (!Ask(RecordsRequest(names, range), answer, HttpPeer::kLongestBody) ||
        !ReadRemoteRecords(answer, names, first, range, records)) {
      return false;
    }
  }
  return true;
}

// Ends at the first that cannot be stored: the next download begins with it.
bool QDDriverMerdan::StoreRecords(const RemoteRecords& records) {
  const std::vector<unsigned>& indexes = setup_->reported.indexes;
  QDVirtualFile file;
  QDDateTime month;
  for (const auto& [date, fields] : records) {
    if (thread_.Stopping()) break;
    if (MonthOf(date) != month) {
      month = MonthOf(date);
      QDWString path;
      FileName(path, month, kFileStd);
      if (!OpenToAdd(file, path, [&] { return CreateVirtual(path); })) return false;
    }
    std::vector<double> values(indexes.size(), QDVirtualFile::kNoValue);
    for (const RemoteValue& field : fields) values[field.place] = field.value;
    if (!file.NewRecord()) return false;
    file.SetDateRecord(date.OleDateTime());
    for (size_t i = 0; i < values.size(); ++i) {
      file.SetValue(Definition(indexes[i])->history_code, values[i]);
    }
    // A file that reaches so far refuses a date that it has already.
    if (!file.Update() && !(file.EndTime().Valid() && date <= file.EndTime())) return false;
    continuation_ = date + kSecond;
  }
  return true;
}

bool QDDriverMerdan::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                          const wchar_t* path) {
  QDVirtualFile file;
  if (!file.Open(path, true)) return false;
  LoadRecords(data, from, to, file, QDDateTimeSpan());
  return true;
}
