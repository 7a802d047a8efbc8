#include "deviceconfig/converter_mode.h"

#include <arpa/inet.h>

#include "platform/system/network/sockets.h"
#include "platform/system/text/text.h"

namespace {

constexpr std::wstring_view kModbusTcp = L"ModbusTCP";

// The modes in which the converter passes bytes on as they come.
constexpr struct {
  std::wstring_view name;
  int protocol, flow_control, interface_mode;
  int baud_rate;  // 0: any
} kPlainModes[] = {
    {L"TCP", QDCarvix::kTcp, 2, 0, 0},
    {L"TCPJandor", QDCarvix::kTcp, 0, 3, 9600},
    {L"UDP", QDCarvix::kUdp, 0, 3, 0},
};

}  // namespace

std::optional<QDCarvix::Cfg> SetupForMode(const wchar_t* mode, QDCarvix::Cfg present, int port) {
  QDCarvix::Cfg setup = present;
  setup.dataBits = 8;
  setup.parity = 0;
  setup.stopBits = 1;
  if (mode == kModbusTcp) {
    setup.interfaceMode = 3;
    return setup;
  }
  for (const auto& plain : kPlainModes) {
    if (mode != plain.name) continue;
    setup.port = port;
    setup.intervalMs = 12;
    setup.protocol = plain.protocol;
    setup.optionByte = plain.flow_control;
    setup.interfaceMode = plain.interface_mode;
    if (plain.baud_rate) setup.baudRate = plain.baud_rate;
    return setup;
  }
  return std::nullopt;
}

bool WriteConverter(const QDCarvix& converter, const wchar_t* mode, const QDCarvix::Cfg& setup) {
  return mode == kModbusTcp ? converter.PutModbusTCPCfg(setup, true, kConverterTimeOut)
                            : converter.PutCfg(setup, true, kConverterTimeOut);
}

std::optional<DWORD> ParseDottedAddress(const wchar_t* text) {
  in_addr address{};
  if (inet_pton(AF_INET, WideToUtf8(text).c_str(), &address) != 1) return std::nullopt;
  return address.s_addr;
}

QDWString DottedText(DWORD address) { return Utf8ToWide(DottedAddress(address)).c_str(); }
