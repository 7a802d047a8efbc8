#include <gtest/gtest.h>

#include "driversupport/transactions/iec8705102_transaction.h"
#include "driversupport/transactions/korvex_transaction.h"
#include "driversupport/transactions/modbus_transaction.h"
#include "driversupport/transactions/parking_transactions.h"
#include "driversupport/transactions/zmodem_transaction.h"
#include "fuzz/fuzz.h"

namespace {

// A device's reply comes in pieces; it may neither be read beyond its end nor written beyond the
// transaction's buffer.
template <typename Ask>
void Feed(Ask& ask, std::string_view reply, size_t piece) {
  while (!reply.empty() && ask.State() == QDDeviceTransaction::kBusy) {
    const std::string_view now = reply.substr(0, piece);
    ask.Receive(reinterpret_cast<const BYTE*>(now.data()), static_cast<int>(now.size()));
    reply.remove_prefix(now.size());
  }
}

std::string Text(std::initializer_list<int> bytes) { return {bytes.begin(), bytes.end()}; }

}  // namespace

TEST(Fuzz, ModbusReplies) {
  const auto read = [](std::string_view reply) {
    for (const size_t piece : {1, 7, 2048}) {
      QDModBusTransaction ask;
      ask.ReadRegisters(1, 0, 2, 3);
      Feed(ask, reply, piece);
      ask.ReadRegisters(1, 0, 2, 3);
      for (size_t at = 0; at < reply.size(); at += piece) {
        const std::string_view now = reply.substr(at, piece);
        ask.ReceiveTCP(7, reinterpret_cast<const BYTE*>(now.data()), static_cast<int>(now.size()));
      }
    }
  };
  ThrowAt(read, {Text({1, 3, 4, 0, 1, 0, 2, 0x2A, 0x32}), Text({1, 0x83, 2, 0xC0, 0xF1}),
                 Text({0, 7, 0, 0, 0, 7, 1, 3, 4, 0, 1, 0, 2}),
                 Text({0, 6, 0, 0, 0, 3, 1, 0x83, 6, 0, 7, 0, 0, 0, 3, 1, 0x83, 5})});
}

TEST(Fuzz, RepliesOfTheOtherProtocols) {
  const auto read = [](std::string_view reply) {
    for (const size_t piece : {1, 7, 2048}) {
      QDKorvexTransaction korvex;
      korvex.Command(1, "RRW", true);
      Feed(korvex, reply, piece);
      QDIEC8705102Transaction meter(1, 1, 1);
      meter.BuildFrame(11, 0, nullptr);
      Feed(meter, reply, piece);
      meter.ReplyCause();
      QDParkingDeviceTransaction sensor;
      sensor.BuildWideRequest(3, 16, nullptr, 0);
      Feed(sensor, reply, piece);
      QDParkingConnectionTransaction controller;
      controller.BuildCommand(1, 1, 0x30, nullptr, 0);
      Feed(controller, reply, piece);
    }
  };
  ThrowAt(read, {"$01ACKFC\n", Text({0x10, 9, 2, 1, 0x0C, 0x16}),
                 Text({0x68, 9, 9, 0x68, 8, 2, 1, 183, 1, 13, 1, 0, 0, 0xD4, 0x16}),
                 Text({0, 3, 1, 0xFB}), Text({0x30, 3, 1, 2, 3})});
}

TEST(Fuzz, ZModemReplies) {
  QDZModemTransaction peer;
  const auto bytes = [&peer] {
    return std::string(reinterpret_cast<char*>(peer.Request()), peer.RequestLength());
  };
  std::vector<std::string> samples;
  peer.BuildHexHeader(QDZModemTransaction::kZRPOS, 1, 2, 3, 4);
  samples.push_back(bytes());
  peer.BuildFileHeader("STD-PROG.SET", 12345);
  samples.push_back(bytes());
  samples.push_back(
      "abc\x18"
      "i12defg\x18"
      "j34");
  ThrowAt(
      [](std::string_view reply) {
        QDZModemTransaction ask;
        ask.BuildHexHeader(QDZModemTransaction::kZRINIT, 0, 4, 0, 0x22);
        Feed(ask, reply, 2048);
        ask.Restart(true);  // with what was left
        ask.BuildReceiveInit();
        Feed(ask, reply, 1);
      },
      samples);
}
