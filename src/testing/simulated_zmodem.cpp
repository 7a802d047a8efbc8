#include "testing/simulated_zmodem.h"

#include <cstdint>
#include <cstdio>
#include <string_view>
#include <utility>

namespace {

enum Type {
  kRqInit = 0,
  kRInit = 1,
  kAck = 3,
  kFile = 4,
  kFin = 8,
  kRPos = 9,
  kData = 10,
  kEof = 11
};
constexpr char kEscape = 0x18;
constexpr char kHeaderFollows = 'h', kWaits = 'k';
constexpr size_t kBlock = 1024;

std::string Crc(std::string_view bytes) {
  uint16_t crc = 0;
  for (const char byte : bytes) {
    crc ^= static_cast<uint16_t>(static_cast<uint8_t>(byte) << 8);
    for (int bit = 0; bit < 8; ++bit) crc = static_cast<uint16_t>(crc << 1 ^ (crc >> 15) * 0x1021);
  }
  return {static_cast<char>(crc >> 8), static_cast<char>(crc)};
}

std::string Escaped(std::string_view bytes) {
  std::string out;
  for (const char byte : bytes) {
    const bool control = (byte & 0x70) == 0x10;
    if (control) out += kEscape;
    out += control ? static_cast<char>(byte ^ 0x40) : byte;
  }
  return out;
}

std::string HeaderBytes(int type, size_t position) {
  std::string header(1, static_cast<char>(type));
  for (int i = 0; i < 4; ++i) header += static_cast<char>(position >> 8 * i);
  return header + Crc(header);
}

std::string HexHeader(int type, size_t position = 0) {
  std::string out = {'*', '*', kEscape, 'B'};
  for (const char byte : HeaderBytes(type, position)) {
    char digits[3];
    snprintf(digits, sizeof digits, "%02x", static_cast<uint8_t>(byte));
    out += digits;
  }
  return out + "\r\n";
}

std::string BinaryHeader(int type, size_t position = 0) {
  return std::string{'*', kEscape, 'A'} + Escaped(HeaderBytes(type, position));
}

std::string Packet(const std::string& data, char end) {
  return Escaped(data) + kEscape + end + Escaped(Crc(data + end));
}

// Reads escaped bytes; once they have run out, it stays so.
class Reader {
 public:
  explicit Reader(std::string_view bytes) : bytes_(bytes) {}

  bool HasRunOut() const { return at_ > bytes_.size(); }
  size_t Used() const { return at_; }
  char Plain() { return at_++ < bytes_.size() ? bytes_[at_ - 1] : '0'; }
  std::string Hex(size_t count) {
    std::string out;
    while (out.size() < count) {
      const char digits[] = {Plain(), Plain(), 0};
      out += static_cast<char>(strtol(digits, nullptr, 16));
    }
    return out;
  }
  // So many, or up to the end of a packet, which is then told.
  std::string Binary(size_t count, char* end = nullptr) {
    std::string out;
    while (out.size() < count && !HasRunOut()) {
      const char byte = Plain();
      const char next = byte == kEscape ? Plain() : '\0';
      if (end && next >= kHeaderFollows && next <= kWaits) {
        *end = next;
        break;
      }
      out += byte == kEscape ? static_cast<char>(next ^ 0x40) : byte;
    }
    return out;
  }

 private:
  std::string_view bytes_;
  size_t at_ = 0;
};

}  // namespace

struct SimulatedZModem::Frame {
  int type = 0;
  size_t position = 0;
  std::string data;
  char end = 0;
};

std::optional<std::string> SimulatedZModem::Take(std::string& received) {
  Reader reader(received);
  char kind = '*';
  while (kind == '*' || kind == kEscape) kind = reader.Plain();
  const std::string header = kind == 'B' ? reader.Hex(7) : reader.Binary(7);
  if (reader.HasRunOut()) return {};

  Frame frame;
  frame.type = header[0];
  for (int i = 4; i > 0; --i)
    frame.position = frame.position << 8 | static_cast<uint8_t>(header[i]);
  bool sound = Crc(header.substr(0, 5)) == header.substr(5);
  if (sound && (frame.type == kFile || frame.type == kData)) {
    frame.data = reader.Binary(SIZE_MAX, &frame.end);
    sound = reader.Binary(2) == Crc(frame.data + frame.end);
    if (reader.HasRunOut()) return {};
  }
  received.erase(0, reader.Used());
  if (!sound) return sends_ ? "" : HexHeader(kRPos, file_.size());
  return sends_ ? AnswerAsSender(frame) : AnswerAsReceiver(frame);
}

std::string SimulatedZModem::AnswerAsSender(const Frame& frame) {
  if (frame.type == kRInit && !whole_) {
    return BinaryHeader(kFile) + Packet(name_ + '\0' + std::to_string(file_.size()) + '\0', kWaits);
  }
  if (frame.type == kRInit || frame.type == kFin) {
    return std::exchange(finishing_, true) && frame.type == kFin ? "OO" : HexHeader(kFin);
  }
  if ((frame.type != kRPos && frame.type != kAck) || frame.position > file_.size()) return "";
  whole_ = frame.position + kBlock >= file_.size();
  return BinaryHeader(kData, frame.position) +
         Packet(file_.substr(frame.position, kBlock), whole_ ? kHeaderFollows : kWaits) +
         (whole_ ? BinaryHeader(kEof, file_.size()) : "");
}

std::string SimulatedZModem::AnswerAsReceiver(const Frame& frame) {
  switch (frame.type) {
    case kRqInit:
      return HexHeader(kRInit);
    case kFile:
      name_ = frame.data.c_str();
      file_.clear();
      return HexHeader(kRPos);
    case kData:
      if (frame.position != file_.size()) return HexHeader(kRPos, file_.size());
      file_ += frame.data;
      return frame.end == kWaits ? HexHeader(kAck, file_.size()) : "";
    case kEof:
      whole_ = frame.position == file_.size();
      return whole_ ? HexHeader(kRInit) : "";
    case kFin:
      return HexHeader(kFin);
    default:
      return "";
  }
}
