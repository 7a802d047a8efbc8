#pragma once

#include "reports/template_server.h"

// Keeps the screens alive for their viewers; README.md tells what the documents hold.
class QDScadaServer : public TemplateServer {
 public:
  static QDScadaServer* const instance;  // the one object

  QDScadaServer();

  // True when there is a screen of exactly that name, which then becomes the path of its file.
  static bool IsValidScreen(QDWString& name);

  bool ProcessHttpServiceScadasScadaLayout(const QDWString& name, const QDHttpRequest& request,
                                           QDHttpResponse& response);
  bool ProcessHttpServiceScadasScadaState(const QDWString& name, const QDHttpRequest& request,
                                          QDHttpResponse& response);
};
