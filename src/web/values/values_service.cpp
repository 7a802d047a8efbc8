#include "documentsupport/document.h"
#include "documentsupport/shown_values.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "platform/system/time/time.h"
#include "support/value.h"
#include "system/comm_system.h"
#include "user/http_rights.h"
#include "web/services.h"

namespace {

constexpr size_t kUsualAnswer = 4096;  // bytes

// Gives the code of a variable, which lies within its name. As SplitDriverVariable, but a request's
// many names are split without allocating.
const wchar_t* SplitName(const wchar_t* name, std::wstring& device) {
  const wchar_t* const point = std::wcschr(name, L'.');
  device.assign(name, point ? point : name);
  return point ? point + 1 : name;
}

// Calls `use(driver)` for each device that has a variable of that code.
template <typename Use>
void ForEachDeviceWith(const wchar_t* code, Use use) {
  for (QDDriver* driver : QDCommSystem::Get().Drivers()) {
    // Of two with the same name it means the first, and so does the right to it.
    const LockedDriver named(driver->Name());
    unsigned index = 0;
    if (!named || &*named != driver || !driver->LockVariable(code, index)) continue;
    driver->UnlockVariable(index);
    use(*driver);
  }
}

// Every device whose data the answer would hold.
std::vector<QDWString> DevicesToRead(std::vector<QDWString> devices,
                                     const std::vector<QDWString>& variables) {
  std::wstring device;
  for (const QDWString& variable : variables) {
    const wchar_t* const code = SplitName(variable, device);
    if (device.empty()) {
      ForEachDeviceWith(code, [&](QDDriver& driver) { devices.emplace_back(driver.Name()); });
    } else {
      devices.emplace_back(device.c_str());
    }
  }
  return devices;
}

void AppendValue(std::string& out, const QDValue& value, int units) {
  if (const QDValueComplex* complex = value.Complex()) {
    if (complex->Type() != QDValueComplex::kImage) return;
    const QDString& image = static_cast<const QDValueComplexImageBuffer*>(complex)->Image();
    out.append("<value><image><imageStr>")
        .append(image.View())
        .append("</imageStr></image></value>");
  } else if (units != kUnitsDateTime) {
    out += "<value>";
    AppendReal(out, value.Numeric());
    out += "</value>";
  } else if (value.Numeric() > 0) {
    const QDDateTime time(COleDateTime{value.Numeric()});
    AppendFormat(out, "<value>%02d%02d%04d%02d%02d%02d</value>", time.Day(), time.Month(),
                 time.Year(), time.Hour(), time.Minute(), time.Second());
  } else {
    out += "<value></value>";
  }
}

// Nothing when the driver has no such variable or cannot tell its value. One that was never read
// has the value 0, unless `only_known`.
void AppendVariable(std::string& out, QDDriver& driver, const wchar_t* code,
                    const wchar_t* requested_name, bool only_known) {
  WithVariable(driver, code, [&](unsigned index, const tagSVariableInfo& info) {
    QDValue value;
    if (!(only_known ? driver.ReadValue(index, value) : driver.Value(index, value))) return;
    out += "<variable>";
    if (requested_name) {
      AppendElement(out, "id", requested_name);
    } else {
      AppendElement(out, "id", JoinDriverVariable(driver.Name(), info.name));
    }
    AppendValue(out, value, info.measure_units);
    out += "</variable>";
  });
}

}  // namespace

bool ServeValues(WebCall& call) {
  const std::vector<QDWString> devices = call.XmlTexts("id"), variables = call.XmlTexts("var");
  // Also those that were never read, unless the request says otherwise.
  const bool only_known = std::ranges::count(call.Values("onlyKnown"), "true") > 0;
  // Finding the devices for their rights costs as much as reading them.
  if (QDSecurityManagerEnabled() &&
      !MayAccessAll(call, QDSecurityManager::kDevice, DevicesToRead(devices, variables))) {
    return call.response.End();
  }

  SendDocument(call.request, call.response, kXmlDeclaration);
  DocumentStream stream(call.response);
  std::string& out = stream.text;
  out.reserve(kUsualAnswer);
  out = "<values>";
  for (const QDWString& device : devices) {
    if (!stream.Flow()) break;
    const LockedDriver driver(device);
    if (!driver) continue;
    const QDDriverVariableNameIterator end = QDDriver::VariableNamesEnd();
    for (auto name = driver->VariableNamesBegin(); name != end; ++name) {
      AppendVariable(out, *driver, name.Name(), nullptr, only_known);
    }
  }
  std::wstring device;
  for (const QDWString& variable : variables) {
    if (!stream.Flow()) break;
    const wchar_t* const code = SplitName(variable, device);
    if (device.empty()) {
      ForEachDeviceWith(
          code, [&](QDDriver& driver) { AppendVariable(out, driver, code, nullptr, only_known); });
    } else if (const LockedDriver driver(device.c_str()); driver) {
      AppendVariable(out, *driver, code, variable, only_known);
    }
  }
  out += "</values>";
  stream.Flush();
  return call.response.End();
}
