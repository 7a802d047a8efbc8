#include "driversupport/transactions/korvex_transaction.h"

#include <gtest/gtest.h>

#include "driversupport/transactions/transaction_testing.h"

namespace {

std::string WithChecksum(std::string text) {
  const int n = static_cast<int>(text.size());
  text.resize(text.size() + 4);
  QDKorvexTransaction::AppendChecksum(text.data(), n);
  text.pop_back();
  return text;
}

}  // namespace

TEST(QDKorvexTransaction, BuildsRequests) {
  QDKorvexTransaction ask;
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kIdle);
  ask.ReadCommand(1, "RRW", 74, 18, true);
  EXPECT_EQ(RequestTextOf(ask), "$01RRW007418B4\n");
  EXPECT_EQ(ask.PendingBytes(), 28);
  ask.ReadCommand(1, "RRW", 74, 8, false);
  EXPECT_EQ(ask.PendingBytes(), 74);
  ask.CommandData(12, "WRW", "0001FF", 9, true);
  EXPECT_EQ(RequestTextOf(ask), WithChecksum("$12WRW0001FF"));
  ask.Command(3, "VER", false);
  EXPECT_EQ(ask.PendingBytes(), 1);
  ask.Command(3, std::string(2000, 'A').c_str(), false);
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kIdle);
}

TEST(QDKorvexTransaction, JudgesWhatTheDeviceSends) {
  constexpr int kAny = QDKorvexTransaction::kAnyLength;
  std::string too_long(3000, 'x');
  too_long.push_back('\n');
  struct {
    const char* what;
    std::string reply;
    int expected_length;
    bool acknowledge;
    int state;
  } cases[] = {
      {"an acknowledgement", WithChecksum("$01ACK"), 9, true, QDDeviceTransaction::kComplete},
      {"a refusal", WithChecksum("$01NAK"), 9, true, QDDeviceTransaction::kException},
      {"another station's", WithChecksum("$02ACK"), 9, true, QDDeviceTransaction::kError},
      {"too short to hold one", WithChecksum("$0"), kAny, true, QDDeviceTransaction::kError},
      {"any length", WithChecksum("$01EIGHTEEN"), kAny, false, QDDeviceTransaction::kComplete},
      {"another length", WithChecksum("$01EIGHTEEN"), 20, false, QDDeviceTransaction::kError},
      {"a damaged checksum", "$01ACK5E\n", 9, true, QDDeviceTransaction::kBadChecksum},
      {"small digits", "$01k0fc\n", kAny, false, QDDeviceTransaction::kBadChecksum},
      {"a line feed alone", "\n", kAny, false, QDDeviceTransaction::kError},
      {"no end", "$01ACK", 9, true, QDDeviceTransaction::kBusy},
      {"more than fits", too_long, kAny, false, QDDeviceTransaction::kError},
  };
  for (const auto& c : cases) {
    QDKorvexTransaction ask;
    ask.Command(1, "XXX", c.expected_length, c.acknowledge);
    Receive(ask, c.reply);
    EXPECT_EQ(ask.State(), c.state) << c.what;
  }
}

TEST(QDKorvexTransaction, StopsAtTheLineFeed) {
  QDKorvexTransaction ask;
  ask.Command(1, "XXX", false);
  const std::string reply = WithChecksum("$01A");
  const std::string more = reply + "rest";
  Receive(ask, more);
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kComplete);
  EXPECT_EQ(ask.ReceivedCount(), static_cast<int>(reply.size()));
}

// A late reply could be taken only for one that may be as long.
TEST(QDKorvexTransaction, TellsHowItsReplyBeginsByItsLength) {
  const auto head = [](const char* command, int length) {
    QDKorvexTransaction ask;
    ask.Command(1, command, length, false);
    return ask.ReplyHead();
  };
  EXPECT_EQ(head("RRT", 20), head("RRS", 20));
  EXPECT_NE(head("RRT", 20), head("RDA", 276));
  EXPECT_TRUE(head("RRT", 20).starts_with(head("TAR", QDKorvexTransaction::kAnyLength)));
}
