#include "scada/scada_server.h"
#include "scada/screen_kind.h"
#include "support/meridane_setup.h"
#include "web/devices/force_variables.h"
#include "web/services.h"

namespace {

// Only the first parameter can name the screen that is to be shown.
QDWString ShownScreen(std::string_view path) {
  const WebParameters parameters(path);
  std::string_view value;
  const bool is_named =
      parameters.begin() != parameters.end() && IsParameter(*parameters.begin(), "id=", value);
  return is_named ? ParameterText(value) : QDWString();
}

bool Exists(QDWString screen) { return QDScadaServer::IsValidScreen(screen); }

}  // namespace

bool ServeScadaInformation(WebCall& call) {
  if (!MayAccessSystem(call)) return call.response.End();
  std::string xml = "<scadaInformation><screens>";
  for (const QDWString& name : DocumentNames(ScreenKind().extension)) {
    AppendElement(xml, "screen", name);
  }
  return AnswerElement(call, xml + "</screens></scadaInformation>");
}

bool ServeScadaLayout(WebCall& call) {
  const QDWString name = ShownScreen(call.path);
  if (name.IsEmpty()) return AnswerEmpty(call, 404);
  if (!MayAccessNoted(call, QDSecurityManager::kScreen, name, kWebScreen, name)) {
    return call.response.End();
  }
  return QDScadaServer::instance->ProcessHttpServiceScadasScadaLayout(name, call.request,
                                                                      call.response);
}

bool ServeScadaState(WebCall& call) {
  const QDWString name = ShownScreen(call.path);
  if (name.IsEmpty()) return AnswerEmpty(call, 404);
  if (!MayAccess(call, QDSecurityManager::kScreen, name)) return call.response.End();
  return QDScadaServer::instance->ProcessHttpServiceScadasScadaState(name, call.request,
                                                                     call.response);
}

bool ServeScadaForceVariablesSetup(WebCall& call) {
  const WantedForcing wanted(call.path);
  if (!Exists(wanted.id)) return AnswerEmpty(call, 404);
  if (!MayAccess(call, QDSecurityManager::kForce, wanted.id)) return call.response.End();
  return AnswerForcingForm(call, wanted, false);
}

bool ServeScadaForceVariables(WebCall& call) {
  const QDWString name = WantedForcing(call.path).id;
  // In edit mode there is no such service.
  if (!QDMeridaneSetup::Get().Runtime() || !Exists(name)) return AnswerEmpty(call, 404);
  if (!MayAccessNoted(call, QDSecurityManager::kForce, name, kWebScreenForcing, name)) {
    return call.response.End();
  }
  // An output must not switch later, when run mode begins.
  if (!QDScadaServer::instance->IsRunning()) return AnswerEmpty(call, 503);
  const bool is_sound = ForceVariables(reinterpret_cast<const char*>(call.body), L"");
  return AnswerEmpty(call, is_sound ? 204 : 400);
}
