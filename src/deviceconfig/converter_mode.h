#pragma once

#include <optional>

#include "driversupport/converter_setup.h"

// How a converter must be set for a mode: "ModbusTCP", "TCP", "TCPJandor" or "UDP".

constexpr int kConverterTimeOut = 1500;  // milliseconds

// What a converter that is set as `present` should have, to serve its line at that port. Its
// address stays, and its speed unless the mode has one. Nothing for a word that is no mode.
std::optional<QDCarvix::Cfg> SetupForMode(const wchar_t* mode, QDCarvix::Cfg present, int port);

bool WriteConverter(const QDCarvix& converter, const wchar_t* mode, const QDCarvix::Cfg& setup);

// A dotted address in network byte order; nothing for any other text.
std::optional<DWORD> ParseDottedAddress(const wchar_t* text);
QDWString DottedText(DWORD address);
