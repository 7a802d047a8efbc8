#include <list>

#include "driversupport/driver_variable.h"
#include "driversupport/variable_names.h"
#include "scada/action_elements.h"
#include "scada/scada_server.h"
#include "scada/screen_kind.h"
#include "web/devices/force_variables.h"
#include "web/services.h"

namespace {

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
  std::string xml = "<scadaInformation><screens>";
  for (const QDWString& name : DocumentNames(ScreenKind().extension)) {
    AppendElement(xml, "screen", name);
  }
  return AnswerElement(call, xml + "</screens></scadaInformation>");
}

bool ServeScadaLayout(WebCall& call) {
  return QDScadaServer::instance->ProcessHttpServiceScadasScadaLayout(call.resource, call.request,
                                                                      call.response);
}

bool ServeScadaState(WebCall& call) {
  return QDScadaServer::instance->ProcessHttpServiceScadasScadaState(call.resource, call.request,
                                                                     call.response);
}

bool ServeScadaForceVariablesSetup(WebCall& call) {
  std::vector<QDWString> variables = call.Texts("var");
  // Who may force from a screen may force only the outputs that the screen shows.
  {
    const ScreenOutputs outputs(call.resource);  // it holds devices: gone before the answer
    std::erase_if(variables, [&](const QDWString& name) { return !outputs.Has(name); });
  }
  return AnswerForcingForm(call, variables, false);
}

bool ServeScadaForceVariables(WebCall& call) {
  // Outside run mode a forced value would wait, and switch the output when run mode begins.
  if (!QDScadaServer::instance->IsRunning()) return AnswerEmpty(call, 503);
  const auto force = [&] {
    const ScreenOutputs outputs(call.resource);
    return ForceVariables(reinterpret_cast<const char*>(call.body),
                          [&outputs](const QDWString& wanted) { return outputs.Has(wanted); });
  };
  return AnswerEmpty(call, force() ? 204 : 400);
}
