// How long a viewer waits for a small document while strangers hold connections to our web server,
// and to lighttpd; and while others ask for a year of history each.
#include "testing/strangers.h"

#include <cstdio>
#include <future>

#include "measure.h"
#include "platform/system/memory.h"
#include "remote/http_client.h"
#include "remote/http_response.h"
#include "stored_year.h"
#include "testing/lighttpd.h"
#include "testing/processes.h"
#include "testing/wait_for.h"

namespace {

const std::string small_document(2000, 'x');
const std::string large_document(20 << 20, 'x');

bool Answer(QDTcpSocket& socket, QDHttpRequest& request) {
  const std::string& document = request.URI() == "/large" ? large_document : small_document;
  QDHttpResponse response(&socket);
  // As a login that is refused.
  if (request.URI() == "/refused") response.Rest(200);
  response.Setup(200, QDHttpResponse::kLength, static_cast<int>(document.size()));
  response.Send(document);
  return response.End();
}

// In seconds; negative without an answer.
double ViewersWait(int port, Strangers::Kind kind, int count, int addresses) {
  const Strangers strangers(port, kind, count,
                            kind == Strangers::kSlowReaders ? "/large" : "/refused", addresses);
  QDHttpClient viewer;
  int status = 0;
  const double time =
      Milliseconds([&] { status = viewer.Get("127.0.0.1", port, "/small", nullptr, nullptr); });
  return status == 200 ? time / 1000 : -1;
}

// Sixteen at once ask for a year of 20 variables, stored each 30 s: 21 million values.
void AskForYears() {
  const std::vector<uint16_t> codes = {4,  5,  6,  7,  8,  9,  10, 11, 12, 14,
                                       16, 18, 20, 22, 24, 26, 28, 30, 32, 34};
  const auto number = [](const QDDateTime& time, size_t) { return 2300 + time.Minute(); };
  const StoredYear plant(30, codes, number, 16);
  std::string variables;
  for (const char* quantity : {"VI", "AI", "API", "IPI", "CPI"}) {
    for (const char* phase : {"1", "2", "3", ""}) {
      variables += std::string("?var=Line.") + quantity + phase;
    }
  }
  const auto ask = [&](const std::string& end) {
    return RunCommand("curl -sg -o /dev/null -w '%{http_code}' 'http://127.0.0.1:" +
                      std::to_string(plant.Port()) + "/services/user/records.xml" + variables +
                      "?period=86400?begin=01012023?end=" + end + "'");
  };
  const double before = ResidentMegabytes();
  // An answer is sent before its data are freed.
  const auto is_freed = [&] { return ResidentMegabytes() - before < 40; };
  ask("01012024");  // makes the files' indices
  WaitFor(is_freed);
  int answered = 0;
  double longest = 0;
  const double most = PeakMegabytes([&] {
    std::vector<std::future<std::string>> years;
    for (int i = 0; i < 16; ++i) years.push_back(std::async(std::launch::async, ask, "01012024"));
    for (std::future<std::string>& year : years) {
      while (year.wait_for(std::chrono::milliseconds(100)) != std::future_status::ready) {
        longest = std::max(longest, Milliseconds([&] { ask("02012023"); }) / 1000);
      }
      answered += year.get() == "200";
    }
  });
  WaitFor(is_freed);
  std::printf(
      "16 years of history: %d answered, a viewer waits %.3f s (at most 3), %.0f MB (at most "
      "1000), of which %.0f MB stay\n",
      answered, longest, most, ResidentMegabytes() - before);
}

}  // namespace

int main() {
  ShareHeapsAmongThreads();  // as the program does
  QDHttpServer ours;
  ours.Setup(&Answer, "benchmark", 0, 16);
  Lighttpd peer;
  peer.Write("small", small_document);
  peer.Write("large", large_document);
  if (!ours.Start(inet_addr("127.0.0.1"), true) || !peer.Start()) {
    std::puts("a server does not start");
    return 1;
  }
  const struct {
    const char* name;
    Strangers::Kind kind;
    int count, addresses;
    double goal;
  } cases[] = {{"slow bodies", Strangers::kSlowBodies, 16, 1, 0.1},
               {"slow bodies", Strangers::kSlowBodies, 240, 30, 0.1},
               {"slow readers", Strangers::kSlowReaders, 16, 1, 3},
               {"slow readers", Strangers::kSlowReaders, 240, 1, 3},
               {"slow readers", Strangers::kSlowReaders, 240, 30, 3},
               {"slow readers", Strangers::kSlowReaders, 240, 240, 3},
               {"silent", Strangers::kSilent, 500, 30, 0.1},
               {"talkative", Strangers::kTalkative, 240, 30, 3},
               {"tireless", Strangers::kTireless, 240, 1, 3},
               {"tireless", Strangers::kTireless, 240, 30, 3}};
  for (const auto& c : cases) {
    const double mine = ViewersWait(ours.Port(), c.kind, c.count, c.addresses);
    std::printf("%3d %-12s from %2d addresses %6.3f s (at most %g), lighttpd %6.3f s\n", c.count,
                c.name, c.addresses, mine, c.goal,
                ViewersWait(peer.Port(), c.kind, c.count, c.addresses));
  }
  AskForYears();
}
