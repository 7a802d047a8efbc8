#include <list>

#include "driversupport/driver_variable.h"
#include "driversupport/variable_names.h"
#include "scada/action_elements.h"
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

// The outputs that a screen's own elements force, by whatever name of their device.
class ScreenOutputs {
 public:
  explicit ScreenOutputs(const QDWString& screen) {
    for (const QDWString& name : QDCardForceValues::ForcedBy(screen)) {
      outputs_.emplace_back(WithoutBrackets(name)).Lock();
    }
  }
  bool Has(const QDWString& name) const {
    QDDriverVariable wanted(WithoutBrackets(name));
    return wanted.Lock() && std::ranges::any_of(outputs_, [&](const QDDriverVariable& output) {
             return output.Driver() == wanted.Driver() && output.Id() == wanted.Id();
           });
  }

 private:
  std::list<QDDriverVariable> outputs_;  // a copied handle would be unbound
};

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
  WantedForcing wanted(call.path);
  if (!Exists(wanted.id)) return AnswerEmpty(call, 404);
  if (!MayAccess(call, QDSecurityManager::kForce, wanted.id)) return call.response.End();
  // The right to force from a screen reaches no further than the screen does.
  {
    const ScreenOutputs outputs(wanted.id);  // no device is held while the viewer reads
    std::erase_if(wanted.variables, [&](const QDWString& name) { return !outputs.Has(name); });
  }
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
  const auto force = [&] {
    const ScreenOutputs outputs(name);
    return ForceVariables(reinterpret_cast<const char*>(call.body),
                          [&outputs](const QDWString& wanted) { return outputs.Has(wanted); });
  };
  return AnswerEmpty(call, force() ? 204 : 400);
}
