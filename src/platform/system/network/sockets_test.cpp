#include "platform/system/network/sockets.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

#include <future>
#include <set>
#include <vector>

#include "testing/silent_host.h"

namespace {

constexpr int kLimitMs = 10000;
const uint32_t kLocal = inet_addr("127.0.0.1");

struct Listener {
  SOCKET socket = OpenTcpSocket();
  SocketAddress address;
  Listener() {
    EXPECT_TRUE(BindSocket(socket, {kLocal, 0}));
    EXPECT_TRUE(ListenSocket(socket));
    EXPECT_TRUE(GetLocalAddress(socket, address));
  }
  ~Listener() { closesocket(socket); }
};

struct Connection {
  Listener listener;
  SOCKET client = OpenTcpSocket();
  SOCKET server = INVALID_SOCKET;
  Connection() {
    EXPECT_TRUE(ConnectSocket(client, listener.address));
    server = AcceptSocket(listener.socket);
  }
  ~Connection() {
    closesocket(client);
    closesocket(server);
  }
};

}  // namespace

TEST(Sockets, ClosingEndsEveryWait) {
  const SilentHost silent;
  char byte;
  struct {
    const char* wait;
    SOCKET socket;
    std::function<bool(SOCKET)> fails;
  } cases[] = {
      {"accept", OpenTcpSocket(), [](SOCKET s) { return AcceptSocket(s) == INVALID_SOCKET; }},
      {"wait", OpenTcpSocket(), [](SOCKET s) { return WaitReadable(s, -1) == -1; }},
      {"datagram", OpenUdpSocket(),
       [&](SOCKET s) { return ReceiveDatagram(s, &byte, 1, nullptr) == -1; }},
      {"connect", OpenTcpSocket(),
       [&](SOCKET s) {
         return !ConnectSocket(s, {kLocal, silent.Port()}, kLimitMs);
       }},
  };
  for (auto& c : cases) {
    if (std::string_view(c.wait) != "connect") {
      ASSERT_TRUE(BindSocket(c.socket, {kLocal, 0})) << c.wait;
      ListenSocket(c.socket);
    }
    auto waiter = std::async(std::launch::async, [&] { return c.fails(c.socket); });
    // The waiter is most likely inside by then; closing before it enters must do as well.
    EXPECT_EQ(waiter.wait_for(std::chrono::milliseconds(20)), std::future_status::timeout)
        << c.wait;
    EXPECT_TRUE(closesocket(c.socket));
    ASSERT_EQ(waiter.wait_for(std::chrono::milliseconds(kLimitMs / 2)), std::future_status::ready)
        << c.wait;
    EXPECT_TRUE(waiter.get()) << c.wait;
  }
}

TEST(Sockets, ClosingEndsAReceiverAndASender) {
  Connection link;
  auto receiver = std::async(std::launch::async, [&] {
    char byte;
    return ReceiveBytes(link.server, &byte, 1);
  });
  const std::vector<char> more_than_fits(64 << 20);
  auto sender = std::async(std::launch::async, [&] {
    return SendBytes(link.server, more_than_fits.data(), static_cast<int>(more_than_fits.size()));
  });
  const auto limit = std::chrono::steady_clock::now() + std::chrono::milliseconds(kLimitMs);
  while (UntakenBytes(link.server) <= 0 && std::chrono::steady_clock::now() < limit) {
    std::this_thread::yield();
  }
  EXPECT_GT(UntakenBytes(link.server), 0);
  EXPECT_TRUE(closesocket(link.server));
  EXPECT_EQ(receiver.get(), -1);
  EXPECT_LT(sender.get(), 64 << 20);
}

TEST(Sockets, AClosedHandleStaysRefusedWhenItsDescriptorIsUsedAgain) {
  Connection old;
  const SOCKET closed = old.server;
  ASSERT_TRUE(closesocket(closed));
  Connection fresh;  // takes the lowest free descriptor
  EXPECT_EQ(SendBytes(closed, "x", 1), -1);
  EXPECT_EQ(errno, EBADF);
  EXPECT_FALSE(closesocket(closed));
  EXPECT_EQ(PendingBytes(fresh.client), 0);
  EXPECT_EQ(SendBytes(fresh.server, "y", 1), 1);
}

TEST(Sockets, HandlesLastLongerThanTheirTable) {
  for (int i = 0; i < 40000; ++i) {
    const SOCKET socket = OpenUdpSocket();
    ASSERT_NE(socket, INVALID_SOCKET) << i;
    ASSERT_TRUE(closesocket(socket));
    ASSERT_FALSE(closesocket(socket));
  }
}

TEST(Sockets, ASilentHostIsGivenUp) {
  const SilentHost silent;
  const SOCKET socket = OpenTcpSocket();
  EXPECT_FALSE(ConnectSocket(socket, {kLocal, silent.Port()}, 50));
  EXPECT_EQ(errno, ETIMEDOUT);
  closesocket(socket);
}

TEST(Sockets, TellThatThePeerHasEnded) {
  Connection link;
  char bytes[4];
  EXPECT_FALSE(PeerHasEnded(link.client));
  EXPECT_EQ(SendBytes(link.server, "ab", 2), 2);
  ASSERT_TRUE(ShutdownSending(link.server));
  ASSERT_EQ(WaitReadable(link.client, kLimitMs), 1);
  EXPECT_FALSE(PeerHasEnded(link.client)) << "before all is read";
  EXPECT_EQ(PeekBytes(link.client, bytes, 4), 2);
  EXPECT_EQ(ReceiveBytes(link.client, bytes, 4), 2);
  ASSERT_EQ(WaitReadable(link.client, kLimitMs), 1);
  EXPECT_TRUE(PeerHasEnded(link.client));
}

TEST(Sockets, AnEmptyDatagramHidesNothing) {
  const SOCKET from = OpenUdpSocket();
  const SOCKET to = OpenUdpSocket();
  SocketAddress sender;
  SocketAddress receiver;
  ASSERT_TRUE(BindSocket(from, {kLocal, 0}) && GetLocalAddress(from, sender));
  ASSERT_TRUE(BindSocket(to, {kLocal, 0}) && GetLocalAddress(to, receiver));
  EXPECT_EQ(PendingBytes(to), 0);
  EXPECT_EQ(SendDatagram(from, "", 0, receiver), 0);
  EXPECT_EQ(SendDatagram(from, "abc", 3, receiver), 3);
  EXPECT_EQ(PendingBytes(to), 3);
  char bytes[8];
  SocketAddress who;
  EXPECT_EQ(ReceiveDatagram(to, bytes, sizeof bytes, &who), 3);
  EXPECT_EQ(who, sender);
  closesocket(from);
  closesocket(to);
}

TEST(Sockets, ForDatagramsNeverGetTheSameFreePort) {
  std::vector<SOCKET> sockets(600);  // among so many, chance alone would give some twice
  std::set<int> ports;
  for (SOCKET& socket : sockets) {
    SocketAddress local;
    socket = OpenUdpSocket();
    EXPECT_TRUE(BindSocket(socket, {}) && GetLocalAddress(socket, local));
    ports.insert(local.port);
  }
  EXPECT_EQ(ports.size(), sockets.size());
  for (const SOCKET socket : sockets) closesocket(socket);
}

TEST(Sockets, ResolveNamesAndDottedAddresses) {
  uint32_t address = 0;
  EXPECT_TRUE(ResolveHost("127.0.0.1", address));
  EXPECT_EQ(address, kLocal);
  EXPECT_TRUE(ResolveHost("localhost", address));
  EXPECT_EQ(DottedAddress(address), "127.0.0.1");
  EXPECT_FALSE(ResolveHost("no such host", address));
}
