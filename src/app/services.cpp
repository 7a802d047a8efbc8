#include "app/services.h"

#include "events/event_server.h"
#include "reports/report_server.h"
#include "scada/scada_server.h"

namespace {

void StartEvents() {
  if (QDEventServer::instance) QDEventServer::instance->Start();
}
void StopEvents() {
  if (QDEventServer::instance) QDEventServer::instance->Stop();
}

}  // namespace

const std::vector<RunModeService>& RunModeServices() {
  static const std::vector<RunModeService> services = {
      {StartEvents, StopEvents},
      {[] { QDScadaServer::instance->Start(); }, [] { QDScadaServer::instance->Stop(); }},
      {[] { QDReportServer::instance->Start(); }, [] { QDReportServer::instance->Stop(); }},
  };
  return services;
}
