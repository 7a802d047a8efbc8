#include "core/driver_services.h"
#include "core/main_cfg.h"
#include "driversupport/locked_driver.h"
#include "web/devices/layout_metrics.h"
#include "web/services.h"

namespace {

// The device, and what its model is told about the set-up wanted: whole parameters, in order,
// without those that describe the viewer's screen to us.
struct WantedSetup {
  QDWString id;
  QDDriverServices::Parameters parameters;
};

WantedSetup ReadWantedSetup(std::string_view path, bool has_layout) {
  WantedSetup wanted;
  for (const std::string_view parameter : WebParameters(path)) {
    std::string_view value;
    if (IsParameter(parameter, "id=", value)) {
      wanted.id = ParameterXmlText(value);
    } else if (!has_layout || !IsLayoutParameter(parameter)) {
      wanted.parameters.push_back(ParameterXmlText(parameter));
    }
  }
  return wanted;
}

}  // namespace

bool ServeReadSetup(WebCall& call) {
  WantedSetup wanted = ReadWantedSetup(call.path, true);
  if (!MayAccessNoted(call, QDSecurityManager::kDeviceConfig, wanted.id, kWebSetupRead,
                      wanted.id)) {
    return call.response.End();
  }
  QDString xml;
  {
    const LockedDriver driver(wanted.id);
    QDDriverLayoutMetrics metrics;
    if (!driver || !ReadLayoutMetrics(call.path, metrics)) return AnswerEmpty(call, 400);
    if (!QDDriverServices::ProcessHttpDeviceReadSetup(&*driver, wanted.parameters, xml, &metrics)) {
      return AnswerEmpty(call, 501);
    }
  }
  return xml.IsEmpty() ? AnswerEmpty(call, 503) : AnswerDocument(call, xml.View());
}

bool ServeWriteSetup(WebCall& call) {
  WantedSetup wanted = ReadWantedSetup(call.path, false);
  if (wanted.id.IsEmpty()) return AnswerEmpty(call, 404);
  if (!MayAccessNoted(call, QDSecurityManager::kDeviceConfig, wanted.id, kWebSetupWritten,
                      wanted.id)) {
    return call.response.End();
  }
  const LockedDriver driver(wanted.id);
  XmlDocument document;
  try {
    if (!driver || !document.Parse(reinterpret_cast<const char*>(call.body)) ||
        !QDDriverServices::ProcessHttpDeviceWriteSetup(&*driver, wanted.parameters, document)) {
      return AnswerEmpty(call, 400);
    }
  } catch (const QDMainCfg::Busy&) {
    return AnswerEmpty(call, 503);
  }
  // Before the answer: who reads the device's state next sees that its screens are old.
  driver->InvalidateDriverGUID();
  return AnswerEmpty(call, 204);
}
