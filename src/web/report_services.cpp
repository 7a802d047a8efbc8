#include "reports/report_server.h"
#include "support/file_names.h"
#include "tools/xml/xml_elements.h"
#include "tools/xml/xml_text.h"
#include "web/services.h"
#include "web/wanted_report.h"

WantedReport::WantedReport(std::string_view path) {
  for (const std::string_view parameter : WebParameters(path)) {
    std::string_view value;
    if (IsParameter(parameter, "id=", value)) {
      name = ParameterText(value);
    } else if (IsParameter(parameter, "page=", value)) {
      page = ParameterText(value);
    } else if (IsParameter(parameter, "info=", value)) {
      if (value == "LAYOUT") info |= QDReportServer::kLayout;
      if (value == "TOOLBAR") info |= QDReportServer::kToolbar;
      if (value == "VALUES") info |= QDReportServer::kValues;
      if (value == "ALL") info |= QDReportServer::kAll;
    } else if (IsParameter(parameter, "groupBy=", value)) {
      group_by = CleanUtf8(value).c_str();
    } else if (IsParameter(parameter, "begin=", value)) {
      ParseDateTime(QDString(value), begin, false);
    } else if (IsParameter(parameter, "end=", value)) {
      ParseDateTime(QDString(value), end, false);
    }
  }
  if (info == 0) info = QDReportServer::kAll;
}

bool ServeReportInformation(WebCall& call) {
  if (!MayAccessSystem(call)) return call.response.End();
  std::string xml = "<reportInformation><reports>";
  for (const QDWString& name : DocumentNames(ReportKind().extension)) {
    AppendElement(xml, "report", name);
  }
  return AnswerElement(call, xml + "</reports></reportInformation>");
}

bool ServeReportLayout(WebCall& call) {
  const WantedReport wanted(call.path);
  if (wanted.name.IsEmpty()) return AnswerEmpty(call, 404);
  if (!MayAccessNoted(call, QDSecurityManager::kReport, wanted.name, kWebReport, wanted.name)) {
    return call.response.End();
  }
  return QDReportServer::instance->ProcessHttpServiceReportsReportLayout(
      wanted.name, wanted.page, wanted.group_by, wanted.info, wanted.begin, wanted.end,
      call.request, call.response);
}

bool ServeReportState(WebCall& call) {
  const WantedReport wanted(call.path);
  if (wanted.name.IsEmpty()) return AnswerEmpty(call, 404);
  if (!MayAccess(call, QDSecurityManager::kReport, wanted.name)) return call.response.End();
  return QDReportServer::instance->ProcessHttpServiceReportsReportState(
      wanted.name, wanted.page, wanted.begin, wanted.end, call.request, call.response);
}
