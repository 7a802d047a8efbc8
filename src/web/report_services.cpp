#include "reports/report_server.h"
#include "tools/xml/xml_elements.h"
#include "web/services.h"

bool ServeReportInformation(WebCall& call) {
  std::string xml = "<reportInformation><reports>";
  for (const QDWString& name : DocumentNames(ReportKind().extension)) {
    AppendElement(xml, "report", name);
  }
  return AnswerElement(call, xml + "</reports></reportInformation>");
}

bool ServeReportLayout(WebCall& call) {
  int info = 0;
  for (const std::string_view part : call.Values("info")) {
    if (part == "LAYOUT") info |= QDReportServer::kLayout;
    if (part == "TOOLBAR") info |= QDReportServer::kToolbar;
    if (part == "VALUES") info |= QDReportServer::kValues;
    if (part == "ALL") info |= QDReportServer::kAll;
  }
  return QDReportServer::instance->ProcessHttpServiceReportsReportLayout(
      call.resource, call.Text("page"), call.Word("groupBy", "WEEK"),
      info ? info : QDReportServer::kAll, call.Time("begin"), call.Time("end"), call.request,
      call.response);
}

bool ServeReportState(WebCall& call) {
  return QDReportServer::instance->ProcessHttpServiceReportsReportState(
      call.resource, call.Text("page"), call.Time("begin"), call.Time("end"), call.request,
      call.response);
}
