#include "documentsupport/device_state.h"
#include "core/driver_services.h"
#include "driversupport/locked_driver.h"
#include "tools/guid.h"
#include "web/devices/kind_words.h"
#include "web/devices/layout_metrics.h"
#include "web/services.h"

namespace {

void AppendState(std::string& out, QDDriver& driver) {
  AppendElement(out, "id", guidtoc(driver.DriverGUID()).View());
  AppendElement(out, "device", driver.Name());
  AppendDeviceState(out, driver);
}

}  // namespace

bool ServeDeviceState(WebCall& call) {
  std::string out = "<deviceState>";
  if (const LockedDriver driver(call.resource); driver) {
    AppendState(out, *driver);
    QDString further;
    if (call.Value("type") == "ALL" &&
        QDDriverServices::ProcessHttpDeviceSupportVarsValues(&*driver, further)) {
      out += further.View();
    }
  }
  out += "</deviceState>";
  return AnswerElement(call, out);
}

bool ServeVariablesViewer(WebCall& call) {
  QDWString type = call.XmlText("type");
  QDString xml;
  {
    const LockedDriver driver(call.resource);
    if (!driver) return AnswerEmpty(call, 404);
    QDDriverLayoutMetrics metrics;
    if (!ReadLayoutMetrics(call, metrics)) return AnswerEmpty(call, 400);
    if (!QDDriverServices::ProcessHttpDeviceVarsViewer(&*driver, xml, type, &metrics)) {
      return AnswerEmpty(call, 404);
    }
  }
  return AnswerDocument(call, xml.View());
}

bool ServeVariablesSelection(WebCall& call) {
  constexpr uint32_t kAll = kFlagStandard;  // "all" means only the stored ones in this service
  QDWString discriminator = call.XmlText("discriminator");
  uint32_t kinds = 0;
  if (!call.Values("discriminator").empty()) kinds |= kFlagDiscriminable;
  for (const std::string_view word : call.Values("type")) {
    kinds |= word == "ALL" ? kAll : word == "MAXMIN" ? kFlagMaxMin : KindOfWord(word);
  }
  if (kinds == 0) return AnswerEmpty(call, 404);
  QDDriverLayoutMetrics metrics;
  if (!ReadLayoutMetrics(call, metrics)) return AnswerEmpty(call, 400);
  QDString xml;
  {
    const LockedDriver driver(call.resource);
    if (!driver || !(driver->Flags() & kinds) ||
        !QDDriverServices::ProcessHttpDeviceVarsSelection(&*driver, xml, kinds, discriminator,
                                                          &metrics)) {
      return AnswerEmpty(call, 404);
    }
  }
  return AnswerDocument(call, xml.View());
}
