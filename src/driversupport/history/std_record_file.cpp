#include "driversupport/history/std_record_file.h"

#include "support/data_bytes.h"

bool StdRecordFile::ReadHeader() {
  if (!layout_.Read(data_, last_format_word_, true)) return false;
  TakeLayout();
  return true;
}

void StdRecordFile::TakeLayout() {
  records_begin_ = layout_.HeaderLength();
  base_year_ = layout_.BaseYear();
  period_.SetDateTimeSpan(0, 0, 0, static_cast<int>(layout_.HeaderNumber(kStdPeriod, 0)), 0, 0);
  date_index_ = layout_.RecordIndex(kStdDate);
  extra_length_index_ =
      layout_.HeaderNumber(kStdExtraKind, 0) != 0 ? layout_.RecordIndex(kStdExtraLength) : -1;
  for (const StdRecordVariable& variable : layout_.Record()) {
    scales_.push_back(StdScaleOf(variable.word & kStdCodeMask, layout_, closures_));
  }
  lacking_index_ = layout_.RecordIndex(kStdLacking);
  ClearRecord();
}

void StdRecordFile::ClearHeader() {
  layout_ = {};
  period_ = {};
  scales_.clear();
  date_index_ = extra_length_index_ = lacking_index_ = -1;
}

void StdRecordFile::ClearRecord() {
  record_.assign(layout_.RecordLength(), 0);
  LackAll();
  ClearExtra();
}

int StdRecordFile::StoredExtraSize(const uint8_t* record) const {
  if (extra_length_index_ < 0) return 0;
  const StdRecordVariable& length = RecordVariable(extra_length_index_);
  const double size = DecodeStdNumber(record + length.offset, length.word);
  return size > 0 && size < INT32_MAX ? static_cast<int>(size) : 0;
}

IndexedFile::Found StdRecordFile::LoadRecord(int64_t offset, int64_t& next) {
  const int length = layout_.RecordLength();
  const uint8_t* bytes = data_.Read(offset, length);
  if (!bytes) return Found::kIncomplete;
  if (!IsSoundBlock(bytes, length)) {
    next = HasExtraValues() ? NextSoundRecord(offset) : offset + length;
    return Found::kDamaged;
  }
  std::copy_n(bytes, length, record_.data());
  next = offset + length;
  if (!HasExtraValues()) return Found::kRecord;
  ClearExtra();
  const int extra_size = StoredExtraSize(record_.data());
  if (extra_size == 0) return Found::kRecord;
  const uint8_t* extra = data_.Read(next, extra_size);
  if (!extra) return Found::kIncomplete;
  ReadExtra(extra, extra_size);
  next += extra_size;
  return Found::kRecord;
}

// Behind a damaged record whose block has an unknown length, the next one begins where two sound
// ones follow each other, or one ends the file.
int64_t StdRecordFile::NextSoundRecord(int64_t offset) {
  const int length = layout_.RecordLength();
  const int64_t end = data_.Length();
  for (int64_t at = offset + length; at + length <= end; ++at) {
    const uint8_t* record = data_.Read(at, length);
    if (!record || !IsSoundBlock(record, length) || !HasDate(record)) continue;
    const int64_t next = at + length + StoredExtraSize(record);
    if (next == end) return at;
    record = data_.Read(next, length);
    if (record && IsSoundBlock(record, length) && HasDate(record)) return at;
  }
  return end;
}

bool StdRecordFile::HasDate(const uint8_t* record) const {
  return date_index_ < 0 || IsStdDate(PackedDate(record));
}

bool StdRecordFile::RecordBytes(std::vector<uint8_t>& bytes) {
  const int extra_size = HasExtraValues() ? ExtraSize() : 0;
  if (HasExtraValues()) {
    const StdRecordVariable& length = RecordVariable(extra_length_index_);
    QDValue size;
    size.SetNumeric(extra_size);
    EncodeStdValue(size, record_.data() + length.offset, length.word, 0);
    // A block that is longer than the record's length field can tell would spoil what follows.
    if (StoredExtraSize(record_.data()) != extra_size) return false;
  }
  SealBlock(record_.data(), record_.size());
  bytes = record_;
  bytes.resize(record_.size() + extra_size);
  return extra_size == 0 || WriteExtra(bytes.data() + record_.size(), extra_size);
}

int StdRecordFile::SearchKey(const QDDateTime& time, uint32_t second, uint32_t third, int mode) {
  if (time.Year() < base_year_) return NRecords() > 0 ? 0 : -1;
  return Search({PackStdDate(time, base_year_), second, third}, mode);
}
