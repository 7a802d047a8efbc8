// The other installation's records: downloaded into this one's monthly files, and loaded from them.
#include <algorithm>

#include "driversupport/devices/common/history_walk.h"
#include "driversupport/history/monthly_files.h"
#include "driversupport/outside/merdan.h"

namespace {

constexpr QDDateTimeSpan kDownloadStep(0, 2, 0, 0, 0, 0);
constexpr QDDateTimeSpan kDay(1, 0, 0, 0, 0, 0);
constexpr QDDateTimeSpan kSecond(0, 0, 0, 1, 0, 0);
// The other installation's slow lines store a record some time after its period has ended.
constexpr QDDateTimeSpan kSettling(0, 0, 5, 0, 0, 0);
// A record comes there under the date at which its period began, up to an hour before, and from a
// third installation after two more. So late it may have to be added to one that is here already.
constexpr QDDateTimeSpan kLateness(0, 3, 0, 0, 0, 0);
// Readers take the records within so many seconds for one.
constexpr int kRowSeconds = 5;
constexpr QDDateTimeSpan kRow(0, 0, 0, kRowSeconds, 0, 0);
// How far back a history is looked for that can be continued, the present month included.
constexpr int kMonthsSearched = 7;

QDDateTime StepOf(QDDateTime time) {
  time.AdjustToPeriod(kDownloadStep);
  return time;
}

// What began before is stored there, as far as it is going to be in time.
QDDateTime Settled() { return QDDateTime::UTC() - kSettling; }

QDDateTime MonthOf(const QDDateTime& time) { return {time.Year(), time.Month(), 1, 0, 0, 0, 0, 0}; }

}  // namespace

void QDDriverMerdan::PrepareDownloads() {
  next_download_ = StepOf(Settled());
  continuation_.Invalidate();
  range_multiplier_ = 1;
}

void QDDriverMerdan::DownloadWhenDue() {
  if (next_download_ > Settled()) return;
  SetStatus(kStatusDownloading);
  if (DownloadDataFile()) next_download_ += kDownloadStep;
}

// A range that brings nothing new is asked for again, a day or a step longer each time.
bool QDDriverMerdan::DownloadDataFile() {
  const QDDateTime now = Settled(), present = StepOf(now);
  if (!continuation_.Valid()) {
    const QDDateTime last = LastStoredDate(present);
    // Without any the history begins here.
    continuation_ = last.Valid() ? last + kSecond : next_download_;
    if (!last.Valid()) return true;
  }
  const QDDateTime start = continuation_;
  const QDDateTimeSpan unit = present - start > kDay ? kDay : kDownloadStep;
  const int64_t end = start.Seconds() + int64_t{unit.TotalSeconds()} * range_multiplier_;
  const RecordRange range = {start - kLateness,
                             end < now.Seconds() ? QDDateTime::FromSeconds(end) : now};
  if (range.begin >= range.end) return true;

  RemoteRecords records;
  if (!FetchRecords(range, records)) return false;
  if (!records.empty()) SaveDone(StoreRecords(records));
  range_multiplier_ = continuation_ == start ? range_multiplier_ + 1 : 1;
  return range.end >= present;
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
  const auto request = [&](RemoteNames names) { return RecordsRequest(names, range); };
  const auto read = [&](RemoteNames names, const std::string& answer) {
    return ReadRemoteRecords(answer, names, names.data() - all.data(), range, records);
  };
  return std::ranges::all_of(InRequests(all), [&](RemoteNames names) {
    return AskFor(names, request, HttpPeer::kLongestBody, read);
  });
}

// Ends at the first that cannot be stored: the next download begins with it.
bool QDDriverMerdan::StoreRecords(const RemoteRecords& records) {
  QDVirtualFile file;
  const auto open = [&](const wchar_t* path, const QDDateTime&) {
    return OpenToAdd(file, path, [&] { return CreateVirtual(path); });
  };
  MonthlyFiles months(file, MonthPathOf(*this, kFileStd), open);
  QDDateTime stored = continuation_;
  bool all_stored = true;
  for (const auto& [date, fields] : records) {
    if (thread_.Stopping()) break;
    std::vector<double> values(setup_->reported.indexes.size(), QDVirtualFile::kNoValue);
    for (const RemoteValue& field : fields) values[field.place] = field.value;
    all_stored = months.Store(date, [&] { return StoreRecord(file, date, std::move(values)); });
    if (!all_stored) break;
    stored = std::max(stored, date + kSecond);
  }
  if (!months.Close()) return false;
  continuation_ = stored;
  return all_stored;
}

// A record is never changed. What it lacks follows it two seconds later.
bool QDDriverMerdan::StoreRecord(QDVirtualFile& file, const QDDateTime& date,
                                 std::vector<double> values) {
  const std::vector<unsigned>& indexes = setup_->reported.indexes;
  const auto code_of = [&](size_t i) { return Definition(indexes[i])->history_code; };
  const QDDateTime row = QDDateTime::FromSeconds(date.Seconds() / kRowSeconds * kRowSeconds);
  bool is_addition = false;
  QDDateTime free_date = date, stored;
  // The index may have a record under the second before its date.
  for (int i = file.SearchByTime(row - kSecond, kSearchBefore);
       i >= 0 && file.GoRecord(i) && file.RecordDate(stored) && stored <= row; ++i) {
    if (stored < row) continue;
    for (size_t k = 0; k < values.size(); ++k) {
      if (file.VarValue(code_of(k)) != QDVirtualFile::kNoValue) values[k] = QDVirtualFile::kNoValue;
    }
    is_addition = true;
    free_date = QDDateTime(COleDateTime(file.Date())) + kSecond + kSecond;
  }
  const auto is_none = [](double value) { return value == QDVirtualFile::kNoValue; };
  if (is_addition && (std::ranges::all_of(values, is_none) || free_date >= row + kRow)) return true;

  if (!file.NewRecord()) return false;
  file.SetDateRecord(free_date.OleDateTime());
  for (size_t k = 0; k < values.size(); ++k) {
    if (!is_addition || !is_none(values[k])) file.SetValue(code_of(k), values[k]);
  }
  return file.UpdateUncommitted();
}

bool QDDriverMerdan::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                          const wchar_t* path) {
  QDVirtualFile file;
  if (!file.Open(path, true)) return false;
  LoadRecords(data, from, to, file, QDDateTimeSpan());
  return true;
}
