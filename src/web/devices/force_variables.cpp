#include "web/devices/force_variables.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <mutex>

#include "driversupport/driver_variable.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "scada/force_form.h"
#include "support/value.h"
#include "tools/format.h"
#include "tools/log_file.h"
#include "tools/posted_number.h"
#include "web/devices/layout_metrics.h"
#include "web/services.h"

namespace {

bool IsVariableOf(const QDWString& variable, const QDWString& device) {
  const LockedDriver driver(DeviceOfVariable(variable)), wanted(device);
  return driver && wanted && &*driver == &*wanted;
}

// The root of the document that the body is; null when it is none with that root.
const XmlNode* ParseBody(const char* body, const wchar_t* root, XmlDocument& document) {
  return document.Parse(body) && document.Root()->Tag() == root ? document.Root() : nullptr;
}

// False when there is no such output, or it takes no such value.
bool Force(const QDWString& name, const QDWString& text) {
  const std::optional<double> number = ReadPostedNumber(text);
  QDDriverVariable variable(name);
  if (!number || !variable.Lock()) return false;
  QDValue value;
  value.SetNumeric(*number);
  return variable.Driver()->SetValue(variable.Id(), value);
}

// The answer does not say what was left out, so the log file does. Names and texts come from
// outside, and may come every second: their number and length are limited.
void TellNotForced(const QDWString& name, const QDWString& text) {
  using Clock = std::chrono::steady_clock;
  constexpr std::chrono::hours kPause(1);
  constexpr size_t kMostInPause = 100, kLongestLine = 1000;
  std::wstring line = Format(L"\"%s\" cannot be forced to \"%s\"", name, text);
  line.resize(std::min(line.size(), kLongestLine));
  std::ranges::replace_if(
      line, [](wchar_t c) { return c < L' '; }, L' ');

  static std::mutex mutex;
  static std::map<std::wstring, Clock::time_point> told;
  const std::lock_guard lock(mutex);
  const Clock::time_point now = Clock::now();
  std::erase_if(told, [&](const auto& line_at) { return line_at.second + kPause <= now; });
  if (told.size() < kMostInPause && told.emplace(line, now).second) LogLine(L"%s\n", line);
}

}  // namespace

bool AnswerForcingForm(WebCall& call, const std::vector<QDWString>& variables, bool is_device) {
  QDDriverLayoutMetrics metrics;
  if (!ReadLayoutMetrics(call, metrics)) return AnswerEmpty(call, 400);
  QDString xml;
  QDXmlCreatorForceVariablesSetup().CreateXml(xml, call.resource, variables, metrics, is_device);
  return AnswerDocument(call, xml.View());
}

bool ForceVariables(const char* body, const std::function<bool(const QDWString& name)>& may_force) {
  XmlDocument document;
  const XmlNode* root = ParseBody(body, L"forceVariables", document);
  if (!root) return false;
  for (const XmlNode* wanted : root->Childs()) {
    if (wanted->Tag() != L"forceVar") continue;
    const QDWString name = WithoutBrackets(wanted->Value(L"forceName"));
    const QDWString text = wanted->Value(L"forceValue");
    if (text.IsEmpty()) continue;  // a field of a form that was left empty
    if (!may_force(name) || !Force(name, text)) TellNotForced(name, text);
  }
  return true;
}

bool ServeForceVariables(WebCall& call) {
  const bool is_sound =
      ForceVariables(reinterpret_cast<const char*>(call.body),
                     [&call](const QDWString& name) { return IsVariableOf(name, call.resource); });
  return AnswerEmpty(call, is_sound ? 204 : 400);
}

bool ServeForceVariablesSetup(WebCall& call) {
  std::vector<QDWString> variables = call.Texts("var");
  // The form shows present values, so it may only have variables of the device that the right is
  // for.
  std::erase_if(variables,
                [&](const QDWString& name) { return !IsVariableOf(name, call.resource); });
  return AnswerForcingForm(call, variables, true);
}

bool ServeResetValues(WebCall& call) {
  XmlDocument document;
  const XmlNode* root =
      ParseBody(reinterpret_cast<const char*>(call.body), L"resetValues", document);
  if (!root) return AnswerEmpty(call, 400);
  std::vector<QDWString> variables, devices;
  for (const XmlNode* id : root->Childs()) {
    if (id->Tag() != L"id") continue;
    variables.push_back(id->Value());
    devices.push_back(DeviceOfVariable(variables.back()));
  }
  // The body names the devices, so routing could not ask for the rights to them.
  if (!MayAccessAll(call, QDSecurityManager::kDeviceForce, devices)) return call.response.End();
  for (const QDWString& name : variables) {
    QDDriverVariable variable(name);
    variable.Lock();
    if (QDDriver* driver = variable.Driver()) driver->ResetVariableValue(variable.Id());
  }
  return AnswerEmpty(call, 204);
}
