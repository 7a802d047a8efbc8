#pragma once

#include "remote/http_testing.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "user/http_rights.h"
#include "user/security_manager.h"

constexpr char kSecret[] = "what only some may see";

// A web service that asks for a right: "/device/Meter" for that to view the device. It answers a
// GET with the secret and a PUT with nothing. "/fail" fails.
inline bool AnswerByRights(QDTcpSocket& socket, QDHttpRequest& request) {
  QDHttpResponse response(&socket);
  const std::string_view uri = request.URI().View();
  if (uri == "/fail") {
    response.Setup(500, 0);
    return response.End();
  }
  const std::wstring name = Utf8ToWide(uri.substr(uri.rfind('/') + 1));
  const int type = name == L"SYSTEM" ? QDSecurityManager::kSystem : QDSecurityManager::kDevice;
  if (!CanAccessResourcesFromHttp(type, name.c_str(), request, response,
                                  uri.starts_with("/applet"))) {
    return response.End();
  }
  if (request.Method() == QDHttpRequest::kPut) {
    response.Setup(204, 0);
    return response.End();
  }
  response.Setup(200, QDHttpResponse::kLength, static_cast<int>(sizeof kSecret - 1));
  response.Send(kSecret, -1);
  return response.End();
}

// An installation with users, for the tests of this folder. Rights are checked until it ends.
struct SecuredPlant {
  SecuredPlant() {
    setup.SetCfgPath(L"C:\\Cfg\\");
    root.Write(L"C:\\Cfg\\default.xcfg",
               "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?><main><CommSystem>"
               "<Device><Id>1</Id><Name>Link</Name><ChildDevices>"
               "<ChildDevice><Id>2</Id><Name>Meter</Name></ChildDevice>"
               "<ChildDevice><Id>3</Id><Name>Relay</Name></ChildDevice>"
               "</ChildDevices></Device></CommSystem></main>");
    root.Write(L"C:\\Cfg\\default.xcal",
               "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?><main>"
               "<variablesGroup><id>7</id><name>Sums</name></variablesGroup></main>");
    Secure(
        "<Profiles>"
        "<Profile><Name>Reader</Name><Resources>"
        "<R><Type>Device</Type><Id>2</Id></R><R><Type>Event</Type><Id>Variables</Id></R>"
        "<R><Type>Special</Type><Id>SystemEvents</Id></R>"
        "<R><Type>CalculatedVariables</Type><Id>7</Id></R>"
        "<R><Type>device</Type><Id>3</Id></R><R><Type>Devices</Type><Id>3</Id></R>"
        "</Resources></Profile>"
        "<Profile><Name>Operator</Name><Resources>"
        "<R><Type>DeviceForce</Type><Id>3</Id></R><R><Type>DeviceConfig</Type><Id>1</Id></R>"
        "<R><Type>Event</Type><Id>Logger</Id></R><R><Type>Screen</Type><Id>s</Id></R>"
        "<R><Type>Force</Type><Id>s</Id></R><R><Type>Report</Type><Id>r</Id></R>"
        "</Resources></Profile>"
        "<Profile><Name>NoResources</Name></Profile>"
        "</Profiles><Users>" +
        User("ana", "pw", {"Reader"}) + User("Ana", "", {"Reader", "Operator", "unknown"}) +
        User("idle", "pw", {"NoResources"}) + User("foreign", "$1$AAAA", {"Reader"}) + "</Users>");
  }
  ~SecuredPlant() { QDSecurityManager::Get().SetEnabled(false); }

  static std::string User(const std::string& name, const std::string& password,
                          const std::vector<std::string>& profiles) {
    std::string xml =
        "<User><Name>" + name + "</Name><Password>" + password + "</Password><Profiles>";
    for (const std::string& profile : profiles) xml += "<P><Name>" + profile + "</Name></P>";
    return xml + "</Profiles></User>";
  }

  // Takes the content of the Security element, and begins to check.
  void Secure(const std::string& security) {
    root.Write(L"C:\\Cfg\\Security.xcfg",
               "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?><main><Security>" +
                   security + "</Security></main>");
    QDSecurityManager::Get().SetEnabled(true);
  }

  const TemporaryRoot root;
  QDMeridaneSetup setup;
};
