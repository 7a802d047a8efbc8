#include "driversupport/devices/quality/downloaded_file.h"

#include "driversupport/devices/common/instrument_file.h"
#include "driversupport/devices/quality/file_header.h"
#include "driversupport/devices/quality/waveform_check.h"
#include "driversupport/history/device_event_file.h"
#include "driversupport/history/monthly_records.h"
#include "driversupport/value_equality.h"

namespace {

QDDateTime WholeSecond(const QDDateTime& time) { return QDDateTime::FromSeconds(time.Seconds()); }

// The monthly files of one kind, each open for as long as records come for it. `Layout` tells
// whether one Fits, and can Create it.
template <typename File, typename Layout>
class MonthlyFiles {
 public:
  enum Opened { kOpen, kPassedOver, kFailed };

  MonthlyFiles(const QDDriverDevice& device, int type, Layout& layout, File& file)
      : device_(device), type_(type), layout_(layout), file_(file) {}

  // A record from before a change of layout, which only came again, moves no file aside.
  Opened Open(const QDDateTime& date) {
    const int month = date.Year() * 12 + date.Month();
    if (file_.IsOpen() && month == month_) return kOpen;
    if (!Close()) return kFailed;
    month_ = month;
    QDWString path;
    device_.FileName(path, date, type_);
    const auto create = [&] { return layout_.Create(path); };
    if (!OpenToAdd(file_, path, create)) return kFailed;
    if (layout_.Fits(file_)) return kOpen;
    const QDDateTime end = file_.EndTime();
    file_.Close();
    if (end.Valid() && date.Seconds() <= end.Seconds()) return kPassedOver;
    return create() && file_.Open(path, false) ? kOpen : kFailed;
  }

  // True once all is on the disk.
  bool Close() {
    bool stored = true;
    if constexpr (requires { file_.Commit(); }) stored = !file_.IsOpen() || file_.Commit();
    file_.Close();
    return stored;
  }

 private:
  const QDDriverDevice& device_;
  const int type_;
  Layout& layout_;
  File& file_;
  int month_ = 0;
};

// --- A Kestrom's events -----------------------------------------------------------------------

class EventRecords {
 public:
  explicit EventRecords(const QDStdFile& source) : source_(source) {}

  bool Fits(const QDStdFile& monthly) const;
  bool Create(const wchar_t* path) const;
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
      return kStartMilliseconds;  // signed, in 32 bits, as the next
    case kDurationHalfCycles:
      return kDurationMilliseconds;
    default:
      return source_.RecordVariable(column).word;
  }
}

bool EventRecords::Fits(const QDStdFile& monthly) const {
  if (std::strcmp(monthly.SerialNumber(), source_.SerialNumber()) != 0 ||
      monthly.NHdrVars() != source_.NHdrVars() || monthly.NVars() != source_.NVars()) {
    return false;
  }
  for (int i = 0; i < source_.NHdrVars(); ++i) {
    const StdHeaderVariable &ours = monthly.HdrVariable(i), &theirs = source_.HdrVariable(i);
    if (ours.word != theirs.word || !EqualValues(ours.value, theirs.value)) return false;
  }
  for (int i = 0; i < source_.NVars(); ++i) {
    if (monthly.RecordVariable(i).word != StoredWord(i)) return false;
  }
  return true;
}

bool EventRecords::Create(const wchar_t* path) const {
  StdFileTemplate header(source_.SerialNumber(), source_.Version(), -1);
  for (int i = 0; i < source_.NHdrVars(); ++i) {
    header.AddHeaderVariable(0, source_.HdrVariable(i).word, source_.HdrVariable(i).value);
  }
  for (int i = 0; i < source_.NVars(); ++i) header.AddRecordVariable(0, StoredWord(i));
  return QDStdFile::Create(path, header);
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
  // The file counts microseconds, in 32 bits.
  constexpr double kLongest = INT32_MAX / 1000;
  for (int i = 0; i < source_.NVars(); ++i) {
    switch (source_.VarStdCode(i)) {
      case kStdDate:
        monthly.SetValue(i, WholeSecond(event_.time).OleDateTime());
        break;
      case kStartHalfCycle:
        monthly.SetValue(i, event_.time.MSecond());
        break;
      case kDurationHalfCycles:
        monthly.SetValue(i, std::clamp(event_.duration, 0.0, kLongest));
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

// --- Both of them -----------------------------------------------------------------------------

// A block that was announced, and is of a kind that we know, could be read.
bool HasItsBlock(const QDStdFile& file) {
  const int64_t kind = Whole(HeaderValue(file, kStdExtraKind).value_or(0));
  return (kind != QDStdFile::QDStdExtraValue::kVoltage &&
          kind != QDStdFile::QDStdExtraValue::kSamples) ||
         RecordValue(file, kStdExtraLength).value_or(0) == 0 || file.ExtraValues();
}

// The stored record with the date and phase of the one that was just filled; below 0 without one.
int RecordInItsPlace(QDStdFile& monthly) {
  QDDateTime date;
  if (!monthly.RecordDate(date)) return -1;
  return monthly.SearchByTimePhase(date, static_cast<uint8_t>(monthly.RecordPhase()), kSearchExact);
}

// Of the record that was prepared last. True also when the month has it already.
bool Store(EventRecords& records, QDStdFile& monthly) {
  while (monthly.NewRecord()) {
    records.Fill(monthly);
    const int stored = RecordInItsPlace(monthly);
    if (stored < 0) return monthly.UpdateUncommitted();
    if (!records.StepAside(monthly, stored)) return true;
  }
  return false;
}

// --- The diary --------------------------------------------------------------------------------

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

struct DiaryLayout {
  const QDEveFile& source;

  bool Fits(const QDEveFile& monthly) const {
    return std::strcmp(monthly.SerialNumber(), source.SerialNumber()) == 0 &&
           std::strcmp(monthly.Version(), source.Version()) == 0 &&
           monthly.BaseYear() == source.BaseYear();
  }
  bool Create(const wchar_t* path) const {
    return QDEveFile::Create(
        path, {source.SerialNumber(), source.Version(), source.HdrFileName(), source.BaseYear()});
  }
};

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
  int count = 0;
  const auto check = [&] { return ++count, skip_damaged_ || HasItsBlock(source); };
  if (!source.ReadThrough(image_.Path(), skip_damaged_, check)) return kDamaged;
  if (count == 0) return kNoRecords;
  const bool all = source.ReadThrough(image_.Path(), skip_damaged_, [&] {
    QDDateTime date;
    return !source.RecordDate(date) || date < since_ || store(WholeSecond(date));
  });
  return close() && all ? kStored : kNotStored;
}

DownloadedFile::Result DownloadedFile::SaveStdFileDownloaded() {
  QDStdFile source;
  MonthlyRecords months(source, [this](const QDDateTime& date) {
    QDWString path;
    device_.FileName(path, date, type_);
    return path;
  });
  return SaveRecords(
      source, [&](const QDDateTime& date) { return months.Store(date); },
      [&] { return months.Close(); });
}

DownloadedFile::Result DownloadedFile::SaveEvqFileDownloaded() {
  QDStdFile source, monthly;
  EventRecords records(source);
  MonthlyFiles months(device_, type_, records, monthly);
  const auto store = [&](const QDDateTime& date) {
    const auto opened = months.Open(records.Prepare(date));
    return opened == months.kOpen ? Store(records, monthly) : opened == months.kPassedOver;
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

  DiaryLayout layout = {source};
  MonthlyFiles months(device_, type_, layout, monthly);
  for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
    if (entry->time < since_) continue;
    const auto opened = months.Open(entry->time);
    if (opened == months.kFailed) return kNotStored;
    const auto second = std::ranges::lower_bound(entries, entry->time, {}, &DiaryEntry::time);
    if (opened != months.kOpen ||
        HasEntry(monthly, *entry, std::count(second, entry + 1, *entry))) {
      continue;
    }
    if (!monthly.NewRecord()) return kNotStored;
    monthly.SetDateValue(entry->time);
    monthly.SetEventValue(entry->event);
    if (!monthly.Update()) return kNotStored;
  }
  return entries.empty() ? kNoRecords : kStored;
}

QDDateTime NewestDownloaded(const QDDriverDevice& device, QDDriverDevice::FileType type) {
  return WholeSecond(type == QDDriverDevice::kFileEve ? NewestStoredEvent(device, type)
                                                      : NewestStoredDate(device, type));
}
