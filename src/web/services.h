#pragma once

#include "web/web_call.h"

// The services that the table of routes names, with the right that routing asks before it calls
// them.

bool ServeStaticFile(WebCall& call);

// All that lies below "3.0/services/", by a table of its own.
bool ServeConfiguration(WebCall& call);

bool ServeSystemStatus(WebCall& call);
bool ServeSystemInformation(WebCall& call);
bool ServeLanguageStrings(WebCall& call);

bool ServeEventsActions(WebCall& call);
bool ServeNotifiedEvents(WebCall& call);
bool ServeActiveEvents(WebCall& call);
bool ServeEventsLog(WebCall& call);
bool ServeEventsLogTable(WebCall& call);
bool ServeAcknowledge(WebCall& call);

bool ServeUserDevices(WebCall& call);
bool ServeUserDeviceInfo(WebCall& call);
bool ServeVariableInfo(WebCall& call);
bool ServeValues(WebCall& call);
bool ServeRecords(WebCall& call);

bool ServeLoggerTable(WebCall& call);
bool ServeLoggerGraph(WebCall& call);

bool ServeScadaInformation(WebCall& call);
bool ServeScadaLayout(WebCall& call);
bool ServeScadaState(WebCall& call);
bool ServeScadaForceVariablesSetup(WebCall& call);
bool ServeScadaForceVariables(WebCall& call);

bool ServeReportInformation(WebCall& call);
bool ServeReportLayout(WebCall& call);
bool ServeReportState(WebCall& call);

bool ServeDevices(WebCall& call);
bool ServeDeviceInfo(WebCall& call);
bool ServeDevicesSelection(WebCall& call);
bool ServeDeviceState(WebCall& call);
bool ServeVariablesViewer(WebCall& call);
bool ServeVariablesSelection(WebCall& call);
bool ServeReadSetup(WebCall& call);
bool ServeWriteSetup(WebCall& call);
bool ServeForceVariablesSetup(WebCall& call);
bool ServeForceVariables(WebCall& call);
bool ServeResetValues(WebCall& call);
bool ServeStatusTable(WebCall& call);
bool ServeStatusTree(WebCall& call);
bool ServeEventsTable(WebCall& call);
