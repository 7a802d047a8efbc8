#include "driversupport/converter_setup.h"

#include <arpa/inet.h>

#include <algorithm>
#include <bit>
#include <cerrno>
#include <chrono>
#include <cstring>

#include "platform/system/network/network_setup.h"
#include "platform/system/network/sockets.h"
#include "platform/system/threads.h"

namespace {

// The last of the four bytes that begin every message.
enum Command : BYTE {
  kAskFirmware = 0xF6,
  kFirmware = 0xF7,
  kAskRecord = 0xF8,
  kRecord = 0xF9,
  kWritten = 0xFB,
  kWriteRecord = 0xFD,
};
constexpr int kCommandSize = 4;

// Offsets of the settings within the converter's record.
enum Offset {
  kIp = 4,
  kHostBits = 10,
  kFixed = 11,
  kGateway = 16,
  kLine = 20,
  kSpeed = 21,
  kOption = 22,
  kPort = 24,
  kProtocol = 32,
  kIntervalFlag = 38,
  kIntervalCode = 39,
};

// Bits of the line byte.
constexpr BYTE kInterfaceMode = 0x03;
constexpr BYTE kEightBits = 0x04;
constexpr BYTE kParityBits = 0x30;
constexpr BYTE kTwoStopBits = 0x80;
constexpr BYTE kParityCodes[] = {0x00, 0x10, 0x30};

constexpr int kSpeeds[] = {38400, 19200, 9600, 4800, 2400, 1200, 600, 300, 115200, 57600, 230400};
// A converter knows these four intervals only. A wanted one becomes the first whose `below` is
// greater.
struct Interval {
  int milliseconds;
  int below;
};
constexpr Interval kIntervals[] = {{12, 15}, {52, 55}, {250, 255}, {5000, 5005}};

int SpeedOf(int code) { return code < static_cast<int>(std::size(kSpeeds)) ? kSpeeds[code] : 110; }
BYTE SpeedCode(int speed) {
  const auto found = std::find(std::begin(kSpeeds), std::end(kSpeeds), speed);
  return found == std::end(kSpeeds) ? 0 : static_cast<BYTE>(found - std::begin(kSpeeds));
}

DWORD NetmaskOf(int host_bits) {
  if (host_bits == 0) host_bits = 8;
  return host_bits < 32 ? htonl(0xFFFFFFFFu << host_bits) : 0;
}
BYTE HostBits(DWORD netmask) {
  const int bits = std::countr_zero(ntohl(netmask));
  return static_cast<BYTE>(bits == 8 ? 0 : bits);
}

// The settings that PutCfg and PutModbusTCPCfg both change.
void PutNetworkAndSpeed(BYTE* record, const QDCarvix::Cfg& cfg) {
  std::memcpy(record + kIp, &cfg.ip, sizeof cfg.ip);
  record[kHostBits] = HostBits(cfg.netmask);
  std::memcpy(record + kGateway, &cfg.gateway, sizeof cfg.gateway);
  record[kSpeed] = static_cast<BYTE>((record[kSpeed] & 0xF0) | SpeedCode(cfg.baudRate));
}

BYTE LineByte(const QDCarvix::Cfg& cfg) {
  const BYTE parity = cfg.parity == 1 || cfg.parity == 2 ? kParityCodes[cfg.parity] : 0;
  return static_cast<BYTE>((cfg.interfaceMode & kInterfaceMode) | parity |
                           (cfg.stopBits == 2 ? 0xC0 : 0x40) | (cfg.dataBits == 8 ? 0x0C : 0x08));
}

void PutInterval(BYTE* record, int interval) {
  if (interval == 0) {
    record[kIntervalFlag] = 0x77;
    return;
  }
  const auto fits = [interval](const Interval& known) { return interval < known.below; };
  const auto found = std::find_if(std::begin(kIntervals), std::end(kIntervals), fits);
  if (found == std::end(kIntervals)) return;
  record[kIntervalFlag] = 0x87;
  record[kIntervalCode] = static_cast<BYTE>(found - std::begin(kIntervals));
}

}  // namespace

void QDCarvix::Setup(const char* address, WORD port) {
  address_ = address;
  port_ = port;
}

std::optional<std::vector<BYTE>> QDCarvix::Ask(const BYTE* request, int size, BYTE command,
                                               int length, int time_out) const {
  using Clock = std::chrono::steady_clock;
  constexpr int kAttempts = 2;
  const SocketAddress converter{inet_addr(address_), port_};
  if (converter.address == INADDR_NONE) return {};

  struct ScopedSocket {
    const SOCKET handle = OpenUdpSocket();
    ~ScopedSocket() { closesocket(handle); }
  } const socket;
  if (!BindSocket(socket.handle, {})) return {};

  std::vector<BYTE> reply(256);
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    if (SendDatagram(socket.handle, request, size, converter) != size) return {};
    const auto end = Clock::now() + std::chrono::milliseconds(time_out);
    for (;;) {
      const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
      if (left <= 0 || WaitReadable(socket.handle, static_cast<int>(left)) <= 0) break;
      SocketAddress sender;
      const int n =
          ReceiveDatagram(socket.handle, reply.data(), static_cast<int>(reply.size()), &sender);
      if (n <= 0 || sender.address != converter.address) continue;
      const BYTE expected[kCommandSize] = {0, 0, 0, command};
      if (n != length || std::memcmp(reply.data(), expected, kCommandSize) != 0) return {};
      reply.resize(n);
      return reply;
    }
  }
  return {};
}

bool QDCarvix::GetFirmwareInfo(int& flag, int& version, BYTE* mac, int time_out) const {
  constexpr BYTE request[] = {0, 0, 0, kAskFirmware};
  const auto reply = Ask(request, sizeof request, kFirmware, 30, time_out);
  if (!reply) return false;
  const std::vector<BYTE>& info = *reply;
  flag = info[8] != 0 || info[9] != 0;
  version = info[7] * 100 + info[6] * 10 / 16;
  if (mac) std::copy_n(&info[24], 6, mac);
  return true;
}

bool QDCarvix::ReadRecord(Record& record, int time_out) const {
  constexpr BYTE request[] = {0, 0, 0, kAskRecord};
  const auto reply = Ask(request, sizeof request, kRecord, record.size(), time_out);
  if (reply) std::copy(reply->begin(), reply->end(), record.begin());
  return reply.has_value();
}

bool QDCarvix::WriteRecord(Record& record, int time_out) const {
  record[0] = record[1] = record[2] = 0;
  record[3] = kWriteRecord;
  return Ask(record.data(), record.size(), kWritten, kCommandSize, time_out).has_value();
}

bool QDCarvix::GetCfg(Cfg& cfg, int time_out) const {
  Record record;
  if (!ReadRecord(record, time_out)) return false;
  std::memcpy(&cfg.ip, &record[kIp], sizeof cfg.ip);
  std::memcpy(&cfg.gateway, &record[kGateway], sizeof cfg.gateway);
  cfg.netmask = NetmaskOf(record[kHostBits]);
  cfg.port = record[kPort] | record[kPort + 1] << 8;
  cfg.protocol = (record[kProtocol] & 0x0C) != 0x0C ? kTcp
                 : record[kProtocol + 1] == 1       ? kUdp
                                                    : kOther;
  cfg.intervalMs =
      record[kIntervalFlag] & 0x80 ? kIntervals[record[kIntervalCode] & 3].milliseconds : 0;
  cfg.baudRate = SpeedOf(record[kSpeed] & 0x0F);
  cfg.optionByte = record[kOption];

  const BYTE line = record[kLine];
  cfg.interfaceMode = line & kInterfaceMode;
  cfg.dataBits = line & kEightBits ? 8 : 7;
  cfg.stopBits = line & kTwoStopBits ? 2 : 1;
  const auto parity = std::find(std::begin(kParityCodes), std::end(kParityCodes),
                                static_cast<BYTE>(line & kParityBits));
  if (parity == std::end(kParityCodes)) {
    cfg.baudRate = 0;
  } else {
    cfg.parity = static_cast<int>(parity - std::begin(kParityCodes));
  }
  return true;
}

void QDCarvix::AwaitRestart(int time_out) const {
  constexpr DWORD kPause = 500;
  constexpr int kMostReads = 10;
  Cfg setup;
  for (int reads = 0; reads < kMostReads; ++reads) {
    Sleep(kPause);
    if (GetCfg(setup, time_out)) return;
  }
}

bool QDCarvix::PutCfg(const Cfg& cfg, bool, int time_out) const {
  Record record{};
  PutNetworkAndSpeed(record.data(), cfg);
  record[kFixed] = 0x2D;
  record[kLine] = LineByte(cfg);
  record[kOption] = static_cast<BYTE>(cfg.optionByte);
  record[kPort] = static_cast<BYTE>(cfg.port);
  record[kPort + 1] = static_cast<BYTE>(cfg.port >> 8);
  record[kProtocol] = cfg.protocol == kUdp ? 0xCC : 0xC0;
  record[kProtocol + 1] = cfg.protocol == kUdp;
  PutInterval(record.data(), cfg.intervalMs);
  return WriteRecord(record, time_out);
}

bool QDCarvix::PutModbusTCPCfg(const Cfg& cfg, bool, int time_out) const {
  Record record;
  if (!ReadRecord(record, time_out)) return false;
  PutNetworkAndSpeed(record.data(), cfg);
  record[kLine] = LineByte(cfg);
  return WriteRecord(record, time_out);
}

bool QDCarvix::SetupIPAddressFromMAC(const BYTE* mac, DWORD address) {
  unsigned network = 0;
  if (!GetBestInterface(address, network) || !CreateIpNetEntry(network, mac, address)) return false;

  // The converter takes the address of the first packet that reaches it, and refuses port 1.
  const SOCKET socket = OpenTcpSocket();
  const bool refused = !ConnectSocket(socket, {address, 1}) && errno == ECONNREFUSED;
  closesocket(socket);
  DeleteIpNetEntry(network, address);
  if (!refused) return false;

  Setup(DottedAddress(address).c_str(), kUsualPort);
  int flag = 0;
  int version = 0;
  BYTE found[6];
  return GetFirmwareInfo(flag, version, found, 1500) && std::equal(found, found + 6, mac);
}
