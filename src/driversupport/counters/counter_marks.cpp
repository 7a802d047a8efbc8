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
  return readings_.empty() || !file.IsOpen() ||
         MakeRoomForMarks(file, path, sources_->BeginningAnew(readings_), date);
}

void KeptRecordMarks::Look(QDStdFile& file, const QDDateTime& date) {
  date_ = date;
  told_.clear();
  anew_.clear();
  for (const auto& reading : readings_) {
    if (!sources_->WasSetAfter(reading.first, date)) told_.insert(reading);
  }
  if (!told_.empty()) anew_ = BeginningAnew(*sources_, told_, date, file);
}

bool KeptRecordMarks::Store(QDStdFile& file) {
  for (const int code : anew_) Mark(file, code);
  // What is noted has to be on the disk.
  if (!(anew_.empty() ? file.UpdateUncommitted() : file.Update())) return false;
  if (told_.empty()) return true;
  sources_->Stored(told_, date_);
  std::erase_if(readings_, [this](const auto& reading) { return told_.contains(reading.first); });
  return true;
}
