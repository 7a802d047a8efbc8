// Preferences and users. Only what is named here is sent, so no password is.
#include "support/meridane_setup.h"
#include "tools/xml/xml_nodes.h"
#include "web/configuration/calls.h"

namespace {

// The elements of the preferences in their order; a row without a node is a tag around others.
constexpr std::pair<const char*, const wchar_t*> kPreferences[] = {
    {"authentication", L"Preferences/Authentication"},
    {"startScreen", L"Preferences/StartScreen"},
    {"saveSystemEvents", L"Preferences/SaveSystemEvents"},
    {"http", nullptr},
    {"port", L"Preferences/HTTP/Port"},
    {"/http", nullptr},
    {"client", nullptr},
    {"activeMenu", L"Preferences/Client/ActiveMenu"},
    {"/client", nullptr},
    {"smtp", nullptr},
    {"from", L"Preferences/SMTP/From"},
    {"server", L"Preferences/SMTP/Server"},
    {"authenticated", L"Preferences/SMTP/Authenticated"},
    {"user", L"Preferences/SMTP/User"},
    {"/smtp", nullptr},
    {"rss", nullptr},
    {"active", L"Preferences/RSS/active"},
    {"url", L"Preferences/RSS/url"},
    {"items", L"Preferences/RSS/items"},
    {"/rss", nullptr},
};

// The stored words that editors know in capitals.
constexpr std::wstring_view kResourceTypes[] = {L"Device", L"DeviceForce", L"DeviceConfig",
                                                L"Report", L"Screen",      L"Force",
                                                L"Event",  L"Special",     L"CalculatedVariables"};
constexpr std::wstring_view kResourceIds[] = {
    L"Actived", L"Notified", L"Logger", L"Acknowledge", L"Actions", L"Variables", L"SystemEvents"};

QDWString EditorsWord(QDWString stored, std::span<const std::wstring_view> words) {
  if (std::ranges::count(words, stored.View()) > 0) stored.MakeUpper();
  return stored;
}

void WriteProfile(QDProcessHttpGetRequest& request, const XmlNode& profile) {
  request.WriteTag("profile");
  request.WriteText("name", profile.Value(L"Name"));
  request.WriteTag("resources");
  for (const XmlNode* resource : ChildrenOf(profile.Node(L"Resources"))) {
    request.WriteTag("resource");
    request.WriteText("type", EditorsWord(resource->Value(L"Type"), kResourceTypes));
    request.WriteText("id", EditorsWord(resource->Value(L"Id"), kResourceIds));
    request.WriteTag("/resource");
  }
  request.WriteTag("/resources");
  request.WriteTag("/profile");
}

void WriteProfilesOf(QDProcessHttpGetRequest& request, const XmlNode& user) {
  request.WriteTag("profiles");
  for (const XmlNode* profile : ChildrenOf(user.Node(L"Profiles"))) {
    request.WriteTag("profile");
    request.WriteText("name", profile->Value(L"Name"));
    request.WriteTag("/profile");
  }
  request.WriteTag("/profiles");
}

void WriteUser(QDProcessHttpGetRequest& request, const XmlNode& user) {
  request.WriteTag("user");
  request.WriteText("name", user.Value(L"Name"));
  request.WriteText("completeName", user.Value(L"CompleteName"));
  request.WriteText("description", user.Value(L"Description"));
  WriteProfilesOf(request, user);
  request.WriteTag("/user");
}

void WriteSecurity(QDProcessHttpGetRequest& request, const XmlDocument& file) {
  request.WriteTag("profiles");
  for (const XmlNode* profile : ChildrenOf(file.Node(L"Security/Profiles"))) {
    WriteProfile(request, *profile);
  }
  request.WriteTag("/profiles");
  request.WriteTag("users");
  for (const XmlNode* user : ChildrenOf(file.Node(L"Security/Users"))) WriteUser(request, *user);
  request.WriteTag("/users");
  request.WriteTag("noAuthenticatedUser");
  if (const XmlNode* anybody = file.Node(L"Security/NoAuthenticatedUser")) {
    request.WriteText("enabled", anybody->Value(L"Enabled"));
    WriteProfilesOf(request, *anybody);
  }
  request.WriteTag("/noAuthenticatedUser");
}

}  // namespace

bool GetPreferences(QDProcessHttpGetRequest& request) {
  request.WriteTag("preferences");
  request.WriteIds(QDMeridaneGuids::get().getPreferencesGuid());
  if (XmlDocument file; file.Load(QDMeridaneSetup::Get().CfgFile(L"default.xcfg"))) {
    for (const auto& [tag, path] : kPreferences) {
      path ? request.WriteText(tag, file.Value(path)) : request.WriteTag(tag);
    }
  }
  request.WriteTag("/preferences");
  return request.EndAnswer();
}

bool GetAuthoritation(QDProcessHttpGetRequest& request) {
  request.WriteTag("authoritation");
  request.WriteIds(QDMeridaneGuids::get().getAuthoritationGuid());
  if (XmlDocument file; file.Load(QDMeridaneSetup::Get().CfgFile(L"Security.xcfg"))) {
    WriteSecurity(request, file);
  }
  request.WriteTag("/authoritation");
  return request.EndAnswer();
}
