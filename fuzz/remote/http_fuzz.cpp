#include <arpa/inet.h>
#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "remote/http_client.h"
#include "remote/http_request.h"

TEST(Fuzz, HttpRequest) {
  ThrowAt(
      [](std::string_view bytes) {
        // Without a terminator, to show a byte that is read too far.
        const std::vector<char> text(bytes.begin(), bytes.end());
        QDHttpRequest request;
        const bool is_whole = request.Parse(text.data(), static_cast<int>(text.size()));
        // With its end, it is refused only for two lengths that differ.
        std::string lower(bytes);
        for (char& letter : lower) letter |= 0x20;
        if (is_whole || lower.find("length:") == lower.rfind("length:")) {
          EXPECT_EQ(is_whole, bytes.ends_with("\r\n\r\n"));
        }
        EXPECT_LE(request.URI().GetLength(), 4094);
        EXPECT_EQ(request.URI().View().find('\0'), std::string_view::npos);
        request.Authorization().Check("pw", "", 3);
      },
      {"GET /a%20b?x=%%&y HTTP/1.1\r\nAccept-Encoding: deflate, gzip\r\nUser-Agent: x\r\n\r\n",
       "PUT / HTTP/1.0\r\nContent-Length: 12\r\nAuthorization: Basic YTpi\r\n\r\n",
       "POST /x HTTP/1.1\r\nAuthorization: Digest username=\"a\", qop=auth, nc=00000001, "
       "uri=\"/x\", opaque=\"\"\r\nIf-Modified-Since: Tue, 14 Jul 2009 10:00:00 GMT\r\n\r\n"});
}

// A server that sends the bytes and closes.
TEST(Fuzz, HttpReply) {
  QDTcpSocket listener;
  SocketAddress local;
  ASSERT_TRUE(listener.Listen(0, inet_addr("127.0.0.1")) && GetLocalAddress(listener, local));
  std::mutex mutex;
  std::string reply;  // the client may leave before all is sent
  std::atomic<bool> over = false;
  std::thread server([&] {
    while (!over) {
      QDTcpSocket socket;
      if (!socket.AcceptFrom(listener, 100)) continue;
      char request[1024];
      socket.Receive(request, sizeof request);
      const std::string bytes = [&] {
        const std::lock_guard lock(mutex);
        return reply;
      }();
      socket.Send(bytes.data(), static_cast<int>(bytes.size()));
    }
  });
  ThrowAt(
      [&](std::string_view bytes) {
        {
          const std::lock_guard lock(mutex);
          reply = bytes;
        }
        QDHttpClient client;
        if (client.Get("127.0.0.1", local.port, "/", "a", "b") < 0) {
          EXPECT_EQ(client.Read(), -1);
        }
        size_t length = 0;
        while (client.Read() >= 0) ++length;
        // Deflate packs at most about a thousandfold.
        EXPECT_LE(length, bytes.size() * 1100);
      },
      {"HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello",
       "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n5;x\r\nhello\r\n3\r\nabc\r\n0\r\n\r\n",
       std::string("HTTP/1.1 200 OK\r\nContent-Encoding: deflate\r\n\r\n"
                   "\x78\x9C\xCB\x48\xCD\xC9\xC9\x07\x00\x06\x2C\x02\x15",
                   59),
       "HTTP/1.1 401 No\r\nWWW-Authenticate: Digest realm=\"m\", nonce=\"n\"\r\n\r\n"});
  over = true;
  server.join();
}
