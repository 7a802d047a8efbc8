// Lets wrk ask our web server and lighttpd for the same documents in turn, with 16 connections, and
// prints our answers a second in terms of lighttpd's.
#include <arpa/inet.h>

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "remote/http_response.h"
#include "remote/http_server.h"
#include "testing/lighttpd.h"

namespace {

constexpr int kRounds = 3;

const std::string small_document(2000, 'x');
const std::string large_document(30000, 'x');

bool Answer(QDTcpSocket& socket, QDHttpRequest& request) {
  const std::string& document = request.URI() == "/large" ? large_document : small_document;
  QDHttpResponse response(&socket);
  response.Setup(200, QDHttpResponse::kLength, static_cast<int>(document.size()));
  response.Send(document.data(), static_cast<int>(document.size()));
  return response.End();
}

// Answers a second, as wrk counts them; 0 when anything went wrong.
double Ask(int port, const std::string& path) {
  const std::string command =
      "wrk -t4 -c16 -d2s http://127.0.0.1:" + std::to_string(port) + path + " 2>&1";
  FILE* const pipe = popen(command.c_str(), "r");
  double rate = 0;
  char line[256];
  while (fgets(line, sizeof line, pipe) != nullptr) {
    sscanf(line, "Requests/sec: %lf", &rate);
    if (std::string_view(line).find("Non-2xx") != std::string_view::npos) return 0;
  }
  return pclose(pipe) == 0 ? rate : 0;
}

double Median(std::vector<double> values) {
  std::sort(values.begin(), values.end());
  return values[values.size() / 2];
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
  for (const char* path : {"/small", "/large"}) {
    std::vector<double> mine;
    std::vector<double> theirs;
    for (int round = 0; round < kRounds; ++round) {
      mine.push_back(Ask(ours.Port(), path));
      theirs.push_back(Ask(peer.Port(), path));
    }
    std::printf("%-7s %8.0f answers/s, lighttpd %8.0f: ratio %.2f\n", path + 1, Median(mine),
                Median(theirs), Median(mine) / Median(theirs));
  }
}
