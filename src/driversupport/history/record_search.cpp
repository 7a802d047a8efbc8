#include "driversupport/history/record_search.h"

#include "driversupport/device.h"
#include "driversupport/history/continued_file.h"
#include "driversupport/logged/month_files.h"
#include "tools/dates/date_text.h"

namespace {

constexpr int kMonthsAround = 11;
constexpr uint32_t kAllPhases = 4;  // as the phase of an event

// Which records a search looks at, and the instant each of them stands for.
struct Wanted {
  const QDDriver* driver;
  int type;
  enum { kValues, kCaptures, kEvents } kind;
  uint8_t phases = 0;               // of events, a bit each
  CaptureVariables variables = {};  // of captures

  const QDDriverDevice* Device() const { return dynamic_cast<const QDDriverDevice*>(driver); }
  // How much later than its instant a record is dated.
  QDDateTimeSpan Shift(const QDStdFile& file) const {
    const bool as_stored =
        kind == kEvents || (kind == kCaptures && Device()->DatesCapturesAsStored());
    return as_stored ? QDDateTimeSpan() : file.Period();
  }
  QDDateTime Instant(const QDDateTime& date, const QDDateTimeSpan& shift) const {
    return (kind == kCaptures ? QDDateTime::FromSeconds(date.Seconds() - date.Seconds() % 5)
                              : date) -
           shift;
  }
  bool MayBeIn(const QDStdFile& file) const {
    return kind != kCaptures || std::ranges::any_of(variables, [&](unsigned index) {
             return Device()->HoldsCaptures(file, index);
           });
  }
  bool Matches(const QDStdFile& file) const {
    const auto has = [this](uint32_t phase) {
      return phase >= 1 && phase <= kAllPhases && (phases >> (phase - 1) & 1) != 0;
    };
    // The waveforms around an event are those of all phases, whichever its word names.
    const QDStdFile::QDStdExtraValue* block = file.ExtraValues();
    const bool waveforms = block && block->Kind() == QDStdFile::QDStdExtraValue::kSamples;
    return kind != kEvents || has(file.RecordPhase()) || (waveforms && has(kAllPhases));
  }
};

enum Direction { kBackwards = -1, kForwards = 1 };

// The wanted record of one file that comes next in that direction; also one at the time itself when
// `inclusive`.
bool FindInFile(const Wanted& wanted, QDStdFile& file, const QDDateTime& time, Direction direction,
                bool inclusive, QDDateTime& out) {
  const QDDateTimeSpan shift = wanted.Shift(file);
  int record = file.SearchByTime(time + shift, kSearchBefore);
  if (record < 0) record = file.NRecords() - 1;
  // The record at the time may be some places further: events of several phases share an instant.
  for (; record >= 0 && record < file.NRecords(); record += direction) {
    QDDateTime date;
    if (!file.GoRecord(record, true) || !file.RecordDate(date) || !wanted.Matches(file)) continue;
    date = wanted.Instant(date, shift);
    const bool beyond = direction == kForwards ? date > time : date < time;
    if (beyond || (inclusive && date == time)) {
      out = date;
      return true;
    }
  }
  return false;
}

bool Find(const Wanted& wanted, const QDDateTime& time, Direction direction, bool inclusive,
          QDDateTime& out) {
  out.Invalidate();
  if (!time.Valid() || !wanted.Device()) return false;
  // A record's date can lie in the month after its instant.
  const int first = direction == kBackwards && wanted.kind != Wanted::kEvents ? 1 : 0;
  for (int i = -first; i <= kMonthsAround; ++i) {
    const QDDateTime month = MonthAway(time, i * direction);
    if (!month.Valid()) continue;
    QDWString path;
    DriverFileName(wanted.driver, path, month, wanted.type);
    const bool holds_events = wanted.type == QDDriverDevice::kFileEvq;
    for (const QDWString& name : holds_events ? EventFilesOf(path) : std::vector{path}) {
      QDStdFile file;
      QDDateTime date;
      if (file.Open(name, true) && wanted.MayBeIn(file) &&
          FindInFile(wanted, file, time, direction, inclusive, date) &&
          (!out.Valid() || (direction == kForwards ? date < out : date > out))) {
        out = date;
      }
    }
    if (out.Valid()) return true;
  }
  return false;
}

bool FindNearest(const Wanted& wanted, const QDDateTime& time, QDDateTime& out) {
  QDDateTime before, after;
  const bool has_after = Find(wanted, time, kForwards, true, after);
  if (has_after && after == time) {
    out = after;
    return true;
  }
  const bool has_before = Find(wanted, time, kBackwards, false, before);
  out = has_before && has_after ? NearestDateTime(time, before, after)
        : has_before            ? before
                                : after;
  return out.Valid();
}

}  // namespace

void DriverFileName(const QDDriver* driver, QDWString& path, const QDDateTime& month, int type) {
  if (const auto* device = dynamic_cast<const QDDriverDevice*>(driver)) {
    device->FileName(path, month, type);
  } else {
    path = L"???";
  }
}

bool NearestDateSTDRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out,
                          int type) {
  return FindNearest({driver, type, Wanted::kValues}, time, out);
}
bool NextDateSTDRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out, int type) {
  return Find({driver, type, Wanted::kValues}, time, kForwards, false, out);
}
bool PreviousDateSTDRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out,
                           int type) {
  return Find({driver, type, Wanted::kValues}, time, kBackwards, false, out);
}

bool NearestDateCapture(const QDDriver* driver, const QDDateTime& time, QDDateTime& out, int type,
                        CaptureVariables variables) {
  return FindNearest({driver, type, Wanted::kCaptures, 0, variables}, time, out);
}
bool NextDateCapture(const QDDriver* driver, const QDDateTime& time, QDDateTime& out, int type,
                     CaptureVariables variables) {
  return Find({driver, type, Wanted::kCaptures, 0, variables}, time, kForwards, false, out);
}
bool PreviousDateCapture(const QDDriver* driver, const QDDateTime& time, QDDateTime& out, int type,
                         CaptureVariables variables) {
  return Find({driver, type, Wanted::kCaptures, 0, variables}, time, kBackwards, false, out);
}

bool NearestDateEVQRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out,
                          uint8_t phases, int type) {
  return FindNearest({driver, type, Wanted::kEvents, phases}, time, out);
}
bool NextDateEVQRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out,
                       uint8_t phases, int type) {
  return Find({driver, type, Wanted::kEvents, phases}, time, kForwards, false, out);
}
bool PreviousDateEVQRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out,
                           uint8_t phases, int type) {
  return Find({driver, type, Wanted::kEvents, phases}, time, kBackwards, false, out);
}
