#include "remote/http_response.h"

#include <gtest/gtest.h>

#include "remote/http_date.h"
#include "remote/http_testing.h"

namespace {

// What `write` sends over a connection, with its date replaced.
std::string Sent(const std::function<void(QDHttpResponse&)>& write) {
  QDTcpSocket listener;
  QDTcpSocket client;
  QDTcpSocket server;
  SocketAddress local;
  EXPECT_TRUE(listener.Listen(0, kLocalOnly) && GetLocalAddress(listener, local));
  EXPECT_TRUE(client.Connect("127.0.0.1", local.port) && server.AcceptFrom(listener, 5000));
  {
    QDHttpResponse response(&server);
    write(response);
  }
  ShutdownSending(server);
  std::string all;
  char piece[4096];
  for (int got; (got = client.Receive(piece, sizeof piece)) > 0;) all.append(piece, got);

  const size_t date = all.find("Date:") + 5;
  const size_t length = all.find("\r\n", date) - date;
  QDDateTime time;
  EXPECT_TRUE(ReadHttpDate(all.substr(date, length), time)) << all;
  EXPECT_LE((QDDateTime::UTC() - time).Abs().TotalSeconds(), 60);
  return all.replace(date, length, "now");
}

std::string Head(const std::string& status, const std::string& lines) {
  return "HTTP/1.1 " + status + "\r\nServer: " + QDHttpServer::NameVersion().Text() +
         "\r\nConnection: keep-alive\r\nDate:now\r\n" + lines + "\r\n";
}

}  // namespace

TEST(QDHttpResponse, WritesHeads) {
  EXPECT_EQ(Sent([](QDHttpResponse& r) {
              EXPECT_TRUE(r.Setup(404, 0));
              EXPECT_TRUE(r.End());
            }),
            Head("404 Not Found", "Content-Length: 0\r\n"));
  EXPECT_EQ(Sent([](QDHttpResponse& r) {
              r.Setup(307, QDHttpResponse::kLocation, "/a\r\nSet-Cookie: x");
              r.End();
            }),
            Head("307 Temporary Redirect", "Content-Length: 0\r\nLocation:/aSet-Cookie: x\r\n"));
  EXPECT_EQ(Sent([](QDHttpResponse& r) {
              const QDDateTime changed(2010, 1, 1, 9, 5, 0, 0, 0);
              const QDDateTime expires(2010, 1, 2, 19, 5, 10, 0, 0);
              r.Setup(299, 1 | 8 | 32 | 64 | 128, 2, &changed, &expires, "Digest x");
              r.Send("ab", -1);
              EXPECT_TRUE(r.End());
            }),
            Head("299 Unknown response code",
                 "Content-Length: 2\r\nCache-control: no-cache\r\nPragma: no-cache\r\n"
                 "Last-Modified:Fri, 1 Jan 2010 9:5:0 GMT\r\n"
                 "Expires:Sat, 2 Jan 2010 19:5:10 GMT\r\nWWW-Authenticate:Digest x\r\n") +
                "ab");
}

TEST(QDHttpResponse, SendsChunksOfOneSize) {
  const std::string text(5000, 'x');
  EXPECT_EQ(Sent([&](QDHttpResponse& r) {
              r.Setup(200, QDHttpResponse::kChunked);
              for (int i = 0; i < 10; ++i) EXPECT_TRUE(r.Send(text.data(), 500));
              EXPECT_TRUE(r.End());
            }),
            Head("200 OK", "Transfer-Encoding: chunked\r\n") + "1000\r\n" + text.substr(0, 4096) +
                "\r\n388\r\n" + text.substr(4096) + "\r\n0\r\n\r\n");
  EXPECT_EQ(Sent([](QDHttpResponse& r) {
              r.Setup(200, QDHttpResponse::kChunked);
              EXPECT_TRUE(r.End());
            }),
            Head("200 OK", "Transfer-Encoding: chunked\r\n") + "0\r\n\r\n");
}

TEST(QDHttpResponse, SendsPartsBetweenBoundaries) {
  EXPECT_EQ(Sent([](QDHttpResponse& r) {
              r.Setup(200, QDHttpResponse::kMultipart);
              r.SendBeginBoundary();
              r.Send(QDString("<a/>"));
              r.SendEndBoundary();
              EXPECT_TRUE(r.End());
            }),
            Head("200 OK", "Content-type: multipart/mixed; boundary=simple boundary\r\n") +
                "\r\n--simple boundary\r\nContent-type: text/xml\r\n\r\n<a/>"
                "\r\n--simple boundary--");
}

TEST(QDHttpResponse, ReportsAConnectionThatIsGone) {
  QDTcpSocket none;
  QDHttpResponse response(&none);
  response.Setup(200, QDHttpResponse::kChunked);
  const std::string much(100000, 'x');
  EXPECT_FALSE(response.Send(much.data(), 100000));
  EXPECT_FALSE(response.End());
}

TEST(QDHttpResponseText, CollectsTheBody) {
  QDHttpResponseText text;
  QDHttpResponse& response = text;
  EXPECT_TRUE(response.Setup(200, QDHttpResponse::kChunked));
  EXPECT_TRUE(response.Send("ab", -1) && response.Send("bc", 1) && response.Send(QDString("c")));
  EXPECT_TRUE(response.End());
  EXPECT_STREQ(text.text, "abbc");
}
