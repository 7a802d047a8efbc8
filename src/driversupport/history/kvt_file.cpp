#include "driversupport/history/kvt_file.h"

#include "driversupport/history/std_file.h"

namespace {

constexpr uint16_t kContract = 3000;
constexpr uint16_t kTariff = 3001;
constexpr uint16_t kEndDate = 3020;  // only closures have it

// The bytes of these extra values are laid out like those of a block of voltages.
using ExtraBlock = QDStdFile::QDStdExtraValueVoltage;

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
  ExtraBlock block;
  for (const double value : extra_) {
    block.Values.push_back(static_cast<uint16_t>(static_cast<int64_t>(value)));
  }
  return block.ToBytes(bytes, size);
}

void QDKvtFile::ReadExtra(const uint8_t* bytes, int size) {
  ExtraBlock block;
  if (block.FromBytes(bytes, size)) extra_.assign(block.Values.begin(), block.Values.end());
}
