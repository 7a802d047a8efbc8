#pragma once

#include <array>
#include <vector>

#include "support/data_file.h"
#include "support/value.h"

struct StdHeaderVariable {
  uint16_t word = 0;  // type and storage code
  QDValue value;
};

struct StdRecordVariable {
  uint16_t word = 0;
  int offset = 0;  // in the record
};

class StdLayout;

// What a new file of a device holds: its header, to which variables are added one by one.
class StdFileTemplate {
 public:
  // The header of another file.
  explicit StdFileTemplate(const StdLayout& layout);
  // Tag and format name are cut to 10 and 6 bytes. With `standard` 1 the dates count from 2000, and
  // each record begins with its date.
  StdFileTemplate(const char* tag, const char* format_name, int standard);

  void AddHeaderVariable(uint16_t type, uint16_t code, double value);
  void AddHeaderVariable(uint16_t type, uint16_t code, const QDValue& value);
  void AddRecordVariable(uint16_t type, uint16_t code);

  // The header as it stands in the file; empty when it or a record would grow too long.
  std::vector<uint8_t> Bytes() const;
  // Writes it to an open file; false unless all of it was written.
  bool Create(int file) const;

 private:
  std::array<char, 10> tag_{};
  std::array<char, 6> format_name_{};
  std::vector<StdHeaderVariable> header_;
  std::vector<uint16_t> record_;
};

// The header of an open file: what each record holds, and where.
class StdLayout {
 public:
  // Reads it from the file's beginning; false, and empty, when it is damaged. Check kinds above the
  // given one are refused. A file may have samples of the size that its header gives.
  bool Read(DataFile& file, int last_format_word, bool has_sample_count);
  // Becomes the header of the files which the template makes; false, and empty, when they would
  // grow too long.
  bool Take(const StdFileTemplate& header);

  const char* Tag() const { return tag_; }
  const char* FormatName() const { return format_name_; }
  int HeaderLength() const { return header_length_; }
  int RecordLength() const { return record_length_; }
  int BaseYear() const { return base_year_; }
  int SampleCount() const { return sample_count_; }
  const std::vector<StdHeaderVariable>& Header() const { return header_; }
  const std::vector<StdRecordVariable>& Record() const { return record_; }

  // The number in a header variable, or the default when there is none of that code.
  double HeaderNumber(uint16_t code, double missing) const;
  // The place of the first variable with that code, or -1. A waveform has the code of what it is
  // of, and is none of these.
  int HeaderIndex(uint16_t code) const;
  int RecordIndex(uint16_t code) const;
  // The place of the first waveform with that key, or -1.
  int SampleIndex(uint16_t key) const;

 private:
  bool Parse(const uint8_t* header, bool has_sample_count);

  char tag_[11] = "";
  char format_name_[7] = "";
  int header_length_ = 0;
  int record_length_ = 0;
  int base_year_ = 0;
  int sample_count_ = 0;
  std::vector<StdHeaderVariable> header_;
  std::vector<StdRecordVariable> record_;
};
