#include <algorithm>
#include <cstdio>
#include <numeric>
#include <utility>

#include "testing/simulated_line.h"

// Written from the protocols' descriptions and sharing nothing with the program's own transactions,
// so that both cannot be wrong together.

namespace {

Bytes Cut(Bytes& received, size_t n) {
  Bytes first(received.begin(), received.begin() + static_cast<ptrdiff_t>(n));
  received.erase(received.begin(), received.begin() + static_cast<ptrdiff_t>(n));
  return first;
}

uint16_t ModbusCrc(const uint8_t* bytes, size_t n) {
  uint16_t crc = 0xFFFF;
  for (size_t i = 0; i < n; ++i) {
    crc ^= bytes[i];
    for (int bit = 0; bit < 8; ++bit) {
      crc = static_cast<uint16_t>(crc & 1 ? crc >> 1 ^ 0xA001 : crc >> 1);
    }
  }
  return crc;
}

bool EndsInCrc(const Bytes& bytes, size_t length) {
  const uint16_t crc = ModbusCrc(bytes.data(), length - 2);
  return bytes[length - 2] == (crc & 0xFF) && bytes[length - 1] == crc >> 8;
}

class ModbusRtu : public SimulatedFraming {
 public:
  std::optional<Request> Take(Bytes& received) const override {
    const size_t length = Length(received);
    if (length == 0 || received.size() < length) return {};
    if (!EndsInCrc(received, length)) {
      received.clear();  // a device waits for the next silence on the line
      return {};
    }
    const Bytes frame = Cut(received, length);
    return Request{frame[0], Bytes(frame.begin() + 1, frame.end() - 2), {}};
  }
  Bytes Wrap(const Request&, int station, const Bytes& answer) const override {
    Bytes frame{static_cast<uint8_t>(station)};
    frame.insert(frame.end(), answer.begin(), answer.end());
    const uint16_t crc = ModbusCrc(frame.data(), frame.size());
    frame.push_back(static_cast<uint8_t>(crc));
    frame.push_back(static_cast<uint8_t>(crc >> 8));
    return frame;
  }

 private:
  // Of the request that begins here; 0 while it cannot be told.
  static size_t Length(const Bytes& received) {
    if (received.size() < 8) return 0;
    switch (received[1]) {
      case 15:
      case 16:
        return 9u + received[6];
      case 20:
        return 5u + received[2];
      default:
        if (received[1] <= 6) return 8;
        for (size_t length = 4; length <= received.size(); ++length) {
          if (EndsInCrc(received, length)) return length;
        }
        // A device knows by the silence behind it that a Korvex command has ended.
        return received.back() == '\n' ? received.size() : 0;
    }
  }
};

class ModbusTcp : public SimulatedFraming {
 public:
  std::optional<Request> Take(Bytes& received) const override {
    if (received.size() < 8) return {};
    const size_t length = 6u + (received[4] << 8 | received[5]);
    if (received.size() < length || length < 8) return {};
    const Bytes frame = Cut(received, length);
    return Request{frame[6], Bytes(frame.begin() + 7, frame.end()),
                   Bytes(frame.begin(), frame.begin() + 4)};
  }
  Bytes Wrap(const Request& request, int station, const Bytes& answer) const override {
    Bytes frame = request.header;
    const size_t length = answer.size() + 1;
    frame.push_back(static_cast<uint8_t>(length >> 8));
    frame.push_back(static_cast<uint8_t>(length));
    frame.push_back(static_cast<uint8_t>(station));
    frame.insert(frame.end(), answer.begin(), answer.end());
    return frame;
  }
};

std::string KorvexChecksum(const uint8_t* bytes, size_t n) {
  char digits[3];
  snprintf(digits, sizeof digits, "%02X", std::accumulate(bytes, bytes + n, 0u) & 0xFF);
  return digits;
}

class Korvex : public SimulatedFraming {
 public:
  std::optional<Request> Take(Bytes& received) const override {
    const auto end = std::find(received.begin(), received.end(), '\n');
    if (end == received.end()) return {};
    const Bytes frame = Cut(received, static_cast<size_t>(end - received.begin()) + 1);
    if (frame.size() < 6 || frame[0] != '$') return Take(received);
    const size_t text = frame.size() - 3;
    if (KorvexChecksum(frame.data(), text) != std::string{char(frame[text]), char(frame[text + 1])})
      return Take(received);
    const int station = (frame[1] - '0') * 10 + (frame[2] - '0');
    return Request{station, Bytes(frame.begin() + 3, frame.end() - 3), {}};
  }
  Bytes Wrap(const Request&, int station, const Bytes& answer) const override {
    char head[16];
    snprintf(head, sizeof head, "$%02d", station);
    Bytes frame = ToBytes(head);
    frame.insert(frame.end(), answer.begin(), answer.end());
    const Bytes tail = ToBytes(KorvexChecksum(frame.data(), frame.size()) + "\n");
    frame.insert(frame.end(), tail.begin(), tail.end());
    return frame;
  }
};

class Unframed : public SimulatedFraming {
 public:
  std::optional<Request> Take(Bytes& received) const override {
    if (received.empty()) return {};
    return Request{0, std::exchange(received, {}), {}};
  }
  Bytes Wrap(const Request&, int, const Bytes& answer) const override { return answer; }
};

const ModbusRtu modbus_rtu;
const ModbusTcp modbus_tcp;
const Korvex korvex;
const Unframed unframed;

}  // namespace

const SimulatedFraming& kModbusRtu = modbus_rtu;
const SimulatedFraming& kModbusTcp = modbus_tcp;
const SimulatedFraming& kKorvex = korvex;
const SimulatedFraming& kUnframed = unframed;
