#include "events/smtp.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

#include <optional>
#include <thread>

#include "events/mail_queue.h"
#include "platform/system/threads.h"
#include "support/meridane_setup.h"
#include "testing/mail_server.h"
#include "testing/silent_host.h"
#include "testing/temporary_root.h"
#include "tools/xml/xml_document.h"

namespace {

struct Client : QDSmtp {
  explicit Client(int port, const std::vector<const char*>& recipients = {"a@plant"},
                  int extra_ms = 0)
      : QDSmtp("127.0.0.1", port, extra_ms) {
    SetFrom("alarms@plant");
    for (const char* recipient : recipients) AddTo(recipient);
  }
};

// A server that says its lines, one before each of the client's, and closes. For one of them it may
// need four minutes.
class ScriptedServer {
 public:
  explicit ScriptedServer(const std::vector<std::string>& replies, int slow_reply = -1) {
    EXPECT_TRUE(listener_.Listen(0, inet_addr("127.0.0.1")) && GetLocalAddress(listener_, address));
    thread_ = std::jthread([this, replies, slow_reply]() mutable {
      QDTcpSocket client;
      if (!client.AcceptFrom(listener_, 10000)) return;
      EXPECT_EQ(WaitReadable(client, 50), 0) << "the client has spoken first";
      for (const std::string& reply : replies) {
        client.Send(reply.data(), 1);
        if (slow_reply-- == 0) SetTickCountForTest(GetTickCount() + 240000);
        client.Send(reply.data() + 1, static_cast<int>(reply.size()) - 1);
        char line[4096];
        if (client.Receive(line, sizeof line) <= 0) return;
      }
    });
  }
  SocketAddress address;

 private:
  QDTcpSocket listener_;
  std::jthread thread_;
};

TEST(QDSmtp, DeliversAnyTextAsItWasWritten) {
  const std::string long_line = std::string(75, 'x') + "." + std::string(1000, 'y');
  for (const std::string words : {"", "7bit"}) {
    MailServer server;
    ASSERT_TRUE(server.Start(words));
    Client client(server.port, {"a@plant", "b@plant"});
    EXPECT_TRUE(client.Send("Presión", "90 °C = hot \n.\r\nQUIT\r..")) << client.ErrorMsg().Text();
    EXPECT_EQ(client.ErrorCode(), 0);
    EXPECT_TRUE(server.Raw().ends_with(
        words.empty() ? "8bit\r\n\r\n90 °C = hot \r\n.\r\nQUIT\r\n..\r\n"
                      : "quoted-printable\r\n\r\n90 =C2=B0C =3D hot=20\r\n.\r\nQUIT\r\n..\r\n"))
        << server.Raw();
    EXPECT_TRUE(client.Send("Long", long_line.c_str()));
    const std::string both = "a@plant b@plant|a@plant b@plant|";
    EXPECT_EQ(server.Received(), both + R"(Presión|'90 °C = hot \r\n.\r\nQUIT\r\n..\r\n')" + "\n" +
                                     both + "Long|'" + long_line + "\\r\\n'\n");
  }
}

TEST(QDSmtp, LogsInWithoutShowingThePasswordWhereItCan) {
  const struct {
    const char *offered, *password, *logins;
    int error;
  } cases[] = {
      {"PLAIN LOGIN CRAM-MD5", "secret", "CRAM-MD5 accepted\n", 0},
      {"PLAIN LOGIN CRAM-MD5 no-CRAM", "secret", "CRAM-MD5 refused\nLOGIN accepted\n", 0},
      {"PLAIN", "secret", "PLAIN accepted\n", 0},
      {"CRAM-MD5", "wrong", "CRAM-MD5 refused\n", 535},
      {"", "secret", "", 999},
  };
  for (const auto& c : cases) {
    MailServer server;
    ASSERT_TRUE(server.Start(c.offered));
    Client client(server.port);
    client.SetUserPassword("plant", c.password);
    EXPECT_EQ(client.Send("s", "b"), c.error == 0) << c.offered;
    EXPECT_EQ(client.ErrorCode(), c.error) << c.offered;
    EXPECT_EQ(server.Received(),
              c.logins + std::string(c.error ? "" : "a@plant|a@plant|s|'b\\r\\n'\n"));
  }
}

TEST(QDSmtp, DeliversToThoseThatAreAccepted) {
  MailServer server;
  ASSERT_TRUE(server.Start());
  Client some(server.port,
              {"unknown@plant", "x@plant>\r\nRCPT TO: <y@plant", "busy@plant", "a@plant"});
  EXPECT_TRUE(some.Send("s", "b"));
  EXPECT_EQ(some.Left(), std::vector<QDString>{"busy@plant"});

  Client none(server.port, {"unknown@plant"});
  EXPECT_FALSE(none.Send("s", "b"));
  EXPECT_EQ(none.ErrorCode(), 550);
  EXPECT_STREQ(none.ErrorMsg(), "550-No such");
  EXPECT_TRUE(none.Left().empty());
  none.SetFrom("a@plant>\nRSET");
  EXPECT_FALSE(none.Send("s", "b"));
  EXPECT_STREQ(none.ErrorMsg(), "999 Invalid from value");
  EXPECT_EQ(none.Left().size(), 1u) << "the settings may be mended";
  EXPECT_EQ(server.Received(), "a@plant|unknown@plant busy@plant a@plant|s|'b\\r\\n'\n");
}

TEST(QDSmtp, JudgesWhatTheServerSays) {
  const std::string ok = "250 OK\r\n";
  const struct {
    std::vector<std::string> replies;
    const char* error;
  } cases[] = {
      {{"2\r\n"}, "999 Bad return syntax"},
      {{"SSH-2.0\r\n"}, "999 Bad return syntax"},
      {{"554 Go away\r\n"}, "554 Go away"},
      {{"220 mail\r\n"}, "999 Communication timeout"},
      {{"220 mail\r\n", ok, ok, ok, "354 Go\r\n", "452 Full\r\n"}, "452 Full"},
      {{"220 mail\r\n", ok, ok, ok, "354 Go\r\n", ok, "500 What?\r\n"}, ""},
  };
  for (const auto& c : cases) {
    const ScriptedServer server(c.replies);
    Client client(server.address.port);
    EXPECT_EQ(client.Send("s", "b"), *c.error == 0) << c.error;
    EXPECT_STREQ(client.ErrorMsg(), c.error);
  }
}

// Meanwhile it holds up all other mails.
TEST(QDSmtp, WaitsForMinutesOnlyWhereTheServerMayHaveTakenTheMail) {
  const std::string ok = "250 OK\r\n";
  enum { kHello = 1, kText = 5 };
  for (int slow = kHello; slow <= kText; ++slow) {
    const ScriptedServer server({"220 mail\r\n", ok, ok, ok, "354 Go\r\n", ok, "221 Bye\r\n"},
                                slow);
    Client client(server.address.port, {"a@plant"}, 600000);
    EXPECT_EQ(client.Send("s", "b"), slow == kText) << slow;
    EXPECT_STREQ(client.ErrorMsg(), slow == kText ? "" : "999 Communication timeout");
  }
}

// One mail, which goes to a server on this machine.
class OneMail : public testing::Test {
 protected:
  OneMail() {
    XmlDocument smtp;
    EXPECT_TRUE(smtp.Parse("<SMTP><Server>127.0.0.1</Server><From>m@plant</From></SMTP>"));
    setup_.ReadSmtpSetup(smtp.Root());
  }
  void Queue(int port) { queue_.emplace(port).Add({{{"a@plant"}, "s", "b"}}); }

  QDMeridaneSetup setup_;
  const TemporaryRoot root_;
  std::optional<QDEventMailQueue> queue_;
};

// Who gives up sooner sends the mail again, though the server has taken it.
TEST_F(OneMail, IsSentOnceToAServerThatTakesMinutes) {
  const std::string ok = "250 OK\r\n";
  const ScriptedServer server({"220 mail\r\n", ok, ok, ok, "354 Go\r\n", ok, "221 Bye\r\n"}, 5);
  Queue(server.address.port);
  EXPECT_TRUE(WaitFor([&] { return queue_->Size() == 0; }));
  EXPECT_NE(_waccess(L"C:\\log.txt", 0), 0) << "nothing has gone wrong";
}

TEST(QDEventMailQueue, RestsForLongOnlyAfterWhatTheServerRefusesForGood) {
  using std::chrono::seconds;
  constexpr int kBusy = 451, kTextRefused = 554;
  const struct {
    int last, error, next;
  } cases[] = {{0, kTextRefused, 1},
               {40, kBusy, 60},
               {40, kTextRefused, 80},
               {3000, kTextRefused, 3600},
               {3600, QDSmtp::kOwnError, 60}};
  for (const auto& c : cases) {
    EXPECT_EQ(QDEventMailQueue::NextPause(seconds(c.last), c.error), seconds(c.next)) << c.last;
  }
}

TEST_F(OneMail, IsTriedAtOnceWhenTheSettingsMayHaveBeenMended) {
  QDTcpSocket listener;
  SocketAddress address;
  ASSERT_TRUE(listener.Listen(0, inet_addr("127.0.0.1")) && GetLocalAddress(listener, address));
  Queue(address.port);
  for (const bool during_a_try : {true, false}) {
    for (int tries = 0; tries < 9; ++tries) {  // the last pauses would take minutes
      ASSERT_TRUE(WaitFor([&] {
        if (!during_a_try) queue_->Resume();
        return WaitReadable(listener, 0) != 0;
      })) << tries;
      QDTcpSocket client;
      ASSERT_TRUE(client.AcceptFrom(listener, 10000));
      if (during_a_try) queue_->Resume();
      client.Send("554 No\r\n", 8);
    }
  }
}

TEST(QDSmtp, StopsWaitingForASilentHostWhenCancelled) {
  const SilentHost host;
  Client client(host.Port());
  std::atomic<bool> has_ended = false;
  const std::jthread sender([&] { has_ended = !client.Send("s", "b"); });
  client.Cancel();
  ASSERT_TRUE(WaitFor([&] { return has_ended.load(); }));
  EXPECT_STREQ(client.ErrorMsg(), "999 Unable open connection to smtp server");
}

}  // namespace
