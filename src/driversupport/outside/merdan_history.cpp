// The other installation's records: downloaded into this one's monthly files, and loaded from them.
#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>

#include "driversupport/devices/common/history_walk.h"
#include "driversupport/history/monthly_files.h"
#include "driversupport/logged/month_files.h"
#include "driversupport/outside/merdan.h"
#include "driversupport/variable_names.h"
#include "support/driver_types.h"
#include "tools/log_file.h"
#include "tools/xml/xml_document.h"

namespace {

constexpr QDDateTimeSpan kDownloadStep(0, 2, 0, 0, 0, 0);
constexpr QDDateTimeSpan kDay(1, 0, 0, 0, 0, 0);
constexpr QDDateTimeSpan kWeek(7, 0, 0, 0, 0, 0);
constexpr QDDateTimeSpan kMonth(31, 0, 0, 0, 0, 0);
constexpr QDDateTimeSpan kSecond(0, 0, 0, 1, 0, 0);
// How long to wait after a period's end: the other installation's slow lines store its record some
// time later.
constexpr QDDateTimeSpan kSettling(0, 0, 5, 0, 0, 0);
// A record comes there under the date at which its period began, up to an hour before, and from a
// third installation after two more. So late it may have to be added to one that is here already.
constexpr QDDateTimeSpan kLateness(0, 3, 0, 0, 0, 0);
// Readers take the records within so many seconds for one.
constexpr int kRowSeconds = 5;
constexpr QDDateTimeSpan kRow(0, 0, 0, kRowSeconds, 0, 0);
// How far back a history is looked for that can be continued, the present month included.
constexpr int kMonthsSearched = 20 * 12;

constexpr wchar_t kIfLost[] = L"old corrections of the other installation may be missed";
constexpr KeptNumber::Kind kUnfinished = {L"cmp", kIfLost, kIfLost};

QDDateTime StepOf(QDDateTime time) {
  time.AdjustToPeriod(kDownloadStep);
  return time;
}

QDDateTime RowOf(const QDDateTime& date) {
  return QDDateTime::FromSeconds(date.Seconds() / kRowSeconds * kRowSeconds);
}

// What is dated before this time is stored there by now, unless it comes much later.
QDDateTime Settled() { return QDDateTime::UTC() - kSettling; }

}  // namespace

void QDDriverMerdan::PrepareDownloads() {
  downloads_.Restart();
  looks_back_.Restart();
  begin_ = StepOf(Settled());
  looked_back_to_.Invalidate();
  continuation_.Invalidate();
  range_multiplier_ = 1;
  untold_ = 0;
  was_restored_ = false;
  unfinished_.emplace(kUnfinished, Id(), 0);
}

// A comparison may be ended by a stop. The one after the next start then reaches as far back.
void QDDriverMerdan::KeepUnfinished(const QDDateTime& until) {
  unfinished_->Write(static_cast<int32_t>(until.Seconds() / kDay.TotalSeconds()));
}

void QDDriverMerdan::DownloadWhenDue() {
  if (!downloads_.IsDue(Settled())) return;
  SetStatus(kStatusDownloading);
  if (!looked_back_to_.Valid() && !DownloadDataFile()) return;
  if (!LookBack()) return;
  downloads_.Done(Settled());
}

// An instrument or a third installation may hand in records days later, which the totals there then
// count too. So once a day what is stored here is compared with what there is by now: that of the
// last week, or since the last comparison, and, as long as something was new, of the weeks before.
// A day at a time; true at the end.
bool QDDriverMerdan::LookBack() {
  const QDDateTime now = Settled();
  if (!looked_back_to_.Valid()) {
    if (!looks_back_.IsDue(now)) return true;
    if (!CheckVariables()) return false;
    looks_back_.Done(now);
    // Before a counter's new record is stored, the one before it is looked for.
    looked_back_to_ = IsOpen() ? newest_range_.begin : now;
    if (!IsOpen()) compared_.clear();
    look_back_until_ = std::min(now - kWeek, compared_until_ - kDay);
    // The other one may just be comparing with a third one, so the next time reaches as far again.
    compared_until_ = std::exchange(stored_until_, continuation_);
  }
  // The history begins here with the first download, not before.
  const RecordRange range = {std::max(looked_back_to_ - kDay, HistoryBegin(looked_back_to_)),
                             looked_back_to_};
  if (range.end <= look_back_until_ || range.begin >= range.end) {
    if (!StoreNews()) return false;
    looked_back_to_.Invalidate();
    unfinished_->Forget();
    return newest_range_.end >= StepOf(now) || (DownloadDataFile() && LookBack());
  }
  RemoteRecords records;
  const bool is_told = FetchRecords(range, records);
  if (is_told || PassesOver()) looked_back_to_ = range.begin;
  if (!is_told) return false;
  const bool is_open = Compare(range, records);
  // A limit has no records there, but its present value at any time: that corrects no past.
  const auto is_limit = [&](const RemoteValue& field) {
    return HasFlag(setup_->reported.indexes[field.place], kFlagForcible) &&
           setup_->reported.names[field.place].Find(driver_type::kVirtualCalculated) >= 0;
  };
  const bool is_new = std::ranges::any_of(
      news_, [&](const auto& record) { return !std::ranges::all_of(record.second, is_limit); });
  QDDateTime until = range.begin - (is_new ? kMonth : kWeek);
  // An instrument that is off each weekend is no reason to compare all the past each day.
  if (!is_new && taken_back_.empty() && !IsOpen()) until = std::max(until, now - kMonth);
  if ((is_new || !taken_back_.empty() || is_open) && until < look_back_until_) {
    look_back_until_ = until;
    KeepUnfinished(until);
  }
  if (!IsOpen()) StoreNews();
  return false;
}

// What a variable is, was noted when it was chosen. One that has another name there by now is only
// missing, and a total goes on without it.
bool QDDriverMerdan::CheckVariables() {
  const Choice& chosen = setup_->all;
  std::set<QDWString> unchanged;
  const auto request = [](RemoteNames names) {
    return VariablesRequest("/services/user/varInfo.xml", names) += "?mode=raw";
  };
  const auto read = [&](RemoteNames, const std::string& answer) {
    XmlDocument document;
    if (!document.Parse(answer.c_str())) return false;
    for (const XmlNode* info : document.Root()->Childs()) {
      const auto name = std::ranges::find(chosen.names, info->Value(L"id"));
      if (name == chosen.names.end()) continue;
      const RemoteVariable& known = *Definition(chosen.indexes[name - chosen.names.begin()]);
      const int sample_mode = SampleModeFromText(info->Value(L"sampleMode"));
      if ((sample_mode == known.sample_mode || sample_mode == kSampleNone) &&
          MeasureUnitsCode(info->Value(L"measureUnits")) == known.units &&
          ReadInt(info->Value(L"unitsFactor")) == known.units_factor) {
        unchanged.insert(*name);
      }
    }
    return true;
  };
  for (const RemoteNames names : InRequests(chosen.names)) {
    if (!AskFor(names, request, HttpPeer::kLongestBody, read)) return false;
  }
  std::vector<QDWString> missing;
  for (const QDWString& name : chosen.names) {
    unchanged.contains(name) ? void(changed_.erase(name)) : missing.push_back(name);
  }
  // An instrument that is silent since the start there has yet to tell what it has.
  RemoteDevices devices;
  const auto read_states = [&](RemoteNames names, const std::string& answer) {
    std::vector<RemoteValue> values;
    return ReadRemoteValues(answer, names, 0, values, devices);
  };
  for (const RemoteNames names : InRequests(missing)) {
    if (!AskFor(names, ValuesRequest, HttpPeer::kLongestBody, read_states)) return false;
  }
  for (const QDWString& name : missing) {
    const QDWString device = DeviceOfVariable(name);
    const auto known = devices.find(device);
    const bool is_silent = known != devices.end() && !known->second;
    if (is_silent || refused_.contains(device) || !changed_.insert(name).second) continue;
    AnnounceInLog(
        Format(L"\"%s\": \"%s\" is gone in the other installation, or means something else there\n",
               Name(), name));
  }
  return true;
}

// A range that brings nothing new is asked for again, a day or a step longer each time.
bool QDDriverMerdan::DownloadDataFile() {
  const QDDateTime now = Settled(), present = StepOf(now);
  newest_range_ = {now, now};
  newest_.clear();
  compared_.clear();
  news_.clear();
  taken_back_.clear();
  if (!continuation_.Valid()) {
    const QDDateTime last = LastStoredDate(present);
    // Without any the history begins here.
    continuation_ = stored_until_ = compared_until_ = last.Valid() ? last + kSecond : begin_;
    if (!last.Valid()) return true;
    if (const std::optional<int> day = unfinished_->Read()) {
      const int64_t until = int64_t{*day} * kDay.TotalSeconds();
      compared_until_ = std::min(compared_until_, QDDateTime::FromSeconds(until));
    }
  }
  const QDDateTime start = continuation_;
  const QDDateTimeSpan unit = present - start > kDay ? kDay : kDownloadStep;
  const int64_t end = start.Seconds() + int64_t{unit.TotalSeconds()} * range_multiplier_;
  const RecordRange range = {start - kLateness,
                             end < now.Seconds() ? QDDateTime::FromSeconds(end) : now};
  if (range.begin >= range.end) return true;

  if (!FetchRecords(range, newest_)) {
    if (range.end < now && PassesOver()) continuation_ = range.end;
    return false;
  }
  newest_range_ = range;
  if (now - start > kDay) KeepUnfinished(compared_until_);
  // What lies before is then to be compared, too.
  if (Compare(range, newest_)) looks_back_.Restart();
  const bool is_open = IsOpen();
  if (!is_open) StoreNews();
  range_multiplier_ = continuation_ == start ? range_multiplier_ + 1 : 1;
  return is_open || range.end >= present;
}

// Invalid when there is none.
QDDateTime QDDriverMerdan::LastStoredDate(const QDDateTime& present) const {
  QDVirtualFile file;
  const QDDateTime newest = NewestMonth(present, kMonthsSearched, [&](const QDDateTime& month) {
    return OpenMonth(file, month) && file.EndTime().Valid();
  });
  return newest.Valid() ? file.EndTime() : newest;
}

// The date of the first record; `end` when there is none before it.
QDDateTime QDDriverMerdan::HistoryBegin(const QDDateTime& end) const {
  QDDateTime begin = end;
  NewestMonth(end, kMonthsSearched, [&](const QDDateTime& month) {
    QDVirtualFile file;
    if (OpenMonth(file, month) && file.BeginTime().Valid())
      begin = std::min(begin, file.BeginTime());
    return begin <= end - kDay;
  });
  return begin;
}

bool QDDriverMerdan::OpenMonth(QDVirtualFile& file, const QDDateTime& month) const {
  return file.Open(FilePath(month, kFileStd), true);
}

bool QDDriverMerdan::FetchRecords(const RecordRange& range, RemoteRecords& records) {
  const RemoteNames all = setup_->reported.names;
  // What has no records there, as a limit, is told for each minute from the begin on.
  const RecordRange minutes = {QDDateTime::FromSeconds(range.begin.Seconds() / 60 * 60), range.end};
  const auto request = [&](RemoteNames names) { return RecordsRequest(names, minutes); };
  const auto read = [&](RemoteNames names, const std::string& answer) {
    return ReadRemoteRecords(answer, names, names.data() - all.data(), range, records);
  };
  const bool fetched = std::ranges::all_of(InRequests(all), [&](RemoteNames names) {
    return AskFor(names, request, HttpPeer::kLongestBody, read);
  });
  std::set<size_t> given;
  for (const auto& [date, fields] : records) {
    for (const RemoteValue& field : fields) given.insert(field.place);
  }
  for (const size_t place : given) NoteAnswer(DeviceOfVariable(all[place]));
  untold_ = fetched ? 0 : untold_ + 1;
  return fetched;
}

// A day that the other installation can never tell, though it answers else, must not keep the later
// ones away. The next comparison asks for it again.
bool QDDriverMerdan::PassesOver() {
  constexpr int kAttempts = 5;
  if (untold_ < kAttempts) return false;
  untold_ = 0;
  return true;
}

// A plant that was restored from a backup, or whose converter said 0 for hours, lacks records by
// now. Its next one has what a counter gained meanwhile, which would count twice here: what lies
// between two records there is to be taken back. True while the earlier one is still looked for,
// which ends where a counter was silent for a month. What is older than a record here that is yet
// to be told there waits for that.
bool QDDriverMerdan::Compare(const RecordRange& range, const RemoteRecords& records) {
  constexpr double kNone = QDVirtualFile::kNoValue, kTakenBack = QDVirtualFile::kTakenBack;
  constexpr double kRounding = 1.01;
  const std::vector<unsigned>& indexes = setup_->reported.indexes;
  struct Row {
    std::vector<double> here, there;
    bool is_here = false;
  };
  std::map<QDDateTime, Row> rows;
  const std::vector<double> none(indexes.size(), kNone);
  const auto row_at = [&](const QDDateTime& time) -> Row& {
    return rows.try_emplace(RowOf(time), Row{none, none}).first->second;
  };
  for (const auto& [date, fields] : records) {
    for (const RemoteValue& field : fields) row_at(date).there[field.place] = field.value;
  }
  ForEachMonth(range.begin, range.end, [&](const QDDateTime& month) {
    QDVirtualFile file;
    if (!OpenMonth(file, month)) return;
    WalkRecords(file, {}, range.begin, range.end, [&](const QDDateTime& time, int) {
      Row& row = row_at(time);
      row.is_here = true;
      for (size_t k = 0; k < row.here.size(); ++k) {
        const double value = file.VarValue(Definition(indexes[k])->history_code);
        if (value != kNone) row.here[k] = value;
      }
    });
  });

  compared_.resize(indexes.size());
  for (const auto& [time, row] : std::views::reverse(rows)) {
    for (size_t k = 0; k < indexes.size(); ++k) {
      Compared& next = compared_[k];
      if (next.is_ahead || Definition(indexes[k])->sample_mode != kSampleDifferential) continue;
      const bool is_known = row.here[k] != kNone && row.here[k] != kTakenBack;
      was_restored_ |= row.here[k] == kTakenBack;
      if (row.there[k] != kNone) {
        // Or the earlier one has gained it, as in a total that is told in longer steps by now.
        const double gain = std::abs(row.there[k]), more = gain - std::abs(row.here[k]);
        // One that is new here, or there again, as after another backup, was told by a lacking one.
        if (is_known && next.gain + std::max(more, 0.0) * kRounding < 0) next.lacking.clear();
        for (const QDDateTime& date : next.lacking) taken_back_[date].push_back({k, kTakenBack});
        next = {time, gain * kRounding, {}, row.there[k] != row.here[k]};
      } else if (is_known && !next.time.Valid()) {
        next.is_ahead = true;
      } else if (is_known) {
        // A total there is computed anew from counters, and may have gained and lost. One of a
        // third installation is "Far.R$CAL_Sums_Energy" there.
        const bool is_total = setup_->reported.names[k].Find(driver_type::kVirtualCalculated) >= 0;
        if (!is_total) next.gain -= std::abs(row.here[k]);
        next.lacking.push_back(time);
        was_restored_ = true;
      }
    }
  }
  for (const auto& [date, fields] : records) {
    const Row& row = row_at(date);
    std::vector<RemoteValue> news = fields;
    std::erase_if(news, [&](const RemoteValue& field) {
      return field.value == row.here[field.place] || compared_[field.place].is_ahead;
    });
    if (!news.empty() || (fields.empty() && !row.is_here)) news_[date] = news;
  }
  return IsOpen() || std::ranges::any_of(compared_, [&](const Compared& next) {
           return next.time.Valid() && next.time >= range.end && next.time < range.end + kMonth;
         });
}

bool QDDriverMerdan::IsOpen() const {
  return std::ranges::any_of(compared_, [&](const Compared& next) {
    return !next.lacking.empty() || (was_restored_ && next.is_new);
  });
}

// What a restored plant has told in several answers belongs together only while it still has the
// first of them: it may be restored again meanwhile. Then all begins anew.
bool QDDriverMerdan::StoreNews() {
  if (news_.empty() && taken_back_.empty()) return true;
  if (was_restored_ && looked_back_to_.Valid()) {
    RemoteRecords newest;
    if (!FetchRecords(newest_range_, newest) && !PassesOver()) return false;
    const auto lacks = [&](const auto& record) {
      const std::vector<RemoteValue>& fields = newest[record.first];
      return std::ranges::any_of(record.second, [&](const RemoteValue& field) {
        return std::ranges::find(fields, field.place, &RemoteValue::place) == fields.end();
      });
    };
    if (std::ranges::any_of(newest_, lacks)) {
      looked_back_to_.Invalidate();
      looks_back_.Restart();
      return false;
    }
  }
  // The earlier record, once it is stored again, no longer tells that this was to be done.
  SaveDone(StoreRecords(taken_back_) && StoreRecords(news_));
  news_.clear();
  taken_back_.clear();
  return true;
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

// A record is never changed. What it lacks, or has another value there by now, follows it two
// seconds later, and readers take the later one. When a row has no room left for that, the month's
// file is written anew, with one record a row.
bool QDDriverMerdan::StoreRecord(QDVirtualFile& file, const QDDateTime& date,
                                 std::vector<double> values) {
  constexpr double kNone = QDVirtualFile::kNoValue;
  const std::vector<unsigned>& indexes = setup_->reported.indexes;
  const auto code_of = [&](size_t i) { return Definition(indexes[i])->history_code; };
  const QDDateTime row = RowOf(date);
  QDDateTime newest;  // of the row's records
  std::vector<double> known(values.size(), kNone);
  // The index may have a record under the second before its date.
  int place = file.SearchByTime(row - kSecond, kSearchBefore);
  for (QDDateTime stored;
       place >= 0 && file.GoRecord(place) && file.RecordDate(stored) && stored <= row; ++place) {
    if (stored < row) continue;
    for (size_t k = 0; k < values.size(); ++k) {
      if (const double value = file.VarValue(code_of(k)); value != kNone) known[k] = value;
    }
    newest = COleDateTime(file.Date());
  }
  bool is_new = !newest.Valid();
  for (size_t k = 0; k < values.size(); ++k) {
    if (values[k] == kNone) values[k] = known[k];
    is_new |= values[k] != known[k];
  }
  if (!is_new) return true;

  QDDateTime free_date = newest.Valid() ? newest + kSecond + kSecond : date;
  if (free_date >= row + kRow) {
    const QDWString path = FilePath(date, kFileStd);
    if (!file.JoinRows(path) || !file.Open(path, false)) return false;
    free_date = row + kSecond + kSecond;
  }
  if (!file.NewRecord()) return false;
  file.SetDateRecord(free_date.OleDateTime());
  for (size_t k = 0; k < values.size(); ++k) file.SetValue(code_of(k), values[k]);
  return file.UpdateUncommitted();
}

bool QDDriverMerdan::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                          const wchar_t* path) {
  QDVirtualFile file;
  if (!file.Open(path, true)) return false;
  LoadRecords(data, from, to, file, QDDateTimeSpan());
  return true;
}
