#pragma once

#include "reports/template_server.h"

// Fills the reports for their viewers; README.md tells what the documents hold. Dates are UTC.
class QDReportServer : public TemplateServer {
 public:
  // The parts of a layout document.
  enum Info { kLayout = 1, kToolbar = 2, kValues = 4, kAll = 7 };

  static QDReportServer* const instance;  // the one object

  QDReportServer() : TemplateServer(ReportKind()) {}

  // Without both dates it shows the present period of the grouping; 400 when there is none.
  bool ProcessHttpServiceReportsReportLayout(const QDWString& name, const QDWString& page,
                                             const QDString& group_by, int info,
                                             const QDDateTime& begin, const QDDateTime& end,
                                             const QDHttpRequest& request,
                                             QDHttpResponse& response);
  // Without both dates the formulas take the present values.
  bool ProcessHttpServiceReportsReportState(const QDWString& name, const QDWString& page,
                                            const QDDateTime& begin, const QDDateTime& end,
                                            const QDHttpRequest& request, QDHttpResponse& response);
};
