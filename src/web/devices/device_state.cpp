#include "core/driver_services.h"
#include "driversupport/locked_driver.h"
#include "support/value.h"
#include "tools/dates/date_text.h"
#include "tools/guid.h"
#include "web/devices/kind_words.h"
#include "web/devices/layout_metrics.h"
#include "web/services.h"

namespace {

void AppendDate(std::string& out, const QDDateTime& utc) {
  QDString text;
  DateTime2String(text, utc, false, false);
  out.append("<text><textDate><date>").append(text.View()).append("</date></textDate></text>");
}

// A variable's value as text to show. What has no such form gives nothing.
void AppendValue(std::string& out, const QDValue& value, int units) {
  if (units == kUnitsDateTime) {
    if (value.Numeric() <= 0) return;
    AppendDate(out, QDDateTime(COleDateTime{value.Numeric()}).LTC2UTC());
  } else if (value.IsNumeric()) {
    AppendFormat(out, "<text><textValue><value>%f</value></textValue></text>", value.Numeric());
  } else if (value.IsString()) {
    out += "<text>";
    AppendElement(out, "textStr", value.String());
    out += "</text>";
  } else if (value.IsComplex() && value.Complex()->Type() == QDValueComplex::kImage) {
    const auto& image = static_cast<const QDValueComplexImageBuffer&>(*value.Complex()).Image();
    if (image.IsEmpty()) return;
    out += "<image>";
    AppendElement(out, "image64", image.View());
    out += "</image>";
  }
}

void BeginVariable(std::string& out, const std::string& device, const wchar_t* code) {
  out += "<variable>";
  AppendElement(out, "id", device + "." + WideToUtf8(code));
}

// Of a device that starts, only that it does and since when its state is known.
void AppendStarting(std::string& out, const std::string& device, int status) {
  BeginVariable(out, device, L"VDTTM");
  AppendDate(out, QDDateTime::UTC());
  out += "</variable>";
  BeginVariable(out, device, L"STATUS");
  AppendFormat(out, "<text><textValue><value>%d</value></textValue></text></variable>", status);
}

void AppendState(std::string& out, QDDriver& driver) {
  const std::string device = WideToUtf8(driver.Name());
  AppendElement(out, "id", guidtoc(driver.DriverGUID()).View());
  AppendElement(out, "device", device);
  if (const int status = driver.Status(); status == kStatusStarting) {
    return AppendStarting(out, device, status);
  }
  ForEachVariable(driver, [&](unsigned index, const tagSVariableInfo& info) {
    BeginVariable(out, device, info.name);
    QDValue value;
    if (driver.ReadValue(index, value)) {
      AppendValue(out, value, info.measure_units);
    } else {
      out += "<text><textStr>-</textStr></text>";
    }
    out += "</variable>";
  });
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
  constexpr uint32_t kAll = kFlagStandard;  // here the word stands for these alone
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
