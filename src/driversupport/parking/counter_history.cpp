// What a zone without sensors stores, and the history of all counters.
#include <map>

#include "driversupport/devices/common/history_walk.h"
#include "driversupport/logged/month_files.h"
#include "driversupport/parking/bus_rows.h"
#include "driversupport/parking/cadwel.h"
#include "driversupport/parking/month_records.h"
#include "driversupport/parking/parking_counter.h"
#include "driversupport/save_failures.h"
#include "driversupport/variable.h"
#include "support/meridane_setup.h"
#include "tools/format.h"

void QDDriverVirtualParkingCounter::FileName(QDWString& out, const QDDateTime& date) const {
  out = QDFormat(L"%s%04d\\%02d\\%s %02d-%04d.pkc", QDMeridaneSetup::Get().DataPath().Text(),
                 date.Year(), date.Month(), Name(), date.Month(), date.Year());
}

void QDDriverVirtualParkingCounter::OneHzCall(const QDDateTime& now) {
  if (!has_no_sensors_) return;
  const auto path_of = [this](const QDDateTime& date) {
    QDWString path;
    FileName(path, date);
    return path;
  };
  const auto end = save_clock_.Due(now, kPeriod, [&](const SaveClock::Times& stored) {
    RemoveRecords<QDStdParkingFile>(path_of, kPeriod, stored);
  });
  if (!end || !record_due_) return;

  CVariable& occupancy = *Variable(kOccupancy);
  CSingleLock lock(&mutex_, TRUE);
  const ParkingColumn columns[] = {
      {occupancy.StdType(), occupancy.StdCode(), occupancy.StdValue()}};
  lock.Unlock();
  // A failed record leaves its samples for the next one.
  if (!TellSave(*this, StoreParkingRecord(path_of(*end), "PKC", kPeriod, *end, columns))) return;
  record_due_ = false;
  lock.Lock();
  occupancy.Reset();
}

bool QDDriverVirtualParkingCounter::Load(QDLoggerData& data, const QDDateTime& from,
                                         const QDDateTime& to) {
  data.SetPeriod(StoredPeriod());
  const bool loaded =
      has_no_sensors_ ? LoadZoneNoSensor(data, from, to) : LoadSensors(data, from, to);
  return LoadTotal(data, from, to) || loaded;
}

QDDateTimeSpan QDDriverVirtualParkingCounter::StoredPeriod() const {
  QDDateTimeSpan shortest;
  for (const Sensor& sensor : sensors_) {
    const QDDateTimeSpan period = sensor.device->Period();
    if (period.TotalSeconds() <= 0) continue;
    if (shortest.TotalSeconds() == 0 || period < shortest) shortest = period;
  }
  return shortest.TotalSeconds() > 0 ? shortest : kPeriod;
}

std::optional<double> QDDriverVirtualParkingCounter::FromOccupancy(int index,
                                                                   double percent) const {
  if (index == kOccupancy) return percent;
  // Sensors do not store whether their places were reserved.
  switch (has_no_sensors_ ? index : index - kEmptyTotal) {
    case kEmpty:
      return places_ * (100 - percent) / 100;
    case kFull:
      return places_ * percent / 100;
    case kEmptyPercent:
      return 100 - percent;
    case kFullPercent:
      return percent;
    default:
      return std::nullopt;
  }
}

bool QDDriverVirtualParkingCounter::LoadZoneNoSensor(QDLoggerData& data, const QDDateTime& from,
                                                     const QDDateTime& to) {
  const std::vector<WantedVariable> wanted = WantedVariables(data.Info(), *this);
  const auto add_row = [&](const QDDateTime& time, const QDStdParkingFile& record) {
    QDLoggerData::CDataRecord row = data.NewRecord(time);
    const int column = record.StdCode2VarIndex(kOccupancyCode);
    if (column < 0) return;
    for (const auto& [position, index] : wanted) {
      const std::optional<double> value = FromOccupancy(index, record.VarValue(column));
      if (value) row.SetValue(position, *value);
    }
  };
  // A record is stored at the end of its period, which may be in the next month.
  return LoadMonths(from, to + kPeriod, [&](const QDDateTime& month) {
    QDWString path;
    FileName(path, month);
    return WalkParkingRecords(path, kPeriod, from, to, add_row);
  });
}

bool QDDriverVirtualParkingCounter::LoadSensors(QDLoggerData& data, const QDDateTime& from,
                                                const QDDateTime& to) {
  std::vector<WantedVariable> wanted = WantedVariables(data.Info(), *this);
  std::erase_if(wanted, [this](const WantedVariable& variable) {
    return variable.index != kMovements && !FromOccupancy(variable.index, 0);
  });
  if (wanted.empty()) return false;

  struct Sums {
    double occupancy = 0, movements = 0;
    int places = 0;  // whose occupancy is known: the others are taken to be as full
  };
  std::map<QDDateTime, Sums> rows;
  const auto add = [&rows](const QDDateTime& time, const QDStdParkingFile& record) {
    const int occupancy = record.StdCode2VarIndex(kOccupancyCode);
    const int movements = record.StdCode2VarIndex(kMovementsCode);
    if (occupancy < 0 && movements < 0) return;
    Sums& sums = rows[time];
    sums.occupancy += record.VarValue(occupancy);
    sums.movements += record.VarValue(movements);
    sums.places += occupancy >= 0;
  };
  for (const Sensor& sensor : sensors_) {
    const QDDateTimeSpan period = sensor.device->Period();
    ForEachMonth(from, to + period, [&](const QDDateTime& month) {
      const QDWString path = sensor.device->FilePath(month, QDDriverDevice::kFileStd);
      WalkParkingRecords(path, period, from, to, add);
    });
  }
  for (const auto& [time, sums] : rows) {
    QDLoggerData::CDataRecord row = data.NewRecord(time);
    const double percent = sums.occupancy / std::max(sums.places, 1);
    for (const auto& [position, index] : wanted) {
      row.SetValue(position, FromOccupancy(index, percent).value_or(sums.movements));
    }
  }
  return true;
}

// It never changes: no file has it.
bool QDDriverVirtualParkingCounter::LoadTotal(QDLoggerData& data, const QDDateTime& from,
                                              const QDDateTime& to) {
  const std::vector<WantedVariable> wanted = WantedVariables(data.Info(), *this);
  const auto total = std::ranges::find(wanted, int{kTotal}, &WantedVariable::index);
  if (total == wanted.end()) return false;
  const QDDateTimeSpan period = StoredPeriod();
  const QDDateTime end = std::min(to, QDDateTime::UTC());
  // On the rows of the others.
  QDDateTime time = from;
  time.AdjustToPeriod(period);
  for (; time < end; time += period) {
    if (time >= from) data.NewRecord(time).SetValue(total->position, places_);
  }
  return true;
}
