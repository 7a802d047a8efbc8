#pragma once

#include <algorithm>
#include <optional>
#include <span>

#include "driversupport/history/std_format.h"
#include "driversupport/history/std_layout.h"
#include "driversupport/history/std_scaling.h"
#include "support/packed_date.h"

// A header of the STD layout, which tells the variables of each record, and the current record,
// whose values are read and set in engineering units.
class StdRecord {
 public:
  const StdLayout& Layout() const { return layout_; }
  // Empty when closed.
  const char* SerialNumber() const { return layout_.Tag(); }
  const char* Version() const { return layout_.FormatName(); }

  int NHdrVars() const { return static_cast<int>(layout_.Header().size()); }
  int NVars() const { return static_cast<int>(layout_.Record().size()); }
  const StdHeaderVariable& HdrVariable(int i) const { return layout_.Header()[i]; }
  const StdRecordVariable& RecordVariable(int i) const { return layout_.Record()[i]; }
  // As the header has it, without a scale.
  void HdrVarValue(int i, QDValue& value) const { value = HdrVariable(i).value; }

  int HdrVarStdCode(int i) const { return HdrVariable(i).word & kStdCodeMask; }
  int HdrVarStdType(int i) const { return HdrVariable(i).word & kStdTypeMask; }
  int VarStdCode(int i) const { return RecordVariable(i).word & kStdCodeMask; }
  int VarStdType(int i) const { return RecordVariable(i).word & kStdTypeMask; }
  // Places of variables, or -1.
  int HdrStdCode2HdrIndex(uint16_t code) const { return layout_.HeaderIndex(code); }
  int StdCode2VarIndex(uint16_t code) const { return layout_.RecordIndex(code); }
  int StdSample2VarIndex(uint16_t key) const { return layout_.SampleIndex(key); }

  // A value of the current record: a number in engineering units (0 outside the record's
  // variables), a text or a waveform.
  double VarValue(int i) const {
    if (i < 0 || i >= NVars()) return 0;
    const StdRecordVariable& variable = RecordVariable(i);
    const StdScale& scale = scales_[i];
    const double stored = DecodeStdNumber(record_.data() + variable.offset, variable.word);
    if (scale.kind == StdScale::kDate) {
      return DecodeStdDate(static_cast<uint32_t>(static_cast<int64_t>(stored)), layout_.BaseYear());
    }
    const double value = stored * scale.factor;
    return scale.kind == StdScale::kFoldedFactor && value > 1 ? value - 2 : value;
  }
  void VarValue(int i, QDValue& value) const;
  // Whether the current record has no value in that column: in a file that was continued with other
  // columns, each record has only those of its time. Such a value reads as 0.
  bool LacksValue(int i) const {
    return lacking_index_ >= 0 && i >= 0 && i < lacking_index_ &&
           (GetBig32(LackingBits(i)) >> i % 32 & 1) != 0;
  }
  bool LacksAny(std::span<const int> columns) const {
    return std::ranges::any_of(columns, [this](int i) { return LacksValue(i); });
  }
  // The value, unless the record lacks it.
  std::optional<double> Number(int i) const {
    return LacksValue(i) ? std::nullopt : std::optional(VarValue(i));
  }
  // Nothing happens outside the record's variables.
  void SetValue(int i, double value);
  void SetValue(int i, const QDValue& value);
  // Takes all values of a record of the same layout as they are stored: scaling would cut them.
  void SetValues(const StdRecord& other) {
    // Their padding may differ.
    std::copy_n(other.record_.begin(), std::min(record_.size(), other.record_.size()),
                record_.begin());
    Changed();
  }
  // Copies one value, which has the same place and type in the other's record.
  void SetStoredValue(int i, const StdRecord& other);
  // Whether a value of that column means the same number in this column, byte for byte.
  bool StoresAlike(int i, const StdRecord& other, int other_i) const;
  void SetStoredValue(int i, const StdRecord& other, int other_i);

 protected:
  StdRecord() = default;
  ~StdRecord() = default;

  // Called when a value of the record was set.
  virtual void Changed() = 0;
  void LackAll();

  StdLayout layout_;
  std::vector<StdScale> scales_;  // one a record variable
  std::vector<uint8_t> record_;
  int lacking_index_ = -1;  // of the last columns: a bit for each column before them

 private:
  const uint8_t* LackingBits(int i) const {
    return record_.data() + RecordVariable(lacking_index_ + i / 32).offset;
  }
  void NoLongerLacks(int i);
};
