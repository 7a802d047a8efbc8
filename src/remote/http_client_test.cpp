#include "remote/http_client.h"

#include <gtest/gtest.h>

#include <future>

#include "remote/http_client_manager.h"
#include "remote/http_testing.h"
#include "testing/lighttpd.h"

namespace {

std::string ReadBody(QDHttpClient& client) {
  std::string body;
  for (int byte; (byte = client.Read()) >= 0;) body += static_cast<char>(byte);
  return body;
}

std::string Deflated(const std::string& text) {
  std::string packed(compressBound(text.size()), 0);
  uLongf size = packed.size();
  compress(reinterpret_cast<Bytef*>(packed.data()), &size,
           reinterpret_cast<const Bytef*>(text.data()), text.size());
  packed.resize(size);
  return packed;
}

// Answers each request of one connection after the other with the next text, a few bytes at a
// time, and closes after the last. Keeps the heads that it got.
class ScriptedServer {
 public:
  explicit ScriptedServer(std::vector<std::string> answers, int piece = 7)
      : answers_(std::move(answers)), piece_(piece) {
    SocketAddress local;
    EXPECT_TRUE(listener_.Listen(0, kLocalOnly) && GetLocalAddress(listener_, local));
    port = local.port;
    done_ = std::async(std::launch::async, [this] { Serve(); });
  }
  const std::vector<std::string>& Heads() {
    done_.wait();
    return heads_;
  }
  int port = 0;
  int reconnections = 0;  // known after Heads()

 private:
  void Serve() {
    QDTcpSocket socket;
    if (!socket.AcceptFrom(listener_, 10000)) return;
    for (const std::string& answer : answers_) {
      HttpHead head(10000);
      while (head.ReceiveAll(socket) != HttpHead::kWhole) {
        socket.Close();
        if (!socket.AcceptFrom(listener_, 10000)) return;
        ++reconnections;
      }
      heads_.push_back(head.Text());
      for (size_t at = 0; at < answer.size(); at += piece_) {
        socket.Send(&answer[at], static_cast<int>(std::min(piece_, answer.size() - at)));
      }
    }
  }

  QDTcpSocket listener_;
  const std::vector<std::string> answers_;
  const size_t piece_;
  std::vector<std::string> heads_;
  std::future<void> done_;
};

}  // namespace

TEST(URI2Web, EscapesWhatARequestLineCannotCarry) {
  const struct {
    const char* uri;
    const char* web;
  } cases[] = {
      {"/a b/c{d", "/a%20b/c%7bd"},
      {"/x%41", "/x%2541"},
      {"/k?x=1&y=2", "/k?x=1&y=2"},
      {"/\xC3\xB1\n", "/\xC3\xB1%0a"},
  };
  for (const auto& c : cases) {
    QDString web;
    URI2Web(web, c.uri);
    EXPECT_STREQ(web, c.web);
  }
}

TEST(QDHttpClient, ReadsOurServerInEveryForm) {
  const TestServer test;
  QDHttpClient client;
  for (const char* path : {"/plain", "/chunked", "/deflated", "/plain", "/kept", "/chunked"}) {
    EXPECT_EQ(client.Get("127.0.0.1", test.server.Port(), path, nullptr, nullptr), 200) << path;
    EXPECT_EQ(ReadBody(client), TestServer::Document()) << path;
  }
  const std::string body(100000, 'x');
  EXPECT_EQ(client.Put("127.0.0.1", test.server.Port(), "/length", body.data(), 100000, "", ""),
            200);
  EXPECT_EQ(ReadBody(client), "100000");
}

TEST(QDHttpClient, ReadsLighttpdInEveryFormWithAndWithoutDigest) {
  Lighttpd server(
      "server.modules = (\"mod_auth\", \"mod_authn_file\", \"mod_setenv\", \"mod_cgi\")\n"
      "server.stream-response-body = 1\n"
      "cgi.assign = (\".cgi\" => \"/bin/cat\")\n"
      "$HTTP[\"url\"] =~ \"packed$\" {\n"
      "  setenv.add-response-header = (\"Content-Encoding\" => \"deflate\") }\n"
      "auth.backend = \"plain\"\n"
      "auth.backend.plain.userfile = var.folder + \"/users\"\n"
      "auth.require = (\"/secret\" =>\n"
      "  (\"method\" => \"digest\", \"realm\" => \"r\", \"require\" => \"valid-user\"))\n");
  const std::string text = TestServer::Document();
  const std::string packed = Deflated(text);
  server.Write("users", "ana:pw\n");
  for (const std::string prefix : {"", "secret "}) {
    server.Write(prefix + "plain", text);
    server.Write(prefix + "packed", packed);
    server.Write(prefix + "chunked.cgi", "Content-Type: text/plain\r\n\r\n" + text);
    server.Write(prefix + "chunked deflated.cgi",
                 "Content-Type: text/plain\r\nContent-Encoding: deflate\r\n\r\n" + packed);
  }
  ASSERT_TRUE(server.Start());
  QDHttpClient client;
  for (const std::string prefix : {"/", "/secret "}) {
    for (const char* name : {"plain", "packed", "chunked.cgi", "chunked deflated.cgi"}) {
      const std::string path = prefix + name;
      EXPECT_EQ(client.Get("localhost", server.Port(), path.c_str(), "ana", "pw"), 200) << path;
      EXPECT_EQ(ReadBody(client), text) << path;
    }
  }
  EXPECT_EQ(client.Get("localhost", server.Port(), "/secret plain", "ana", "wrong"), 401);
}

TEST(QDHttpClient, ReadsBodiesThatArriveInSmallPieces) {
  const std::string text = TestServer::Document();
  const std::string packed = Deflated(text);
  const struct {
    const char* name;
    std::string answer;
    std::string body;
  } cases[] = {
      {"length", "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello", "hello"},
      {"cut", "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhello", "hello"},
      {"chunks",
       "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n"
       "5;ext=1\r\nhello\r\n3\r\n th\r\n0\r\nTrailer: x\r\n\r\n",
       "hello th"},
      {"broken chunk",
       "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n5\r\nhelloX\r\n3\r\nabc\r\n", "hello"},
      {"endless chunk line",
       "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n" + std::string(100, '1') + "\r\n",
       ""},
      {"huge chunk", "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\nFFFFFFFF\r\nabc", ""},
      {"deflated", "HTTP/1.1 200 OK\r\nContent-Encoding: deflate\r\n\r\n" + packed, text},
      {"no deflate stream", "HTTP/1.1 200 OK\r\nContent-Encoding: deflate\r\n\r\nhello", ""},
      {"no length", "HTTP/1.1 200 OK\r\n\r\nhello", ""},
  };
  for (const auto& c : cases) {
    ScriptedServer server({c.answer});
    QDHttpClient client;
    EXPECT_EQ(client.Get("127.0.0.1", server.port, "/", nullptr, nullptr), 200) << c.name;
    EXPECT_EQ(ReadBody(client), c.body) << c.name;
    EXPECT_EQ(client.Read(), -1) << c.name;
  }
}

TEST(QDHttpClient, RefusesReplies) {
  for (const std::string answer :
       {"", "HTTP/1.1", "FTP/1.1 200 OK\r\n\r\n",
        "HTTP/1.1 401 Unauthorized\r\nWWW-Authenticate: Basic realm=\"r\"\r\n\r\n",
        "HTTP/1.1 401 Unauthorized\r\n\r\n"}) {
    ScriptedServer server({answer});
    QDHttpClient client;
    EXPECT_EQ(client.Get("127.0.0.1", server.port, "/", "a", "b"), QDHttpClient::kNoReply)
        << answer;
    EXPECT_FALSE(client.Connected());
  }
  const std::string endless = "HTTP/1.1 200 OK\r\nX: " + std::string(20000, 'x');
  ScriptedServer server({endless}, 5000);
  QDHttpClient client;
  EXPECT_EQ(client.Get("127.0.0.1", server.port, "/", "a", "b"), QDHttpClient::kNoReply);
}

TEST(QDHttpClient, AnswersAChallengeAndKeepsTheAnswer) {
  const std::string refused =
      "HTTP/1.1 401 Unauthorized\r\nContent-Length: 2\r\n"
      "WWW-Authenticate:Digest realm=\"Meridane\", qop=\"auth,auth-int\", nonce=\"n\", "
      "opaque=\"o\"\r\n\r\nno";
  const std::string granted = "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok";
  ScriptedServer server({refused, granted, granted, refused, granted});
  QDHttpClient client;
  EXPECT_EQ(client.Get("127.0.0.1", server.port, "/a b", "ana", "pw"), 200);
  EXPECT_EQ(ReadBody(client), "ok");
  EXPECT_EQ(client.Get("127.0.0.1", server.port, "/c", "ana", "pw"), 200);
  EXPECT_EQ(ReadBody(client), "ok");
  EXPECT_EQ(client.Put("127.0.0.1", server.port, "/d", nullptr, 0, "ana", "pw"), 200);

  const auto& heads = server.Heads();
  ASSERT_EQ(heads.size(), 5u);
  EXPECT_EQ(server.reconnections, 1);  // for the refused PUT alone
  const char* expected[] = {"User-Agent", "nc=00000001", "nc=00000002", "nc=00000003",
                            "qop=\"auth-int\", nc=00000001"};
  for (size_t i = 0; i < heads.size(); ++i) {
    EXPECT_NE(heads[i].find(expected[i]), std::string::npos) << heads[i];
    EXPECT_EQ(heads[i].find("Accept-Encoding"), std::string::npos);
  }
}

TEST(QDHttpClient, ConnectsAnewWhenTheServerHasClosed) {
  TestServer test;
  QDHttpClient client;
  EXPECT_EQ(client.Put("127.0.0.1", test.server.Port(), "/length", "abc", 3, "", ""), 200);
  EXPECT_EQ(ReadBody(client), "3");
  test.server.Stop();
  ASSERT_TRUE(test.server.Start(kLocalOnly, true));
  EXPECT_EQ(client.Put("127.0.0.1", test.server.Port(), "/length", "abcd", 4, "", ""), 200);
  EXPECT_EQ(ReadBody(client), "4");
}

TEST(QDHttpClient, GivesTheLastByteBack) {
  ScriptedServer server({"HTTP/1.1 200 OK\r\nContent-Length: 3\r\n\r\nabc"}, 1000);
  QDHttpClient client;
  EXPECT_EQ(client.Get("127.0.0.1", server.port, "/", nullptr, nullptr), 200);
  client.Unread();
  EXPECT_EQ(client.Read(), 'a');
  client.Unread();
  unsigned char bytes[10];
  EXPECT_EQ(client.Read(bytes, 10), 3);
  EXPECT_EQ(std::string(bytes, bytes + 3), "abc");
}

TEST(QDHttpClientManager, KeepsOneClientForAServer) {
  const TestServer one;
  const TestServer two;
  QDHttpClientManager pool;
  QDHttpClient* first = nullptr;
  QDHttpClient* client = nullptr;
  EXPECT_EQ(pool.Get(first, "127.0.0.1", one.server.Port(), "/plain", "", ""), 200);
  ReadBody(*first);
  EXPECT_EQ(pool.Put(client, "127.0.0.1", one.server.Port(), "/length", "a", 1, "", ""), 200);
  EXPECT_EQ(client, first);
  EXPECT_EQ(pool.Get(client, "127.0.0.1", two.server.Port(), "/plain", "", ""), 200);
  EXPECT_NE(client, first);
  EXPECT_EQ(pool.Get(client, "127.0.0.1", 1, "/", "", ""), QDHttpClient::kNoConnection);
  EXPECT_EQ(client, nullptr);
  pool.Cancel("10.0.0.1");
  EXPECT_TRUE(first->Connected());
  pool.Cancel(nullptr);
  EXPECT_EQ(pool.Get(client, "127.0.0.1", two.server.Port(), "/plain", "", ""), 200);
}
