#include "driversupport/history/virtual_file.h"

#include <map>

#include "platform/system/storage/files.h"
#include "support/data_bytes.h"
#include "support/packed_date.h"

namespace {

constexpr uint32_t kVersionLength = 3;  // characters

// Where the fields of a header stand: a version, seconds, and a name with its length before it.
constexpr int kPeriod = 10;
constexpr int kNameLength = 14;
constexpr int kName = 18;

// A record is its length, its date, and pairs of a code and a value.
constexpr int kLengthSize = 4;
constexpr uint32_t kDateSize = 8;
constexpr uint32_t kPairSize = 12;

template <typename Put>
void Append(std::vector<uint8_t>& bytes, size_t size, Put put) {
  bytes.resize(bytes.size() + size);
  put(bytes.data() + bytes.size() - size);
}

}  // namespace

void QDVirtualFile::CNewFileTemplate::AddHeaderVariable(uint32_t number) {
  Append(bytes_, 4, [number](uint8_t* at) { PutLittle32(at, number); });
}

void QDVirtualFile::CNewFileTemplate::AddHeaderVariable(const wchar_t* text) {
  const std::wstring_view units(text);
  AddHeaderVariable(static_cast<uint32_t>(units.size()));
  for (const wchar_t unit : units) {
    bytes_.push_back(static_cast<uint8_t>(unit));
    bytes_.push_back(static_cast<uint8_t>(unit >> 8));
  }
}

bool QDVirtualFile::CNewFileTemplate::Create(int file) const {
  return _write(file, bytes_.data(), bytes_.size()) == static_cast<int64_t>(bytes_.size());
}

bool QDVirtualFile::Create(const wchar_t* path, const CNewFileTemplate& header) {
  return CreateFile(path, [&](int file) { return header.Create(file); });
}

bool QDVirtualFile::ReadHeader() {
  const uint8_t* header = data_.Read(0, kName);
  if (!header || GetLittle32(header) != kVersionLength) return false;
  period_ = GetLittle32(header + kPeriod);
  records_begin_ = kName + int64_t{2} * GetLittle32(header + kNameLength);
  return records_begin_ <= data_.Length();
}

// Whether a record can stand there; nothing but its length and its date tells. `next` becomes the
// place behind it, also when that lies behind the file's end.
bool QDVirtualFile::IsRecord(int64_t offset, int64_t& next) {
  const uint8_t* start = data_.Read(offset, kLengthSize + kDateSize);
  if (!start) return false;
  const uint32_t length = GetLittle32(start);
  next = offset + kLengthSize + length;
  return length >= kDateSize && (length - kDateSize) % kPairSize == 0 &&
         IsStdDate(EncodeStdDate(GetLittleDouble(start + kLengthSize), base_year_));
}

// Whether a record that reaches to this place can be whole: another one begins there, or the file
// ends.
bool QDVirtualFile::IsBoundary(int64_t offset) {
  int64_t next;
  return data_.Length() - offset < int64_t{kLengthSize + kDateSize} || IsRecord(offset, next);
}

// The first place from the offset on where a record can begin that ends at such a boundary, or was
// cut short at the file's end; else that end.
int64_t QDVirtualFile::NextRecord(int64_t offset) {
  const int64_t end = data_.Length();
  for (; offset < end; ++offset) {
    int64_t next;
    if (IsRecord(offset, next) && (next > end || IsBoundary(next))) return offset;
  }
  return end;
}

IndexedFile::Found QDVirtualFile::LoadRecord(int64_t offset, int64_t& next) {
  const int64_t end = data_.Length();
  const bool can_be = IsRecord(offset, next);
  if (can_be && next <= end) {
    const auto length = static_cast<size_t>(next - offset - kLengthSize);
    const uint8_t* body = data_.Read(offset + kLengthSize, length);
    if (!body) return Found::kIncomplete;
    record_.assign(body, body + length);
    // A record before a damaged one is whole, unless others begin within it: then its own length is
    // damaged.
    if (IsBoundary(next) || NextRecord(offset + 1) >= next) return Found::kRecord;
  }
  // The file's last record may be cut short. One that others follow is damaged.
  const bool ends_within = can_be ? next > end : end - offset < int64_t{kLengthSize + kDateSize};
  next = NextRecord(offset + 1);
  return ends_within && next == end ? Found::kIncomplete : Found::kDamaged;
}

bool QDVirtualFile::RecordKey(IndexKey& key) const {
  key = {EncodeStdDate(Date(), base_year_), 0, 1};
  return IsStdDate(key.date);
}

bool QDVirtualFile::RecordBytes(std::vector<uint8_t>& bytes) {
  bytes.resize(kLengthSize);
  PutLittle32(bytes.data(), static_cast<uint32_t>(record_.size()));
  bytes.insert(bytes.end(), record_.begin(), record_.end());
  return true;
}

int QDVirtualFile::SearchByTime(const QDDateTime& time, int mode) {
  // The keys of records have a 1 where this one has 0, so a record of that very time comes behind
  // it.
  return Search({PackStdDate(time, base_year_), static_cast<uint32_t>(time.USecondInS()), 0}, mode);
}

double QDVirtualFile::Date() const { return record_.empty() ? 0 : GetLittleDouble(record_.data()); }

bool QDVirtualFile::RecordDate(QDDateTime& time) const {
  time = COleDateTime(Date());
  if (time.Valid()) time = QDDateTime::FromSeconds(time.Seconds() / 5 * 5);
  return time.Valid();
}

double QDVirtualFile::VarValue(uint32_t code) const {
  for (size_t at = kDateSize; at < record_.size(); at += kPairSize) {
    if (GetLittle32(&record_[at]) == code) return GetLittleDouble(&record_[at + 4]);
  }
  return kNoValue;
}

void QDVirtualFile::SetDateRecord(double date) {
  if (record_.empty()) record_.resize(kDateSize);
  PutLittleDouble(record_.data(), date);
}

void QDVirtualFile::SetValue(uint32_t code, double value) {
  if (record_.empty()) record_.resize(kDateSize);
  Append(record_, kPairSize, [=](uint8_t* at) {
    PutLittle32(at, code);
    PutLittleDouble(at + 4, value);
  });
  dirty_ = true;
}

bool QDVirtualFile::JoinRows(const wchar_t* path) {
  const bool is_done = SwapFile(path, [&](int file) {
    const auto write = [file](const uint8_t* bytes, int64_t count) {
      return bytes && _write(file, bytes, count) == count;
    };
    if (!write(data_.Read(0, records_begin_), records_begin_)) return false;
    for (int i = 0; i < NRecords();) {
      QDDateTime row, date;
      if (!GoRecord(i) || !RecordDate(row)) return false;
      std::map<uint32_t, double> values;
      for (; GoRecord(i) && RecordDate(date) && date == row; ++i) {
        for (size_t at = kDateSize; at < record_.size(); at += kPairSize) {
          const double value = GetLittleDouble(&record_[at + 4]);
          if (value != kNoValue) values[GetLittle32(&record_[at])] = value;
        }
      }
      std::vector<uint8_t> bytes;
      if (!NewRecord()) return false;
      SetDateRecord(row.OleDateTime());
      for (const auto& [code, value] : values) SetValue(code, value);
      if (!RecordBytes(bytes) || !write(bytes.data(), bytes.size())) return false;
    }
    return true;
  });
  Close();
  return is_done;
}
