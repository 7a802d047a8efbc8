#include "remote/http_server.h"

#include <gtest/gtest.h>

#include <atomic>
#include <deque>
#include <future>
#include <thread>

#include "platform/system/threads.h"
#include "remote/http_testing.h"
#include "testing/strangers.h"

namespace {

// A client that speaks byte by byte.
class RawClient {
 public:
  explicit RawClient(const TestServer& test, const char* address = "127.0.0.1") {
    socket.Attach(OpenTcpSocket());
    EXPECT_TRUE(BindSocket(socket, {inet_addr(address), 0}));
    EXPECT_TRUE(ConnectSocket(socket, {kLocalOnly, static_cast<uint16_t>(test.server.Port())}));
  }
  bool Send(std::string_view text) {
    return socket.Send(text.data(), static_cast<int>(text.size())) > 0;
  }
  // The status of the next answer, which has no body; 0 when the server closes instead.
  int Status() {
    std::string head;
    char byte;
    while (!head.ends_with("\r\n\r\n")) {
      if (socket.Receive(&byte, 1) != 1) return 0;
      head += byte;
    }
    return std::stoi(head.substr(9));
  }
  int Ask() { return Send("GET /none HTTP/1.1\r\n\r\n") ? Status() : 0; }

  QDTcpSocket socket;
};

constexpr int kWorkers = 4;

}  // namespace

TEST(QDHttpServer, ServesCurlInEveryForm) {
  const TestServer test;
  const std::string document = TestServer::Document();
  for (const char* path : {"/plain", "/chunked", "/deflated"}) {
    EXPECT_EQ(RunClient("curl -s --compressed " + test.Url(path)), document) << path;
  }
  const std::string log = RunClient("curl -sv -o /dev/null -o /dev/null " + test.Url("/chunked") +
                                    " " + test.Url("/plain") + " 2>&1");
  EXPECT_NE(log.find("Re-using existing connection"), log.npos) << log;
  EXPECT_EQ(RunClient("head -c 3000000 /dev/zero | curl -s -T - -H 'Content-Length: 3000000' "
                      "-H 'Transfer-Encoding:' -H 'Expect:' " +
                      test.Url("/length")),
            "3000000");
}

TEST(QDHttpServer, AnswersRequestsThatComeAtOnceOrInPieces) {
  const TestServer test;
  RawClient client(test);
  client.Send("GET /a HTTP/1.1\r\n\r\nPUT /b HTTP/1.1\r\nContent-Length: 3\r\n\r\nabcGET");
  EXPECT_EQ(client.Status(), 404);
  EXPECT_EQ(client.Status(), 404);
  for (const char piece : std::string(" /c HTTP/1.1\r\n\r\n")) client.Send({&piece, 1});
  EXPECT_EQ(client.Status(), 404);
}

// Some clients wait for that to know that the answer is whole.
TEST(QDHttpServer, ClosesTheConnectionWhenAskedTo) {
  const TestServer test;
  const struct {
    const char* version;
    int next;  // answer
  } cases[] = {{"1.1\r\nConnection: close", 0},
               {"1.1\r\nconnection: TE, Close", 0},
               {"1.1\r\nConnection: keep-alive", 404},
               {"1.0", 0}};
  for (const auto& c : cases) {
    RawClient client(test);
    client.Send(Format("GET /none HTTP/%s\r\n\r\n", c.version));
    EXPECT_EQ(client.Status(), 404) << c.version;
    EXPECT_EQ(client.Ask(), c.next) << c.version;
  }
}

// However a client or a proxy spells it: a body must not pass for a request.
TEST(QDHttpServer, TakesNoBodyForARequest) {
  const TestServer test;
  const std::string hidden = "GET /refused HTTP/1.1\r\n\r\n";
  const std::string length = std::to_string(hidden.size());
  const struct {
    std::string header;
    int first, second;  // answers
  } cases[] = {
      {"content-length: " + length, 404, 404},
      {"Content-Length:\t" + length, 404, 404},
      {"Content-Length: +" + length, 404, 404},
      {"Content-Length: " + length + "\r\nContent-Length: " + length, 404, 404},
      {"Content-Length: " + length + "\r\nContent-Length: 0", 0, 0},
      {"Content-Length: 0, " + length, 404, 0},
      {"Content-Length:\r\n " + length, 404, 0},
      {"Content-Length : " + length, 404, 0},
      {"Content-Length: " + std::string(5000, '0') + length, 404, 404},
  };
  for (const auto& c : cases) {
    RawClient client(test);
    client.Send("GET /a HTTP/1.1\r\n" + c.header + "\r\n\r\n" + hidden);
    EXPECT_EQ(client.Status(), c.first) << c.header;
    EXPECT_EQ(client.Ask(), c.second) << c.header;
  }
  RawClient chunked(test);
  chunked.Send("GET /a HTTP/1.1\r\ntransfer-encoding: chunked\r\n\r\n" + hidden);
  EXPECT_EQ(chunked.Status(), 404);
  EXPECT_EQ(chunked.Status(), 0);
}

TEST(QDHttpServer, ARefusedBodyDoesNotCostTheAnswer) {
  const TestServer test;
  for (int i = 0; i < 5; ++i) {
    EXPECT_EQ(RunClient("head -c 8000000 /dev/zero | curl -s -w '%{http_code}' -T - -H 'Expect:' "
                        "-H 'Content-Length: 8000000' -H 'Transfer-Encoding:' " +
                        test.Url("/refused")),
              "413");
  }
}

TEST(QDHttpServer, ClosesOnAHeadThatDoesNotEnd) {
  const TestServer test;
  const std::string start = "GET / HTTP/1.1\r\nX: ";
  for (const size_t size : {kLongestRequestHead, kLongestRequestHead + 1}) {
    RawClient client(test);
    client.Send(start + std::string(size - start.size() - 4, 'x') + "\r\n\r\n");
    EXPECT_EQ(client.Status(), size <= kLongestRequestHead ? 404 : 0) << size;
  }
}

TEST(QDHttpServer, ServesMoreClientsThanItHasWorkers) {
  TestServer test(kWorkers);
  std::atomic<bool> over = false;
  std::atomic<int> satisfied = 0;
  std::vector<std::thread> clients;
  for (int i = 0; i < kWorkers + 3; ++i) {
    clients.emplace_back([&] {
      for (int answers = 0; !over;) {
        RawClient client(test);
        while (!over && client.Ask() == 404) {
          if (++answers == 20) ++satisfied;
        }
      }
    });
  }
  const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (satisfied < kWorkers + 3 && std::chrono::steady_clock::now() < limit) {
    std::this_thread::yield();
  }
  over = true;
  for (auto& client : clients) client.join();
  EXPECT_EQ(satisfied, kWorkers + 3);
}

TEST(QDHttpServer, SilentAndDeafClientsHoldUpNobody) {
  TestServer test(kWorkers);
  std::vector<std::unique_ptr<RawClient>> bad;
  const auto add = [&](std::string_view text) {
    bad.push_back(std::make_unique<RawClient>(test));
    if (!text.empty()) bad.back()->Send(text);
  };
  add("");
  add("GET /half");
  // Never read, and too many for the buffers between.
  std::string many;
  for (int i = 0; i < 1000; ++i) many += "GET /plain HTTP/1.1\r\n\r\n";
  add(many);
  add(many);
  for (int i = 0; i < kWorkers; ++i) EXPECT_EQ(RawClient(test).Ask(), 404);
}

TEST(QDHttpServer, SlowBodiesAndSlowReadersHoldUpNobody) {
  TestServer test(kWorkers);
  for (const Strangers::Kind kind : {Strangers::kSlowBodies, Strangers::kSlowReaders}) {
    const Strangers strangers(test.server.Port(), kind, kWorkers, "/large");
    EXPECT_EQ(RawClient(test).Ask(), 404) << kind;
  }
}

TEST(QDHttpServer, ManyStrangersOfOneAddressHoldUpNoOther) {
  TestServer test(kWorkers);
  // In their turn, all of them would take far longer than a client waits.
  constexpr int kStrangers = 100;
  for (const Strangers::Kind kind : {Strangers::kSlowBodies, Strangers::kSlowReaders}) {
    const Strangers strangers(test.server.Port(), kind, kStrangers, "/large");
    EXPECT_EQ(RawClient(test).Ask(), 404) << kind;
  }
}

TEST(QDHttpServer, AMachineWithManyAddressesHoldsUpNobody) {
  TestServer test(kWorkers);
  constexpr int kStrangers = 120, kAddresses = 30;
  for (const Strangers::Kind kind : {Strangers::kSlowReaders, Strangers::kTalkative}) {
    const Strangers strangers(test.server.Port(), kind, kStrangers, "/large", kAddresses);
    EXPECT_EQ(RawClient(test).Ask(), 404) << kind;
  }
}

TEST(QDHttpServer, TakesASlowBodyWhileNobodyWaits) {
  TestServer test(1);
  RawClient slow(test), silent(test);
  slow.Send("PUT /length HTTP/1.1\r\nContent-Length: 2\r\n\r\na");
  EXPECT_EQ(WaitReadable(slow.socket, kPatienceInQueueMs + 500), 0);
  slow.Send("b");
  EXPECT_EQ(slow.Status(), 200);
}

TEST(QDHttpServer, ClosesTheOldestOfTooManySilentConnections) {
  TestServer test(1);
  std::deque<RawClient> silent;
  for (size_t i = 0; i < HttpLobby::kPlaces + 1; ++i) silent.emplace_back(test);
  EXPECT_EQ(silent.front().Status(), 0);
  EXPECT_EQ(silent[1].Ask(), 404);
  EXPECT_EQ(silent.back().Ask(), 404);
  test.server.Stop();
}

TEST(QDHttpServer, StrangersWithAnAddressEachShutOutNobody) {
  TestServer test(1);
  std::deque<RawClient> silent;
  for (size_t i = 0; i < HttpLobby::kPlaces; ++i) {
    silent.emplace_back(test, ("127.1." + std::to_string(i) + ".1").c_str());
  }
  EXPECT_EQ(RawClient(test).Ask(), 404);
  EXPECT_EQ(silent.front().Status(), 0) << "the oldest makes room";
  test.server.Stop();
}

TEST(QDHttpServer, KeepsOnlySoMuchOfUnfinishedBodies) {
  TestServer test(1);
  constexpr uint32_t kLength = QDHttpRequest::kLongestBody;
  const std::string head =
      "PUT /length HTTP/1.1\r\nContent-Length: " + std::to_string(kLength) + "\r\n\r\n";
  const std::string body(kLength, 'x');
  RawClient other(test);
  EXPECT_TRUE(other.Send(head + body.substr(1)));
  std::deque<RawClient> greedy;
  for (size_t i = 0; i < HttpLobby::kRoomForBodies / kLength; ++i) {
    EXPECT_TRUE(greedy.emplace_back(test, "127.0.0.2").Send(head + body.substr(1)));
  }
  EXPECT_EQ(greedy.front().Status(), 0);
  EXPECT_TRUE(other.Send("x"));
  EXPECT_EQ(other.Status(), 200) << "it comes from another address";
}

TEST(QDHttpServer, ClientsThatAskWithoutAPauseHoldUpNobody) {
  TestServer test(kWorkers);
  std::string many;
  for (int i = 0; i < 500; ++i) many += "GET /none HTTP/1.1\r\n\r\n";
  std::vector<std::unique_ptr<RawClient>> greedy;
  std::vector<std::jthread> threads;
  for (int i = 0; i < kWorkers; ++i) {
    RawClient& client = *greedy.emplace_back(std::make_unique<RawClient>(test));
    client.Send(many);
    EXPECT_EQ(client.Status(), 404);
    threads.emplace_back([&] {
      while (client.Send(many)) continue;
    });
    threads.emplace_back([&] {
      while (client.Status() == 404) continue;
    });
  }
  EXPECT_EQ(RawClient(test).Ask(), 404);
  for (const auto& client : greedy) client->socket.Close();
}

TEST(QDHttpServer, StopsAtOnceAndStartsOnTheSamePort) {
  TestServer test(kWorkers);
  const int port = test.server.Port();
  for (int i = 0; i < 3; ++i) {
    RawClient idle(test);
    RawClient half(test);
    EXPECT_EQ(idle.Ask(), 404);
    half.Send("GET /");
    const auto begin = std::chrono::steady_clock::now();
    test.server.Stop();
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(5));
    EXPECT_EQ(idle.Status(), 0);
    ASSERT_TRUE(test.server.Start(kLocalOnly, true));
    EXPECT_EQ(test.server.Port(), port);
  }
}

TEST(QDHttpServer, GivesTheAnswerThatIsComputedWhileItStops) {
  static std::atomic<bool> computes = false;
  TestServer test(1, [](QDTcpSocket& socket, QDHttpRequest&) {
    computes = true;
    Sleep(300);
    QDHttpResponse response(&socket);
    response.Setup(404, 0);
    return response.End();
  });
  RawClient client(test);
  client.Send("GET /none HTTP/1.1\r\n\r\n");
  while (!computes) Sleep(1);
  test.server.Stop();
  EXPECT_EQ(client.Status(), 404);
}

TEST(QDHttpServer, RefusesATakenPort) {
  const TestServer test;
  QDHttpServer second;
  second.Setup(&TestServer::Answer, "x", test.server.Port(), 1);
  EXPECT_FALSE(second.Start(kLocalOnly, true));
}

TEST(QDHttpServer, ServesOnTheCallersThread) {
  QDHttpServer server;
  server.Setup(&TestServer::Answer, "x", 0, 1);
  auto serving = std::async(std::launch::async, [&] { return server.Start(kLocalOnly, false); });
  // Stopping does nothing before it runs.
  while (serving.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) server.Stop();
  EXPECT_TRUE(serving.get());
}
