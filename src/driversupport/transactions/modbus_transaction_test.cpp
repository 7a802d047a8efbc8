#include "driversupport/transactions/modbus_transaction.h"

#include <gtest/gtest.h>

#include "driversupport/transactions/transaction_testing.h"

namespace {

// Bytes 0, 1 and so on are the transaction, the protocol, the length, the station.
int ReceiveTcp(QDModBusTransaction& ask, WORD id, const Bytes& bytes) {
  return ask.ReceiveTCP(id, bytes.data(), static_cast<int>(bytes.size()));
}

}  // namespace

TEST(QDModBusTransaction, BuildsRequests) {
  const BYTE data[] = {0x12, 0x34, 0x56, 0x78};
  struct {
    const char* what;
    std::function<void(QDModBusTransaction&)> build;
    Bytes request;  // without CRC
    int reply_length;
  } cases[] = {
      {"registers", [](auto& ask) { ask.ReadRegisters(1, 0, 10, 3); }, {1, 3, 0, 0, 0, 10}, 25},
      {"10 coils", [](auto& ask) { ask.ReadCoils(9, 0x101, 10); }, {9, 1, 1, 1, 0, 10}, 7},
      {"17 coils", [](auto& ask) { ask.ReadCoils(9, 0, 17); }, {9, 1, 0, 0, 0, 17}, 8},
      {"a coil", [](auto& ask) { ask.WriteCoil(5, 0x13, true, 5); }, {5, 5, 0, 0x13, 0xFF, 0}, 8},
      {"a register",
       [](auto& ask) { ask.WriteSingleRegister(5, 2, 0xABCD, 6); },
       {5, 6, 0, 2, 0xAB, 0xCD},
       8},
      {"two registers",
       [&](auto& ask) { ask.WriteRegisters(5, 2, 2, data, 16); },
       {5, 16, 0, 2, 0, 2, 4, 0x12, 0x34, 0x56, 0x78},
       8},
      {"data behind the address",
       [&](auto& ask) { ask.WriteRegisters(5, 2, 1, data, 6); },
       {5, 6, 0, 2, 0x12, 0x34},
       8},
      {"a file record",
       [](auto& ask) { ask.ReadFileRecord(1, 0x102, 3, 4); },
       {1, 20, 7, 6, 1, 2, 0, 3, 0, 4},
       15},
  };
  for (auto& c : cases) {
    QDModBusTransaction ask;
    c.build(ask);
    const int crc = QDModBusTransaction::ComputeCrc(c.request.data(), c.request.size());
    c.request.push_back(crc >> 8);
    c.request.push_back(crc & 0xFF);
    EXPECT_EQ(RequestOf(ask), c.request) << c.what;
    EXPECT_EQ(ask.PendingBytes(), c.reply_length) << c.what;
    EXPECT_EQ(ask.State(), QDDeviceTransaction::kBusy) << c.what;
  }
  QDModBusTransaction ask;
  ask.ReadRegisters(1, 0, 10, 3);
  EXPECT_EQ(RequestOf(ask), (Bytes{1, 3, 0, 0, 0, 10, 0xC5, 0xCD}));
}

TEST(QDModBusTransaction, RefusesARequestThatDoesNotFit) {
  const Bytes data(1000);
  QDModBusTransaction ask;
  ask.WriteRegisters(1, 0, 188, data.data(), 16);
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kIdle);
  EXPECT_EQ(ask.RequestLength(), 0);
  ask.WriteRegisters(1, 0, 187, data.data(), 16);
  EXPECT_EQ(ask.RequestLength(), 383);
}

TEST(QDModBusTransaction, JudgesWhatTheDeviceSends) {
  struct {
    const char* reply;
    Bytes bytes;
    int state;
  } cases[] = {
      {"whole", {1, 3, 2, 0x00, 0x0A, 0x38, 0x43}, QDDeviceTransaction::kComplete},
      {"cut short", {1, 3, 2, 0x00, 0x0A}, QDDeviceTransaction::kBusy},
      {"one bit flipped", {1, 3, 2, 0x00, 0x0B, 0x38, 0x43}, QDDeviceTransaction::kBadChecksum},
      {"another station's", {2, 3, 2, 0x00, 0x0A, 0x7C, 0x43}, QDDeviceTransaction::kBusy},
      {"behind another station's",
       {2, 3, 2, 0x00, 0x0A, 0x7C, 0x43, 1, 3, 2, 0x00, 0x0A, 0x38, 0x43},
       QDDeviceTransaction::kComplete},
      {"an exception", {1, 0x83, 2, 0xC0, 0xF1}, QDDeviceTransaction::kException},
      {"another function's", {1, 4, 2, 0x00, 0x0A, 0x39, 0x37}, QDDeviceTransaction::kBusy},
      {"twice",
       {1, 3, 2, 0x00, 0x0A, 0x38, 0x43, 1, 3, 2, 0x00, 0x0A, 0x38, 0x43},
       QDDeviceTransaction::kComplete},
      {"an exception and noise", {1, 0x83, 2, 0xC0, 0xF1, 0}, QDDeviceTransaction::kException},
      {"more than fits", Bytes(1000, 1), QDDeviceTransaction::kBadChecksum},
  };
  for (const auto& c : cases) {
    QDModBusTransaction ask;
    ask.ReadRegisters(1, 0, 1, 3);
    Receive(ask, c.bytes);
    EXPECT_EQ(ask.State(), c.state) << c.reply;
  }
}

// The late reply to another command tells nothing of this one.
TEST(QDModBusTransaction, IsDoneWhenTheDeviceRepeatsTheCommand) {
  const auto reply = [](Bytes bytes) {
    const int crc = QDModBusTransaction::ComputeCrc(bytes.data(), bytes.size());
    bytes.insert(bytes.end(), {BYTE(crc >> 8), BYTE(crc)});
    return bytes;
  };
  QDModBusTransaction ask;
  ask.WriteSingleRegister(1, 269, 30, 6);
  Receive(ask, reply({1, 6, 1, 21, 0, 30}));
  Receive(ask, reply({1, 6, 1, 13, 0, 31}));
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kBusy);
  Receive(ask, reply({1, 6, 1, 13, 0, 30}));
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kComplete);
}

TEST(QDModBusTransaction, AsksForMoreAndReadsTheSameValues) {
  QDModBusTransaction ask;
  ask.ReadRegisters(1, 500, 1, 4);
  EXPECT_TRUE(ask.AskForMore(2));
  EXPECT_EQ(RequestOf(ask)[5], 3);
  EXPECT_EQ(ask.PendingBytes(), 11);
  EXPECT_TRUE(ask.AskForMore(0));
  EXPECT_EQ(RequestOf(ask)[5], 1);
  ask.ReadCoils(1, 20, 5);
  const std::string wanted = ask.ReplyHead();
  EXPECT_TRUE(ask.AskForMore(1));
  EXPECT_EQ(RequestOf(ask)[5], 13);
  EXPECT_NE(ask.ReplyHead(), wanted);

  ask.ReadRegisters(1, 500, 125, 4);
  EXPECT_FALSE(ask.AskForMore(1));
  EXPECT_EQ(RequestOf(ask)[5], 125);
  ask.WriteCoil(1, 20, true, 5);
  EXPECT_FALSE(ask.AskForMore(0));
}

TEST(QDModBusTransaction, JudgesModbusTcpFrames) {
  const Bytes whole{0, 7, 0, 0, 0, 5, 1, 3, 2, 0x12, 0x34};
  struct {
    const char* reply;
    Bytes bytes;
    int state;
  } cases[] = {
      {"whole", whole, QDDeviceTransaction::kComplete},
      {"behind a late one",
       {0, 6, 0, 0, 0, 5, 1, 3, 2, 9, 9, 0, 7, 0, 0, 0, 5, 1, 3, 2, 0x12, 0x34},
       QDDeviceTransaction::kComplete},
      {"another unit's", {0, 7, 0, 0, 0, 5, 2, 3, 2, 0x12, 0x34}, QDDeviceTransaction::kError},
      {"fewer registers", {0, 7, 0, 0, 0, 3, 1, 3, 0}, QDDeviceTransaction::kError},
      {"an exception", {0, 7, 0, 0, 0, 3, 1, 0x83, 2}, QDDeviceTransaction::kException},
      {"not a reply", {0, 7, 0, 0, 0, 0, 0, 7, 0, 0, 0, 1, 1}, QDDeviceTransaction::kBusy},
      {"longer than any reply", {0, 7, 0, 0, 0xFF, 0xFF, 1, 3, 2}, QDDeviceTransaction::kBusy},
  };
  for (const auto& c : cases) {
    for (const size_t piece : {c.bytes.size(), size_t{1}, size_t{4}}) {
      QDModBusTransaction ask;
      ask.ReadRegisters(1, 100, 1, 3);
      for (size_t at = 0; at < c.bytes.size(); at += piece) {
        const size_t n = std::min(piece, c.bytes.size() - at);
        EXPECT_EQ(ask.ReceiveTCP(7, c.bytes.data() + at, static_cast<int>(n)), 0);
      }
      EXPECT_EQ(ask.State(), c.state) << c.reply << " by " << piece;
      if (c.state == QDDeviceTransaction::kComplete) {
        EXPECT_EQ(ask.RegisterValue(100), 0x1234);
      }
    }
  }
}

TEST(QDModBusTransaction, WaitsOnForABusyDevice) {
  QDModBusTransaction ask;
  ask.ReadRegisters(1, 0, 1, 3);
  EXPECT_EQ(ReceiveTcp(ask, 1, {0, 1, 0, 0, 0, 3, 1, 0x83, 6}), 6);
  EXPECT_EQ(ReceiveTcp(ask, 1, {0, 1, 0, 0, 0, 3, 1, 0x83, 5}), 5);
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kBusy);
  EXPECT_EQ(ReceiveTcp(ask, 1, {0, 1, 0, 0, 0, 5, 1, 3, 2, 0, 9}), 0);
  EXPECT_EQ(ask.RegisterValue(0), 9);
}

TEST(QDModBusTransaction, TellsThatTheDeviceWasBusyToTheEnd) {
  QDModBusTransaction ask;
  for (const uint8_t code : {6, 5}) {
    ask.WriteCoil(1, 2000, true, 5);
    ReceiveTcp(ask, 1, {0, 1, 0, 0, 0, 3, 1, 0x85, code});
    EXPECT_EQ(ask.ExceptionCode(), 0) << "it may still answer";
    ask.SetState(QDDeviceTransaction::kTimeout);
    EXPECT_EQ(ask.ExceptionCode(), code == 6 ? 6 : 0);
  }
}

TEST(QDModBusTransaction, ReadsValuesByTheirAddress) {
  QDModBusTransaction ask;
  ask.ReadRegisters(1, 500, 2, 4);
  ReceiveTcp(ask, 1, {0, 1, 0, 0, 0, 7, 1, 4, 4, 0x12, 0x34, 0x81, 0x03});
  ASSERT_EQ(ask.State(), QDDeviceTransaction::kComplete);
  EXPECT_EQ(ask.RegisterValue(501), 0x8103);
  EXPECT_EQ(ask.SwappedRegisterValue(500), 0x3412);
  EXPECT_EQ(ask.ByteValue(501), 0x34);
  EXPECT_TRUE(ask.BitValue(516) && !ask.BitValue(517) && ask.BitValue(523));
  EXPECT_TRUE(ask.CoilValue(516) && !ask.CoilValue(517) && ask.CoilValue(524));
  EXPECT_EQ(ask.BitsValue(503, 5), 0x12);
}
