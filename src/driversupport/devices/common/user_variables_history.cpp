// The stored records of user-defined variables: a value for each variable that was read.
#include "driversupport/counters/counter_history.h"
#include "driversupport/counters/period_record.h"
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/devices/common/user_variables_device.h"

namespace {

// What is stored for a 0 to which a counter was set. Any other first 0 may be that of a converter
// which has not heard its meter yet, and what comes after it is no gain.
constexpr double kSetToZero = 1e-30;
constexpr auto kZero = CounterReadings::Zero::kMayBeNoneAtFirst;

}  // namespace

void QDUserVariablesDevice::DoOneHzCall(const QDDateTime& now) {
  if (!(Flags() & (kFlagReport | kFlagStandard))) return;
  const auto end = save_clock_.Due(now, Period(), [this](const SaveClock::Times& stored) {
    RemoveRecords<QDVirtualFile>(MonthPathOf(*this, kFileStd), Period(), stored);
  });
  if (end && fresh_values_) SaveDone(StoreRecord(*end));
}

bool QDUserVariablesDevice::StoreRecord(const QDDateTime& date) {
  const QDWString path = FilePath(date, kFileStd);
  PeriodRecord<QDVirtualFile> record(mutex_);
  QDVirtualFile& file = record.Month();
  if (!OpenToAdd(file, path, [&] { return CreateVirtual(path); })) return false;
  // Another thread may force a counter: until its reading is filled in, that has to wait.
  CSingleLock lock(&mutex_, TRUE);
  if (!record.Begin(path, date, Period(), &counter_sources_, SourcesOfReadings())) return false;

  const QDDateTime ever = QDDateTime::FromSeconds(0);
  std::vector<CVariable*> stored;
  for (unsigned i = kFirst; const UserVariable* definition = Definition(i); ++i) {
    CVariable* variable = Variable(static_cast<int>(i));
    if (!definition->saved || !variable->Enabled() || !variable->HasStdValue()) continue;
    const int code = static_cast<int>(definition->history_code);
    const double value = variable->StdValue();
    const bool is_set_to_zero = value == 0 && counter_sources_.WasSetAfter(code, ever);
    file.SetValue(code, is_set_to_zero ? kSetToZero : value);
    stored.push_back(variable);
  }
  lock.Unlock();
  // A failed record leaves the period's samples for the next one.
  if (!record.Store()) return false;
  lock.Lock();
  for (CVariable* variable : stored) variable->ResetStdValue();
  return true;
}

CounterSources::ByCode QDUserVariablesDevice::SourcesOfReadings() const {
  CounterSources::ByCode sources;
  for (unsigned i = kFirst; const UserVariable* definition = Definition(i); ++i) {
    CVariable& variable = *Variable(static_cast<int>(i));
    // Also of what is no counter yet: when it becomes one, it may have been read in another way.
    if (!definition->saved || !variable.Enabled()) continue;
    if (!variable.HasStdValue()) continue;
    // What readers take for no reading cannot tell that the counter begins anew: the next one does.
    const CounterReadings readings(CounterOf(*definition), kZero);
    if (definition->incremental && !readings.Known(variable.StdValue())) continue;
    sources[static_cast<int>(definition->history_code)] = {0, StNum(), HowRead(*definition)};
  }
  return sources;
}

bool QDUserVariablesDevice::CreateVirtual(const wchar_t* path) const {
  QDVirtualFile::CNewFileTemplate header(L"1.0");
  header.AddHeaderVariable(Period().TotalSeconds());
  if (*Name()) header.AddHeaderVariable(Name());
  return QDVirtualFile::Create(path, header);
}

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
      file, kZero, stored, MonthsOf<QDVirtualFile>(*this),
      [](const QDVirtualFile& month, int code) { return MarksOf(month, code); });
  PlacedColumns columns;
  for (const auto& [position, index] : WantedVariables(data.Info(), *this)) {
    const UserVariable* variable = Definition(index);
    if (!variable || !variable->saved) continue;
    const int code = static_cast<int>(variable->history_code);
    if (variable->incremental) {
      const CounterReadings* counter = counters.Follow(code, CounterOf(*variable));
      columns.emplace_back(
          position, [counter] { return counter->Increase(); }, true);
    } else {
      columns.emplace_back(position, stored(file, code));
    }
  }
  if (columns.empty()) return;

  AddRows(data, columns, file, shift, from, to,
          [&](const QDDateTime&, int record) { counters.Next(record); });
}
