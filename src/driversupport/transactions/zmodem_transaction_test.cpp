#include "driversupport/transactions/zmodem_transaction.h"

#include <gtest/gtest.h>

#include "driversupport/connections/serial_transaction_port.h"
#include "driversupport/transactions/transaction_testing.h"
#include "platform/system/storage/files.h"
#include "testing/serial_cable.h"
#include "testing/temporary_root.h"

namespace {

// What one side builds is what the other receives.
int Reply(QDZModemTransaction& to, QDZModemTransaction& from) {
  to.Receive(from.Request(), from.RequestLength());
  return to.State() == QDDeviceTransaction::kComplete ? to.ReceiveStatus() : -1;
}

// Bytes of all values, so that some of them are escaped.
std::string Content(int size) {
  std::string content;
  for (int i = 0; i < size; ++i) content += static_cast<char>(i * 7 + i / 256);
  return content;
}

// A transfer over a serial line with the programs that others have written.
class ZModem : public testing::Test {
 protected:
  ZModem() : port_(stop_) { port_.Configure(1, 115200); }

  // Up to three attempts.
  template <typename Build>
  int Ask(Build build) {
    for (int i = 0; i < 3; ++i) {
      build();
      port_.Exchange(ask_, true, kLongest - ask_.ReplyTimeout());
      if (ask_.State() == QDDeviceTransaction::kComplete &&
          ask_.ReceiveStatus() != QDZModemTransaction::kBadFrame) {
        return ask_.ReceiveStatus();
      }
    }
    return -1;
  }
  void SendHeader(int type, int position) {
    ask_.BuildHexHeader(type, static_cast<BYTE>(position), static_cast<BYTE>(position >> 8),
                        static_cast<BYTE>(position >> 16), static_cast<BYTE>(position >> 24));
  }

  static constexpr int kLongest = 10'000;
  TemporaryRoot root_;
  WakeSignal stop_;
  SerialTransactionPort port_;
  QDZModemTransaction ask_;
};

}  // namespace

TEST(QDZModemTransaction, BuildsHeaders) {
  QDZModemTransaction ask;
  ask.BuildHexHeader(QDZModemTransaction::kZRPOS, 1, 2, 3, 0xAB);
  EXPECT_EQ(RequestTextOf(ask).substr(0, 14),
            "**\x18"
            "B09010203ab");
  EXPECT_EQ(ask.RequestLength(), 21);
  ask.BuildHexHeader(QDZModemTransaction::kZFIN, 0, 0, 0, 0);
  EXPECT_EQ(RequestTextOf(ask),
            "**\x18"
            "B0800000000022d\r\x8A");
  ask.BuildSendRequest();
  EXPECT_EQ(RequestTextOf(ask),
            "rz\r**\x18"
            "B00000000000000\r\x8A\x11");
  ask.SetState(QDDeviceTransaction::kTimeout);
  EXPECT_EQ(RequestTextOf(ask),
            std::string_view("\30\30\30\30\30\30\30\30\b\b\b\b\b\b\b\b\b\b\0", 19));
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kTimeout);
}

TEST(QDZModemTransaction, JudgesHeaders) {
  struct {
    int type;
    std::array<BYTE, 4> content;
    int reply;
  } cases[] = {
      {QDZModemTransaction::kZRQINIT, {}, QDZModemTransaction::kRequestToReceive},
      {QDZModemTransaction::kZRINIT, {0, 0, 0, 1}, QDZModemTransaction::kAccepted},
      {QDZModemTransaction::kZRPOS, {0x34, 0x12}, QDZModemTransaction::kAccepted},
      {QDZModemTransaction::kZFIN, {}, QDZModemTransaction::kFinished},
      {QDZModemTransaction::kZCAN, {}, QDZModemTransaction::kCancelled},
      {QDZModemTransaction::kZFILE, {}, QDZModemTransaction::kBadFrame},
  };
  for (const auto& c : cases) {
    QDZModemTransaction peer, ask;
    peer.BuildHexHeader(c.type, c.content[0], c.content[1], c.content[2], c.content[3]);
    ask.BuildHexHeader(QDZModemTransaction::kZRINIT, 0, 0, 0, 0);
    EXPECT_EQ(Reply(ask, peer), c.reply) << c.type;
    if (c.type == QDZModemTransaction::kZRPOS) {
      EXPECT_EQ(ask.Offset(), 0x1234);
    }
    peer.Request()[6] ^= 1;
    ask.BuildHexHeader(QDZModemTransaction::kZRINIT, 0, 0, 0, 0);
    EXPECT_EQ(Reply(ask, peer), QDZModemTransaction::kBadFrame) << c.type;
  }
}

TEST(QDZModemTransaction, TakesDataOnlyWhereTheyBelong) {
  const TemporaryRoot root;
  root.Write(L"C:\\file", Content(3000));
  const ScopedFile file(_wopen(L"C:\\file", O_RDONLY));
  QDZModemTransaction sender, receiver;
  const auto receive = [&](int expected_position) {
    receiver.SetOffset(expected_position);
    receiver.BuildHexHeader(QDZModemTransaction::kZRPOS, 0, 0, 0, 0);
    return Reply(receiver, sender);
  };
  sender.SetOffset(500);
  ASSERT_TRUE(sender.BuildDataFrame(file));
  EXPECT_EQ(receive(501), QDZModemTransaction::kBadFrame);
  EXPECT_EQ(receive(499), QDZModemTransaction::kBadFrame);
  EXPECT_EQ(receive(500), QDZModemTransaction::kAccepted);
  EXPECT_EQ(std::string(receiver.Data().begin(), receiver.Data().end()),
            Content(3000).substr(500, receiver.Data().size()));
  EXPECT_EQ(sender.Offset(), 500 + static_cast<int>(receiver.Data().size()));

  sender.SetOffset(2900);
  ASSERT_TRUE(sender.BuildDataFrame(file));
  EXPECT_EQ(receive(2900), QDZModemTransaction::kEndOfFile);
  EXPECT_EQ(receiver.Data().size(), 100u);
  sender.Request()[50] ^= 1;
  EXPECT_EQ(receive(2900), QDZModemTransaction::kBadFrame);
}

TEST(QDZModemTransaction, EndsWhenThePeerCancels) {
  QDZModemTransaction peer, ask;
  peer.BuildAbort();
  ask.BuildReceiveInit();
  EXPECT_EQ(Reply(ask, peer), QDZModemTransaction::kCancelled);
}

TEST_F(ZModem, ReceivesAFileFromSz) {
  const std::string content = Content(20000);
  root_.Write(L"C:\\STD-PROG.SET", content);
  const SerialCable cable(root_, "COM1", "exec:sz -q drive_c/STD-PROG.SET");
  ASSERT_TRUE(port_.Open());
  ASSERT_EQ(Ask([&] { ask_.Restart(false); }), QDZModemTransaction::kRequestToReceive);
  ASSERT_EQ(Ask([&] { ask_.BuildHexHeader(QDZModemTransaction::kZRINIT, 0, 4, 0, 0x22); }),
            QDZModemTransaction::kAccepted);
  EXPECT_EQ(ask_.FileSize(), content.size());

  std::string received;
  int reply = -1;
  for (int next = QDZModemTransaction::kZRPOS; reply != QDZModemTransaction::kEndOfFile;) {
    reply = Ask([&] {
      ask_.SetOffset(static_cast<int>(received.size()));
      if (reply == QDZModemTransaction::kDataGoesOn) return ask_.Restart(true);
      if (reply == QDZModemTransaction::kDataIfAnswered) return ask_.BuildReceiveInit();
      SendHeader(next, static_cast<int>(received.size()));
    });
    ASSERT_NE(reply, -1);
    received.append(ask_.Data().begin(), ask_.Data().end());
    next = QDZModemTransaction::kZACK;
  }
  EXPECT_EQ(received, content);
  EXPECT_EQ(Ask([&] { ask_.BuildHexHeader(QDZModemTransaction::kZRINIT, 0, 0, 0, 0x23); }),
            QDZModemTransaction::kFinished);
  EXPECT_EQ(Ask([&] { ask_.BuildHexHeaderData(QDZModemTransaction::kZFIN, 0, 0, 0, 0); }),
            QDZModemTransaction::kFinished);
}

TEST_F(ZModem, SendsAFileToRz) {
  const std::string content = Content(5000);
  root_.Write(L"C:\\file", content);
  const ScopedFile file(_wopen(L"C:\\file", O_RDONLY));
  const SerialCable cable(root_, "COM1", "exec:rz -q -y");
  ASSERT_TRUE(port_.Open());
  ASSERT_EQ(Ask([&] { ask_.BuildSendRequest(); }), QDZModemTransaction::kAccepted);
  ASSERT_EQ(Ask([&] { ask_.BuildFileHeader("STD-PROG.SET", 5000); }),
            QDZModemTransaction::kAccepted);
  do {
    ASSERT_TRUE(ask_.BuildDataFrame(file));
    port_.Exchange(ask_, true, kLongest - ask_.ReplyTimeout());
    ASSERT_EQ(ask_.State(), QDDeviceTransaction::kComplete);
  } while (ask_.ReceiveStatus() != QDZModemTransaction::kReadyAgain);
  EXPECT_EQ(Ask([&] { SendHeader(QDZModemTransaction::kZFIN, 0); }),
            QDZModemTransaction::kFinished);
  ask_.BuildOverAndOut();
  port_.Exchange(ask_, false, 0);

  std::ifstream sent(root_.Path() + "/STD-PROG.SET", std::ios::binary);
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(sent), {}), content);
}
