#include "user/security_manager.h"

#include <algorithm>

#include "platform/system/guid.h"
#include "support/file_names.h"
#include "support/meridane_setup.h"
#include "support/protected_password.h"
#include "tools/encodings.h"
#include "tools/xml/xml_nodes.h"
#include "user/built_in_users.h"

namespace {

using ResourceType = QDSecurityManager::ResourceType;
using QDResource = QDSecurityManager::QDResource;
using QDProfile = QDSecurityManager::QDProfile;

constexpr wchar_t kSystemProfileName[] = L"MeridaneSystemProfile";
constexpr wchar_t kReservedNames[] = L"R$";
constexpr wchar_t kEventVariables[] = L"R$EVE";
constexpr wchar_t kOneEventsVariables[] = L"R$EVE_";  // followed by the event's name
constexpr wchar_t kSystemVariables[] = L"R$SYS";
constexpr wchar_t kCalculatedVariables[] = L"R$CAL_";

GUID Random() {
  GUID guid;
  // Rights without random numbers would be worth nothing.
  if (!CoCreateGuid(&guid)) std::abort();
  return guid;
}

// 25 characters that nobody guesses.
QDWString RandomPassword() {
  const GUID a = Random();
  const GUID b = Random();
  return Format(L"%08X%08X%04X%04X%c", a.Data1, b.Data1, a.Data2, b.Data2, L'A' + a.Data3 % 16)
      .c_str();
}

QDWString StoredPassword(const QDWString& stored) {
  QDString password;
  // What cannot be read matches nothing, not even an empty password.
  if (!UnprotectPassword(stored, password)) return RandomPassword();
  QDWString wide;
  Utf8ToUtf16(wide, password);
  return wide;
}

// The other configuration files, in which resources have their names.
struct NamedThings {
  XmlDocument main;
  XmlDocument calculated;
  const XmlNode* comm_system = nullptr;
};

// A device of the tree: a connection or one of its children.
const XmlNode* FindDevice(const NamedThings& things, const QDWString& id) {
  if (things.comm_system == nullptr) return nullptr;
  for (const XmlNode* device : things.comm_system->Childs()) {
    if (device->Value(L"Id") == id) return device;
    const XmlNode* const found = ChildWith(device->Node(L"ChildDevices"), nullptr, L"Id", id);
    if (found != nullptr) return found;
  }
  return nullptr;
}

using Describe = void (*)(QDProfile& profile, const QDWString& id, const NamedThings& things);

template <int kType>
void AddDevice(QDProfile& profile, const QDWString& id, const NamedThings& things) {
  profile.AddResource({kType, id});
  profile.AddResource({kType | ResourceType::kById, id});
  const XmlNode* const device = FindDevice(things, id);
  if (device == nullptr) return;
  // By a reserved name nobody finds a device, but the variables that the program computes.
  const QDWString name = device->Value(L"Name");
  if (!name.StartsWith(kReservedNames)) profile.AddResource({kType, name});
}

template <int kType, bool (*kIdToName)(const QDWString&, QDWString&)>
void AddFile(QDProfile& profile, const QDWString& id, const NamedThings&) {
  profile.AddResource({kType, id});
  QDWString name;
  if (kIdToName(id, name)) profile.AddResource({kType, name});
}

void AddEvent(QDProfile& profile, const QDWString& id, const NamedThings&) {
  if (id == L"Variables") {
    profile.AddResource({ResourceType::kDevice, kEventVariables});
  } else {
    profile.AddResource({ResourceType::kEvent, id});
  }
}

void AddSpecial(QDProfile& profile, const QDWString& id, const NamedThings&) {
  if (id == L"SystemEvents") profile.AddResource({ResourceType::kDevice, kSystemVariables});
}

void AddCalculated(QDProfile& profile, const QDWString& id, const NamedThings& things) {
  profile.AddResource({ResourceType::kDevice, id});
  const XmlNode* const root = things.calculated.Root();
  if (root == nullptr) return;
  for (const XmlNode* group : root->Childs()) {
    if (group->Tag() == L"variablesGroup" && group->Value(L"id") == id) {
      QDWString name = kCalculatedVariables;
      name += group->Value(L"name");
      profile.AddResource({ResourceType::kDevice, name});
      return;
    }
  }
}

// What an entry of a profile grants, by the word of its type.
constexpr struct {
  const wchar_t* word;
  Describe add;
} kResourceWords[] = {
    {L"Device", &AddDevice<ResourceType::kDevice>},
    {L"DeviceForce", &AddDevice<ResourceType::kDeviceForce>},
    {L"DeviceConfig", &AddDevice<ResourceType::kDeviceConfig>},
    {L"Report", &AddFile<ResourceType::kReport, &ReportId2Name>},
    {L"Screen", &AddFile<ResourceType::kScreen, &ScreenId2Name>},
    {L"Force", &AddFile<ResourceType::kForce, &ScreenId2Name>},
    {L"Event", &AddEvent},
    {L"Special", &AddSpecial},
    {L"CalculatedVariables", &AddCalculated},
};

constexpr auto kByName = [](const auto& a, const auto& b) { return a->Name() < b->Name(); };

}  // namespace

const QDWString& SystemUserPassword() {
  static const QDWString password = RandomPassword();
  return password;
}

void QDSecurityManager::QDProfile::Update() { std::sort(resources_.begin(), resources_.end()); }

bool QDSecurityManager::QDProfile::CanAccessResource(const QDResource& resource) const {
  return std::binary_search(resources_.begin(), resources_.end(), resource);
}

bool QDSecurityManager::QDUser::CanAccessResource(const QDResource& resource) const {
  const bool is_event =
      resource.Type() == kDevice && resource.Name().StartsWith(kOneEventsVariables);
  const QDResource wanted = is_event ? QDResource(kDevice, kEventVariables) : resource;
  return std::any_of(profiles_.begin(), profiles_.end(),
                     [&](const QDProfile* profile) { return profile->CanAccessResource(wanted); });
}

QDSecurityManager::QDSecurityManager() : server_values_{Random().Data1, Random().Data1} {}

QDSecurityManager& QDSecurityManager::Get() {
  static QDSecurityManager manager;
  return manager;
}

bool QDSecurityManager::SetEnabled(bool on) {
  Reset();
  if (on) Load();
  enabled_ = on;
  return on;
}

void QDSecurityManager::Reset() {
  enabled_ = false;
  users_.clear();
  profiles_.clear();
}

void QDSecurityManager::CreateSystemUser() {
  auto profile = std::make_unique<QDProfile>(kSystemProfileName);
  profile->AddResource({kSystem, L"SYSTEM"});
  users_.emplace_back(kSystemUserName, SystemUserPassword(),
                      std::vector<const QDProfile*>{profile.get()});
  profiles_.push_back(std::move(profile));
}

bool QDSecurityManager::Load() {
  XmlDocument document;
  document.Load(QDMeridaneSetup::Get().CfgFile(L"Security.xcfg"));
  const XmlNode* const security = document.Node(L"Security");
  if (security != nullptr) {
    if (const XmlNode* const profiles = security->Node(L"Profiles")) LoadProfiles(*profiles);
    LoadUsers(*security);
  }
  CreateSystemUser();
  std::sort(users_.begin(), users_.end(),
            [](const QDUser& a, const QDUser& b) { return a.Name() < b.Name(); });
  return security != nullptr;
}

void QDSecurityManager::LoadProfiles(const XmlNode& profiles) {
  NamedThings things;
  if (things.main.Load(QDMeridaneSetup::Get().CfgFile(L"default.xcfg"))) {
    things.comm_system = things.main.Node(L"CommSystem");
  }
  things.calculated.Load(QDMeridaneSetup::Get().CfgFile(L"default.xcal"));
  for (const XmlNode* entry : profiles.Childs()) {
    const QDWString name = entry->Value(L"Name");
    const XmlNode* const resources = entry->Node(L"Resources");
    if (name.IsEmpty() || resources == nullptr) continue;
    auto profile = std::make_unique<QDProfile>(name);
    profile->AddResource({kSystem, L"SYSTEM"});
    for (const XmlNode* resource : resources->Childs()) {
      const QDWString id = resource->Value(L"Id");
      const QDWString type = resource->Value(L"Type");
      if (id.IsEmpty()) continue;
      for (const auto& known : kResourceWords) {
        if (type == known.word) known.add(*profile, id, things);
      }
    }
    profile->Update();
    profiles_.push_back(std::move(profile));
  }
  std::stable_sort(profiles_.begin(), profiles_.end(), kByName);
}

void QDSecurityManager::LoadUsers(const XmlNode& security) {
  const auto add_profiles = [&](const XmlNode* names, std::vector<const QDProfile*>& out) {
    if (names == nullptr) return;
    for (const XmlNode* entry : names->Childs()) {
      if (const QDProfile* profile = FindProfile(entry->Value(L"Name"))) out.push_back(profile);
    }
  };

  // What everybody may do, with or without an account.
  std::vector<const QDProfile*> for_all;
  if (security.Value(L"NoAuthenticatedUser/Enabled") == L"T") {
    add_profiles(security.Node(L"NoAuthenticatedUser/Profiles"), for_all);
  }
  if (!for_all.empty()) {
    users_.emplace_back(UnauthenticatedUserName, UnauthenticatedUserPassword, for_all);
  }

  const XmlNode* const users = security.Node(L"Users");
  if (users == nullptr) return;
  for (const XmlNode* entry : users->Childs()) {
    const QDWString name = entry->Value(L"Name");
    const XmlNode* const names = entry->Node(L"Profiles");
    if (name.IsEmpty() || names == nullptr) continue;
    std::vector<const QDProfile*> profiles;
    add_profiles(names, profiles);
    for (const QDProfile* profile : for_all) {
      if (std::find(profiles.begin(), profiles.end(), profile) == profiles.end()) {
        profiles.push_back(profile);
      }
    }
    if (!profiles.empty()) {
      users_.emplace_back(name, StoredPassword(entry->Value(L"Password")), profiles);
    }
  }
}

const QDSecurityManager::QDProfile* QDSecurityManager::FindProfile(const QDWString& name) const {
  const auto found = std::lower_bound(
      profiles_.begin(), profiles_.end(), name,
      [](const auto& profile, const auto& wanted) { return profile->Name() < wanted; });
  return found != profiles_.end() && (*found)->Name() == name ? found->get() : nullptr;
}

const QDSecurityManager::QDUser* QDSecurityManager::User(const wchar_t* name) const {
  const QDWString wanted(name, false);
  const auto found = std::lower_bound(
      users_.begin(), users_.end(), wanted,
      [](const QDUser& user, const QDWString& name) { return user.Name() < name; });
  return found != users_.end() && found->Name() == wanted ? &*found : nullptr;
}

bool QDSecurityManager::CanAccessResources(std::span<const QDResource> resources,
                                           const QDUser& user) const {
  return std::all_of(resources.begin(), resources.end(),
                     [&](const QDResource& resource) { return CanAccessResource(resource, user); });
}
