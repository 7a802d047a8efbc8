// The stored records of user-defined variables: a value for each variable that was read.
#include "driversupport/devices/common/counter_history.h"
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/devices/common/user_variables_device.h"
#include "driversupport/history/virtual_file.h"

namespace {

// The code under which a record tells that the counter of a code was set to another reading.
constexpr uint32_t MarkOf(int code) { return static_cast<uint32_t>(code) ^ 0x80000000; }

}  // namespace

void QDUserVariablesDevice::DoOneHzCall(const QDDateTime& now) {
  if (!(Flags() & (kFlagReport | kFlagStandard)) || !SaveDue(now)) return;
  const QDDateTime date = PeriodStart(now);
  if (const auto ahead = TakeStoredAhead(date)) {
    RemoveRecords<QDVirtualFile>(*this, MonthPathOf(*this, kFileStd), ahead->first, ahead->last);
  }
  if (fresh_values_) SaveDone(StoreRecord(date));
}

bool QDUserVariablesDevice::StoreRecord(const QDDateTime& date) {
  QDWString path;
  FileName(path, date, kFileStd);
  QDVirtualFile file;
  if (!OpenToAdd(file, path, [&] { return CreateVirtual(path); })) return false;
  if (!file.NewRecord()) return false;
  file.SetDateRecord(RecordDateFor(file, date, Period()).OleDateTime());

  std::vector<CVariable*> stored;
  std::vector<int> marked;  // counters that were set, and read since
  {
    CSingleLock lock(&mutex_, TRUE);
    for (unsigned i = kFirst; const UserVariable* definition = Definition(i); ++i) {
      CVariable* variable = Variable(static_cast<int>(i));
      if (!definition->saved || !variable->Enabled() || !variable->HasStdValue()) continue;
      const int code = static_cast<int>(definition->history_code);
      file.SetValue(code, variable->StdValue());
      stored.push_back(variable);
      if (!set_counters_.Codes().contains(code) || !variable->HasValue()) continue;
      file.SetValue(MarkOf(code), 1);
      marked.push_back(code);
    }
  }
  // A failed record leaves the period's samples for the next one.
  if (!file.Update()) return false;
  CSingleLock lock(&mutex_, TRUE);
  for (CVariable* variable : stored) variable->ResetStdValue();
  set_counters_.Remove(marked);
  return true;
}

bool QDUserVariablesDevice::CreateVirtual(const wchar_t* path) const {
  QDVirtualFile::CNewFileTemplate header(L"1.0");
  header.AddHeaderVariable(Period().TotalSeconds());
  if (*Name()) header.AddHeaderVariable(Name());
  return QDVirtualFile::Create(path, header);
}

// --- Loading ----------------------------------------------------------------------------------

bool QDUserVariablesDevice::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                                 const wchar_t* path) {
  QDVirtualFile file;
  if (!file.Open(path, true)) return false;
  LoadRecords(data, from, to, file, StoredPeriod(file, Period()));
  return true;
}

void QDUserVariablesDevice::LoadRecords(QDLoggerData& data, const QDDateTime& from,
                                        const QDDateTime& to, QDVirtualFile& file,
                                        const QDDateTimeSpan& shift) {
  // By the codes of the variables.
  const auto stored = [](const QDVirtualFile& month, int code) -> RecordColumn {
    return [&month, code]() -> std::optional<double> {
      const double value = month.VarValue(code);
      return value == QDVirtualFile::kNoValue ? std::nullopt : std::optional(value);
    };
  };
  CounterHistory<QDVirtualFile> counters(
      file, CounterReadings::Zero::kIsAReading, stored, MonthsOf<QDVirtualFile>(*this),
      [&file](int code) { return file.VarValue(MarkOf(code)) != QDVirtualFile::kNoValue; });
  std::vector<std::pair<int, RecordColumn>> columns;
  for (const auto& [position, index] : WantedVariables(data.Info(), *this)) {
    const UserVariable* variable = Definition(index);
    if (!variable || !variable->saved) continue;
    const int code = static_cast<int>(variable->history_code);
    if (variable->incremental) {
      const CounterReadings* counter = counters.Follow(code, CounterOf(*variable));
      columns.emplace_back(position, [counter] { return counter->Increase(); });
    } else {
      columns.emplace_back(position, stored(file, code));
    }
  }
  if (columns.empty()) return;

  WalkRecords(file, shift, from, to, [&](const QDDateTime& time, int record) {
    counters.Next(record);
    QDLoggerData::CDataRecord row = data.NewRecord(time);
    for (const auto& [position, column] : columns) {
      if (const std::optional<double> value = column()) row.SetValue(position, *value);
    }
  });
}
