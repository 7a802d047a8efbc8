#include "support/meridane_setup.h"

#include "platform/system/storage/registry.h"
#include "platform/system/text/text.h"
#include "platform/system/time/time.h"
#include "support/driver_types.h"
#include "support/protected_password.h"
#include "tools/base64.h"
#include "tools/encodings.h"
#include "tools/guid.h"
#include "tools/xml/xml_nodes.h"

namespace {

QDMeridaneSetup* setup_instance = nullptr;
QDMeridaneGuids* guids_instance = nullptr;

constexpr int kMostPasswordBytes = 511;

bool HasSameSeasons(const REG_TZI_FORMAT& a, const REG_TZI_FORMAT& b) {
  const auto is_northern = [](const REG_TZI_FORMAT& rules) {
    return rules.DaylightDate.wMonth < rules.StandardDate.wMonth;
  };
  return a.Bias == b.Bias && a.DaylightBias == b.DaylightBias && is_northern(a) == is_northern(b);
}

// The computer's zone, or a listed one with the same time, as the zone files name it.
QDWString FindOlsonTimeZone() {
  if (const TimeZoneKey* zone = ListedLocalZone()) return zone->olson.c_str();
  const TimeZone& local = TimeZone::Local();
  if (local.Name().empty() && local.Rules().DaylightBias != 0) {
    // "CET-1CEST" has the hours of a zone, but not its dates of change: those are some weeks off.
    for (const TimeZoneKey& zone : TimeZoneKeys()) {
      if (HasSameSeasons(zone.tzi, local.Rules())) return zone.olson.c_str();
    }
  }
  return Utf8ToWide(local.Name()).c_str();
}

QDString Utf8Value(const XmlNode& node, const wchar_t* path) {
  QDString text;
  Utf16ToUtf8(text, node.Value(path));
  return text;
}

}  // namespace

QDMeridaneGuids::QDMeridaneGuids() {
  for (GUID* guid : {&styles_, &images_, &discriminators_, &calculated_variables_,
                     &events_calendars_, &events_, &preferences_, &authorisation_, &comm_system_}) {
    NewGUID(guid);
  }
  guids_instance = this;
}

QDMeridaneGuids::~QDMeridaneGuids() {
  if (guids_instance == this) guids_instance = nullptr;
}

QDMeridaneGuids& QDMeridaneGuids::get() { return *guids_instance; }

QDMeridaneSetup::QDMeridaneSetup() : olson_time_zone_(FindOlsonTimeZone()) {
  setup_instance = this;
  SetVersion(1);
  for (GUID* id : {&scada_id_, &device_id_, &report_id_, &status_tree_id_}) NewGUID(id);
}

QDMeridaneSetup::~QDMeridaneSetup() {
  if (setup_instance == this) setup_instance = nullptr;
}

QDMeridaneSetup& QDMeridaneSetup::Get() { return *setup_instance; }

void QDMeridaneSetup::SetRuntime(bool runtime) {
  if (runtime == runtime_) return;
  RegistryKey(HKEY_CURRENT_USER, register_key_.View()).WriteDword(L"Runtime", runtime);
  runtime_ = runtime;
}

void QDMeridaneSetup::ReadRuntime() {
  runtime_ = RegistryKey(HKEY_CURRENT_USER, register_key_.View()).ReadDword(L"Runtime") == 1u;
}

void QDMeridaneSetup::SetVersion(DWORD code) {
  version_ = code;
  register_key_ = HasParking() ? L"Software\\Estorn\\Oxbel Scada Scada"
                               : L"Software\\Halvorn\\Halvorn Meridane";
}

void QDMeridaneSetup::Renew(GUID& id) {
  GUID fresh;
  NewGUID(&fresh);
  const std::lock_guard lock(changing_);
  id = fresh;
}

bool QDMeridaneSetup::ReadSmtpSetup(const XmlNode* node) {
  SmtpSetup smtp;
  if (node) {
    smtp.from = Utf8Value(*node, L"From");
    smtp.server = Utf8Value(*node, L"Server");
    smtp.user = Utf8Value(*node, L"User");
    smtp.password = UnprotectSmtpPassword(node->Value(L"Password"));
    smtp.authenticated = IsTrue(*node, L"Authenticated");
    smtp.valid = true;
  }
  const std::lock_guard lock(changing_);
  if (node) {
    smtp_ = std::move(smtp);
  } else {
    smtp_.valid = false;
  }
  return node != nullptr;
}

bool QDMeridaneSetup::ProtectSmtpPassword(const char* password, QDWString& stored) {
  return QDChar::Length(password) <= kMostPasswordBytes && ProtectPassword(password, stored);
}

QDString QDMeridaneSetup::UnprotectSmtpPassword(const wchar_t* stored) {
  QDString password;
  if (IsProtectedPassword(stored)) {
    UnprotectPassword(stored, password);
  } else {
    std::string bytes(DecodedBase64Size(stored) + 1, '\0');
    if (DecodeBase64(bytes.data(), stored)) password = bytes.c_str();
  }
  return password.GetLength() > kMostPasswordBytes ? QDString() : password;
}

bool QDMeridaneSetup::ReadRssSetup(const XmlNode* node) {
  if (!node) return false;
  RssSetup rss;
  rss.url = node->Value(L"url");
  rss.active = IsTrue(*node, L"active");
  rss.items = ReadInt(node->Value(L"items"));
  const std::lock_guard lock(changing_);
  rss_ = std::move(rss);
  return true;
}

const CDriverInfo* QDMeridaneSetup::Info(DriverRow row) const {
  return row.Exists() ? &DriverCatalogue(HasParking())[row.Index()] : nullptr;
}

int QDMeridaneSetup::DriverIndex(const wchar_t* type) {
  const auto rows = DriverCatalogue(false);
  const auto row = std::ranges::find(rows, std::wstring_view(type), &CDriverInfo::type);
  return row == rows.end() ? -1 : static_cast<int>(row - rows.begin());
}

const wchar_t* QDMeridaneSetup::DriverType(int index) const {
  const CDriverInfo* info = Info(index);
  return info ? info->type : L"";
}

const wchar_t* QDMeridaneSetup::DriverName(DriverRow row) const {
  return row.Exists() ? driver_names_[row.Index()].Text() : L"";
}

const wchar_t* QDMeridaneSetup::getDriverFamily(DriverRow row) const {
  const CDriverInfo* info = Info(row);
  return info ? info->family : L"OTHERS";
}

int QDMeridaneSetup::getLittleImage(DriverRow row) const {
  const CDriverInfo* info = Info(row);
  return info ? info->small_image : kNoOwnImage;
}

int QDMeridaneSetup::getMediumImage(DriverRow row) const {
  const CDriverInfo* info = Info(row);
  return info ? info->medium_image : kNoOwnImage;
}

int QDMeridaneSetup::getLargeImage(DriverRow row) const {
  const CDriverInfo* info = Info(row);
  return info ? info->large_image : kNoOwnImage;
}

bool QDMeridaneSetup::HasAnalogView(DriverRow row) const {
  const CDriverInfo* info = Info(row);
  return info && info->has_analog_view;
}

bool QDMeridaneSetup::HasTextView(DriverRow row) const {
  const CDriverInfo* info = Info(row);
  return info && info->has_text_view;
}

int QDMeridaneSetup::getAllowedSize(DriverRow row) const {
  int size = 0;
  while (getAllowedType(row, size) >= 0) ++size;
  return size;
}

int QDMeridaneSetup::getAllowedType(DriverRow row, int n) const {
  const CDriverInfo* parent = Info(row);
  for (int child = 0; parent && n >= 0 && child < kDriverTypes; ++child) {
    if (Info(child)->MostBelow(*parent) > 0 && n-- == 0) return child;
  }
  return -1;
}

int QDMeridaneSetup::getAllowedMax(DriverRow row, int n) const {
  const int child = getAllowedType(row, n);
  return child < 0 ? -1 : Info(child)->MostBelow(*Info(row));
}

bool QDMeridaneSetup::ReadDriversSetup(const XmlNode* node) {
  for (QDWString& name : driver_names_) name.Empty();
  if (!node) return false;
  for (const XmlNode* driver : node->Childs()) {
    if (driver->Tag() != L"Driver") continue;
    const DriverRow row(driver->Value(L"Id"));
    const QDWString name = driver->Value(L"Name");
    if (row.Exists() && !name.IsEmpty()) driver_names_[row.Index()] = name;
  }
  for (const wchar_t* type : {driver_type::kVirtualCalculated, driver_type::kVirtualEvents,
                              driver_type::kVirtualParking, driver_type::kVirtualSystem}) {
    driver_names_[DriverIndex(type)] = type;
  }
  QDWString& generic = driver_names_[DriverIndex(driver_type::kGenericModbus)];
  if (generic.IsEmpty()) generic = L"Generic Modbus";
  return true;
}
