// Lets wrk ask our web server and lighttpd for the same documents in turn, with 16 connections, and
// prints our answers a second in terms of lighttpd's. The last line is about requests that our
// server grants only to a user, with a Digest header that it checks each time.
#include <arpa/inet.h>

#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

#include "measure.h"
#include "remote/http_response.h"
#include "remote/http_server.h"
#include "support/meridane_setup.h"
#include "testing/lighttpd.h"
#include "user/http_rights.h"
#include "wrk.h"

namespace {

constexpr int kRounds = 3;

const std::string small_document(2000, 'x');
const std::string large_document(30000, 'x');

bool Answer(QDTcpSocket& socket, QDHttpRequest& request) {
  const std::string& document = request.URI() == "/large" ? large_document : small_document;
  QDHttpResponse response(&socket);
  if (!CanAccessResourcesFromHttp(QDSecurityManager::kSystem, L"SYSTEM", request, response,
                                  false)) {
    return response.End();
  }
  response.Setup(200, QDHttpResponse::kLength, static_cast<int>(document.size()));
  response.Send(document.data(), static_cast<int>(document.size()));
  return response.End();
}

}  // namespace

// Switches the checks on, and gives the header that logs a user in to the small document.
std::string Login(int port, const std::string& folder) {
  setenv("MERIDANE_ROOT", folder.c_str(), 1);
  std::filesystem::create_directories(folder + "/drive_c/Cfg");
  std::ofstream(folder + "/drive_c/Cfg/Security.xcfg")
      << "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?><main><Security><Profiles>"
         "<P><Name>P</Name><Resources/></P></Profiles><Users><U><Name>ana</Name>"
         "<Password>pw</Password><Profiles><P><Name>P</Name></P></Profiles></U></Users></Security>"
         "</main>";
  static QDMeridaneSetup setup;
  setup.SetCfgPath(L"C:\\Cfg\\");
  QDSecurityManager::Get().SetEnabled(true);

  // Asked like wrk does, without the name of a program, to which the answer is bound.
  QDTcpSocket socket;
  constexpr std::string_view kRequest = "GET /small HTTP/1.1\r\n\r\n";
  HttpHead head(8192);
  if (!socket.Connect("127.0.0.1", port) || socket.Send(kRequest.data(), kRequest.size()) < 0 ||
      head.ReceiveAll(socket) != HttpHead::kWhole) {
    return {};
  }
  const std::string& text = head.Text();
  const size_t challenge = text.find("Digest");
  QDHttpAuthorization login;
  login.SetMethod(QDHttpRequest::kGet);
  login.Parse(text.substr(challenge, text.find('\r', challenge) - challenge).c_str());
  login.UpdateDigest("/small", nullptr, "ana", "pw");
  QDString line;
  login.DigestOutput(line);
  return line.Text();
}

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
    const char* path;
    bool with_login;
    double goal;
  } cases[] = {{"2 kB", "/small", false, 1},
               {"30 kB", "/large", false, 1},
               {"2 kB, login", "/small", true, 0.5}};
  for (const auto& c : cases) {
    const std::string header = c.with_login ? Login(ours.Port(), peer.Folder()) : "X: x";
    std::vector<double> mine;
    std::vector<double> theirs;
    for (int round = 0; round < kRounds; ++round) {
      mine.push_back(AnswersPerSecond(ours.Port(), c.path, header));
      theirs.push_back(AnswersPerSecond(peer.Port(), c.path));
    }
    std::printf("%-12s %8.0f answers/s, lighttpd %8.0f: ratio %.2f (at least %g)\n", c.name,
                Median(mine), Median(theirs), Median(mine) / Median(theirs), c.goal);
  }
}
