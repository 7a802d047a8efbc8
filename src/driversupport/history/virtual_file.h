#pragma once

#include "driversupport/history/indexed_file.h"

// One device's stored month when its users define its variables: each record is a date with any
// number of values, by the codes of their variables, so that variables come and go without a new
// file. Used by one thread at a time; every reader opens its own.
class QDVirtualFile : public IndexedFile {
 public:
  // What VarValue gives for a code that the record lacks: no measured value is that small.
  static constexpr double kNoValue = 2.2250738585072014e-308;
  // Takes back what an earlier record of the same time has for that code.
  static constexpr double kTakenBack = 2 * kNoValue;

  using QDVirtualIndexFile = IndexFile;

  // The header of a new file. Devices give the version "1.0", the seconds of their save period, and
  // their name.
  class CNewFileTemplate {
   public:
    explicit CNewFileTemplate(const wchar_t* version) { AddHeaderVariable(version); }
    void AddHeaderVariable(uint32_t number);
    void AddHeaderVariable(const wchar_t* text);
    // Writes it to an open file; false unless all of it was written.
    bool Create(int file) const;

   private:
    std::vector<uint8_t> bytes_;
  };

  // The flag has no effect: Open says how the file is used.
  explicit QDVirtualFile(bool = true) : IndexedFile(IndexLayout::kThreeNumbers) {}

  // Makes a new file with its index, and the folders it needs. An existing file is moved aside.
  static bool Create(const wchar_t* path, const CNewFileTemplate& header);
  static bool RenameVirtualFile(const wchar_t* path) { return RenameFile(path); }

  // Seconds between two records.
  uint32_t Period() const { return period_; }
  // These files have neither.
  const char* SerialNumber() const { return ""; }
  const char* Version() const { return ""; }

  // The number of a record by its time, or -1. Mode 1 gives the last one before the time (of a time
  // before all records, the first), mode 2 the first one at or after it.
  int SearchByTime(const QDDateTime& time, int mode);

  // The current record's date: as it is stored, and cut down to a multiple of 5 s.
  double Date() const;
  bool RecordDate(QDDateTime& time) const;
  // The current record's value for that code, or kNoValue.
  double VarValue(uint32_t code) const;

  // Fill a record that NewRecord() began: the date first, then its values.
  void SetDateRecord(double date);
  void SetValue(uint32_t code, double value);

  // Makes one record of those that have the same RecordDate(), where a later value counts. Writes
  // the file of that path anew for it, and closes it.
  bool JoinRows(const wchar_t* path);

 private:
  bool ReadHeader() override;
  void ClearHeader() override { period_ = 0; }
  Found LoadRecord(int64_t offset, int64_t& next) override;
  void ClearRecord() override { record_.clear(); }
  bool RecordKey(IndexKey& key) const override;
  bool RecordBytes(std::vector<uint8_t>& bytes) override;
  bool IsRecord(int64_t offset, int64_t& next);
  bool IsBoundary(int64_t offset);
  int64_t NextRecord(int64_t offset);

  uint32_t period_ = 0;
  std::vector<uint8_t> record_;  // the date and the pairs of code and value, as they are stored
};
