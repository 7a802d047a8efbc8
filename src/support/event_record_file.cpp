#include "support/event_record_file.h"

#include <algorithm>
#include <cerrno>

#include "support/data_bytes.h"
#include "support/packed_date.h"
#include "tools/crc16.h"

namespace {

constexpr int kYearFromEnd = 4;  // of a header

// The year of a header, of which old ones have only two digits.
int WholeYear(int year) {
  if (year >= 100) return year;
  return year < 80 ? 2000 + year : 1900 + year;
}

uint16_t Crc(const uint8_t* bytes, size_t count) {
  QDCRC16 crc;
  crc.Add(bytes, count);
  return static_cast<uint16_t>(crc.Value());
}

}  // namespace

bool EventRecordFile::Open(const QDWString& path, bool read_only) {
  Close();
  read_only_ = read_only;
  if (!file_.Open(path, read_only)) {
    may_be_replaced_ = errno == ENOENT;
    return false;
  }
  const auto read_header = [&] {
    const uint8_t* const header = file_.Read(0, header_size_);
    if (header == nullptr) return false;
    base_year_ = WholeYear(GetBig16(header + header_size_ - kYearFromEnd));
    return ReadHeader(header);
  };
  if (!file_.ReadHeader(path, read_header)) {
    may_be_replaced_ = true;
    Close();
    return false;
  }
  count_ = static_cast<int>((file_.Length() - header_size_) / static_cast<int>(record_.size()));
  FindSpan();
  return true;
}

void EventRecordFile::Close() {
  file_.Close();
  check_ = Check::kSum;
  dirty_ = false;
  base_year_ = 2000;
  count_ = 0;
  current_ = first_ = last_ = -1;
  begin_time_.Invalidate();
  end_time_.Invalidate();
}

void EventRecordFile::FindSpan() {
  for (int i = 0; first_ < 0 && i < count_; ++i) {
    if (const uint8_t* record = Read(i)) {
      first_ = last_ = i;
      begin_time_ = end_time_ = UnpackStdDate(GetBig32(record), base_year_);
    }
  }
  for (int i = count_ - 1; i > last_; --i) {
    if (const uint8_t* record = Read(i)) {
      last_ = i;
      end_time_ = UnpackStdDate(GetBig32(record), base_year_);
    }
  }
}

bool EventRecordFile::ReadHeader(const uint8_t* header) {
  return IsSoundBlock(header, header_size_);
}

void EventRecordFile::SealHeader(uint8_t* header, int size, int base_year) {
  PutBig16(header + size - kYearFromEnd, base_year);
  header[size - 2] = 0;
  SealBlock(header, size);
}

bool EventRecordFile::IsSound(const uint8_t* record) const {
  const size_t size = record_.size();
  const bool is_whole = check_ == Check::kSum
                            ? IsSoundBlock(record, size)
                            : GetBig16(record + size - 2) == Crc(record, size - 2);
  return is_whole && UnpackStdDate(GetBig32(record), base_year_).Valid();
}

void EventRecordFile::Seal() {
  const size_t size = record_.size();
  if (check_ == Check::kSum) {
    SealBlock(record_.data(), size);
  } else {
    PutBig16(&record_[size - 2], Crc(record_.data(), size - 2));
  }
}

const uint8_t* EventRecordFile::Read(int index) const {
  if (index < 0 || index >= count_) return nullptr;
  const auto size = static_cast<int64_t>(record_.size());
  const uint8_t* const record = file_.Read(header_size_ + index * size, record_.size());
  return record != nullptr && IsSound(record) ? record : nullptr;
}

bool EventRecordFile::GoRecord(int index) {
  if (index < 0 || index >= count_) return false;
  if (index == current_ && !dirty_) return true;
  current_ = -1;
  dirty_ = false;
  const uint8_t* const record = Read(index);
  if (record == nullptr) return false;
  std::copy_n(record, record_.size(), record_.begin());
  current_ = index;
  return true;
}

bool EventRecordFile::NewRecord() {
  const int64_t length = file_.Length();
  if (!IsOpen() || read_only_ || length < header_size_) return false;
  std::fill(record_.begin(), record_.end(), 0);
  dirty_ = false;
  current_ = static_cast<int>((length - header_size_) / static_cast<int64_t>(record_.size()));
  return true;
}

bool EventRecordFile::Update() {
  if (!dirty_) return true;
  if (read_only_ || current_ < 0) return false;
  QDDateTime time;
  DateValue(time);
  if (!time.Valid()) return false;
  if (end_time_.Valid() &&
      (time < end_time_ || (time == end_time_ && repeats_ == Repeats::kRefused))) {
    return false;
  }
  Complete();
  Seal();
  const int64_t offset = header_size_ + current_ * static_cast<int64_t>(record_.size());
  if (!file_.Write(offset, record_.data(), record_.size(), waits_for_disk_)) return false;
  dirty_ = false;
  count_ = std::max(count_, current_ + 1);
  return true;
}

int EventRecordFile::SearchByTime(const QDDateTime& time, int mode) const {
  if (first_ < 0 || (mode != 1 && mode != 2)) return -1;
  if (time < begin_time_) return mode == 1 ? first_ : -1;
  if (time > end_time_) return mode == 1 ? -1 : last_;
  // All before `begin` are too early; `found` is not, and all sound ones from `end` on neither.
  int found = last_;
  for (int begin = first_, end = last_; begin < end;) {
    const int middle = begin + (end - begin) / 2;
    int sound = middle;
    const uint8_t* record = nullptr;
    while (sound < end && (record = Read(sound)) == nullptr) ++sound;
    if (record && UnpackStdDate(GetBig32(record), base_year_) < time) {
      begin = sound + 1;
    } else {
      if (record) found = sound;
      end = middle;
    }
  }
  return found;
}

double EventRecordFile::DateValue() const { return DecodeStdDate(GetBig32(Bytes()), base_year_); }

void EventRecordFile::DateValue(QDDateTime& time) const {
  time = UnpackStdDate(GetBig32(Bytes()), base_year_);
}

void EventRecordFile::SetDateValue(double date) {
  PutBig32(Change(), EncodeStdDate(date, base_year_));
}

void EventRecordFile::SetDateValue(const QDDateTime& time) {
  PutBig32(Change(), PackStdDate(time, base_year_));
}
