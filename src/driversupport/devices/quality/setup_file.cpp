#include "driversupport/devices/quality/setup_file.h"

#include "driversupport/devices/quality/analyser_station.h"
#include "platform/system/text/text.h"
#include "support/data_bytes.h"

namespace {

constexpr char kName[] = "STD-PROG.SET";

// The list has two more bytes for each entry that the header gives it room for.
constexpr size_t kBlockSizes[] = {154, 4, 200, 4, 2, 2, 14};
constexpr int kCapacityAt = 28;
constexpr int kFormatAt = 16, kFormatWidth = 6, kOldestFormat = 22;
// Each of them is 1 in a file that we have programmed.
constexpr int kMarks[] = {144, 145, 146, 147};

// Bytes of the header that end in a check byte. The first range is the analyser's own.
struct Range {
  size_t first, size;
};
constexpr Range kIdentityRange = {0, 26};
constexpr Range kSettingRanges[] = {{32, 36}, {68, 38}, {106, 48}};

// The words of a list of recorded variables: the type, and the storage code.
class Words {
 public:
  void Add(uint16_t first, int count = 1) {
    for (int i = 0; i < count; ++i) words_.push_back(static_cast<uint16_t>(first + i));
  }
  // Of three phases: the fundamental in 32 bits, the others in 16.
  void AddHarmonics(uint16_t first_code, int orders) {
    for (int phase = 0; phase < 3 && orders > 0; ++phase) {
      const auto code = static_cast<uint16_t>(first_code + 50 * phase);
      Add(code);
      Add(0x4000 + code + 1, orders - 1);
    }
  }
  std::vector<uint16_t> AtMost(size_t count) {
    words_.resize(std::min(count, words_.size()));
    return std::move(words_);
  }

 private:
  std::vector<uint16_t> words_;
};

void AddVoltages(Words& list, const AnalyserOptions& options, bool star) {
  list.Add(star ? 0x0004 : 0x0000, 3);
  list.Add(0x002C);     // frequency
  list.Add(0x4034, 3);  // distortion
  if (options.flicker) list.Add(0x003F, 3);
  list.Add(0x216E);                           // what happened in the period
  if (options.flicker) list.Add(0x4323, 12);  // counts of half cycles
  if (options.voltage_unbalance) list.Add(0x0320, 3);
  if (options.wave_form) list.Add(0xE000, 3);
  if (options.neutral_voltage) list.Add(0x03F7);
  list.AddHarmonics(500, options.max_harmonic);
}

void AddCurrents(Words& list, const AnalyserOptions& options) {
  list.Add(0x0008, 3);
  // Active, inductive and capacitive power and its factor, consumed and generated.
  for (const uint16_t power : {0x000C, 0x0014, 0x001C, 0x0024}) list.Add(power, 6);
  list.Add(0x002D);     // apparent power
  list.Add(0x43F4, 3);  // distortion
  if (!options.energy_file) list.Add(0x802E, 6);
  if (options.neutral_current) list.Add(0x003B);
  if (options.wave_form) list.Add(0xE003, 3);
  if (options.current_unbalance) list.Add(0x0386, 3);
  list.AddHarmonics(650, options.max_harmonic);
}

}  // namespace

bool QDJandorSetupFile::FromBytes(std::string_view file) {
  blocks_ = {};
  status_ = Parse(file);
  if (!IsValid()) blocks_ = {};
  return IsValid();
}

int QDJandorSetupFile::Parse(std::string_view file) {
  const int last = model_ == kKestrom ? kWindFarm : kDigitalInputs;
  for (int block = kHeader; block <= last; ++block) {
    if (file.empty() && block > kList && block <= kDigitalInputs) break;
    const size_t size =
        kBlockSizes[block] + (block == kList ? 2 * ReadSetupInteger(kHeader, kCapacityAt) : 0);
    if (file.size() < size) return kBadFile;
    blocks_[block].assign(file.begin(), file.begin() + size);
    file.remove_prefix(size);
    if (block == kHeader) {
      if (const int status = CheckHeader(); status != kValid) return status;
    } else if (!IsSoundBlock(blocks_[block].data(), size)) {
      return kDamaged;
    }
  }
  blocks_.back().assign(file.begin(), file.end());
  return kValid;
}

int QDJandorSetupFile::CheckHeader() const {
  const auto is_sound = [this](const Range& range) {
    return IsSoundBlock(&blocks_[kHeader][range.first], range.size);
  };
  if (!is_sound(kIdentityRange)) return kDamaged;
  // Older formats have their ranges elsewhere.
  if (ReadInt(ReadSetupString(kHeader, kFormatAt, kFormatWidth).c_str()) < kOldestFormat) {
    return kOldFormat;
  }
  return std::ranges::all_of(kSettingRanges, is_sound) ? kValid : kDamaged;
}

std::string QDJandorSetupFile::Bytes() const {
  auto blocks = blocks_;
  if (HasBlock(kHeader)) {
    for (const Range& range : kSettingRanges) SealBlock(&blocks[kHeader][range.first], range.size);
  }
  for (const Block block : {kList, kZab, kDigitalInputs, kWindFarm}) {
    if (HasBlock(block)) SealBlock(blocks[block].data(), blocks[block].size());
  }
  std::string file;
  for (const std::vector<uint8_t>& block : blocks) file.append(block.begin(), block.end());
  return file;
}

bool QDJandorSetupFile::Read(AnalyserStation& analyser) {
  status_ = kNoTransfer;
  if (!analyser.Announce(std::string("SZC") + kName)) return false;
  std::string file;
  return analyser.ReceiveFile(file) != TransferResult::kCancelled && FromBytes(file);
}

bool QDJandorSetupFile::Write(AnalyserStation& analyser) {
  const TemporaryImage file(Bytes());
  if (!HasBlock(kHeader) || !file.IsWritten()) {
    status_ = kBadFile;
  } else if (!analyser.Announce(std::string("RZC") + kName) ||
             analyser.SendFile(file.Path(), kName) != TransferResult::kDone) {
    status_ = kNoTransfer;
  } else {
    status_ = analyser.ApplySetup() ? kValid : kBadFile;
  }
  return IsValid();
}

std::vector<uint16_t> QDJandorSetupFile::RecordingList(const AnalyserOptions& options) const {
  Words list;
  list.Add(0x0139);  // the date
  AddVoltages(list, options, Connection() != 0);
  if (options.currents) AddCurrents(list, options);
  if (const int inputs = options.multi_flicker ? DigitalInputs() : 0; inputs > 0) {
    list.Add(0x0389, 3 * inputs);
    list.Add(0x23C5, (inputs + 7) / 8);  // the inputs themselves, a bit each
  }
  return list.AtMost(ReadSetupInteger(kHeader, kCapacityAt));
}

int QDJandorSetupFile::GetDriverMaxVariables(const AnalyserOptions& options) const {
  return static_cast<int>(RecordingList(options).size());
}

bool QDJandorSetupFile::CheckValidFile(const AnalyserOptions& options) const {
  return std::ranges::all_of(kMarks, [this](int at) { return ReadSetupByte(kHeader, at) == 1; }) &&
         ReadSetupInteger(kList, 0) == GetDriverMaxVariables(options);
}

void QDJandorSetupFile::CreateValidFile(const AnalyserOptions& options) {
  for (const int at : kMarks) WriteSetupByte(kHeader, at, 1);
  std::ranges::fill(blocks_[kList], 0);
  const std::vector<uint16_t> words = RecordingList(options);
  int at = 0;
  WriteSetupInteger(kList, at, static_cast<int>(words.size()));
  for (const uint16_t word : words) WriteSetupInteger(kList, at += 2, word);
}

bool QDJandorSetupFile::Has(Block block, int position, int width) const {
  return position >= 0 && width > 0 && position + width <= std::ssize(blocks_[block]);
}

int QDJandorSetupFile::ReadSetupLong(Block block, int position) const {
  return Has(block, position, 4) ? static_cast<int32_t>(GetBig32(&blocks_[block][position])) : 0;
}
void QDJandorSetupFile::WriteSetupLong(Block block, int position, int value) {
  if (Has(block, position, 4)) PutBig32(&blocks_[block][position], value);
}

int QDJandorSetupFile::ReadSetupInteger(Block block, int position) const {
  return Has(block, position, 2) ? GetBig16(&blocks_[block][position]) : 0;
}
void QDJandorSetupFile::WriteSetupInteger(Block block, int position, int value) {
  if (Has(block, position, 2)) PutBig16(&blocks_[block][position], value);
}

int QDJandorSetupFile::ReadSetupByte(Block block, int position) const {
  return Has(block, position, 1) ? blocks_[block][position] : 0;
}
void QDJandorSetupFile::WriteSetupByte(Block block, int position, int value) {
  if (Has(block, position, 1)) blocks_[block][position] = static_cast<uint8_t>(value);
}

std::string QDJandorSetupFile::ReadSetupString(Block block, int position, int width) const {
  if (!Has(block, position, width)) return {};
  const auto first = blocks_[block].begin() + position;
  return {first, std::find(first, first + width, 0)};
}
void QDJandorSetupFile::WriteSetupString(Block block, int position, int width,
                                         std::string_view text) {
  if (!Has(block, position, width)) return;
  std::string field(text);
  field.resize(width, ' ');
  std::ranges::copy(field, blocks_[block].begin() + position);
}

int QDJandorSetupFile::DigitalInputs() const {
  return std::min(ReadSetupByte(kDigitalInputs, 0), kMostDigitalInputs);
}
