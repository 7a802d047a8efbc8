// The state of a screen of 200 live formulas, beside the values of their variables, each asked for
// by 16 viewers at once.
#include <arpa/inet.h>

#include <cstdio>
#include <thread>

#include "core/main_cfg.h"
#include "measure.h"
#include "platform/system/storage/files.h"
#include "remote/http_client.h"
#include "remote/http_server.h"
#include "scada/scada_server.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "testing/stored_driver.h"
#include "testing/temporary_folder.h"
#include "user/security_manager.h"
#include "web/process_http_request.h"

namespace {

constexpr int kFormulas = 200, kViewers = 16, kRequests = 10, kRounds = 11;

// Every answer must hold `last`.
double Serve(int port, const std::string& path, std::string_view last) {
  const auto view = [&] {
    QDHttpClient client;
    for (int i = 0; i < kRequests; ++i) {
      if (client.Get("127.0.0.1", port, path.c_str(), nullptr, nullptr) != 200) std::abort();
      std::string body;
      unsigned char piece[8192];
      for (int size; (size = client.Read(piece, sizeof piece)) > 0;)
        body.append(piece, piece + size);
      if (body.rfind(last) == body.npos) std::abort();
    }
  };
  return Milliseconds([&] {
    std::vector<std::jthread> viewers;
    for (int i = 0; i < kViewers; ++i) viewers.emplace_back(view);
  });
}

}  // namespace

int main() {
  const TemporaryFolder folder;
  setenv("MERIDANE_ROOT", folder.Path().c_str(), 1);
  QDMeridaneSetup setup;
  setup.SetCfgPath(L"C:\\Cfg\\");
  QDMainCfg configuration;
  configuration.Create(L"main");
  configuration.Publish();
  QDCommSystem system;
  QDSecurityManager security;

  std::vector<std::wstring> names(kFormulas);
  std::vector<StoredDriver::Column> columns;
  std::string screen = "<scadaLayout><page>", values = "/services/user/values.xml";
  for (int i = 0; i < kFormulas; ++i) {
    names[i] = Format(L"V%d", i);
    columns.push_back({names[i].c_str()});
    AppendFormat(screen, "<formule><value>[M.V%d]*2+1</value></formule>", i);
    AppendFormat(values, "?var=M.V%d", i);
  }
  StoredDriver meter(L"M", columns);
  for (int i = 0; i < kFormulas; ++i) meter.Take(i, i);
  SHPathPrepareForWriteW(setup.CfgPath());
  ReplaceFile(DocumentPath(L"1", L"Hall", L".XSCN"), screen + "</page></scadaLayout>");

  QDScadaServer::instance->Start();
  QDHttpServer server;
  server.Setup(&ProcessHttpRequest, "Meridane", 0, kViewers);
  if (!server.Start(htonl(INADDR_LOOPBACK), true)) return 1;
  std::vector<double> states, bare;
  for (int round = 0; round < kRounds; ++round) {
    states.push_back(Serve(server.Port(), "/services/scadas/scadaState.xml?id=Hall", "<value>399"));
    bare.push_back(Serve(server.Port(), values, "<value>199"));
  }
  QDScadaServer::instance->Stop();
  std::printf(
      "states of %d formulas for %d viewers %.1f ms, their values %.1f ms: %.2f times (at most "
      "2)\n",
      kFormulas, kViewers, Median(states), Median(bare), Median(states) / Median(bare));
}
