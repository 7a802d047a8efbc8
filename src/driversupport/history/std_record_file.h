#pragma once

#include "driversupport/history/indexed_file.h"
#include "driversupport/history/std_record.h"

// What the files of the STD layout with an index have in common.
class StdRecordFile : public IndexedFile, public StdRecord {
 public:
  // How often the device stores a record; 0 when the file doesn't tell.
  const QDDateTimeSpan& Period() const { return period_; }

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
  // Once the layout is known.
  void TakeLayout();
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

 private:
  void Changed() override { dirty_ = true; }
  uint32_t PackedDate(const uint8_t* record) const {
    if (date_index_ < 0) return 0;
    const StdRecordVariable& date = RecordVariable(date_index_);
    return static_cast<uint32_t>(
        static_cast<int64_t>(DecodeStdNumber(record + date.offset, date.word)));
  }
  bool HasDate(const uint8_t* record) const;
  int StoredExtraSize(const uint8_t* record) const;
  int64_t NextSoundRecord(int64_t offset);

  const int last_format_word_;
  const bool closures_;
  QDDateTimeSpan period_;
  int date_index_ = -1;
  int extra_length_index_ = -1;
};
