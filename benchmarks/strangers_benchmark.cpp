// How long a viewer waits for a small document while strangers hold connections to our web server,
// and to lighttpd.
#include "testing/strangers.h"

#include <cstdio>

#include "measure.h"
#include "remote/http_client.h"
#include "remote/http_response.h"
#include "remote/http_server.h"
#include "testing/lighttpd.h"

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

}  // namespace

int main() {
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
}
