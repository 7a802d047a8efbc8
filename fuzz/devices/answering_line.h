#pragma once

#include <gtest/gtest.h>

#include "driversupport/transactions/korvex_transaction.h"
#include "driversupport/transactions/modbus_transaction.h"
#include "testing/direct_line.h"

// Answers each request with as much data as it asks for: the bytes, round and round.
class AnsweringLine : public DirectLine {
 public:
  explicit AnsweringLine(std::string_view bytes) : bytes_(bytes) {}

  void DoTransaction(QDDeviceTransaction& transaction, bool) override {
    const bool korvex = transaction.Protocol() == QDDeviceTransaction::kKorvex;
    const std::string reply = korvex ? KorvexReply(transaction) : ModbusReply(transaction);
    transaction.Receive(reinterpret_cast<const BYTE*>(reply.data()),
                        static_cast<int>(reply.size()));
  }

 private:
  std::string Data(int count) {
    std::string data;
    while (count-- > 0) data += bytes_[next_++ % bytes_.size()];
    return data;
  }
  std::string KorvexReply(QDDeviceTransaction& request) {
    std::string reply = "$00" + Data(request.PendingBytes() - 6) + "ccn";
    QDKorvexTransaction::AppendChecksum(reply.data(), static_cast<int>(reply.size()) - 3);
    return reply;
  }
  std::string ModbusReply(QDDeviceTransaction& request) {
    constexpr int kLastRead = 4, kEcho = 6;
    const auto* asked = reinterpret_cast<const char*>(request.Request());
    const int count = request.PendingBytes() - 5;
    const std::string reply = asked[1] > kLastRead && count + 3 == kEcho
                                  ? std::string(asked, kEcho)
                                  : std::string(asked, 2) + static_cast<char>(count) + Data(count);
    const int crc =
        QDModBusTransaction::ComputeCrc(reinterpret_cast<const BYTE*>(reply.data()), count + 3);
    return reply + static_cast<char>(crc >> 8) + static_cast<char>(crc);
  }

  std::string_view bytes_;
  size_t next_ = 0;
};

// Two turns of a device of that model, each of which must end. Returns its status.
template <typename Device>
int Poll(std::string_view bytes) {
  constexpr int kMostCalls = 200;
  Device device;
  AnsweringLine line(bytes);
  device.Start();
  for (int pass = 0; pass < 2; ++pass) {
    int calls = 0;
    while (calls < kMostCalls && device.Work(line) == 1) ++calls;
    EXPECT_LT(calls, kMostCalls);
  }
  return device.Status();
}
