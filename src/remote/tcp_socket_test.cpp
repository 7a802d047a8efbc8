#include "remote/tcp_socket.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

#include <future>

namespace {

struct Link {
  QDTcpSocket listener;
  QDTcpSocket client;
  QDTcpSocket server;
  Link() {
    EXPECT_TRUE(listener.Listen(0, inet_addr("127.0.0.1")));
    SocketAddress local;
    EXPECT_TRUE(GetLocalAddress(listener, local));
    EXPECT_TRUE(client.Connect("127.0.0.1", local.port));
    EXPECT_TRUE(server.AcceptFrom(listener, 5000));
  }
};

}  // namespace

TEST(QDTcpSocket, IsEmptyUntilConnected) {
  QDTcpSocket socket;
  EXPECT_FALSE(socket.Valid());
  EXPECT_FALSE(socket.Connected());
  socket.Close();
  EXPECT_FALSE(socket.Connect("no such host", 80));
  EXPECT_FALSE(socket.Valid());
}

TEST(QDTcpSocket, CarriesBytesUntilThePeerCloses) {
  Link link;
  QDString peer;
  EXPECT_TRUE(link.server.GetPeerName(&peer));
  EXPECT_STREQ(peer, "127.0.0.1");
  EXPECT_EQ(link.client.Send("hello", 5), 5);
  char bytes[16];
  ASSERT_EQ(link.server.Receive(bytes, sizeof bytes), 5);
  EXPECT_EQ(std::string_view(bytes, 5), "hello");
  const std::string body(1500, 'x');
  EXPECT_EQ(link.client.Send(body.data(), 1500), 1500);
  link.client.Close();
  EXPECT_EQ(link.server.ReceiveDrop(3000), 1500);
  EXPECT_EQ(link.server.Receive(bytes, sizeof bytes), 0);
}

TEST(QDTcpSocket, NoConnectionLeavesItEmpty) {
  QDTcpSocket listener;
  QDTcpSocket socket;
  ASSERT_TRUE(listener.Listen(0, inet_addr("127.0.0.1")));
  EXPECT_FALSE(socket.AcceptFrom(listener, 1));
  EXPECT_FALSE(socket.Valid());
  QDTcpSocket second;
  SocketAddress local;
  ASSERT_TRUE(GetLocalAddress(listener, local));
  EXPECT_FALSE(second.Listen(local.port, local.address)) << "the port is taken";
  EXPECT_FALSE(second.Valid());
}

TEST(QDTcpSocket, AnotherThreadEndsAReceiveByClosing) {
  Link link;
  auto waiter = std::async(std::launch::async, [&] {
    char byte;
    return link.server.Receive(&byte, 1);
  });
  EXPECT_EQ(waiter.wait_for(std::chrono::milliseconds(20)), std::future_status::timeout);
  link.server.Close();
  ASSERT_EQ(waiter.wait_for(std::chrono::seconds(5)), std::future_status::ready);
  EXPECT_LE(waiter.get(), 0);
}

TEST(QDTcpSocket, ALimitEndsReceivingWhateverComes) {
  Link link;
  link.client.Send("ab", 2);
  char byte;
  link.server.LimitReceiving(5000);
  EXPECT_EQ(link.server.Receive(&byte, 1), 1);
  const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(5);
  link.server.LimitReceiving(1);
  while (std::chrono::steady_clock::now() < limit && link.server.Receive(&byte, 1) != -2) {
    link.client.Send("c", 1);
  }
  EXPECT_LT(std::chrono::steady_clock::now(), limit);
  link.server.LimitReceiving(0);
  EXPECT_EQ(link.server.Receive(&byte, 1), 1);
}

TEST(QDTcpSocket, DetachLeavesTheConnectionOpen) {
  Link link;
  const unsigned int handle = link.server;
  link.server.Detach();
  QDTcpSocket other;
  other.Attach(handle);
  EXPECT_EQ(other.Send("x", 1), 1);
}
