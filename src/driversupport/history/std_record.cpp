#include "driversupport/history/std_record.h"

void StdRecord::VarValue(int i, QDValue& value) const {
  if (i >= 0 && i < NVars()) {
    const StdRecordVariable& variable = RecordVariable(i);
    const int type = variable.word & kStdTypeMask;
    if (type == kStdText || type == kStdSamples) {
      DecodeStdValue(record_.data() + variable.offset, variable.word, value, layout_.SampleCount());
      return;
    }
  }
  value.SetNumeric(VarValue(i));
}

void StdRecord::LackAll() {
  if (lacking_index_ < 0) return;
  std::fill(record_.begin() + RecordVariable(lacking_index_).offset, record_.end(), 0xFF);
}

void StdRecord::NoLongerLacks(int i) {
  if (lacking_index_ < 0 || i >= lacking_index_) return;
  uint8_t* bits = const_cast<uint8_t*>(LackingBits(i));
  PutBig32(bits, GetBig32(bits) & ~(uint32_t{1} << i % 32));
}

bool StdRecord::StoresAlike(int i, const StdRecord& other, int other_i) const {
  return RecordVariable(i).word == other.RecordVariable(other_i).word &&
         scales_[i] == other.scales_[other_i] && layout_.BaseYear() == other.layout_.BaseYear() &&
         layout_.SampleCount() == other.layout_.SampleCount();
}

void StdRecord::SetStoredValue(int i, const StdRecord& other) { SetStoredValue(i, other, i); }

void StdRecord::SetStoredValue(int i, const StdRecord& other, int other_i) {
  const StdRecordVariable &to = RecordVariable(i), &from = other.RecordVariable(other_i);
  const int size = std::min(StdValueSize(to.word, layout_.SampleCount()),
                            StdValueSize(from.word, other.layout_.SampleCount()));
  std::copy_n(other.record_.begin() + from.offset, size, record_.begin() + to.offset);
  NoLongerLacks(i);
  Changed();
}

void StdRecord::SetValue(int i, double value) {
  QDValue number;
  number.SetNumeric(value);
  SetValue(i, number);
}

void StdRecord::SetValue(int i, const QDValue& value) {
  if (i < 0 || i >= NVars()) return;
  const StdRecordVariable& variable = RecordVariable(i);
  uint8_t* bytes = record_.data() + variable.offset;
  NoLongerLacks(i);
  Changed();
  if (value.IsString() || value.IsComplex()) {
    EncodeStdValue(value, bytes, variable.word, layout_.SampleCount());
    return;
  }
  const StdScale& scale = scales_[i];
  double stored = value.Numeric();
  if (scale.kind == StdScale::kDate) {
    stored = EncodeStdDate(stored, layout_.BaseYear());
  } else {
    stored = scale.inverse != 0 ? stored * scale.inverse : stored / scale.factor;
  }
  QDValue number;
  number.SetNumeric(stored);
  EncodeStdValue(number, bytes, variable.word, layout_.SampleCount());
}
