#pragma once

#include "driversupport/history/indexed_file.h"
#include "driversupport/history/std_format.h"
#include "driversupport/history/std_layout.h"
#include "driversupport/history/std_scaling.h"

// What the files of the STD layout with an index have in common: a header that tells the variables
// of each record, and values that are read and set in engineering units.
class StdRecordFile : public IndexedFile {
 public:
  // Empty when closed.
  const char* SerialNumber() const { return layout_.Tag(); }
  const char* Version() const { return layout_.FormatName(); }
  // How often the device stores a record; 0 when the file doesn't tell.
  const QDDateTimeSpan& Period() const { return period_; }

  int NHdrVars() const { return static_cast<int>(layout_.Header().size()); }
  int NVars() const { return static_cast<int>(layout_.Record().size()); }
  const StdHeaderVariable& HdrVariable(int i) const { return layout_.Header()[i]; }
  const StdRecordVariable& RecordVariable(int i) const { return layout_.Record()[i]; }
  // As the header has it, without a scale.
  void HdrVarValue(int i, QDValue& value) const { value = HdrVariable(i).value; }

  // A value of the current record: a number in engineering units (0 outside the record's
  // variables), a text or a waveform.
  double VarValue(int i) const;
  void VarValue(int i, QDValue& value) const;
  // Nothing happens outside the record's variables.
  void SetValue(int i, double value);
  void SetValue(int i, const QDValue& value);

  // Whether records may be followed by a block of extra values.
  bool HasExtraValues() const { return extra_length_index_ >= 0; }

 protected:
  // Check kinds above the last format word are refused.
  StdRecordFile(IndexLayout index, int last_format_word, bool closures)
      : IndexedFile(index), last_format_word_(last_format_word), closures_(closures) {}

  static bool CreateFile(const wchar_t* path, const StdFileTemplate& header) {
    return IndexedFile::CreateFile(path, [&](int file) { return header.Create(file); });
  }

  bool ReadHeader() override;
  void ClearHeader() override;
  bool HasKeys() const override { return date_index_ >= 0; }
  Found LoadRecord(int64_t offset, int64_t& next) override;
  void ClearRecord() override;
  int CountRecords(int64_t length) const override {
    if (HasExtraValues()) return -1;
    return static_cast<int>((length - records_begin_) / layout_.RecordLength());
  }
  bool RecordBytes(std::vector<uint8_t>& bytes) override;

  // The block behind the current record: its size when written, its bytes, and taking them in.
  virtual int ExtraSize() const = 0;
  virtual bool WriteExtra(uint8_t* bytes, int size) const = 0;
  virtual void ReadExtra(const uint8_t* bytes, int size) = 0;
  virtual void ClearExtra() = 0;

  // The current record's packed date, and whether it is one; 0 in a file without dates.
  uint32_t PackedDate() const { return PackedDate(record_.data()); }
  bool HasDate() const { return date_index_ >= 0 && HasDate(record_.data()); }
  int SearchKey(const QDDateTime& time, uint32_t second, uint32_t third, int mode);

  StdLayout layout_;

 private:
  uint32_t PackedDate(const uint8_t* record) const;
  bool HasDate(const uint8_t* record) const;
  int StoredExtraSize(const uint8_t* record) const;
  int64_t NextSoundRecord(int64_t offset);

  const int last_format_word_;
  const bool closures_;
  QDDateTimeSpan period_;
  std::vector<StdScale> scales_;  // one a record variable
  std::vector<uint8_t> record_;
  int date_index_ = -1;
  int extra_length_index_ = -1;
};
