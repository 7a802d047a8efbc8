#include "web/routes.h"

#include "driversupport/locked_driver.h"
#include "scada/scada_server.h"
#include "support/meridane_setup.h"
#include "web/services.h"

namespace {

constexpr int kGet = QDHttpRequest::kGet, kPut = QDHttpRequest::kPut, kPost = QDHttpRequest::kPost;

// How a request names what it is about.

QDWString DeviceIn(const WebCall& call) { return call.XmlText("id"); }

QDWString ReportIn(const WebCall& call) { return call.Text("id"); }

// Only the first parameter can name the screen that is to be shown.
QDWString ScreenIn(const WebCall& call) {
  const WebParameters parameters(call.path);
  std::string_view value;
  const bool is_named =
      parameters.begin() != parameters.end() && IsParameter(*parameters.begin(), "id", value);
  return is_named ? ParameterText(value) : QDWString();
}

// Names the device only if it exists.
QDWString ForcedDeviceIn(const WebCall& call) {
  QDWString name = call.Text("id");
  const LockedDriver device(name);
  return device ? name : QDWString();
}

QDWString ForcingScreenIn(const WebCall& call) {
  QDWString name = call.Text("id"), file = name;
  return QDScadaServer::IsValidScreen(file) ? name : QDWString();
}

// Forcing from screens exists in run mode only.
QDWString ForcingScreenInRunMode(const WebCall& call) {
  return QDMeridaneSetup::Get().Runtime() ? ForcingScreenIn(call) : QDWString();
}

constexpr WebRight kAsksItself{};
constexpr WebRight kAnyUser{QDSecurityManager::kSystem, L"SYSTEM"};
constexpr WebRight kAnyUserNoted{QDSecurityManager::kSystem, L"SYSTEM", nullptr, kWebInformation};
constexpr WebRight Event(const wchar_t* name) { return {QDSecurityManager::kEvent, name}; }

using Find = QDWString(const WebCall& call);
constexpr WebRight To(int type, Find* find, int event = 0) { return {type, nullptr, find, event}; }
// Answers 404 without asking for a right when the request names nothing that exists.
constexpr WebRight ToExisting(int type, Find* find, int event = 0) {
  return {type, nullptr, find, event, true};
}

using enum QDSecurityManager::ResourceType;

constexpr auto kForBrowsers = WebRoute::kForBrowsers;

constexpr WebRoute kRoutes[] = {
    {kGet, "system/", "status.xml", kAnyUser, ServeSystemStatus},
    {kGet, "system/", "information.xml", kAnyUserNoted, ServeSystemInformation},
    {kGet, "system/", "languageStrings.xml", kAnyUser, ServeLanguageStrings},
    {kGet, "devices/", "devices.xml", kAnyUser, ServeDevices},
    {kGet, "devices/", "deviceInfo.xml", kAnyUser, ServeDeviceInfo},
    {kGet, "devices/", "devicesSelectionInfo.xml", kAnyUser, ServeDevicesSelection},
    {kGet, "devices/", "deviceState.xml", To(kDevice, DeviceIn), ServeDeviceState},
    {kGet, "devices/", "varsViewer.xml", To(kDevice, DeviceIn, kWebDeviceScreen),
     ServeVariablesViewer},
    {kGet, "devices/", "varsSelection.xml", To(kDevice, DeviceIn), ServeVariablesSelection},
    {kGet, "devices/", "readSetup.xml", To(kDeviceConfig, DeviceIn, kWebSetupRead), ServeReadSetup},
    {kPut, "devices/", "writeSetup.xml", ToExisting(kDeviceConfig, DeviceIn, kWebSetupWritten),
     ServeWriteSetup},
    {kGet, "devices/", "forceVariablesSetup.xml", ToExisting(kDeviceForce, ForcedDeviceIn),
     ServeForceVariablesSetup},
    {kPut, "devices/", "forceVariables.xml",
     ToExisting(kDeviceForce, ForcedDeviceIn, kWebDeviceForcing), ServeForceVariables},
    {kPut, "values/", "resetValues.xml", kAnyUser, ServeResetValues},
    {kGet, "devices/", "statusTable.xml", kAnyUser, ServeStatusTable},
    {kGet, "devices/", "statusTree.xml", kAnyUser, ServeStatusTree},
    {kGet, "devices/", "eventsTable.xml", kAsksItself, ServeEventsTable},
    {kGet, "logger/", "table.xml", kAsksItself, ServeLoggerTable},
    {kGet, "logger/", "graph.xml", kAsksItself, ServeLoggerGraph, kForBrowsers},
    {kGet, "system/", "eventsActions.xml", Event(L"Actions"), ServeEventsActions},
    {kGet, "events/", "notified.xml", Event(L"Notified"), ServeNotifiedEvents},
    {kGet, "events/", "actived.xml", Event(L"Actived"), ServeActiveEvents},
    {kGet, "events/", "logger.xml", Event(L"Logger"), ServeEventsLog},
    {kGet, "events/", "table.xml", Event(L"Logger"), ServeEventsLogTable},
    {kPut, "events/", "acknowledge.xml", Event(L"Acknowledge"), ServeAcknowledge},
    {kPost, "events/", "acknowledge.xml", Event(L"Acknowledge"), ServeAcknowledge},
    {kGet, "scadas/", "information.xml", kAnyUser, ServeScadaInformation},
    {kGet, "scadas/", "scadaLayout.xml", ToExisting(kScreen, ScreenIn, kWebScreen),
     ServeScadaLayout},
    {kGet, "scadas/", "scadaState.xml", ToExisting(kScreen, ScreenIn), ServeScadaState},
    {kGet, "scadas/", "forceVariablesSetup.xml", ToExisting(kForce, ForcingScreenIn),
     ServeScadaForceVariablesSetup},
    {kPut, "scadas/", "forceVariables.xml",
     ToExisting(kForce, ForcingScreenInRunMode, kWebScreenForcing), ServeScadaForceVariables},
    {kGet, "reports/", "information.xml", kAnyUser, ServeReportInformation},
    {kGet, "reports/", "reportLayout.xml", ToExisting(kReport, ReportIn, kWebReport),
     ServeReportLayout},
    {kGet, "reports/", "reportState.xml", ToExisting(kReport, ReportIn), ServeReportState},
    {kGet, "user/", "devices.xml", kAnyUser, ServeUserDevices, kForBrowsers},
    {kGet, "user/", "deviceInfo.xml", kAnyUser, ServeUserDeviceInfo, kForBrowsers},
    {kGet, "user/", "varInfo.xml", kAnyUser, ServeVariableInfo, kForBrowsers},
    {kGet, "user/", "values.xml", kAsksItself, ServeValues, kForBrowsers},
    {kGet, "user/", "records.xml", kAsksItself, ServeRecords, kForBrowsers},
    {kPut, "user/", "forceVariables.xml",
     ToExisting(kDeviceForce, ForcedDeviceIn, kWebDeviceForcing), ServeForceVariables},
};

}  // namespace

std::span<const WebRoute> WebRoutes() { return kRoutes; }
