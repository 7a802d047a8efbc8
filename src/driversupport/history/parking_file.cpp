#include "driversupport/history/parking_file.h"

#include <cerrno>

#include "platform/system/storage/files.h"
#include "support/data_bytes.h"

namespace {

// Occupation and its like are stored in hundredths, all other numbers as they are.
StdScale ParkingScale(uint16_t code) {
  if (code == kStdDate) return {StdScale::kDate, 1, 0};
  if (code >= 4000 && code <= 4049) return {StdScale::kFactor, 0.01, 100};
  return {};
}

}  // namespace

bool QDStdParkingFile::Create(const wchar_t* path, const CNewFileTemplate& header) {
  return CreateDataFile(path, [&](int file) { return header.Create(file); });
}

bool QDStdParkingFile::DeleteFileW(const wchar_t* path) { return _wremove(path) == 0; }

bool QDStdParkingFile::Open(const wchar_t* path, bool read_only) {
  constexpr int kLastFormatWord = 2;  // all mean the same check
  Close();
  path_ = path;
  read_only_ = read_only;
  if (!file_.Open(path, read_only)) {
    may_be_replaced_ = errno == ENOENT;
    return false;
  }
  const auto read_header = [&] {
    const bool is_sound = layout_.Read(file_, kLastFormatWord, false);
    date_index_ = layout_.RecordIndex(kStdDate);
    return is_sound && date_index_ >= 0;
  };
  if (!file_.ReadHeader(path, read_header)) {
    may_be_replaced_ = true;
    Close();
    return false;
  }
  for (const StdRecordVariable& variable : layout_.Record()) {
    scales_.push_back(ParkingScale(variable.word & kStdCodeMask));
  }
  record_.assign(layout_.RecordLength(), 0);
  count_ = CountRecords();
  FindSpan();
  return true;
}

void QDStdParkingFile::Close() {
  file_.Close();
  layout_ = {};
  scales_.clear();
  record_.clear();
  dirty_ = false;
  count_ = 0;
  date_index_ = current_ = first_ = last_ = -1;
  begin_time_.Invalidate();
  end_time_.Invalidate();
}

int QDStdParkingFile::CountRecords() const {
  return static_cast<int>((file_.Length() - layout_.HeaderLength()) / layout_.RecordLength());
}

int64_t QDStdParkingFile::Offset(int record) const {
  return layout_.HeaderLength() + int64_t{record} * layout_.RecordLength();
}

void QDStdParkingFile::FindSpan() {
  for (int i = 0; i < count_ && first_ < 0; ++i) {
    if (GoRecord(i) && RecordDate(begin_time_)) first_ = i;
  }
  for (int i = count_ - 1; first_ >= 0 && last_ < 0; --i) {
    if (GoRecord(i) && RecordDate(end_time_)) last_ = i;
  }
}

int QDStdParkingFile::Period() const {
  return static_cast<int>(layout_.HeaderNumber(kStdPeriod, -1));
}

bool QDStdParkingFile::GoRecord(int record, bool) {
  if (record < 0 || record >= count_) return false;
  if (record == current_ && !dirty_) return true;
  current_ = -1;
  dirty_ = false;
  const uint8_t* bytes = file_.Read(Offset(record), record_.size());
  if (!bytes || !IsSoundBlock(bytes, record_.size())) return false;
  std::copy_n(bytes, record_.size(), record_.data());
  current_ = record;
  return true;
}

bool QDStdParkingFile::RecordDate(QDDateTime& time) const {
  time.Invalidate();
  if (date_index_ >= 0) time = COleDateTime(VarValue(date_index_));
  return time.Valid();
}

bool QDStdParkingFile::NewRecord() {
  if (!IsOpen() || read_only_) return false;
  std::fill(record_.begin(), record_.end(), 0);
  current_ = -1;
  dirty_ = false;
  return true;
}

bool QDStdParkingFile::Update() {
  if (!dirty_) return true;
  QDDateTime time;
  if (read_only_ || !RecordDate(time)) return false;
  SealBlock(record_.data(), record_.size());
  if (end_time_.Valid() && time <= end_time_) return Insert(time);
  // Written over the rest of a record that was cut short, if there is one.
  if (!file_.Write(Offset(CountRecords()), record_.data(), record_.size(), true)) return false;
  dirty_ = false;
  return true;
}

// Puts a record between those that were stored while the clock was ahead.
bool QDStdParkingFile::Insert(const QDDateTime& time) {
  const std::string record(record_.begin(), record_.end());
  const int place = time < begin_time_ ? first_ : SearchByTime(time, 2);
  QDDateTime date;
  return GoRecord(place) && RecordDate(date) && date != time &&
         Replace(path_, place, place, record);
}

// Whoever reads the file meanwhile goes on with the former one.
bool QDStdParkingFile::Replace(const wchar_t* path, int begin, int end, std::string_view records) {
  std::string bytes;
  if (!ReadFileBytes(path, bytes)) return false;
  bytes.replace(Offset(begin), Offset(end) - Offset(begin), records);
  Close();
  return ReplaceFile(path, bytes);
}

// The first sound record from that place on, before `end`; `end` when there is none.
int QDStdParkingFile::NextSound(int record, int end, QDDateTime& time) {
  while (record < end && !(GoRecord(record) && RecordDate(time))) ++record;
  return record;
}

int QDStdParkingFile::SearchByTime(const QDDateTime& time, int mode) {
  if (time.Year() < layout_.BaseYear()) return count_ > 0 ? 0 : -1;
  if (first_ < 0 || (mode != 1 && mode != 2)) return -1;
  if (time < begin_time_) return mode == 1 ? first_ : -1;
  if (time > end_time_) return mode == 2 ? last_ : -1;
  int found = last_;  // at or after the time
  QDDateTime date = end_time_;
  for (int begin = first_, end = last_; begin < end;) {
    const int middle = begin + (end - begin) / 2;
    QDDateTime probe;
    const int sound = NextSound(middle, end, probe);
    if (sound < end && probe < time) {
      begin = sound + 1;
      continue;
    }
    if (sound < end) {
      found = sound;
      date = probe;
    }
    end = middle;
  }
  if (mode == 2 || date == time) return found;
  while (found > first_ && !GoRecord(--found)) continue;
  return found;
}
