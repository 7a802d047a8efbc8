#pragma once

#include <array>
#include <optional>
#include <vector>

#include "platform/system/types.h"
#include "tools/string.h"

// Reads and writes the settings of the small converters that put a serial line on the network, over
// their UDP set-up port. Every call is a short exchange of its own that gives up after two attempts
// of `time_out` milliseconds. Used by one thread at a time.
class QDCarvix {
 public:
  enum Protocols { kOther = 0, kUdp = 1, kTcp = 2 };

  struct Cfg {
    DWORD ip = 0;  // this and the next two in network byte order
    DWORD netmask = 0;
    DWORD gateway = 0;
    int port = 0;  // on which the converter serves its line
    int protocol = kOther;
    int intervalMs = 0;  // 0 (off), 12, 52, 250 or 5000
    int baudRate = 0;
    int dataBits = 0;
    int parity = 0;  // 0, 1 or 2
    int stopBits = 0;
    int optionByte = 0;     // this and the next are kept as they are
    int interfaceMode = 0;  // 0 to 3

    bool operator==(const Cfg&) const = default;
  };

  static constexpr WORD kUsualPort = 30718;

  virtual ~QDCarvix() = default;

  // `address` is dotted: names are not looked up.
  void Setup(const char* address, WORD port);

  // `mac` takes 6 bytes, or is null.
  bool GetFirmwareInfo(int& flag, int& version, BYTE* mac, int time_out) const;
  bool GetCfg(Cfg& cfg, int time_out) const;
  // After new settings a converter restarts, which takes some seconds: returns when it answers
  // again, or is asked in vain ten times.
  void AwaitRestart(int time_out) const;
  // True once the converter has confirmed all settings. The flag has no effect.
  bool PutCfg(const Cfg& cfg, bool, int time_out) const;
  // For a converter in Modbus/TCP mode: changes address, mask, gateway and the serial line, and
  // keeps the rest as it is.
  bool PutModbusTCPCfg(const Cfg& cfg, bool, int time_out) const;
  // Gives the converter with these 6 bytes an IP address (network byte order), to which this object
  // points from then on. Needs the right to change the machine's network tables.
  bool SetupIPAddressFromMAC(const BYTE* mac, DWORD address);
  // The converters have no such command: always false.
  bool SendReset() const { return false; }

 private:
  using Record = std::array<BYTE, 124>;

  // The reply, if it has `length` bytes and begins with the command.
  std::optional<std::vector<BYTE>> Ask(const BYTE* request, int size, BYTE command, int length,
                                       int time_out) const;
  bool ReadRecord(Record& record, int time_out) const;
  bool WriteRecord(Record& record, int time_out) const;

  QDString address_;
  WORD port_ = kUsualPort;
};
