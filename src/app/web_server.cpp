#include "app/web_server.h"

#include <arpa/inet.h>

#include <cerrno>
#include <cstring>

#include "app/configuration.h"
#include "core/main_cfg.h"
#include "platform/system/text/text.h"
#include "remote/http_server.h"
#include "support/meridane_setup.h"
#include "support/version.h"
#include "tools/log_file.h"
#include "web/process_http_request.h"

namespace {

constexpr int kWorkers = 16;
constexpr int kUsualPort = 80;

QDHttpServer& Server() {
  static QDHttpServer server;
  return server;
}

// Who runs the program without its window finds the reason in the log.
void LogChange(bool listens, int reason) {
  static bool listened = true;
  if (listens == listened) return;
  listened = listens;
  const std::wstring why = listens ? L"" : L": " + Utf8ToWide(std::strerror(reason));
  LogLine(L"The web server %s port %d%s\n", listens ? L"listens at" : L"waits for",
          QDMeridaneSetup::Get().HttpServerPort(), why);
}

}  // namespace

bool StartHttpServer() {
  QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  const QDString name = WideToUtf8(std::wstring(L"Meridane v") + kProgramVersion).c_str();
  const bool run_mode = setup.Runtime();
  const int port =
      run_mode ? ReadInt(QDMainCfg::Get().Snapshot()->Value(L"Preferences/HTTP/Port", L"80")) : 0;

  Server().Setup(&ProcessHttpRequest, name, port, kWorkers);
  const bool started = Server().Start(run_mode ? INADDR_ANY : htonl(INADDR_LOOPBACK), true);
  const int reason = errno;
  setup.SetHttpServerListens(started);
  if (started) {
    setup.SetHttpServerPort(Server().Port());  // the system's choice when none was given
    if (run_mode) LoadRssPreferences();        // its links name the port
  } else {
    setup.SetHttpServerPort(run_mode ? port : kUsualPort);
  }
  LogChange(started, reason);
  return started;
}

void StopHttpServer() { Server().Stop(); }
