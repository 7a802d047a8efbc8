#include "driversupport/history/kvt_file.h"

#include "support/data_bytes.h"

namespace {

constexpr uint16_t kContract = 3000;
constexpr uint16_t kTariff = 3001;
constexpr uint16_t kEndDate = 3020;  // only closures have it

// Ends the numbers of a block of extra values, before its check byte.
constexpr uint8_t kEndOfValues = 0x1E;

uint8_t Byte(double value) { return static_cast<uint8_t>(static_cast<int64_t>(value)); }

}  // namespace

bool QDKvtFile::ReadHeader() {
  if (!StdRecordFile::ReadHeader()) return false;
  contract_index_ = layout_.RecordIndex(kContract);
  tariff_index_ = layout_.RecordIndex(kTariff);
  return true;
}

uint8_t QDKvtFile::RecordContract() const { return Byte(VarValue(contract_index_)); }
uint8_t QDKvtFile::RecordTariff() const { return Byte(VarValue(tariff_index_)); }

bool QDKvtFile::RecordDate(QDDateTime& time) const {
  time = UnpackStdDate(PackedDate(), base_year_);
  return time.Valid();
}

bool QDKvtFile::RecordKey(IndexKey& key) const {
  key = {PackedDate(), RecordContract(), RecordTariff()};
  return HasDate();
}

int QDKvtFile::SearchByTimeContractTariff(const QDDateTime& time, uint8_t contract, uint8_t tariff,
                                          int mode) {
  return layout_.RecordIndex(kEndDate) >= 0 ? SearchKey(time, contract, tariff, mode) : -2;
}

void QDKvtFile::SetExtraValues(const std::vector<double>& values) {
  extra_ = values;
  dirty_ = true;
}

bool QDKvtFile::WriteExtra(uint8_t* bytes, int size) const {
  for (size_t i = 0; i < extra_.size(); ++i) {
    PutBig16(bytes + 2 * i, static_cast<uint32_t>(static_cast<int64_t>(extra_[i])));
  }
  bytes[size - 2] = kEndOfValues;
  SealBlock(bytes, size);
  return true;
}

void QDKvtFile::ReadExtra(const uint8_t* bytes, int size) {
  if (size < 2 || size % 2 != 0 || !IsSoundBlock(bytes, size)) return;
  for (int i = 0; i < size / 2 - 1; ++i) extra_.push_back(GetBig16(bytes + 2 * i));
}
