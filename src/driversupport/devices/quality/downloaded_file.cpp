#include "driversupport/devices/quality/downloaded_file.h"

#include "driversupport/devices/common/instrument_file.h"
#include "driversupport/devices/quality/file_header.h"
#include "driversupport/devices/quality/waveform_check.h"
#include "driversupport/history/device_event_file.h"
#include "driversupport/history/monthly_files.h"

namespace {

QDDateTime WholeSecond(const QDDateTime& time) { return QDDateTime::FromSeconds(time.Seconds()); }

class EventRecords {
 public:
  explicit EventRecords(const QDStdFile& source) : source_(source) {}

  // What a monthly file needs for them.
  StdLayout Layout() const;
  QDDateTime Prepare(const QDDateTime& second);
  void Fill(QDStdFile& monthly) const;
  bool StepAside(QDStdFile& monthly, int record);

 private:
  uint16_t StoredWord(int column) const;
  double Milliseconds(uint16_t half_cycles) const;

  const QDStdFile& source_;
  RecordedEvent event_;
  int steps_ = 0;  // that it has taken aside
};

uint16_t EventRecords::StoredWord(int column) const {
  switch (source_.VarStdCode(column)) {
    case kStartHalfCycle:
      return kStartMilliseconds;  // signed, in 32 bits
    case kDurationHalfCycles:
      // An interruption lasts for hours, and 32 bits of microseconds for half of one.
      return uint16_t{kStdDouble} | kDurationMilliseconds;
    default:
      return source_.RecordVariable(column).word;
  }
}

StdLayout EventRecords::Layout() const {
  StdFileTemplate header(source_.SerialNumber(), source_.Version(), -1);
  for (const StdHeaderVariable& variable : source_.Layout().Header()) {
    header.AddHeaderVariable(0, variable.word, variable.value);
  }
  for (int i = 0; i < source_.NVars(); ++i) header.AddRecordVariable(0, StoredWord(i));
  StdLayout layout;
  layout.Take(header);
  return layout;
}

double EventRecords::Milliseconds(uint16_t half_cycles) const {
  return RecordValue(source_, half_cycles).value_or(0) * 500 / RecordFrequency(source_);
}

QDDateTime EventRecords::Prepare(const QDDateTime& second) {
  event_ = {Later(second, std::trunc(Milliseconds(kStartHalfCycle))),
            Milliseconds(kDurationHalfCycles),
            {}};
  if (const auto* waveforms = RecordWaveforms(source_)) event_.waveforms = *waveforms;
  AdjustWaveform(source_, event_);
  steps_ = 0;
  return event_.time;
}

void EventRecords::Fill(QDStdFile& monthly) const {
  for (int i = 0; i < source_.NVars(); ++i) {
    switch (source_.VarStdCode(i)) {
      case kStdDate:
        monthly.SetValue(i, WholeSecond(event_.time).OleDateTime());
        break;
      case kStartHalfCycle:
        monthly.SetValue(i, event_.time.MSecond());
        break;
      case kDurationHalfCycles:
        monthly.SetValue(i, std::max(event_.duration, 0.0));
        break;
      default:
        monthly.SetStoredValue(i, source_);
    }
  }
  monthly.SetExtraValues(event_.waveforms ? &*event_.waveforms : source_.ExtraValues());
}

// A sag of one phase and an over-voltage of another may begin together, and a file has one record
// for each instant. The later one moves by milliseconds, far less than the analyser can tell.
bool EventRecords::StepAside(QDStdFile& monthly, int record) {
  constexpr int kMostSteps = 3;
  if (++steps_ > kMostSteps || !monthly.GoRecord(record) ||
      RecordValue(monthly, kStdEvent) == RecordValue(source_, kStdEvent)) {
    return false;
  }
  event_.time = Later(event_.time, 1);
  return true;
}

// Whether the record's extra block could be read, if it has one of a kind that we know.
bool HasItsBlock(const QDStdFile& file) {
  const int64_t kind = Whole(HeaderValue(file, kStdExtraKind).value_or(0));
  return (kind != QDStdFile::QDStdExtraValue::kVoltage &&
          kind != QDStdFile::QDStdExtraValue::kSamples) ||
         RecordValue(file, kStdExtraLength).value_or(0) == 0 || file.ExtraValues();
}

// Stores the record that was prepared last. True also when the month has it already.
bool Store(EventRecords& records, QDStdFile& monthly) {
  while (monthly.NewRecord()) {
    records.Fill(monthly);
    const int stored = RecordInItsPlace(monthly);
    if (stored < 0) return monthly.UpdateUncommitted();
    if (!records.StepAside(monthly, stored)) return true;
  }
  return false;
}

// Dates may be some seconds off: users see five seconds as one row.
constexpr QDDateTimeSpan kRow(0, 0, 0, 5, 0, 0);

// Records that were written one after the other, period by period.
struct Run {
  QDDateTime first, last;
  int records = 0;
};

// A clock is wrong for a while only. What it dates then may lie within a longer run, where its
// reading is too high or too low, and energy would count twice. Of equal runs the first counts.
bool IsMisdated(const QDDateTime& date, const Run& own, const std::vector<Run>& runs) {
  return std::ranges::any_of(runs, [&](const Run& run) {
    const bool is_earlier = &run < &own;
    return run.records + is_earlier > own.records && run.first < date + kRow &&
           date < run.last + kRow;
  });
}

struct DiaryEntry {
  QDDateTime time;
  double event;
  bool operator==(const DiaryEntry&) const = default;
};

DiaryEntry CurrentEntry(const QDEveFile& file) {
  DiaryEntry entry = {{}, file.EventValue()};
  file.DateValue(entry.time);
  return entry;
}

// Opens a file of the same kind. One of another stays when it has the entry already, and is closed.
bool OpenDiary(QDEveFile& monthly, const wchar_t* path, const QDEveFile& source,
               const QDDateTime& first) {
  const auto create = [&] {
    return QDEveFile::Create(
        path, {source.SerialNumber(), source.Version(), source.HdrFileName(), source.BaseYear()});
  };
  if (!OpenToAdd(monthly, path, create)) return false;
  if (std::strcmp(monthly.SerialNumber(), source.SerialNumber()) == 0 &&
      std::strcmp(monthly.Version(), source.Version()) == 0 &&
      monthly.BaseYear() == source.BaseYear()) {
    return true;
  }
  const QDDateTime end = monthly.EndTime();
  monthly.Close();
  return (end.Valid() && first <= end) || (create() && monthly.Open(path, false));
}

// Equal entries may share a second: this is the n-th of its like, from 1 on.
bool HasEntry(QDEveFile& monthly, const DiaryEntry& entry, ptrdiff_t n) {
  if (!monthly.EndTime().Valid() || entry.time > monthly.EndTime()) return false;
  if (entry.time < monthly.EndTime()) return true;
  for (int i = monthly.SearchByTime(entry.time, 1); i < monthly.NRecords() && n > 0; ++i) {
    n -= monthly.GoRecord(i) && CurrentEntry(monthly) == entry;
  }
  return n == 0;
}

}  // namespace

// `store` has the source's current record, and its second; `close` ends the storing.
DownloadedFile::Result DownloadedFile::SaveRecords(
    QDStdFile& source, const std::function<bool(const QDDateTime&)>& store,
    const std::function<bool()>& close) const {
  if (!image_.IsWritten()) return kNotStored;
  std::vector<Run> runs;
  bool was_set_back = false;  // the analyser's clock
  const auto check = [&] {
    QDDateTime date;
    source.RecordDate(date);
    // Events come in any order.
    was_set_back |= type_ != QDDriverDevice::kFileEvq && !runs.empty() && date <= runs.back().last;
    if (runs.empty() || (date - source.Period() - runs.back().last).Abs() >= kRow) {
      runs.push_back({date, date});
    }
    runs.back().last = date;
    ++runs.back().records;
    return skip_damaged_ || HasItsBlock(source);
  };
  if (!source.ReadThrough(image_.Path(), skip_damaged_, check)) return kDamaged;
  if (runs.empty()) return kNoRecords;
  auto own = runs.cbegin();
  int taken = 0;  // of that run
  const bool all = source.ReadThrough(image_.Path(), skip_damaged_, [&] {
    if (taken++ == own->records) ++own, taken = 1;
    QDDateTime date;
    if (!source.RecordDate(date) || date < since_) return true;
    return (was_set_back && IsMisdated(date, *own, runs)) || store(WholeSecond(date));
  });
  return close() && all ? kStored : kNotStored;
}

DownloadedFile::Result DownloadedFile::SaveStdFileDownloaded() {
  QDStdFile source;
  MonthlyRecords months(source, MonthPathOf(device_, type_),
                        std::bind_front(&QDModelDevice::MarksOfKept, &device_));
  return SaveRecords(
      source, [&](const QDDateTime& date) { return months.Store(date); },
      [&] { return months.Close(); });
}

DownloadedFile::Result DownloadedFile::SaveEvqFileDownloaded() {
  QDStdFile source, monthly;
  EventRecords records(source);
  const auto open = [&](const wchar_t* path, const QDDateTime& first) {
    return OpenToContinue(monthly, path, records.Layout(), first);
  };
  MonthlyFiles months(monthly, MonthPathOf(device_, type_), open);
  const auto store = [&](const QDDateTime& date) {
    return months.Store(WholeSecond(records.Prepare(date)),
                        [&] { return Store(records, monthly); });
  };
  return SaveRecords(source, store, [&] { return months.Close(); });
}

DownloadedFile::Result DownloadedFile::SaveEveFileDownloaded() {
  if (!image_.IsWritten()) return kNotStored;
  QDEveFile source, monthly(false);
  if (!source.Open(image_.Path(), true) || !source.EndsWithARecord()) return kDamaged;
  std::vector<DiaryEntry> entries;
  for (int i = 0; i < source.NRecords(); ++i) {
    if (source.GoRecord(i)) {
      entries.push_back(CurrentEntry(source));
    } else if (!skip_damaged_) {
      return kDamaged;
    }
  }
  // Our files ascend in time; the analyser's clock may have been set back.
  std::ranges::stable_sort(entries, {}, &DiaryEntry::time);

  const auto open = [&](const wchar_t* path, const QDDateTime& first) {
    return OpenDiary(monthly, path, source, first);
  };
  MonthlyFiles months(monthly, MonthPathOf(device_, type_), open);
  for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
    if (entry->time < since_) continue;
    const bool stored = months.Store(entry->time, [&] {
      const auto second = std::ranges::lower_bound(entries, entry->time, {}, &DiaryEntry::time);
      if (HasEntry(monthly, *entry, std::count(second, entry + 1, *entry))) return true;
      if (!monthly.NewRecord()) return false;
      monthly.SetDateValue(entry->time);
      monthly.SetEventValue(entry->event);
      return monthly.Update();
    });
    if (!stored) return kNotStored;
  }
  return entries.empty() ? kNoRecords : kStored;
}

QDDateTime NewestDownloaded(const QDDriverDevice& device, QDDriverDevice::FileType type) {
  return WholeSecond(type == QDDriverDevice::kFileEve ? NewestStoredEvent(device, type)
                                                      : NewestStoredDate(device, type));
}
