#include "scada/scada_server.h"

#include "scada/screen_kind.h"
#include "tools/xml/xml_elements.h"

namespace {

QDScadaServer the_server;

}  // namespace

QDScadaServer* const QDScadaServer::instance = &the_server;

QDScadaServer::QDScadaServer() : TemplateServer(ScreenKind()) {}

bool QDScadaServer::IsValidScreen(QDWString& name) {
  const QDWString path = FindDocumentFile(name, ScreenKind().extension);
  if (!path.IsEmpty()) name = path;
  return !path.IsEmpty();
}

bool QDScadaServer::ProcessHttpServiceScadasScadaLayout(const QDWString& name,
                                                        const QDHttpRequest& request,
                                                        QDHttpResponse& response) {
  return Answer(name, request, response, [&](const ServedTemplate& screen, std::string& out) {
    out += "<scadaLayout>";
    screen.AppendId(out);
    AppendElement(out, "name", name);
    AppendElement(out, "version", screen.Document().version);
    screen.AppendScale(out);
    screen.AppendLayout(out, {});
    out += "</scadaLayout>";
    return 200;
  });
}

bool QDScadaServer::ProcessHttpServiceScadasScadaState(const QDWString& name,
                                                       const QDHttpRequest& request,
                                                       QDHttpResponse& response) {
  return Answer(name, request, response, [](const ServedTemplate& screen, std::string& out) {
    out += "<scadaState>";
    screen.AppendId(out);
    screen.AppendPresentValues(out);
    out += "</scadaState>";
    return 200;
  });
}
