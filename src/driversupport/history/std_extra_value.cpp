#include "driversupport/history/std_file.h"
#include "support/data_bytes.h"

namespace {

using Voltage = QDStdFile::QDStdExtraValueVoltage;
using Waves = QDStdFile::QDStdExtraValueSamples;

// Ends the numbers of a voltage block, before its check byte.
constexpr uint8_t kEndOfVoltages = 0x1E;

// The head of a sample block for that many channels, with its check byte.
constexpr size_t HeadSize(size_t channels) { return 20 + 2 * channels; }
// A channel's samples, a zero and a check byte.
constexpr size_t ChannelSize(size_t samples) { return 2 * samples + 2; }

// What stands between the channels' keys and the head's end, from there on.
enum Field {
  kPreTrigger = 0,
  kSamplesPerChannel = 2,
  kRecorded = 6,
  kPreTriggerBound = 8,
  kValidSamples = 10,
  kRecordedBound = 14,
};

uint32_t Tenths(double value) { return static_cast<uint32_t>(static_cast<int64_t>(value * 10)); }

}  // namespace

bool Voltage::FromBytes(const uint8_t* bytes, int length) {
  if (length < 2 || length % 2 != 0 || !IsSoundBlock(bytes, length)) return false;
  Values.resize(length / 2 - 1);
  for (size_t i = 0; i < Values.size(); ++i) Values[i] = GetBig16(bytes + 2 * i);
  return true;
}

bool Voltage::ToBytes(uint8_t* bytes, int length) const {
  if (length != Size()) return false;
  for (size_t i = 0; i < Values.size(); ++i) PutBig16(bytes + 2 * i, Values[i]);
  bytes[length - 2] = kEndOfVoltages;
  SealBlock(bytes, length);
  return true;
}

std::unique_ptr<QDStdFile::QDStdExtraValue> Voltage::Copy() const {
  return std::make_unique<Voltage>(*this);
}

int Waves::Size() const {
  const size_t count = Channels.size();
  return static_cast<int>(HeadSize(count) + count * ChannelSize(SamplesPerChannel));
}

bool Waves::FromBytes(const uint8_t* bytes, int length) {
  constexpr size_t kMostChannels = 6;
  const size_t size = static_cast<size_t>(length);
  const size_t count = length >= 2 ? GetBig16(bytes) : 0;
  if (count < 1 || count > kMostChannels || size < HeadSize(count) ||
      !IsSoundBlock(bytes, HeadSize(count))) {
    return false;
  }
  const uint8_t* fields = bytes + 2 + 2 * count;
  const size_t stored = GetBig32(fields + kSamplesPerChannel);
  const uint32_t valid = GetBig32(fields + kValidSamples);
  if (valid > stored || size != HeadSize(count) + count * ChannelSize(stored)) return false;

  PreTriggerBound = GetBig16(fields + kPreTriggerBound) / 10.0;
  PreTrigger = std::min(GetBig16(fields + kPreTrigger) / 10.0, PreTriggerBound);
  RecordedBound = GetBig16(fields + kRecordedBound) / 10.0;
  Recorded = std::min(GetBig16(fields + kRecorded) / 10.0, RecordedBound);
  SamplesPerChannel = ValidSamples = valid;
  Channels.assign(count, {});
  const uint8_t* samples = bytes + HeadSize(count);
  for (size_t i = 0; i < count; ++i) {
    Channels[i].key = GetBig16(bytes + 2 + 2 * i);
    Channels[i].samples.resize(valid);
    for (uint32_t s = 0; s < valid; ++s) {
      Channels[i].samples[s] = static_cast<int16_t>(GetBig16(samples + 2 * s));
    }
    samples += ChannelSize(stored);
  }
  return true;
}

bool Waves::ToBytes(uint8_t* bytes, int length) const {
  const size_t count = Channels.size();
  if (length != Size() || ValidSamples > SamplesPerChannel) return false;
  std::fill_n(bytes, length, 0);
  PutBig16(bytes, static_cast<uint32_t>(count));
  uint8_t* fields = bytes + 2 + 2 * count;
  PutBig16(fields + kPreTrigger, Tenths(PreTrigger));
  PutBig32(fields + kSamplesPerChannel, SamplesPerChannel);
  PutBig16(fields + kRecorded, Tenths(Recorded));
  PutBig16(fields + kPreTriggerBound, Tenths(PreTriggerBound));
  PutBig32(fields + kValidSamples, ValidSamples);
  PutBig16(fields + kRecordedBound, Tenths(RecordedBound));
  uint8_t* samples = bytes + HeadSize(count);
  for (size_t i = 0; i < count; ++i) {
    PutBig16(bytes + 2 + 2 * i, Channels[i].key);
    const size_t present = std::min<size_t>(SamplesPerChannel, Channels[i].samples.size());
    for (size_t s = 0; s < present; ++s) {
      PutBig16(samples + 2 * s, static_cast<uint16_t>(Channels[i].samples[s]));
    }
    SealBlock(samples, ChannelSize(SamplesPerChannel));
    samples += ChannelSize(SamplesPerChannel);
  }
  SealBlock(bytes, HeadSize(count));
  return true;
}

std::unique_ptr<QDStdFile::QDStdExtraValue> Waves::Copy() const {
  return std::make_unique<Waves>(*this);
}

const std::vector<int16_t>* Waves::Samples(int key) const {
  for (const Channel& channel : Channels) {
    if (channel.key == key) return &channel.samples;
  }
  return nullptr;
}
