#pragma once

#include <string_view>
#include <vector>

#include "driversupport/transactions/device_transaction.h"

// What the tests of this folder share: requests and replies as bytes or, where people can read
// them, as text.

using Bytes = std::vector<BYTE>;

inline Bytes RequestOf(QDDeviceTransaction& ask) {
  return {ask.Request(), ask.Request() + ask.RequestLength()};
}
inline std::string_view RequestTextOf(QDDeviceTransaction& ask) {
  return {reinterpret_cast<const char*>(ask.Request()), static_cast<size_t>(ask.RequestLength())};
}

inline void Receive(QDDeviceTransaction& ask, const Bytes& reply) {
  ask.Receive(reply.data(), static_cast<int>(reply.size()));
}
inline void Receive(QDDeviceTransaction& ask, std::string_view reply) {
  ask.Receive(reinterpret_cast<const BYTE*>(reply.data()), static_cast<int>(reply.size()));
}
