#pragma once

#include "driversupport/history/std_record_file.h"

// The month's billing closures of an energy meter: a record for each contract and tariff whenever a
// period closes. The layout is that of a device's history; contract and tariff take the place of
// milliseconds and phase.
class QDKvtFile : public StdRecordFile {
 public:
  using CNewFileTemplate = StdFileTemplate;
  using QDKvtHeaderVariable = StdHeaderVariable;
  using QDKvtRecordVariable = StdRecordVariable;
  using QDKvtIndexFile = IndexFile;

  explicit QDKvtFile(bool = true) : StdRecordFile(IndexLayout::kClosures, 0, true) {}

  // Makes a new file with its index; an existing file is moved aside.
  static bool Create(const wchar_t* path, const CNewFileTemplate& header) {
    return CreateFile(path, header);
  }
  static bool RenameKvtFile(const wchar_t* path) { return RenameFile(path); }

  int HdrVarKvtCode(int i) const { return HdrVarStdCode(i); }
  int HdrVarKvtType(int i) const { return HdrVarStdType(i); }
  int VarKvtCode(int i) const { return VarStdCode(i); }
  int VarKvtType(int i) const { return VarStdType(i); }
  int HdrKvtCode2HdrIndex(uint16_t code) const { return HdrStdCode2HdrIndex(code); }
  int KvtCode2VarIndex(uint16_t code) const { return StdCode2VarIndex(code); }
  int KvtSample2VarIndex(uint16_t key) const { return StdSample2VarIndex(key); }

  // The number of a record by its time (see SearchMode); -1 when there is none, -2 when the file
  // holds no closures.
  int SearchByTime(const QDDateTime& time, int mode) {
    return SearchByTimeContractTariff(time, 0, 0, mode);
  }
  int SearchByTimeContractTariff(const QDDateTime& time, uint8_t contract, uint8_t tariff,
                                 int mode);

  bool RecordDate(QDDateTime& time) const;
  uint8_t RecordContract() const;
  uint8_t RecordTariff() const;

  // The block of values behind the current record; setting it changes the record.
  const std::vector<double>& ExtraValues() const { return extra_; }
  void SetExtraValues(const std::vector<double>& values);

 private:
  bool ReadHeader() override;
  bool RecordKey(IndexKey& key) const override;
  int ExtraSize() const override {
    return extra_.empty() ? 0 : static_cast<int>(extra_.size()) * 2 + 2;
  }
  bool WriteExtra(uint8_t* bytes, int size) const override;
  void ReadExtra(const uint8_t* bytes, int size) override;
  void ClearExtra() override { extra_.clear(); }

  std::vector<double> extra_;
  int contract_index_ = -1;
  int tariff_index_ = -1;
};
