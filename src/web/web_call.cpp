#include "web/web_call.h"

#include "driversupport/locked_driver.h"
#include "driversupport/virtual/driver_virtual.h"
#include "platform/system/text.h"
#include "tablesupport/document.h"
#include "tools/encodings.h"
#include "tools/xml_document.h"
#include "user/built_in_users.h"
#include "user/http_rights.h"

namespace {

bool IsDeviceRight(int type) {
  return type == QDSecurityManager::kDevice || type == QDSecurityManager::kDeviceForce ||
         type == QDSecurityManager::kDeviceConfig;
}

}  // namespace

bool IsParameter(std::string_view parameter, std::string_view name, std::string_view& value) {
  if (!parameter.starts_with(name)) return false;
  value = parameter.substr(name.size());
  return true;
}

QDWString ParameterText(std::string_view value) { return Utf8ToWide(value).c_str(); }

QDWString ParameterXmlText(std::string_view value) {
  QDWString text;
  Xml2Text(text, Utf8ToWide(value).c_str());
  return text;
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
  return CanAccessResourcesFromHttp(resources, call.request, call.response, call.body,
                                    call.body_length, call.is_applet);
}

bool MayAccessAll(WebCall& call, int resource_type, const std::vector<QDWString>& names) {
  for (auto name = names.begin(); name != names.end(); ++name) {
    if (std::find(names.begin(), name, *name) != name) continue;
    if (!MayAccess(call, resource_type, *name)) return false;
  }
  return true;
}

bool SaveWebSystemEvent(int code, const wchar_t* resource_name, const QDHttpRequest& request) {
  const QDString& user = request.Authorization().UserName();
  if (!QDSecurityManagerEnabled() || Utf8ToWide(user.View()) == kSystemUserName) return false;
  QDSystemEventsServer* diary = QDSystemEventsServer::instance;
  if (!diary) return false;
  const std::string name = resource_name ? WideToUtf8(resource_name) : std::string();
  return diary->saveSystemEvent(code, resource_name ? name.c_str() : nullptr, user.Text());
}

bool MayAccessNoted(WebCall& call, int resource_type, const wchar_t* resource_name,
                    SystemEvent event, const wchar_t* noted_name) {
  const bool granted = MayAccess(call, resource_type, resource_name);
  // The code of a refusal follows that of the right granted.
  SaveWebSystemEvent(granted ? event : event + 1, noted_name, call.request);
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
