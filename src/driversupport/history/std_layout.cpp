#include "driversupport/history/std_layout.h"

#include <cstring>

#include "driversupport/history/std_format.h"
#include "platform/system/storage/files.h"
#include "support/data_bytes.h"

namespace {

// Where the fixed fields of a header stand, in bytes.
constexpr int kFormatName = 10;
constexpr int kFormatWord = 16;
constexpr int kHeaderLength = 18;
constexpr int kRecordLength = 20;
constexpr int kVariables = 22;

constexpr int kShortestHeader = 28;
constexpr int kLongestHeader = 16384;
constexpr int kFirstYear = 1992;  // of files that don't tell

// An even length with room for the check byte.
int WithCheckByte(int length) { return length % 2 == 0 ? length + 2 : length + 1; }

void AppendBig16(std::vector<uint8_t>& bytes, size_t value) {
  bytes.resize(bytes.size() + 2);
  PutBig16(bytes.data() + bytes.size() - 2, static_cast<uint32_t>(value));
}

int FullYear(int year) {
  if (year < 80) year += 2000;
  if (year < 100) year += 1900;
  return year < 1 || year > 9999 ? kFirstYear : year;
}

}  // namespace

StdFileTemplate::StdFileTemplate(const char* tag, const char* format_name, int standard) {
  std::copy_n(tag, strnlen(tag, tag_.size()), tag_.begin());
  std::copy_n(format_name, strnlen(format_name, format_name_.size()), format_name_.begin());
  if (standard == 1) {
    AddHeaderVariable(kStdUnsigned16, kStdBaseYear, 2000);
    AddRecordVariable(kStdUnsigned32, kStdDate);
  }
}

StdFileTemplate::StdFileTemplate(const StdLayout& layout)
    : StdFileTemplate(layout.Tag(), layout.FormatName(), -1) {
  header_ = layout.Header();
  for (const StdRecordVariable& variable : layout.Record()) record_.push_back(variable.word);
}

void StdFileTemplate::AddHeaderVariable(uint16_t type, uint16_t code, double value) {
  QDValue number;
  number.SetNumeric(value);
  AddHeaderVariable(type, code, number);
}

void StdFileTemplate::AddHeaderVariable(uint16_t type, uint16_t code, const QDValue& value) {
  header_.push_back({static_cast<uint16_t>(type | code), value});
}

void StdFileTemplate::AddRecordVariable(uint16_t type, uint16_t code) {
  record_.push_back(static_cast<uint16_t>(type | code));
}

std::vector<uint8_t> StdFileTemplate::Bytes() const {
  int sample_count = 0;
  for (const StdHeaderVariable& variable : header_) {
    if ((variable.word & kStdCodeMask) == kStdSampleCount) {
      sample_count = static_cast<int>(variable.value.Numeric());
    }
  }
  int record_length = 0;
  for (const uint16_t word : record_) record_length += StdValueSize(word, sample_count);
  record_length = WithCheckByte(record_length);

  std::vector<uint8_t> bytes(tag_.begin(), tag_.end());
  bytes.insert(bytes.end(), format_name_.begin(), format_name_.end());
  AppendBig16(bytes, 0);  // the kind of check
  AppendBig16(bytes, 0);  // the header's length, below
  AppendBig16(bytes, record_length);
  AppendBig16(bytes, header_.size());
  for (const StdHeaderVariable& variable : header_) AppendBig16(bytes, variable.word);
  AppendBig16(bytes, record_.size());
  for (const uint16_t word : record_) AppendBig16(bytes, word);
  for (const StdHeaderVariable& variable : header_) {
    const size_t at = bytes.size();
    bytes.resize(at + StdValueSize(variable.word, sample_count));
    EncodeStdValue(variable.value, bytes.data() + at, variable.word, sample_count);
  }
  bytes.resize(WithCheckByte(static_cast<int>(bytes.size())));
  if (bytes.size() > kLongestHeader || record_length > UINT16_MAX) return {};
  PutBig16(bytes.data() + kHeaderLength, static_cast<uint32_t>(bytes.size()));
  SealBlock(bytes.data(), bytes.size());
  return bytes;
}

bool StdFileTemplate::Create(int file) const {
  const std::vector<uint8_t> bytes = Bytes();
  return !bytes.empty() &&
         _write(file, bytes.data(), bytes.size()) == static_cast<int64_t>(bytes.size());
}

bool StdLayout::Read(DataFile& file, int last_format_word, bool has_sample_count) {
  *this = {};
  const uint8_t* start = file.Read(0, kRecordLength);
  if (!start) return false;
  const int format_word = GetBig16(start + kFormatWord);
  const int length = GetBig16(start + kHeaderLength);
  if (format_word > last_format_word || length < kShortestHeader || length > kLongestHeader) {
    return false;
  }
  const uint8_t* header = file.Read(0, length);
  if (header && IsSoundBlock(header, length)) {
    header_length_ = length;
    if (Parse(header, has_sample_count)) return true;
  }
  *this = {};
  return false;
}

bool StdLayout::Take(const StdFileTemplate& header) {
  *this = {};
  const std::vector<uint8_t> bytes = header.Bytes();
  header_length_ = static_cast<int>(bytes.size());
  if (!bytes.empty() && Parse(bytes.data(), true)) return true;
  *this = {};
  return false;
}

bool StdLayout::Parse(const uint8_t* header, bool has_sample_count) {
  const int end = header_length_ - 1;
  std::copy_n(header, kFormatName, tag_);
  std::copy_n(header + kFormatName, kFormatWord - kFormatName, format_name_);
  record_length_ = GetBig16(header + kRecordLength);
  if (record_length_ < 2) return false;

  int at = kVariables;
  const int header_count = GetBig16(header + at);
  at += 2;
  if (at + 2 * header_count + 2 > end) return false;
  header_.resize(header_count);
  for (StdHeaderVariable& variable : header_) {
    variable.word = GetBig16(header + at);
    at += 2;
  }
  const int record_count = GetBig16(header + at);
  at += 2;
  if (at + 2 * record_count > end) return false;
  record_.resize(record_count);
  for (StdRecordVariable& variable : record_) {
    variable.word = GetBig16(header + at);
    at += 2;
  }
  for (StdHeaderVariable& variable : header_) {
    const int size = StdValueSize(variable.word, 0);
    if (at + size > end) return false;
    DecodeStdValue(header + at, variable.word, variable.value, 0);
    at += size;
  }
  base_year_ = HeaderIndex(kStdBaseYear) < 0
                   ? kFirstYear
                   : FullYear(static_cast<int>(HeaderNumber(kStdBaseYear, 0)));
  if (has_sample_count) {
    sample_count_ = static_cast<int>(std::clamp(HeaderNumber(kStdSampleCount, 0), 0.0, 65535.0));
  }

  int offset = 0;
  for (StdRecordVariable& variable : record_) {
    variable.offset = offset;
    offset += StdValueSize(variable.word, sample_count_);
    if (offset > record_length_) return false;
  }
  return true;
}

double StdLayout::HeaderNumber(uint16_t code, double missing) const {
  // Of several variables with one code the last one counts.
  for (size_t i = header_.size(); i-- > 0;) {
    if ((header_[i].word & kStdCodeMask) == code) return header_[i].value.Numeric();
  }
  return missing;
}

int StdLayout::HeaderIndex(uint16_t code) const {
  for (size_t i = 0; i < header_.size(); ++i) {
    if ((header_[i].word & kStdCodeMask) == code) return static_cast<int>(i);
  }
  return -1;
}

int StdLayout::RecordIndex(uint16_t code) const {
  for (size_t i = 0; i < record_.size(); ++i) {
    const uint16_t word = record_[i].word;
    const bool is_wave = (word & kStdTypeMask) == kStdSamples;
    if (!is_wave && (word & kStdCodeMask) == code) return static_cast<int>(i);
  }
  return -1;
}

int StdLayout::SampleIndex(uint16_t key) const {
  for (size_t i = 0; i < record_.size(); ++i) {
    const uint16_t word = record_[i].word;
    if ((word & kStdTypeMask) == kStdSamples && (word & 0xFF) == key) return static_cast<int>(i);
  }
  return -1;
}
