#include "driversupport/transactions/modbus_transaction.h"

#include <algorithm>
#include <cstring>

#include "tools/crc16.h"

namespace {

constexpr int kData = 3;  // data of a reply follow station, function and byte count
constexpr int kCrcSize = 2;
constexpr int kExceptionLength = 5;
constexpr BYTE kExceptionBit = 0x80;
constexpr int kReadCoils = 1, kLastReading = 4, kReadFileRecord = 20;  // functions

// In front of every Modbus/TCP frame: transaction, protocol and length, two bytes each. The length
// counts what follows, from the station on.
constexpr int kTcpHeader = 6;
constexpr int kTcpLengthAt = 4;
constexpr int kAcknowledge = 5;
constexpr int kDeviceBusy = 6;

int Word(const BYTE* at) { return at[0] << 8 | at[1]; }

}  // namespace

// Writes a request into the frame buffer and closes it with its CRC.
class QDModBusTransaction::Writer {
 public:
  Writer(QDModBusTransaction& owner, int station, int function) : owner_(owner) {
    owner_.Reset();
    owner_.station_ = station & 0xFF;
    owner_.function_ = function;
    Byte(station).Byte(function);
  }
  Writer& Byte(int value) {
    return Bytes(1, [value](int) { return value; });
  }
  Writer& Word(int value) { return Byte(value >> 8).Byte(value); }
  Writer& Copy(const BYTE* data, int n) {
    return Bytes(n, [data](int i) { return data[i]; });
  }
  // False, and the transaction idle, when the request did not fit.
  bool Close() {
    if (fits_) Word(ComputeCrc(owner_.frame_.data(), length_));
    if (!fits_) return false;
    owner_.request_length_ = length_;
    owner_.state_ = kBusy;
    // The reply to a command repeats this many bytes of it.
    constexpr int kRepeated = 6;
    owner_.reply_head_.assign(owner_.frame_.begin(), owner_.frame_.begin() + kRepeated);
    return true;
  }

 private:
  template <typename Value>
  Writer& Bytes(int n, Value value) {
    fits_ = fits_ && n >= 0 && n <= static_cast<int>(owner_.frame_.size()) - length_;
    for (int i = 0; fits_ && i < n; ++i) {
      owner_.frame_[length_++] = static_cast<BYTE>(value(i));
    }
    return *this;
  }

  QDModBusTransaction& owner_;
  int length_ = 0;
  bool fits_ = true;
};

int QDModBusTransaction::ComputeCrc(const BYTE* bytes, int n) {
  QDCRC16 crc;
  crc.Add(bytes, n);
  return crc.Value();
}

void QDModBusTransaction::Reset() {
  Clear();
  skipped_ = 0;
  count_ = 0;
  found_busy_ = false;
}

void QDModBusTransaction::Expect(int start, int reply_length) {
  start_ = start;
  expected_length_ = reply_length;
}

// The reply tells the number of its bytes.
void QDModBusTransaction::ExpectReading(int start, int count, int bytes) {
  Expect(start, kData + bytes + kCrcSize);
  count_ = count;
  reply_head_.resize(2);
  reply_head_ += static_cast<char>(bytes);
}

void QDModBusTransaction::ReadRegisters(int station, int start, int count, int function) {
  Writer(*this, station, function).Word(start).Word(count).Close();
  ExpectReading(start, count, 2 * count);
}

void QDModBusTransaction::WriteRegisters(int station, int start, int count, const BYTE* data,
                                         int function) {
  Writer request(*this, station, function);
  request.Word(start);
  if (function == 16) request.Word(count).Byte(2 * count);
  request.Copy(data, 2 * count).Close();
  Expect(start, 8);
}

void QDModBusTransaction::ReadCoils(int station, int start, int count) {
  Writer(*this, station, kReadCoils).Word(start).Word(count).Close();
  ExpectReading(start, count, (count + 7) / 8);
}

bool QDModBusTransaction::AskForMore(int registers) {
  constexpr int kMostRegisters = 125, kMostCoils = 2000;
  const bool coils = function_ == kReadCoils;
  const int wanted = count_, count = wanted + registers * (coils ? 8 : 1);
  if (wanted == 0 || (registers > 0 && count > (coils ? kMostCoils : kMostRegisters))) return false;
  coils ? ReadCoils(station_, start_, count) : ReadRegisters(station_, start_, count, function_);
  count_ = wanted;
  return true;
}

void QDModBusTransaction::WriteCoil(int station, int address, bool on, int function) {
  Writer(*this, station, function).Word(address).Word(on ? 0xFF00 : 0).Close();
  expected_length_ = 8;
}

void QDModBusTransaction::WriteSingleRegister(int station, int address, int value, int function) {
  Writer(*this, station, function).Word(address).Word(value).Close();
  expected_length_ = 8;
}

void QDModBusTransaction::ReadFileRecord(int station, int file, int record, int length) {
  constexpr int kBytesThatFollow = 7;
  constexpr int kReferenceType = 6;
  Writer(*this, station, kReadFileRecord)
      .Byte(kBytesThatFollow)
      .Byte(kReferenceType)
      .Word(file)
      .Word(record)
      .Word(length)
      .Close();
  Expect(record, 2 * length + 7);
  reply_head_.resize(2);
}

WORD QDModBusTransaction::RegisterValue(int address) const {
  return static_cast<WORD>(Word(&frame_[kData + 2 * (address - start_)]));
}

WORD QDModBusTransaction::SwappedRegisterValue(int address) const {
  const WORD value = RegisterValue(address);
  return static_cast<WORD>(value << 8 | value >> 8);
}

BYTE QDModBusTransaction::ByteValue(int index) const { return frame_[kData + index - start_]; }

bool QDModBusTransaction::BitValue(int bit) const {
  const int offset = bit - start_;
  return frame_[kData + offset / 8] & (0x80 >> offset % 8);
}

bool QDModBusTransaction::CoilValue(int bit) const {
  const int offset = bit - start_;
  return frame_[kData + offset / 8] & (1 << offset % 8);
}

int QDModBusTransaction::BitsValue(int bit, int n) const {
  int value = 0;
  for (int i = 0; i < n; ++i) value = value << 1 | BitValue(bit + i);
  return value;
}

int QDModBusTransaction::ExceptionCode() const {
  if (state_ == kTimeout && found_busy_) return kDeviceBusy;
  return state_ == kException && received_ > 2 ? frame_[2] : 0;
}

bool QDModBusTransaction::FitsRequest() const {
  return std::memcmp(frame_.data(), reply_head_.data(), reply_head_.size()) == 0;
}

// Of the frame that has begun, which may be the reply to another request.
int QDModBusTransaction::FrameLength() const {
  constexpr int kCommandLength = 8;
  const int function = frame_[1];
  if (function & kExceptionBit) return kExceptionLength;
  if (FitsRequest()) return expected_length_;
  const bool tells_length = function <= kLastReading || function == kReadFileRecord;
  return tells_length ? kData + frame_[2] + kCrcSize : kCommandLength;
}

bool QDModBusTransaction::IsRefused() const {
  constexpr int kLastRefusal = 3;
  return state_ == kException && frame_[2] >= 1 && frame_[2] <= kLastRefusal;
}

// Drops the replies to other requests that come before its own.
void QDModBusTransaction::Receive(const BYTE* bytes, int n) {
  Append(bytes, n);
  while (received_ >= kExceptionLength && received_ >= FrameLength()) {
    const int length = FrameLength(), crc_at = length - kCrcSize;
    const bool refused = frame_[0] == station_ && frame_[1] == (function_ | kExceptionBit);
    const bool damaged = ComputeCrc(frame_.data(), crc_at) != Word(&frame_[crc_at]);
    if (damaged || refused || FitsRequest()) {
      received_ = length;  // what follows belongs to no reply
      state_ = damaged ? kBadChecksum : refused ? kException : kComplete;
      return;
    }
    std::copy(frame_.begin() + length, frame_.begin() + received_, frame_.begin());
    received_ -= length;
  }
}

int QDModBusTransaction::ReceiveTCP(WORD transaction_id, const BYTE* bytes, int n) {
  const BYTE* const end = bytes + n;
  while (state_ == kBusy && bytes != end) {
    const int left = static_cast<int>(end - bytes);
    if (skipped_ > 0) {
      const int dropped = std::min(skipped_, left);
      skipped_ -= dropped;
      bytes += dropped;
      continue;
    }
    // Never more than the frame that has begun: what follows may be another one.
    const int frame_length =
        received_ < kTcpHeader ? kTcpHeader : kTcpHeader + Word(&frame_[kTcpLengthAt]);
    const int taken = std::min(frame_length - received_, left);
    Append(bytes, taken);
    bytes += taken;
    if (received_ < frame_length) return 0;
    if (const int patience = TakeTcpFrame(transaction_id)) return patience;
  }
  return 0;
}

// Judges what is in the buffer: a header, or a whole frame that begins with one.
int QDModBusTransaction::TakeTcpFrame(WORD transaction_id) {
  const int length = Word(&frame_[kTcpLengthAt]);
  if (received_ == kTcpHeader) {
    // A late reply to an earlier request, or one that cannot be a reply: the next frame may be
    // ours.
    const bool possible = length >= 2 && length + kTcpHeader <= static_cast<int>(frame_.size());
    if (!possible || Word(frame_.data()) != transaction_id) {
      skipped_ = length;
      received_ = 0;
    }
    return 0;
  }
  std::copy(frame_.begin() + kTcpHeader, frame_.begin() + received_, frame_.begin());
  received_ -= kTcpHeader;
  const bool exception = frame_[1] & kExceptionBit;
  if (frame_[0] != station_) {
    state_ = kError;
  } else if (exception) {
    const int code = received_ > 2 ? frame_[2] : 0;
    if (code == kAcknowledge || code == kDeviceBusy) {
      received_ = 0;
      found_busy_ = code == kDeviceBusy;
      return code;
    }
    state_ = kException;
  } else {
    // A shorter reply would be read together with what stood in the buffer before.
    const bool whole = received_ == expected_length_ - kCrcSize;
    state_ = whole && FitsRequest() ? kComplete : kError;
  }
  return 0;
}
