#include "web/routes.h"

#include "web/services.h"

namespace {

constexpr WebRoute kRoutes[] = {
    {QDHttpRequest::kGet, "system/", "status.xml", ServeSystemStatus},
    {QDHttpRequest::kGet, "system/", "information.xml", ServeSystemInformation},
    {QDHttpRequest::kGet, "system/", "languageStrings.xml", ServeLanguageStrings},
    {QDHttpRequest::kGet, "devices/", "devices.xml", ServeDevices},
    {QDHttpRequest::kGet, "devices/", "deviceInfo.xml", ServeDeviceInfo},
    {QDHttpRequest::kGet, "devices/", "devicesSelectionInfo.xml", ServeDevicesSelection},
    {QDHttpRequest::kGet, "devices/", "deviceState.xml", ServeDeviceState},
    {QDHttpRequest::kGet, "devices/", "varsViewer.xml", ServeVariablesViewer},
    {QDHttpRequest::kGet, "devices/", "varsSelection.xml", ServeVariablesSelection},
    {QDHttpRequest::kGet, "devices/", "readSetup.xml", ServeReadSetup},
    {QDHttpRequest::kPut, "devices/", "writeSetup.xml", ServeWriteSetup},
    {QDHttpRequest::kGet, "devices/", "forceVariablesSetup.xml", ServeForceVariablesSetup},
    {QDHttpRequest::kPut, "devices/", "forceVariables.xml", ServeForceVariables},
    {QDHttpRequest::kPut, "values/", "resetValues.xml", ServeResetValues},
    {QDHttpRequest::kGet, "devices/", "statusTable.xml", ServeStatusTable},
    {QDHttpRequest::kGet, "devices/", "statusTree.xml", ServeStatusTree},
    {QDHttpRequest::kGet, "devices/", "eventsTable.xml", ServeEventsTable},
    {QDHttpRequest::kGet, "logger/", "table.xml", ServeLoggerTable},
    {QDHttpRequest::kGet, "logger/", "graph.xml", ServeLoggerGraph},
    {QDHttpRequest::kGet, "system/", "eventsActions.xml", ServeEventsActions},
    {QDHttpRequest::kGet, "events/", "notified.xml", ServeNotifiedEvents},
    {QDHttpRequest::kGet, "events/", "actived.xml", ServeActiveEvents},
    {QDHttpRequest::kGet, "events/", "logger.xml", ServeEventsLog},
    {QDHttpRequest::kGet, "events/", "table.xml", ServeEventsLogTable},
    {QDHttpRequest::kPut, "events/", "acknowledge.xml", ServeAcknowledge},
    {QDHttpRequest::kPost, "events/", "acknowledge.xml", ServeAcknowledge},
    {QDHttpRequest::kGet, "scadas/", "information.xml", ServeScadaInformation},
    {QDHttpRequest::kGet, "scadas/", "scadaLayout.xml", ServeScadaLayout},
    {QDHttpRequest::kGet, "scadas/", "scadaState.xml", ServeScadaState},
    {QDHttpRequest::kGet, "scadas/", "forceVariablesSetup.xml", ServeScadaForceVariablesSetup},
    {QDHttpRequest::kPut, "scadas/", "forceVariables.xml", ServeScadaForceVariables},
    {QDHttpRequest::kGet, "reports/", "information.xml", ServeReportInformation},
    {QDHttpRequest::kGet, "reports/", "reportLayout.xml", ServeReportLayout},
    {QDHttpRequest::kGet, "reports/", "reportState.xml", ServeReportState},
    {QDHttpRequest::kGet, "user/", "devices.xml", ServeUserDevices},
    {QDHttpRequest::kGet, "user/", "deviceInfo.xml", ServeUserDeviceInfo},
    {QDHttpRequest::kGet, "user/", "varInfo.xml", ServeVariableInfo},
    {QDHttpRequest::kGet, "user/", "values.xml", ServeValues},
    {QDHttpRequest::kGet, "user/", "records.xml", ServeRecords},
    {QDHttpRequest::kPut, "user/", "forceVariables.xml", ServeForceVariables},
};

}  // namespace

std::span<const WebRoute> WebRoutes() { return kRoutes; }
