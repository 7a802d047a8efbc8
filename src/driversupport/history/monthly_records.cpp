#include "driversupport/history/monthly_records.h"

bool MonthlyRecords::Open(const QDDateTime& date) {
  const int month = date.Year() * 12 + date.Month();
  // One that could not go on, and was closed, may have to make room for a later record.
  const bool serves = is_later_ || (file_.IsOpen() && date <= file_.EndTime());
  if (month == month_ && serves) return true;
  if (!Close() || !OpenToContinue(file_, path_of_(date), source_.Layout(), date)) return false;
  month_ = month;
  is_later_ = file_.IsOpen() && (!file_.EndTime().Valid() || date > file_.EndTime());
  copy_.emplace(source_, file_);
  return true;
}

bool MonthlyRecords::Store(const QDDateTime& date) {
  if (!Open(date)) return false;
  // From before a change that the file could not follow, it only came again.
  if (!file_.IsOpen()) return true;
  if (!file_.NewRecord()) return false;
  copy_->Copy();
  file_.SetExtraValues(source_.ExtraValues());
  const QDDateTimeSpan ours = file_.Period(), theirs = source_.Period();
  if (ours != theirs && ours.TotalSeconds() > 0 && theirs.TotalSeconds() > 0) {
    // Readers work out where a record begins from the file's period.
    file_.SetValue(file_.StdCode2VarIndex(kStdDate), (date - theirs + ours).OleDateTime());
  }
  QDDateTime stored;
  if (!file_.RecordDate(stored)) return false;
  const auto phase = static_cast<uint8_t>(file_.RecordPhase());
  return file_.SearchByTimePhase(stored, phase, kSearchExact) >= 0 || file_.UpdateUncommitted();
}

bool MonthlyRecords::Close() {
  const bool stored = !file_.IsOpen() || file_.Commit();
  file_.Close();
  month_ = 0;
  return stored;
}
