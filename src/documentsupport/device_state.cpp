#include "documentsupport/device_state.h"

#include "documentsupport/document.h"
#include "driversupport/locked_driver.h"
#include "support/value.h"
#include "support/value_complex.h"

namespace {

void AppendTextOfDate(std::string& out, const QDDateTime& utc) {
  out += "<text>";
  AppendTextDate(out, utc);
  out += "</text>";
}

// A variable's value as text to show. What has no such form gives nothing.
void AppendValue(std::string& out, const QDValue& value, int units) {
  if (units == kUnitsDateTime) {
    if (value.Numeric() <= 0) return;
    AppendTextOfDate(out, QDDateTime(COleDateTime{value.Numeric()}).LTC2UTC());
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
  AppendTextOfDate(out, QDDateTime::UTC());
  out += "</variable>";
  BeginVariable(out, device, L"STATUS");
  AppendFormat(out, "<text><textValue><value>%d</value></textValue></text></variable>", status);
}

}  // namespace

void AppendDeviceState(std::string& out, QDDriver& driver) {
  const std::string device = WideToUtf8(driver.Name());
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
