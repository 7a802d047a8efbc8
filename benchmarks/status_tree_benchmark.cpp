// The status tree of 1,000 devices on 100 lines, asked over HTTP as the main window and browsers
// do: whole, with all descriptions and pictures, and the states alone. At most 50 ms each.
#include <arpa/inet.h>

#include <algorithm>
#include <cstdio>
#include <vector>

#include "core/main_cfg.h"
#include "measure.h"
#include "platform/system/text/text.h"
#include "remote/http_client.h"
#include "remote/http_server.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "web/process_http_request.h"

namespace {

constexpr int kLines = 100, kDevicesOnLine = 10;

std::string Configuration() {
  std::string text = "<main><CommSystem>";
  for (int line = 0; line < kLines; ++line) {
    AppendFormat(text,
                 "<Device><Driver>COM_MBTCP</Driver><Id>%d</Id><Name>Line %d</Name>"
                 "<Address>127.0.0.1</Address><Socket>%d</Socket><ChildDevices>",
                 line, line, 5000 + line);
    for (int station = 1; station <= kDevicesOnLine; ++station) {
      AppendFormat(text,
                   "<ChildDevice><Driver>%s</Driver><Id>%d-%d</Id><Name>Device %d of line %d</Name>"
                   "<StNum>%d</StNum><Description>Somewhere</Description></ChildDevice>",
                   station % 2 ? "Arvel" : "Tamrik", line, station, station, line, station);
    }
    text += "</ChildDevices></Device>";
  }
  return text += "</CommSystem></main>";
}

// Milliseconds until the answer is there, of the first, the middle and the slowest request.
void Measure(const char* what, const char* uri, int port) {
  QDHttpClient client;
  std::vector<double> times;
  size_t size = 0;
  for (int i = 0; i < 50; ++i) {
    times.push_back(Milliseconds([&] {
      if (client.Get("127.0.0.1", port, uri, nullptr, nullptr) != 200) std::abort();
      unsigned char buffer[65536];
      size = 0;
      for (int got; (got = client.Read(buffer, sizeof buffer)) > 0;) size += got;
    }));
  }
  std::printf("%-14s %7.1f ms first %7.1f ms median %7.1f ms slowest %8zu bytes (at most 50 ms)\n",
              what, times.front(), Median(times), *std::max_element(times.begin(), times.end()),
              size);
}

}  // namespace

int main() {
  QDMeridaneSetup setup;
  QDMainCfg configuration;
  QDCommSystem system;
  if (!configuration.Parse(Configuration().c_str())) return 1;
  configuration.Publish();
  system.LoadCfg(*configuration.Node(L"CommSystem"));

  QDHttpServer server;
  server.Setup(&ProcessHttpRequest, "benchmark", 0, 4);
  if (!server.Start(inet_addr("127.0.0.1"), true)) return 1;
  Measure("whole", "/services/devices/statusTree.xml", server.Port());
  Measure("whole, by type", "/services/devices/statusTree.xml?type=BYDRIVER", server.Port());
  Measure("states alone", "/services/devices/statusTree.xml?info=VALUES", server.Port());
  server.Stop();
}
