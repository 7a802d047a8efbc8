// What a sensor stores, and how it is read back.
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/history/device_event_file.h"
#include "driversupport/logged/month_files.h"
#include "driversupport/parking/cadwel.h"
#include "driversupport/parking/month_records.h"
#include "driversupport/variable.h"
#include "driversupport/variable_names.h"
#include "platform/system/storage/files.h"
#include "tools/log_file.h"

namespace {

using Cadwel = QDDriverDeviceCadwel;

constexpr char kFileTag[] = "DrvCadwel";

// The place of a device's variable among those asked for, or -1.
int PlaceOf(const QDEveLoggerData& data, const QDDriver& device, const wchar_t* variable) {
  return data.Info().VariableIndex(JoinDriverVariable(device.Name(), variable));
}

// Makes stays of a sensor's events, which it is given in order.
class StayReader {
 public:
  StayReader(QDEveLoggerData& data, int place, const QDDateTime& to)
      : data_(data), place_(place), to_(to) {}

  // Whether nothing from that time on can matter.
  bool IsDone(const QDDateTime& time) const { return time > to_ && !begin_.Valid(); }

  void Take(int event, const QDDateTime& time) {
    const bool is_first = std::exchange(at_first_, false);
    if (time > to_) return EndStay(event, time);
    QDValueComplexInterval half;
    if (event == Cadwel::kOccupied) {
      EndStay(event, time);
      begin_ = time;
    } else if (event != Cadwel::kFree && event != Cadwel::kLost) {
      return;
    } else if (begin_.Valid()) {
      EndStay(event, time);
    } else if (event == Cadwel::kLost) {
      half.SetBegin(time, event);
      Add(time, half);
    } else if (!is_first) {  // the first one ends a stay of the time before
      half.SetEnd(time, event);
      Add(time, half);
    }
  }

  // A car that is still there has no end, and no event at it.
  void Finish(bool is_free) { EndStay(is_free ? Cadwel::kFree : Cadwel::kLost, {}); }

 private:
  void EndStay(int event, const QDDateTime& time) {
    if (!begin_.Valid()) return;
    QDValueComplexInterval stay;
    stay.SetBegin(begin_, Cadwel::kOccupied);
    // When the next car comes, nobody has seen this one leave.
    const bool is_seen = event == Cadwel::kFree || event == Cadwel::kLost;
    stay.SetEnd(is_seen ? time : QDDateTime(), event);
    Add(std::exchange(begin_, {}), stay);
  }

  void Add(const QDDateTime& time, const QDValueComplexInterval& interval) {
    QDValue value;
    value.SetComplex(interval);
    data_.NewRecord(time).SetValue(place_, value);
  }

  QDEveLoggerData& data_;
  const int place_;
  const QDDateTime to_;
  QDDateTime begin_;  // of the stay that has not ended yet
  bool at_first_ = true;
};

}  // namespace

void QDDriverDeviceCadwel::DoOneHzCall(const QDDateTime& now) {
  const auto end = save_clock_.Due(now, Period(), [this](const SaveClock::Times& stored) {
    RemoveRecords<QDStdParkingFile>(MonthPathOf(*this, kFileStd), Period(), stored);
  });
  if (!end) return;
  if (fresh_values_) {
    const auto column = [this](const wchar_t* name, double value) {
      return ParkingColumn{Variable(name)->StdType(), Variable(name)->StdCode(), value};
    };
    const ParkingColumn columns[] = {column(L"MOVEMENTS", sums_.Movements()),
                                     column(L"OCCUPANCY", sums_.Percent(*end))};
    const QDWString path = FilePath(*end, kFileStd);
    // A failed record leaves its sums for the next one.
    if (!SaveDone(StoreParkingRecord(path, kFileTag, Period(), *end, columns))) return;
  }
  sums_.DropUntil(*end);
}

bool QDDriverDeviceCadwel::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                                const wchar_t* path) {
  const std::vector<WantedVariable> wanted = WantedVariables(data.Info(), *this);
  return WalkParkingRecords(path, Period(), from, to, [&](const auto& time, const auto& record) {
    QDLoggerData::CDataRecord row = data.NewRecord(time);
    for (const auto& [position, index] : wanted) {
      const CVariable& variable = *Variable(index);
      const int column = variable.Stored() ? record.StdCode2VarIndex(variable.StdCode()) : -1;
      if (column >= 0) row.SetValue(position, record.VarValue(column));
    }
  });
}

bool QDDriverDeviceCadwel::CreateEve(const wchar_t* path) const {
  return QDEveFile::Create(path, {kFileTag, "Alpha", WideToUtf8(Name()).c_str(), 2000});
}

bool QDDriverDeviceCadwel::SaveEveRegister(State event, const QDDateTime& time) {
  const QDWString path = FilePath(time, kFileEve);
  const std::lock_guard lock(files_mutex_);
  QDEveFile file(false);  // a car may come and go within a second
  bool stored = OpenToAdd(file, path, [&] { return CreateEve(path); }) && file.NewRecord();
  if (stored) {
    file.SetDateValue(time);
    file.SetEventValue(static_cast<double>(event));
    stored = file.Update();
  }
  if (!stored && !events_fail_) LogLine(L"The events of \"%s\" cannot be stored\n", Name());
  events_fail_ = !stored;
  return stored;
}

std::optional<QDDateTime> QDDriverDeviceCadwel::StayBefore(const QDDateTime& now,
                                                           const QDDateTime& recorded) {
  constexpr QDDateTimeSpan kMonth(31, 0, 0, 0, 0, 0);
  std::optional<QDDateTime> begin;
  ForEachMonth(now - kMonth, now, [&](const QDDateTime& month) {
    const QDWString path = FilePath(month, kFileEve);
    if (_waccess(path, 0) != 0) return;
    begin.reset();  // also when nobody can read what came later
    const std::lock_guard lock(files_mutex_);
    QDEveFile file;
    if (!file.Open(path, true)) return;
    QDDateTime time;
    for (int i = file.SearchByTime(recorded, 1); i >= 0 && i < file.NRecords(); ++i) {
      if (!file.GoRecord(i) || !file.RecordDate(time) || time > now) break;
      if (time > recorded && file.EventValue() == double{kOccupied}) sums_.Come(time);
    }
    if (file.GoLast() && file.EventValue() == double{kOccupied}) file.DateValue(begin.emplace());
  });
  return begin;
}

QDDateTime QDDriverDeviceCadwel::RecordedUntil(const QDDateTime& from, const QDDateTime& now) {
  QDDateTime end = from;
  ForEachMonth(from, now, [&](const QDDateTime& month) {
    QDStdParkingFile file;
    if (!file.Open(FilePath(month, kFileStd), true) || !file.EndTime().Valid()) return;
    const QDDateTime last = file.EndTime() + Period() - StoredPeriod(file, Period());
    if (last <= now) end = std::max(end, last);
  });
  return end;
}

bool QDDriverDeviceCadwel::Load(QDEveLoggerData& data, const QDDateTime& from,
                                const QDDateTime& to) {
  return PlaceOf(data, *this, L"TEVE") >= 0 ? QDParkingDevice::Load(data, from, to)
                                            : LoadMovements(data, from, to);
}

bool QDDriverDeviceCadwel::Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                                const wchar_t* path) {
  const std::lock_guard lock(files_mutex_);
  return QDParkingDevice::Load(data, from, to, path);
}

bool QDDriverDeviceCadwel::LoadMovements(QDEveLoggerData& data, const QDDateTime& from,
                                         const QDDateTime& to) {
  const int place = PlaceOf(data, *this, L"TMOV");
  if (place < 0) return false;
  StayReader stays(data, place, to);
  const bool is_free = Variable(L"STATE")->Value() == double{kFree};
  // The last stay may end in any later month.
  const bool loaded = LoadMonths(from, std::max(to, Now()), [&](const QDDateTime& month) {
    if (stays.IsDone(month)) return false;
    const QDWString path = FilePath(month, kFileEve);
    const std::lock_guard lock(files_mutex_);
    QDEveFile file;
    if (!file.Open(path, true)) return false;
    for (int i = file.SearchByTime(from, 1); i >= 0 && i < file.NRecords(); ++i) {
      QDDateTime time;
      if (!file.GoRecord(i) || !file.RecordDate(time) || time < from) continue;
      if (stays.IsDone(time)) break;
      stays.Take(Truncated(file.EventValue()), time);
    }
    return true;
  });
  stays.Finish(is_free);
  return loaded;
}
