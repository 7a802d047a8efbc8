#include "driversupport/history/monthly_files.h"

#include "driversupport/device.h"

MonthPath MonthPathOf(const QDDriverDevice& device, int type) {
  return [&device, type](const QDDateTime& date) { return device.FilePath(date, type); };
}

int RecordInItsPlace(QDStdFile& file) {
  QDDateTime date;
  if (!file.RecordDate(date)) return -1;
  return file.SearchByTimePhase(date, static_cast<uint8_t>(file.RecordPhase()), kSearchExact);
}

MonthlyRecords::MonthlyRecords(const QDStdFile& source, MonthPath path_of, MarksOf marks_of)
    : source_(source),
      files_(file_, std::move(path_of),
             [this, marks_of = std::move(marks_of)](const wchar_t* path, const QDDateTime& first) {
               if (!marks_) marks_ = marks_of(source_.Layout());
               if (!OpenToContinue(file_, path, source_.Layout(), first) ||
                   !marks_->MakeRoom(file_, path, first)) {
                 return false;
               }
               copy_.emplace(source_, file_);
               return true;
             }) {}

bool MonthlyRecords::Store(const QDDateTime& date) {
  return files_.Store(date, [&] { return Add(date); });
}

bool MonthlyRecords::Add(const QDDateTime& date) {
  marks_->Look(file_, date);
  if (!file_.NewRecord()) return false;
  copy_->Copy();
  file_.SetExtraValues(source_.ExtraValues());
  const QDDateTimeSpan ours = file_.Period(), theirs = source_.Period();
  if (ours != theirs && ours.TotalSeconds() > 0 && theirs.TotalSeconds() > 0) {
    // Readers take the file's period off the date to get the record's begin.
    file_.SetValue(file_.StdCode2VarIndex(kStdDate), (date - theirs + ours).OleDateTime());
  }
  return RecordInItsPlace(file_) >= 0 || marks_->Store(file_);
}
