#include "reports/report_server.h"

#include "documentsupport/document.h"
#include "documentsupport/toolbar.h"
#include "tools/xml/xml_elements.h"

namespace {

QDReportServer the_server;

void AppendToolbar(std::string& out, const QDWString& name, const QDWString& page,
                   const CalendarPeriod& period) {
  std::string report;
  AppendElement(report, "id", name);
  if (!page.IsEmpty()) AppendElement(report, "page", page);
  out += "<toolbar>";
  AppendRangeButtons(out, period, {.before = report, .future = CalendarPeriod::kAlsoIntoFuture});
  out += "</toolbar>";
}

}  // namespace

QDReportServer* const QDReportServer::instance = &the_server;

bool QDReportServer::ProcessHttpServiceReportsReportLayout(
    const QDWString& name, const QDWString& page, const QDString& group_by, int info,
    const QDDateTime& begin, const QDDateTime& end, const QDHttpRequest& request,
    QDHttpResponse& response) {
  return Answer(name, request, response, [&](const ServedTemplate& report, std::string& out) {
    CalendarPeriod period{{begin, end}, group_by};
    if (!period.Complete()) return 400;
    out += "<reportLayout>";
    report.AppendId(out);
    AppendElement(out, "name", name);
    out += RangeParams(period) + Param("groupBy", period.group_by.View());
    report.AppendScale(out);
    if (info & kToolbar) AppendToolbar(out, name, page, period);
    if (info & kLayout) report.AppendLayout(out, page);
    if (info & kValues) report.AppendValues(out, page, period);
    out += "</reportLayout>";
    return 200;
  });
}

bool QDReportServer::ProcessHttpServiceReportsReportState(
    const QDWString& name, const QDWString& page, const QDDateTime& begin, const QDDateTime& end,
    const QDHttpRequest& request, QDHttpResponse& response) {
  return Answer(name, request, response, [&](const ServedTemplate& report, std::string& out) {
    out += "<reportState>";
    report.AppendId(out);
    report.AppendValues(out, page, {begin, end});
    out += "</reportState>";
    return 200;
  });
}
