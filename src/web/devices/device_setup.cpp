#include "core/driver_services.h"
#include "core/main_cfg.h"
#include "driversupport/device.h"
#include "driversupport/locked_driver.h"
#include "web/devices/layout_metrics.h"
#include "web/services.h"

namespace {

// What the device's model is told about the set-up wanted: whole parameters, in order.
enum LayoutParameters { kWithLayout, kWithoutLayout };
QDDriverServices::Parameters ParametersOf(const WebCall& call, LayoutParameters layout) {
  QDDriverServices::Parameters parameters;
  for (const std::string_view parameter : WebParameters(call.path)) {
    // The parameters that name the device or describe the viewer's screen are not the model's.
    if (parameter.starts_with("id=")) continue;
    if (layout == kWithoutLayout && IsLayoutParameter(parameter)) continue;
    parameters.push_back(ParameterXmlText(parameter));
  }
  return parameters;
}

// While another browser's set-up is on its way, the device would refuse this one.
void AwaitOthers(QDDriver& driver) {
  if (auto* device = dynamic_cast<QDDriverDevice*>(&driver)) device->AwaitRequest();
}

}  // namespace

bool ServeReadSetup(WebCall& call) {
  QDDriverServices::Parameters parameters = ParametersOf(call, kWithoutLayout);
  QDString xml;
  {
    const LockedDriver driver(call.resource);
    QDDriverLayoutMetrics metrics;
    if (!driver || !ReadLayoutMetrics(call, metrics)) return AnswerEmpty(call, 400);
    AwaitOthers(*driver);
    if (!QDDriverServices::ProcessHttpDeviceReadSetup(&*driver, parameters, xml, &metrics)) {
      return AnswerEmpty(call, 501);
    }
  }
  return xml.IsEmpty() ? AnswerEmpty(call, 503) : AnswerDocument(call, xml.View());
}

bool ServeWriteSetup(WebCall& call) {
  QDDriverServices::Parameters parameters = ParametersOf(call, kWithLayout);
  const LockedDriver driver(call.resource);
  if (driver) AwaitOthers(*driver);
  XmlDocument document;
  try {
    if (!driver || !document.Parse(reinterpret_cast<const char*>(call.body)) ||
        !QDDriverServices::ProcessHttpDeviceWriteSetup(&*driver, parameters, document)) {
      return AnswerEmpty(call, 400);
    }
  } catch (const QDMainCfg::Busy&) {
    return AnswerEmpty(call, 503);
  } catch (const QDMainCfg::NotStored&) {
    return AnswerEmpty(call, 500);
  }
  // Before the answer is sent: whoever reads the device's state next has to see that its screens
  // are old.
  driver->InvalidateDriverGUID();
  return AnswerEmpty(call, 204);
}
