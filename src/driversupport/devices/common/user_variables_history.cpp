// The stored records of user-defined variables: a value for each variable that was read.
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/devices/common/user_variables_device.h"
#include "driversupport/history/virtual_file.h"

void QDUserVariablesDevice::DoOneHzCall(const QDDateTime& now) {
  if (!(Flags() & (kFlagReport | kFlagStandard)) || !SaveDue(now)) return;
  if (fresh_values_) SaveDone(now, StoreRecord(PeriodStart(now)));
}

bool QDUserVariablesDevice::StoreRecord(const QDDateTime& date) {
  QDWString path;
  FileName(path, date, kFileStd);
  QDVirtualFile file;
  if (!OpenToAdd(file, path, [&] { return CreateVirtual(path); })) return false;
  if (!file.NewRecord()) return false;
  file.SetDateRecord(RecordDateFor(file, date, Period()).OleDateTime());

  std::vector<CVariable*> stored;
  {
    CSingleLock lock(&mutex_, TRUE);
    for (unsigned i = kFirst; const UserVariable* definition = Definition(i); ++i) {
      CVariable* variable = Variable(static_cast<int>(i));
      if (!definition->saved || !variable->Enabled() || !variable->HasStdValue()) continue;
      file.SetValue(definition->history_code, variable->StdValue());
      stored.push_back(variable);
    }
  }
  // A failed record leaves the period's samples for the next one.
  if (!file.Update()) return false;
  CSingleLock lock(&mutex_, TRUE);
  for (CVariable* variable : stored) variable->ResetStdValue();
  return true;
}

bool QDUserVariablesDevice::CreateVirtual(const wchar_t* path) const {
  QDVirtualFile::CNewFileTemplate header(L"1.0");
  header.AddHeaderVariable(Period().TotalSeconds());
  if (*Name()) header.AddHeaderVariable(Name());
  return QDVirtualFile::Create(path, header);
}

// --- Loading ----------------------------------------------------------------------------------

// What a file's records give for one variable that is wanted.
class QDUserVariablesDevice::HistoryColumn {
 public:
  HistoryColumn(int position, uint32_t code, std::optional<Counter> counter)
      : position_(position), code_(code), counter_(counter) {}

  // The current record stands in front of the first row.
  void TakePrevious(const QDVirtualFile& file) { previous_ = Stored(file); }

  void AddTo(QDLoggerData::CDataRecord& row, const QDVirtualFile& file) {
    const std::optional<double> stored = Stored(file);
    if (!stored) return;
    if (!counter_) return row.SetValue(position_, *stored);
    if (previous_) {
      const auto increase = CounterIncrease(*counter_, *previous_, *stored);
      if (increase) row.SetValue(position_, *increase);
    }
    previous_ = stored;
  }

 private:
  std::optional<double> Stored(const QDVirtualFile& file) const {
    const double value = file.VarValue(code_);
    return value == QDVirtualFile::kNoValue ? std::nullopt : std::optional(value);
  }

  int position_;
  uint32_t code_;
  std::optional<Counter> counter_;  // its rows are increases
  std::optional<double> previous_;
};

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
  std::vector<HistoryColumn> columns;
  for (const WantedVariable& wanted : WantedVariables(data.Info(), *this)) {
    const UserVariable* variable = Definition(wanted.index);
    if (!variable || !variable->saved) continue;
    columns.emplace_back(
        wanted.position, variable->history_code,
        variable->incremental ? std::optional(CounterOf(*variable)) : std::nullopt);
  }
  if (columns.empty()) return;

  const auto take_previous = [&columns](const QDVirtualFile& from_file) {
    for (HistoryColumn& column : columns) column.TakePrevious(from_file);
  };
  WalkRecords(
      file, shift, from, to, [&] { take_previous(file); },
      [&](const QDDateTime& time, int record) {
        QDVirtualFile month_before;
        if (record == 0 && OpenMonthBefore(*this, file, month_before)) take_previous(month_before);
        QDLoggerData::CDataRecord row = data.NewRecord(time);
        for (HistoryColumn& column : columns) column.AddTo(row, file);
      });
}
