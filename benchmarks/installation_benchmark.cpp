// A pass over 1,000 variables of another installation, without the pauses between its steps, beside
// the bare requests that fetch them.
#include <arpa/inet.h>

#include <cstdio>

#include "core/main_cfg.h"
#include "driversupport/locked_driver.h"
#include "driversupport/outside/merdan.h"
#include "measure.h"
#include "remote/http_server.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "testing/generic_plant.h"
#include "testing/temporary_folder.h"
#include "user/security_manager.h"
#include "web/process_http_request.h"

namespace {

constexpr int kVariables = 1000;

// Its steps are taken by the caller, not by its thread.
struct SteppedDevice : QDDriverMerdan {
  using QDDriverMerdan::TakeStep;
};

// The meter there has been read: what has no value would not be given.
struct ReadMeter : QDDriver {
  static void Read(QDDriver& meter) {
    CVariable* (QDDriver::*const find)(const wchar_t*) const = &ReadMeter::Variable;
    for (int i = 0; i < kVariables; ++i) (meter.*find)(Format(L"V%d", i).c_str())->SetValue(i);
    meter.SetStatus(kStatusCommunicating);
  }
};

}  // namespace

int main() {
  const TemporaryFolder folder;
  setenv("MERIDANE_ROOT", folder.Path().c_str(), 1);
  QDMeridaneSetup setup;
  QDMainCfg configuration;
  configuration.Parse(GenericPlant({1}, 1, kVariables).c_str());
  configuration.Publish();
  QDCommSystem system;
  system.LoadCfg(*configuration.Root());
  {
    const LockedDriver meter(L"Meter 0-1");
    ReadMeter::Read(*meter);
  }
  QDSecurityManager security;
  QDHttpServer server;
  server.Setup(&ProcessHttpRequest, "Meridane", 0, 2);
  if (!server.Start(htonl(INADDR_LOOPBACK), true)) return 1;

  std::string variables;
  std::vector<QDString> requests;
  for (int i = 0; i < kVariables; ++i) {
    const std::string name = Format("Meter 0-1.V%d", i);
    AppendFormat(variables,
                 "<variable><id>V%d</id><idMerdan>%s</idMerdan><wr>READ</wr>"
                 "<hasScada>T</hasScada></variable>",
                 i, name);
    if (i % kNamesPerRequest == 0) requests.emplace_back("/services/user/values.xml");
    requests.back().Append("?var=" + name);
  }
  XmlDocument cfg;
  cfg.Parse(Format("<D><Name>Far</Name><Address>127.0.0.1</Address><Socket>%d</Socket>"
                   "<variables>%s</variables></D>",
                   server.Port(), variables)
                .c_str());
  SteppedDevice device;
  if (!device.LoadCfg(*cfg.Root())) return 1;

  QDHttpClient client;
  std::vector<double> passes, bare;
  for (int round = 0; round < 200; ++round) {
    passes.push_back(Milliseconds([&] {
      for (size_t step = 0; step <= requests.size(); ++step) device.TakeStep();
    }));
    bare.push_back(Milliseconds([&] {
      for (const QDString& request : requests) {
        if (client.Get("127.0.0.1", server.Port(), request, nullptr, nullptr) != 200) std::abort();
        for (unsigned char piece[8192]; client.Read(piece, sizeof piece) > 0;) continue;
      }
    }));
  }
  if (!device.HasValue(kVariables + 1)) return 1;
  std::printf(
      "a pass over %d remote variables %.2f ms, the bare requests %.2f ms: %.2f times (at most "
      "1.5)\n",
      kVariables, Median(passes), Median(bare), Median(passes) / Median(bare));
}
