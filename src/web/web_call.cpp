#include "web/web_call.h"

#include <unordered_set>

#include "documentsupport/document.h"
#include "driversupport/locked_driver.h"
#include "driversupport/virtual/driver_virtual.h"
#include "platform/system/text/text.h"
#include "platform/system/threads.h"
#include "support/file_names.h"
#include "tools/xml/xml_document.h"
#include "tools/xml/xml_text.h"
#include "user/built_in_users.h"
#include "user/http_rights.h"

namespace {

bool IsDeviceRight(int type) {
  return type == QDSecurityManager::kDevice || type == QDSecurityManager::kDeviceForce ||
         type == QDSecurityManager::kDeviceConfig;
}

// The code of a refusal follows that of the right granted.
bool IsRefusal(int code) { return (code - kWebInformation) % 2 != 0; }

// A text of a request, cut to the length of the longest name.
std::string AsName(std::wstring_view text) {
  constexpr size_t kLongestName = 64;
  return WideToUtf8(text.substr(0, kLongestName));
}

}  // namespace

QDWString ParameterText(std::string_view value) {
  const auto is_ascii = [](unsigned char byte) { return byte > 0 && byte < 0x80; };
  if (!std::ranges::all_of(value, is_ascii)) return Utf8ToWide(value).c_str();
  QDWString text;
  std::ranges::copy(value, text.GetBuffer(static_cast<int>(value.size())));
  return text;
}

std::string_view WebCall::Value(std::string_view name, std::string_view missing) const {
  for (const std::string_view parameter : WebParameters(path)) {
    IsParameter(parameter, name, missing);
  }
  return missing;
}

QDWString WebCall::Text(std::string_view name) const { return ParameterText(Value(name)); }

QDWString WebCall::XmlText(std::string_view name) const { return ParameterXmlText(Value(name)); }

QDString WebCall::Word(std::string_view name, std::string_view missing) const {
  return CleanUtf8(Value(name, missing)).c_str();
}

int WebCall::Number(std::string_view name) const {
  return ReadInt(std::string(Value(name)).c_str());
}

QDDateTime WebCall::Time(std::string_view name, bool is_end) const {
  QDDateTime time;
  ParseDateTime(QDString(Value(name)), time, is_end);
  return time;
}

std::vector<std::string_view> WebCall::Values(std::string_view name) const {
  std::vector<std::string_view> values;
  for (const std::string_view parameter : WebParameters(path)) {
    std::string_view value;
    if (IsParameter(parameter, name, value)) values.push_back(value);
  }
  return values;
}

std::vector<QDWString> WebCall::Texts(std::string_view name) const {
  std::vector<QDWString> texts;
  for (const std::string_view value : Values(name)) texts.push_back(ParameterText(value));
  return texts;
}

std::vector<QDWString> WebCall::XmlTexts(std::string_view name) const {
  std::vector<QDWString> texts;
  for (const std::string_view value : Values(name)) texts.push_back(ParameterXmlText(value));
  return texts;
}

QDWString ParameterXmlText(std::string_view value) {
  QDWString text = ParameterText(value);
  if (value.find('&') != value.npos) Xml2Text(text, text);
  return text;
}

std::vector<QDWString> EachOnce(std::vector<QDWString> names) {
  std::unordered_set<std::wstring> known;
  std::erase_if(names, [&](const QDWString& name) { return !known.emplace(name.View()).second; });
  return names;
}

bool MayAccess(WebCall& call, int resource_type, const wchar_t* resource_name) {
  std::vector<QDSecurityManager::QDResource> resources{{resource_type, resource_name}};
  if (IsDeviceRight(resource_type)) {
    const LockedDriver device(resource_name);
    // The program's own have no other names than reserved ones.
    if (device && !dynamic_cast<const QDDriverVirtual*>(&*device)) {
      resources.emplace_back(resource_type | QDSecurityManager::kById, device->Id());
    }
  }
  if (!CanAccessResourcesFromHttp(resources, call.request, call.response, call.is_applet)) {
    return false;
  }
  const std::string& body = call.request.Body();
  call.body = reinterpret_cast<const unsigned char*>(body.data());
  call.body_length = static_cast<uint32_t>(body.size());
  return true;
}

bool MayAccessAll(WebCall& call, int resource_type, const std::vector<QDWString>& names) {
  if (!QDSecurityManagerEnabled()) return true;  // a body can name thousands
  return std::ranges::all_of(
      EachOnce(names), [&](const QDWString& name) { return MayAccess(call, resource_type, name); });
}

bool SaveWebSystemEvent(int code, const wchar_t* resource_name, const WebCall& call) {
  if (call.begins_again) return false;
  const std::wstring user = Utf8ToWide(call.request.Authorization().UserName().View());
  QDSystemEventsServer* diary = QDSystemEventsServer::instance;
  if (!QDSecurityManagerEnabled() || !diary) return false;
  if (user == kSystemUserName && !call.notes_own_windows) return false;
  const bool is_stranger = IsRefusal(code) && !IsLoggedIn(call.request);
  if (is_stranger && !diary->AdmitStranger(GetTickCount())) return false;
  return diary->saveSystemEvent(code, AsName(resource_name ? resource_name : L"").c_str(),
                                AsName(user).c_str());
}

bool MayAccessNoted(WebCall& call, int resource_type, const wchar_t* resource_name,
                    SystemEvent event, const wchar_t* noted_name) {
  const bool granted = MayAccess(call, resource_type, resource_name);
  SaveWebSystemEvent(granted ? event : event + 1, noted_name, call);
  return granted;
}

bool AnswerDocument(WebCall& call, std::string_view xml) {
  SendDocument(call.request, call.response, xml);
  return call.response.End();
}

bool AnswerElement(WebCall& call, std::string_view root) {
  return AnswerDocument(call, std::string(kXmlDeclaration).append(root));
}

bool AnswerEmpty(WebCall& call, int status) {
  call.response.Setup(status, 0);
  return call.response.End();
}

QDDateTime LastWrite(const FileInfo& info) {
  const int64_t seconds = std::max<int64_t>(info.written - QDDateTime::kEpoch, 0);
  return QDDateTime::FromSeconds(static_cast<uint32_t>(seconds));
}
