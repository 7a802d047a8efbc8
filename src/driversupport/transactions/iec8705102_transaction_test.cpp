#include "driversupport/transactions/iec8705102_transaction.h"

#include <gtest/gtest.h>

#include "driversupport/transactions/transaction_testing.h"

namespace {

// A reply with user data whose cause of transmission is `cause`.
Bytes VariableReply(BYTE cause) {
  Bytes reply{0x68, 9, 9, 0x68, 8, 2, 1, 183, 1, cause, 1, 0, 0};
  reply.push_back(QDIEC8705102Transaction::Checksum(reply.data(), static_cast<int>(reply.size())));
  reply.push_back(0x16);
  return reply;
}

}  // namespace

TEST(QDIEC8705102Transaction, BuildsFramesWithAnAlternatingBit) {
  QDIEC8705102Transaction ask(0x0102, 1, 0x12345678);
  ask.BuildFrame(11, 0, nullptr);
  EXPECT_EQ(RequestOf(ask), (Bytes{0x10, 0x5B, 2, 1, 0x5E, 0x16}));
  ask.BuildFrame(11, 0, nullptr);
  EXPECT_EQ(RequestOf(ask), (Bytes{0x10, 0x7B, 2, 1, 0x7E, 0x16}));
  ask.ToggleFrameCountBit();  // repeats the one that was lost
  ask.BuildFrame(11, 0, nullptr);
  EXPECT_EQ(RequestOf(ask), (Bytes{0x10, 0x7B, 2, 1, 0x7E, 0x16}));
}

TEST(QDIEC8705102Transaction, BuildsTheMetersRequests) {
  const BYTE data[] = {125, 9};
  struct {
    int row;
    Bytes content;
  } cases[] = {
      {0, {100, 0, 5, 1, 0, 0}},  {4, {134, 1, 6, 1, 0, 125, 9}},
      {7, {144, 0, 5, 1, 0, 2}},  {12, {0xB7, 1, 6, 1, 0, 0, 0x78, 0x56, 0x34, 0x12}},
      {21, {220, 0, 5, 1, 0, 0}},
  };
  for (const auto& c : cases) {
    QDIEC8705102Transaction ask(0x0102, 1, 0x12345678);
    ask.BuildAsdu(c.row, data, 2);
    const Bytes request = RequestOf(ask);
    ASSERT_EQ(request.size(), c.content.size() + 9);
    EXPECT_EQ(request[1], c.content.size() + 3);
    EXPECT_EQ(request[4], 0x53);
    EXPECT_EQ(Bytes(request.begin() + 7, request.end() - 2), c.content) << c.row;
  }
}

TEST(QDIEC8705102Transaction, JudgesWhatTheMeterSends) {
  Bytes damaged = VariableReply(5);
  damaged[11] ^= 1;
  struct {
    const char* reply;
    Bytes bytes;
    int state;
  } cases[] = {
      {"accepted", {0x10, 9, 2, 1, 0x0C, 0x16}, QDDeviceTransaction::kComplete},
      {"not accepted", {0x10, 1, 2, 1, 4, 0x16}, QDDeviceTransaction::kException},
      {"cut short", {0x10, 9, 2, 1}, QDDeviceTransaction::kBusy},
      {"not a frame", {0xE5, 0xE5, 0, 0, 0, 0}, QDDeviceTransaction::kException},
      {"data", VariableReply(0x0E), QDDeviceTransaction::kComplete},
      {"a refusal", VariableReply(0x47), QDDeviceTransaction::kException},
      {"damaged", damaged, QDDeviceTransaction::kBadChecksum},
      {"no data", {0x68, 3, 3, 0x68, 8, 2, 1, 11, 0x16}, QDDeviceTransaction::kException},
  };
  for (const auto& c : cases) {
    QDIEC8705102Transaction ask(0x0102, 1, 0);
    ask.BuildFrame(11, 0, nullptr);
    for (const BYTE& byte : c.bytes) {
      if (ask.State() == QDDeviceTransaction::kBusy) ask.Receive(&byte, 1);
    }
    EXPECT_EQ(ask.State(), c.state) << c.reply;
  }
}
