#include "driversupport/history/std_file.h"

#include <cstring>

#include "driversupport/history/continued_file.h"
#include "support/data_bytes.h"

bool QDStdFile::SealRecord(int format_word, uint8_t* bytes, int length) {
  if (format_word < 0 || format_word > 1 || length < 1) return false;
  SealBlock(bytes, length);
  return true;
}

bool QDStdFile::CheckRecord(int length, const uint8_t* bytes, int format_word) {
  return format_word >= 0 && format_word <= 1 && length > 0 && IsSoundBlock(bytes, length);
}

bool QDStdFile::ReadHeader() {
  if (!StdRecordFile::ReadHeader()) return false;
  constexpr uint16_t kHalfCycle = 362;
  constexpr uint16_t kHalfCycles = 343;
  extra_kind_ = static_cast<int>(layout_.HeaderNumber(kStdExtraKind, 0));
  milliseconds_index_ = layout_.RecordIndex(kStdMilliseconds);
  microseconds_index_ = layout_.RecordIndex(kStdMicroseconds);
  event_index_ = layout_.RecordIndex(kStdEvent);
  half_cycle_index_ = layout_.RecordIndex(kHalfCycle);
  half_cycles_index_ = layout_.RecordIndex(kHalfCycles);
  return true;
}

uint32_t QDStdFile::RecordMSecond() const {
  double value = 0;
  if (milliseconds_index_ >= 0) {
    value = VarValue(milliseconds_index_);
  } else if (microseconds_index_ >= 0) {
    value = VarValue(microseconds_index_);
  } else if (half_cycle_index_ >= 0 && half_cycles_index_ >= 0) {
    // The first counts the half cycles within the second, the other one those of 5 s.
    const double a_second = VarValue(half_cycles_index_) / 5;
    if (a_second != 0) value = VarValue(half_cycle_index_) / a_second * 1000;
  }
  // The counter may run ahead of that rate, but stays within its second.
  return value > 0 ? static_cast<uint32_t>(std::min(value, 999.0)) : 0;
}

uint32_t QDStdFile::RecordPhase() const {
  if (event_index_ < 0) return 0;
  const auto event = static_cast<uint16_t>(static_cast<int64_t>(VarValue(event_index_)));
  return event / 4096 + 1;
}

bool QDStdFile::RecordDate(QDDateTime& time) const {
  time = UnpackStdDate(PackedDate(), base_year_);
  if (!time.Valid()) return false;
  time = QDDateTime::FromSeconds(time.Seconds(), static_cast<int>(RecordMSecond()) * 1000);
  return true;
}

bool QDStdFile::RecordKey(IndexKey& key) const {
  key = {PackedDate(), RecordMSecond() * 1000, RecordPhase()};
  return HasDate();
}

int QDStdFile::SearchByTimePhase(const QDDateTime& time, uint8_t phase, int mode) {
  return HasKeys() ? SearchKey(time, time.USecondInS(), phase, mode) : -2;
}

void QDStdFile::SetExtraValues(const QDStdExtraValue* values) {
  extra_ = values ? values->Copy() : nullptr;
}

void QDStdFile::ReadExtra(const uint8_t* bytes, int size) {
  if (extra_kind_ == QDStdExtraValue::kVoltage) extra_ = std::make_unique<QDStdExtraValueVoltage>();
  if (extra_kind_ == QDStdExtraValue::kSamples) extra_ = std::make_unique<QDStdExtraValueSamples>();
  if (extra_ && !extra_->FromBytes(bytes, size)) extra_.reset();
}

double StdProductOrValue(const QDStdFile& file, int a, int b, int c) {
  return std::max(file.VarValue(c), file.VarValue(a) * 0.001 * file.VarValue(b));
}

bool SameStdFileLayout(const QDStdFile& a, const QDStdFile& b) {
  return std::strcmp(a.SerialNumber(), b.SerialNumber()) == 0 && IsSame(a.Layout(), b.Layout());
}
