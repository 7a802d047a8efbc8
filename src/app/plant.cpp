#include "app/plant.h"

#include "app/configuration.h"
#include "app/web_server.h"
#include "driversupport/device.h"
#include "events/event_server.h"
#include "reports/report_server.h"
#include "scada/scada_server.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"

namespace {

void StartEvents() {
  if (QDEventServer::instance) QDEventServer::instance->Start();
}
void StopEvents() {
  if (QDEventServer::instance) QDEventServer::instance->Stop();
}

// For good, as the devices are made anew or end, too.
void StopServingBrowsers() {
  // Those that wait for an instrument would hold up the end.
  for (QDDriver* driver : QDCommSystem::Get().Drivers()) {
    if (auto* device = dynamic_cast<QDDriverDevice*>(driver)) device->RefuseRequests();
  }
  StopHttpServer();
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

void Plant::StartDevices() { QDCommSystem::Get().Start(); }

void Plant::StopDevices() { QDCommSystem::Get().Stop(); }

void Plant::StartServices() {
  if (!QDMeridaneSetup::Get().Runtime()) return;
  for (const RunModeService& service : services_) service.start();
}

void Plant::StopServices() {
  for (const RunModeService& service : services_) service.stop();
}

QDWString Plant::Reload(Change change) {
  StopServingBrowsers();
  StopServices();
  QDWString problem;
  LoadConfiguration(&problem);
  QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  if (change == kAnotherMode) {
    QDSystemEventsServer::instance->saveSystemEvent(setup.Runtime() ? kRunModeEntered
                                                                    : kEditModeEntered);
  }
  setup.InvalidateStatusTreeId();
  return problem;
}

void Plant::StopAll() {
  StopServingBrowsers();
  StopServices();
  if (QDEventServer::instance) QDEventServer::instance->MailQueue().Stop();
  StopDevices();
}
