#include "driversupport/transactions/parking_transactions.h"

#include <gtest/gtest.h>

#include "driversupport/transactions/transaction_testing.h"

TEST(QDParkingDeviceTransaction, BuildsNarrowAndWideFrames) {
  QDParkingDeviceTransaction ask;
  ask.BuildRequest(3, 16, nullptr, 0);
  EXPECT_EQ(RequestOf(ask), (Bytes{3, 16, 0x13}));
  EXPECT_EQ(ask.PendingBytes(), 3);
  ask.BuildWideRequest(0x0102, 5, nullptr, 0);
  EXPECT_EQ(RequestOf(ask), (Bytes{1, 2, 5, 8}));
  EXPECT_EQ(ask.PendingBytes(), 5);
  const BYTE data[400] = {7};
  ask.BuildRequest(3, 64, data, 1);
  EXPECT_EQ(RequestOf(ask), (Bytes{3, 64, 7, 74}));
  ask.BuildRequest(3, 64, data, 400);
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kIdle);
}

TEST(QDParkingDeviceTransaction, JudgesWhatTheDeviceSends) {
  struct {
    const char* reply;
    int command;
    Bytes bytes;
    int state;
  } cases[] = {
      {"whole", 16, {3, 1, 0xFB}, QDDeviceTransaction::kComplete},
      {"damaged", 16, {3, 1, 0xFA}, QDDeviceTransaction::kBadChecksum},
      {"an acknowledgement", 48, {3}, QDDeviceTransaction::kComplete},
      {"another device's", 16, {4, 1, 0xFA}, QDDeviceTransaction::kBusy},
      {"cut short", 16, {3, 1}, QDDeviceTransaction::kBusy},
  };
  for (const auto& c : cases) {
    QDParkingDeviceTransaction ask;
    ask.BuildRequest(3, c.command, nullptr, 0);
    Receive(ask, c.bytes);
    EXPECT_EQ(ask.State(), c.state) << c.reply;
  }
}

TEST(QDParkingConnectionTransaction, BuildsCommands) {
  const BYTE data[300] = {1, 2, 3};
  QDParkingConnectionTransaction ask;
  ask.BuildCommand(9, 7, 0x21, data, 3);
  EXPECT_EQ(RequestOf(ask), (Bytes{0x21, 0, 0, 0, 7, 3, 1, 2, 3}));
  ask.BuildCommand(9, 7, 0x30, data, 2);
  EXPECT_EQ(RequestOf(ask), (Bytes{0x30, 2, 1, 2}));
  ask.BuildCommand(9, 7, 0x30, data, 300);
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kIdle);
}

TEST(QDParkingConnectionTransaction, JudgesWhatTheControllerSends) {
  struct {
    const char* reply;
    int command;
    Bytes bytes;
    int state;
  } cases[] = {
      {"a good status", 0x41, {0x41, 1, 0}, QDDeviceTransaction::kComplete},
      {"a bad status", 0x41, {0x41, 1, 5}, QDDeviceTransaction::kError},
      {"data", 0x30, {0x30, 1, 5}, QDDeviceTransaction::kComplete},
      {"nothing to tell", 0x30, {0x30, 0}, QDDeviceTransaction::kComplete},
      {"another command's", 0x30, {0x31, 0}, QDDeviceTransaction::kError},
      {"cut short", 0x30, {0x30, 2, 5}, QDDeviceTransaction::kBusy},
  };
  for (const auto& c : cases) {
    QDParkingConnectionTransaction ask;
    ask.BuildCommand(9, 7, c.command, nullptr, 0);
    Receive(ask, c.bytes);
    EXPECT_EQ(ask.State(), c.state) << c.reply;
  }
}
