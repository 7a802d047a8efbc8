#include "driversupport/transactions/zmodem_transaction.h"

#include <algorithm>
#include <cstdio>
#include <sstream>
#include <string>
#include <string_view>

#include "platform/system/storage/files.h"

namespace {

constexpr BYTE kPad = '*';
constexpr BYTE kEscape = 0x18;  // also "cancel", five in a row
constexpr BYTE kXon = 0x11;
constexpr BYTE kXoff = 0x13;
constexpr BYTE kEscapeBit = 0x40;
constexpr int kCancels = 5;

// Ends of a data subpacket.
constexpr BYTE kHeaderFollows = 'h';
constexpr BYTE kGoesOn = 'i';
constexpr BYTE kGoesOnIfAnswered = 'j';
constexpr BYTE kWaits = 'k';

constexpr size_t kHeaderSize = 5;  // the type and four bytes
constexpr size_t kHexHeaderSize = 2 * kHeaderSize + 4;
constexpr size_t kLineEnd = 2;
constexpr size_t kMostData = 2048;
constexpr size_t kMostSent = 1024;
constexpr std::string_view kDigits = "0123456789abcdef";
// What the 32-bit sum gives of bytes with their own sum behind them.
constexpr DWORD kGoodCrc32 = 0xDEBB20E3;

WORD Crc16(WORD crc, BYTE byte) {
  crc ^= static_cast<WORD>(byte << 8);
  for (int bit = 0; bit < 8; ++bit) {
    crc = static_cast<WORD>(crc & 0x8000 ? crc << 1 ^ 0x1021 : crc << 1);
  }
  return crc;
}
template <typename Bytes>
WORD Crc16(const Bytes& bytes, WORD crc = 0) {
  for (const BYTE byte : bytes) crc = Crc16(crc, byte);
  return crc;
}

template <typename Bytes>
DWORD Crc32(const Bytes& bytes, DWORD crc) {
  for (const BYTE byte : bytes) {
    crc ^= byte;
    for (int bit = 0; bit < 8; ++bit) crc = crc & 1 ? crc >> 1 ^ 0xEDB88320u : crc >> 1;
  }
  return crc;
}

bool MustBeEscaped(BYTE byte) {
  switch (byte & 0x7F) {
    case 0x0D:
    case 0x10:
    case kXon:
    case kXoff:
      return true;
    default:
      return byte == kEscape;
  }
}

int Position(const std::vector<BYTE>& header) {
  return static_cast<int>(header[1] | header[2] << 8 | header[3] << 16 |
                          static_cast<DWORD>(header[4]) << 24);
}

}  // namespace

void QDZModemTransaction::Begin(Step step) {
  request_.clear();
  data_.clear();
  surplus_.clear();
  last_ = {};
  cancels_ = 0;
  in_place_ = true;
  is_file_info_ = false;
  BeginPart(step);
  reply_ = kBadFrame;
  state_ = kBusy;
  pending_ = 1;
}

void QDZModemTransaction::Restart(bool data_goes_on) {
  const std::vector<BYTE> already_here = std::exchange(surplus_, {});
  Begin(data_goes_on ? kSubpacket : kEcho);
  Receive(already_here.data(), static_cast<int>(already_here.size()));
}

void QDZModemTransaction::BuildHexHeader(int type, BYTE b0, BYTE b1, BYTE b2, BYTE b3) {
  Begin(kHeaderStart);
  AddHexHeader(type, {b0, b1, b2, b3});
}

void QDZModemTransaction::BuildHexHeaderData(int type, BYTE b0, BYTE b1, BYTE b2, BYTE b3) {
  Begin(kOver);
  AddHexHeader(type, {b0, b1, b2, b3});
}

void QDZModemTransaction::BuildReceiveInit() {
  Begin(kSubpacket);
  AddHexHeader(kZACK, {});
}

void QDZModemTransaction::BuildSendRequest() {
  Begin(kHeaderStart);
  request_ = {'r', 'z', '\r'};
  AddHexHeader(kZRQINIT, {});
  end_sent_ = false;
}

void QDZModemTransaction::BuildFileHeader(const char* name, int size) {
  Begin(kHeaderStart);
  AddBinaryHeader(kZFILE, 0);
  std::string info(name);
  info += '\0';
  info += std::to_string(size);
  info += '\0';
  AddSubpacket({info.begin(), info.end()}, kWaits);
}

bool QDZModemTransaction::BuildDataFrame(int file) {
  Begin(kHeaderStart);
  std::vector<BYTE> data(kMostSent);
  const int64_t length = _filelength(file);
  const int64_t read =
      _lseek(file, offset_, SEEK_SET) < 0 ? -1 : _read(file, data.data(), data.size());
  if (length < 0 || read < 0) {
    state_ = kIdle;
    return false;
  }
  AddBinaryHeader(kZDATA, offset_);
  const auto limit = std::min(kMostSent, static_cast<size_t>(std::max(0, receiver_size_ - 20)));
  size_t sent = 0;
  size_t frame_size = request_.size();
  // At least one byte, however small the receiver says it is: the transfer must come to an end.
  while (sent < static_cast<size_t>(read) && (sent == 0 || frame_size < limit)) {
    frame_size += MustBeEscaped(data[sent++]) ? 2 : 1;
  }
  data.resize(sent);
  offset_ += static_cast<int>(sent);
  end_sent_ = offset_ >= length;
  AddSubpacket(data, end_sent_ ? kHeaderFollows : kWaits);
  if (end_sent_) AddBinaryHeader(kZEOF, offset_);
  return true;
}

void QDZModemTransaction::BuildOverAndOut() {
  Begin(kHeaderStart);
  request_ = {'O', 'O'};
  pending_ = 0;
}

void QDZModemTransaction::BuildAbort() {
  Begin(kHeaderStart);
  request_.assign(8, kEscape);
  request_.insert(request_.end(), 10, '\b');
  request_.push_back(0);
  pending_ = 0;
}

void QDZModemTransaction::SetState(int state) {
  BuildAbort();
  state_ = state;
}

void QDZModemTransaction::AddHexHeader(int type, const std::array<BYTE, 4>& content) {
  const std::array<BYTE, kHeaderSize> header{static_cast<BYTE>(type), content[0], content[1],
                                             content[2], content[3]};
  const WORD crc = Crc16(header);
  const auto add = [this](BYTE byte) {
    request_.push_back(kDigits[byte >> 4]);
    request_.push_back(kDigits[byte & 0x0F]);
  };
  request_.insert(request_.end(), {kPad, kPad, kEscape, 'B'});
  for (const BYTE byte : header) add(byte);
  add(static_cast<BYTE>(crc >> 8));
  add(static_cast<BYTE>(crc));
  request_.insert(request_.end(), {'\r', 0x8A});
  if (type != kZFIN && type != kZACK) request_.push_back(kXon);
}

void QDZModemTransaction::AddEscaped(BYTE byte) {
  if (!MustBeEscaped(byte)) return request_.push_back(byte);
  request_.push_back(kEscape);
  request_.push_back(byte ^ kEscapeBit);
}

void QDZModemTransaction::AddBinaryHeader(int type, int position) {
  std::array<BYTE, kHeaderSize> header{static_cast<BYTE>(type)};
  for (int i = 0; i < 4; ++i) header[1 + i] = static_cast<BYTE>(position >> 8 * i);
  const WORD crc = Crc16(header);
  request_.insert(request_.end(), {kPad, kEscape, 'A'});
  for (const BYTE byte : header) AddEscaped(byte);
  AddEscaped(static_cast<BYTE>(crc >> 8));
  AddEscaped(static_cast<BYTE>(crc));
}

void QDZModemTransaction::AddSubpacket(const std::vector<BYTE>& data, BYTE end) {
  const WORD crc = Crc16(Crc16(data), end);
  for (const BYTE byte : data) AddEscaped(byte);
  request_.insert(request_.end(), {kEscape, end});
  AddEscaped(static_cast<BYTE>(crc >> 8));
  AddEscaped(static_cast<BYTE>(crc));
  if (end == kWaits) request_.push_back(kXon);
}

void QDZModemTransaction::BeginPart(Step step) {
  step_ = step;
  part_.clear();
  escaped_ = false;
}

void QDZModemTransaction::Complete(Reply reply) {
  reply_ = reply;
  state_ = kComplete;
}

void QDZModemTransaction::Receive(const BYTE* bytes, int n) {
  const BYTE* const end = bytes + n;
  while (bytes != end && state_ == kBusy) Take(*bytes++);
  // A sender that does not wait has already begun the next data.
  surplus_.assign(bytes, end);
}

void QDZModemTransaction::Take(BYTE byte) {
  last_ = {last_[1], last_[2], byte};
  cancels_ = byte == kEscape ? cancels_ + 1 : 0;
  if (cancels_ == kCancels) return Complete(kCancelled);

  switch (step_) {
    case kEcho:
      if (last_ == std::array<BYTE, 3>{'r', 'z', '\r'}) BeginPart(kHeaderStart);
      return;
    case kOver:
      if (last_[1] == 'O' && last_[2] == 'O') Complete(kFinished);
      return;
    case kHeaderStart:
      return FindHeader();
    default:
      break;
  }
  if (byte == kXon || byte == kXoff) return;
  if (step_ == kHexHeader) {
    part_.push_back(byte);
    if (part_.size() == kHexHeaderSize + kLineEnd) TakeHexHeader();
    return;
  }
  if (byte == kEscape) {
    escaped_ = true;
    return;
  }
  const bool ends = escaped_ && step_ == kSubpacket && byte >= kHeaderFollows && byte <= kWaits;
  if (ends) BeginPart(kSubpacketCrc);
  if (escaped_) byte ^= kEscapeBit;
  escaped_ = false;
  if (step_ == kSubpacket) {
    data_.push_back(byte);
    if (data_.size() > kMostData) Complete(kBadFrame);
    return;
  }
  part_.push_back(byte);
  if (step_ == kBinaryHeader && part_.size() == kHeaderSize + CrcSize()) TakeBinaryHeader();
  if (step_ == kSubpacketCrc && part_.size() == 1 + CrcSize()) TakeSubpacket();
}

void QDZModemTransaction::FindHeader() {
  if (last_[0] != kPad || last_[1] != kEscape) return;
  if (last_[2] == 'B') BeginPart(kHexHeader);
  if (last_[2] != 'A' && last_[2] != 'C') return;
  crc32_ = last_[2] == 'C';
  BeginPart(kBinaryHeader);
}

bool QDZModemTransaction::CrcIsGood() const {
  if (crc32_) return Crc32(part_, Crc32(data_, 0xFFFFFFFF)) == kGoodCrc32;
  return Crc16(part_, Crc16(data_)) == 0;
}

void QDZModemTransaction::TakeHexHeader() {
  std::vector<BYTE> header;
  for (size_t i = 0; i < kHexHeaderSize; i += 2) {
    const size_t high = kDigits.find(static_cast<char>(part_[i]));
    const size_t low = kDigits.find(static_cast<char>(part_[i + 1]));
    if (high == kDigits.npos || low == kDigits.npos) return Complete(kBadFrame);
    header.push_back(static_cast<BYTE>(high << 4 | low));
  }
  if (Crc16(header) != 0) return Complete(kBadFrame);
  switch (header[0]) {
    case kZRQINIT:
      return Complete(kRequestToReceive);
    case kZRINIT:
      if (end_sent_) return Complete(kReadyAgain);
      receiver_size_ = header[3] | header[4] << 8;
      if (receiver_size_ == 0) receiver_size_ = kMostSent;
      return Complete(kAccepted);
    case kZFIN:
      return Complete(kFinished);
    case kZRPOS:
    case kZDATA:
      offset_ = Position(header);
      return Complete(kAccepted);
    case kZCAN:
      return Complete(kCancelled);
    default:
      return Complete(kBadFrame);
  }
}

void QDZModemTransaction::TakeBinaryHeader() {
  const std::vector<BYTE> header = std::exchange(part_, {});
  const bool good = crc32_ ? Crc32(header, 0xFFFFFFFF) == kGoodCrc32 : Crc16(header) == 0;
  if (!good) return Complete(kBadFrame);
  const int position = Position(header);
  switch (header[0]) {
    case kZFILE:
      is_file_info_ = true;
      return BeginPart(kSubpacket);
    case kZDATA:
      in_place_ = position == offset_;
      return BeginPart(kSubpacket);
    case kZFIN:
      return Complete(kFinished);
    case kZEOF: {
      const int end = offset_ + static_cast<int>(data_.size());
      return Complete(position == end ? kEndOfFile : kBadFrame);
    }
    default:
      return Complete(kBadFrame);
  }
}

void QDZModemTransaction::TakeSubpacket() {
  const BYTE end = part_[0];
  if (!CrcIsGood() || !in_place_) return Complete(kBadFrame);
  if (is_file_info_) return Complete(end == kWaits && ReadFileInfo() ? kAccepted : kBadFrame);
  switch (end) {
    case kHeaderFollows:
      return BeginPart(kHeaderStart);
    case kGoesOn:
      return Complete(kDataGoesOn);
    case kGoesOnIfAnswered:
      return Complete(kDataIfAnswered);
    default:
      return Complete(kAccepted);
  }
}

// A name, a zero, and numbers of which the first is the file's size.
bool QDZModemTransaction::ReadFileInfo() {
  const auto name_end = std::find(data_.begin(), data_.end(), 0);
  if (name_end == data_.end()) return false;
  const auto numbers_end = std::find(name_end + 1, data_.end(), 0);
  std::istringstream numbers(std::string(name_end + 1, numbers_end));
  file_info_ = {};
  for (double& number : file_info_) {
    if (!(numbers >> number)) break;
  }
  // A size that no file here can have, or none at all, is not believed.
  file_info_[0] = std::clamp(file_info_[0], 0.0, double{INT32_MAX});
  data_.clear();
  return is_offered_ = true;
}
