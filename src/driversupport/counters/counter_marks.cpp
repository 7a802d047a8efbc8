#include "driversupport/counters/counter_marks.h"

#include <set>

#include "driversupport/history/continued_file.h"

bool MakeRoomForMarks(QDStdFile& file, const wchar_t* path, const std::vector<int>& codes,
                      const QDDateTime& date) {
  if (codes.empty()) return true;
  StdFileTemplate header(file.Layout());
  std::set<uint16_t> missing;
  for (const int code : codes) {
    const uint16_t column = MarkColumnOf(code);
    if (file.StdCode2VarIndex(column) < 0 && missing.insert(column).second) {
      header.AddRecordVariable(kStdUnsigned32, column);
    }
  }
  StdLayout layout;
  return missing.empty() || (layout.Take(header) && OpenToContinue(file, path, layout, date));
}

bool KeptRecordMarks::MakeRoom(QDStdFile& file, const wchar_t* path, const QDDateTime& date) const {
  return sources_.empty() || !file.IsOpen() ||
         MakeRoomForMarks(file, path, noted_->BeginningAnew(sources_), date);
}

void KeptRecordMarks::Look(QDStdFile& file, const QDDateTime& date) {
  date_ = date;
  told_.clear();
  anew_.clear();
  for (const auto& source : sources_) {
    if (!noted_->WasSetAfter(source.first, date)) told_.insert(source);
  }
  if (!told_.empty()) anew_ = BeginningAnew(*noted_, told_, date, file);
}

bool KeptRecordMarks::Store(QDStdFile& file) {
  for (const int code : anew_) Mark(file, code);
  // What is noted has to be on the disk.
  if (!(anew_.empty() ? file.UpdateUncommitted() : file.Update())) return false;
  if (told_.empty()) return true;
  noted_->Stored(told_, date_, true);
  std::erase_if(sources_, [this](const auto& source) {
    return told_.contains(source.first) && !noted_->WasSetAfter(source.first, date_);
  });
  return true;
}
