// The CO controller's files: one for itself, as sensor 0, and one for each sensor.
#include <set>

#include "driversupport/counters/period_record.h"
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/devices/protection/co.h"
#include "driversupport/devices/protection/co_tables.h"
#include "driversupport/history/continued_file.h"
#include "driversupport/logged/month_files.h"
#include "platform/system/storage/files.h"
#include "tools/format.h"

using namespace co;

namespace {

// The sensor whose file has the variable's history; -1 when none has.
int FileOf(int index) {
  if (index <= kFan || (index >= kFirstCounter && index <= kLastCounterEnd)) return 0;
  const int sensor = std::max(SensorOf(kSensorTemperature, index), SensorOf(kSensorGas, index));
  return sensor != 0 ? sensor : -1;
}

}  // namespace

void QDDriverDeviceCO::FileName(QDWString& out, const QDDateTime& date, int type) const {
  if (type != kFileStd) return QDModelDevice::FileName(out, date, type);
  out = SensorFile(date, 0);
}

QDWString QDDriverDeviceCO::SensorFile(const QDDateTime& date, int sensor) const {
  return SensorFiles(date, sensor == 0 ? L"" : Format(L" %03d", sensor).c_str());
}

QDWString QDDriverDeviceCO::SensorFiles(const QDDateTime& date, const wchar_t* number) const {
  return QDFormat(L"%s%04d\\%02d\\%s%s %02d-%04d.sco", STDPath(), date.Year(), date.Month(), Name(),
                  number, date.Month(), date.Year());
}

bool QDDriverDeviceCO::Start() {
  if (!QDModelDevice::Start()) return false;
  QDStdFile file;
  const QDDateTime newest = OpenNewestMonth(*this, file);
  if (!newest.Valid()) return true;
  // Lists the folder once: looking for each sensor's file would take 255 looks.
  for (const FoundFile& found : FindFiles(SensorFiles(newest, L" ???"))) {
    const int sensor = ReadInt(QDWString(found.name).Mid(QDWString(Name()).GetLength() + 1, 3));
    if (sensor < 1 || sensor > kSensors || !file.Open(SensorFile(newest, sensor), true)) continue;
    for (int family = 0; family < kFamilies; ++family) {
      EnableVariable(IndexOf(family, sensor), true);
    }
  }
  return true;
}

void QDDriverDeviceCO::DoOneHzCall(const QDDateTime& now) {
  const auto end = save_clock_.Due(now, Period(), [this](const SaveClock::Times& stored) {
    for (int sensor = 0; sensor <= kSensors; ++sensor) {
      const auto path_of = [&](const QDDateTime& time) { return SensorFile(time, sensor); };
      RemoveRecords<QDStdFile>(path_of, Period(), stored);
    }
  });
  if (!end || !fresh_values_ || !SaveDone(StoreRecordOf(0, *end))) return;
  for (int sensor = 1; sensor <= kSensors; ++sensor) {
    if (IsPresent(sensor)) StoreRecordOf(sensor, *end);
  }
}

std::vector<int> QDDriverDeviceCO::Columns(int sensor) const {
  if (sensor != 0) return {IndexOf(kSensorTemperature, sensor), IndexOf(kSensorGas, sensor)};
  std::vector<int> columns;
  for (int i = 0; i < kFirstOfSensors; ++i) {
    if (Variable(i)->Stored()) columns.push_back(i);
  }
  return columns;
}

// What no sensor measures has no value in the record. A failed record leaves the period's samples
// for the next one.
bool QDDriverDeviceCO::StoreRecordOf(int sensor, const QDDateTime& date) {
  const std::vector<int> columns = Columns(sensor);
  StdFileTemplate header(Model().file_tag, "Alpha", 1);
  AddModelHeader(header);
  for (const int index : columns) {
    header.AddRecordVariable(Variable(index)->StdType(), Variable(index)->StdCode());
  }
  std::vector<std::pair<uint16_t, double>> values;
  {
    CSingleLock lock(&mutex_, TRUE);
    for (const int index : columns) {
      CVariable& variable = *Variable(index);
      // A value that was read just before the period began counts for it, as a cycle may be slow.
      const bool is_measured = variable.HasStdValue() || variable.HasValue();
      if (!is_measured || LacksReading(index)) continue;
      values.emplace_back(variable.StdCode(), variable.StdValue());
    }
  }
  if (values.size() < columns.size()) header.AddRecordVariable(kStdUnsigned32, kStdLacking);

  const QDWString path = SensorFile(date, sensor);
  StdLayout layout;
  PeriodRecord<QDStdFile> record(mutex_);
  QDStdFile& file = record.Month();
  if (!layout.Take(header) || !OpenToContinue(file, path, layout, date)) return false;
  // All counters are the controller's own.
  const bool begun =
      sensor == 0 ? record.Begin(path, date, Period(), &counter_sources_, SourcesOfReadings())
                  : record.Begin(path, date, Period());
  if (!begun) return false;
  for (const auto& [code, value] : values) file.SetValue(file.StdCode2VarIndex(code), value);
  if (!record.Store()) return false;
  if (sensor == 0) NoteStored();
  CSingleLock lock(&mutex_, TRUE);
  for (const int index : columns) Variable(index)->ResetStdValue();
  return true;
}

bool QDDriverDeviceCO::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) {
  data.SetPeriod(Period());
  std::set<int> sensors;
  for (const WantedVariable& wanted : WantedVariables(data.Info(), *this)) {
    if (FileOf(wanted.index) >= 0) sensors.insert(FileOf(wanted.index));
  }
  return LoadMonths(from, to + Period(), [&](const QDDateTime& month) {
    bool loaded = false;
    for (int sensor : sensors) {
      const QDWString path = SensorFile(month, sensor);
      loaded |= sensor == 0 ? Load(data, from, to, path) : LoadSensor(data, from, to, path, sensor);
    }
    return loaded;
  });
}

bool QDDriverDeviceCO::LoadSensor(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                                  const wchar_t* path, int sensor) const {
  QDStdFile file;
  if (!file.Open(path, true) || file.StdCode2VarIndex(kStdDate) < 0) return false;
  PlacedColumns columns;
  for (const auto& [position, index] : WantedVariables(data.Info(), *this)) {
    if (FileOf(index) != sensor) continue;
    if (RecordColumn column = OwnColumn(file, index)) columns.emplace_back(position, column);
  }
  AddRows(data, columns, file, StoredPeriod(file, Period()), from, to);
  return true;
}

// Temperatures and what sensors measure. The files' columns have no sign: what is below zero has
// wrapped around.
RecordColumn QDDriverDeviceCO::OwnColumn(QDStdFile& file, int index) const {
  if (!IsTemperature(index) && FileOf(index) <= 0) return {};
  const int column = StoredColumn(file, index);
  if (column < 0) return {};
  return [this, &file, column, index]() -> std::optional<double> {
    constexpr double kWrap = 4294967296.0;
    if (file.LacksValue(column)) return {};
    const double value = file.VarValue(column);
    return InUsersUnit(index, value >= kWrap / 2 ? value - kWrap : value);
  };
}
