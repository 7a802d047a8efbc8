#pragma once

#include <atomic>
#include <mutex>
#include <vector>

#include "platform/system/guid.h"
#include "platform/system/storage/registry.h"
#include "platform/system/types.h"
#include "support/driver_catalogue.h"
#include "tools/string.h"
#include "tools/xml/xml_document.h"

// What identifies the nine configuration parts during this run of the program: the set-up services
// send them, so that an editor knows when the program has started anew. They never change.
class QDMeridaneGuids {
 public:
  QDMeridaneGuids();
  QDMeridaneGuids(const QDMeridaneGuids& other) = default;
  QDMeridaneGuids& operator=(const QDMeridaneGuids&) = default;
  ~QDMeridaneGuids();

  // The instance of the process, made last; there is one as long as QDMeridaneSetup lives.
  static QDMeridaneGuids& get();

  const GUID& getStylesGuid() const { return styles_; }
  const GUID& getImagesGuid() const { return images_; }
  const GUID& getDiscriminatorsGuid() const { return discriminators_; }
  const GUID& getCalculatedVariablesGuid() const { return calculated_variables_; }
  const GUID& getEventsCalendarsGuid() const { return events_calendars_; }
  const GUID& getEventsGuid() const { return events_; }
  const GUID& getPreferencesGuid() const { return preferences_; }
  const GUID& getAuthoritationGuid() const { return authorisation_; }
  const GUID& getCommSystemGuid() const { return comm_system_; }

 private:
  GUID styles_, images_, discriminators_, calculated_variables_, events_calendars_, events_,
      preferences_, authorisation_, comm_system_;
};

// How this installation is set up: folders, language, pictures, mail and news feed, and the
// catalogue of driver types. The program owns the one object, from before the engine starts until
// the process ends.
//
// Start-up sets the texts, pictures and driver names on the window thread before any other thread
// reads them. Whatever changes later (run mode, port, change identifiers, mail, news feed) any
// thread may read at any time: those getters answer copies.
class QDMeridaneSetup {
 public:
  QDMeridaneSetup();
  QDMeridaneSetup(const QDMeridaneSetup&) = delete;
  QDMeridaneSetup& operator=(const QDMeridaneSetup&) = delete;
  virtual ~QDMeridaneSetup();

  static QDMeridaneSetup& Get();

  // The path below HKEY_CURRENT_USER where the user's settings are kept.
  const QDWString& RegisterKey() const { return register_key_; }
  const QDWString& ClientIconName() const { return client_icon_name_; }
  const QDWString& ProgramName() const { return program_name_; }
  // Folders end in a separator; file names are appended as they are.
  const QDWString& CfgPath() const { return cfg_path_; }
  // The path of a file of that folder.
  QDWString CfgFile(const wchar_t* name) const { return QDWString(cfg_path_) += name; }
  const QDWString& DataPath() const { return data_path_; }
  const QDWString& ImagesPath() const { return images_path_; }
  // The computer's time zone ("Europe/Madrid"); empty when it is not known.
  const QDWString& OlsonTimeZone() const { return olson_time_zone_; }
  const QDWString& CurrentLanguage() const { return current_language_; }
  const QDWString& SplashBmpName() const { return splash_bmp_name_; }

  void SetClientIconName(const wchar_t* name) { client_icon_name_ = name; }
  void SetProgramName(const wchar_t* name) { program_name_ = name; }
  void SetCfgPath(const wchar_t* path) { cfg_path_ = path; }
  void SetDataPath(const wchar_t* path) { data_path_ = path; }
  void SetImagesPath(const wchar_t* path) { images_path_ = path; }
  void SetCurrentLanguage(const wchar_t* code) { current_language_ = code; }
  void SetSplashBmpName(const wchar_t* name) { splash_bmp_name_ = name; }

  // Icons of the main window: normal, an alarm is active, the HTTP server has failed.
  DWORD ProgramIDResource() const { return program_icon_; }
  DWORD ProgramIDResourceAlarm() const { return alarm_icon_; }
  DWORD ProgramIDResourceHttpServerError() const { return http_server_error_icon_; }
  void SetProgramIDResource(DWORD id) { program_icon_ = id; }
  void SetProgramIDResourceAlarm(DWORD id) { alarm_icon_ = id; }
  void SetProgramIDResourceHttpServerError(DWORD id) { http_server_error_icon_ = id; }

  int HttpServerPort() const { return http_server_port_; }
  void SetHttpServerPort(int port) { http_server_port_ = port; }
  // False while the program's own server does not have that port; another program may.
  bool HttpServerListens() const { return http_server_listens_; }
  void SetHttpServerListens(bool listens) { http_server_listens_ = listens; }

  // True in run mode, in which engine and servers run; false in edit mode.
  bool Runtime() const { return runtime_; }
  // Also writes a changed mode to the registry; should that fail, it holds until the program ends.
  void SetRuntime(bool runtime);
  // Takes the mode of the last run; edit mode when the registry knows none.
  void ReadRuntime();

  // Change identifiers: who kept a copy knows by comparing whether to load anew.
  GUID ScadaId() const { return Read(scada_id_); }
  GUID DeviceId() const { return Read(device_id_); }
  GUID ReportId() const { return Read(report_id_); }
  GUID StatusTreeId() const { return Read(status_tree_id_); }
  void InvalidateScadaId() { Renew(scada_id_); }
  void InvalidateDeviceId() { Renew(device_id_); }
  void InvalidateReportId() { Renew(report_id_); }
  void InvalidateStatusTreeId() { Renew(status_tree_id_); }

  // The product code of the program set-up file. It chooses the registry key.
  void SetVersion(DWORD code);
  DWORD Version() const { return version_; }
  // Whether this is the car-park program.
  bool HasParking() const { return (version_ & 0x10) != 0; }
  bool HasScada() const { return true; }

  // The mail settings from the node "Preferences/SMTP" of the main configuration; false, and the
  // settings not valid, without a node.
  bool ReadSmtpSetup(const XmlNode* node);
  // UTF-8.
  QDString SmtpFrom() const { return Read(smtp_.from); }
  QDString SmtpServer() const { return Read(smtp_.server); }
  QDString SmtpUser() const { return Read(smtp_.user); }
  QDString SmtpPassword() const { return Read(smtp_.password); }
  bool SmtpAuthenticated() const { return Read(smtp_.authenticated); }
  bool SmtpValid() const { return Read(smtp_.valid); }

  // The password as the configuration keeps it: readable by this user only. Empty stays empty.
  // False, and `stored` unchanged, when it cannot be protected or is longer than 511 bytes.
  static bool ProtectSmtpPassword(const char* password, QDWString& stored);
  // The way back; also of the plain Base64 of earlier releases. Empty when it cannot be read.
  static QDString UnprotectSmtpPassword(const wchar_t* stored);

  // The news feed from the node "Preferences/RSS"; false, and nothing changed, without a node.
  bool ReadRssSetup(const XmlNode* node);
  QDWString RssUrl() const { return Read(rss_.url); }
  bool RssActive() const { return Read(rss_.active); }
  int RssItems() const { return Read(rss_.items); }

  // A row of the driver catalogue, by its index or its type name. A name that is not in the
  // catalogue is like an index outside it.
  class DriverRow {
   public:
    DriverRow(int index) : index_(index) {}
    DriverRow(const wchar_t* type) : index_(DriverIndex(type)) {}
    DriverRow(const QDWString& type) : DriverRow(type.Text()) {}
    int Index() const { return index_; }
    bool Exists() const { return index_ >= 0 && index_ < kDriverTypes; }

   private:
    int index_;
  };

  // -1 when there is none of exactly this spelling.
  static int DriverIndex(const wchar_t* type);
  // Empty outside the catalogue.
  const wchar_t* DriverType(int index) const;
  // The name that users see; empty outside the catalogue and for types this product leaves out.
  const wchar_t* DriverName(DriverRow row) const;
  // Whether this product offers the type: the program set-up file names it.
  bool IsDriverEnabled(DriverRow row) const { return *DriverName(row) != 0; }
  // "OTHERS" outside the catalogue.
  const wchar_t* getDriverFamily(DriverRow row) const;

  // Picture resources; 157 outside the catalogue.
  int DriverImage(DriverRow row, bool large) const {
    return large ? getLargeImage(row) : getLittleImage(row);
  }
  int getLittleImage(DriverRow row) const;
  int getMediumImage(DriverRow row) const;
  int getLargeImage(DriverRow row) const;

  bool HasAnalogView(DriverRow row) const;
  bool HasTextView(DriverRow row) const;
  bool HasDisplayedView(DriverRow row) const { return HasAnalogView(row) || HasTextView(row); }

  // The types of children that a connection of this type may hold: how many, and for the n-th its
  // catalogue index and the most there may be (0xFFFF: no limit); -1 when there is no n-th.
  int getAllowedSize(DriverRow row) const;
  int getAllowedType(DriverRow row, int n) const;
  int getAllowedMax(DriverRow row, int n) const;

  // The display names from the node "Drivers" of the program set-up file; false without a node, and
  // then no type has a name.
  bool ReadDriversSetup(const XmlNode* node);

 private:
  struct SmtpSetup {
    QDString from, server, user, password;
    bool authenticated = false;
    bool valid = false;
  };
  struct RssSetup {
    QDWString url;
    bool active = false;
    int items = 0;
  };

  template <typename T>
  T Read(const T& value) const {
    const std::lock_guard lock(changing_);
    return value;
  }
  void Renew(GUID& id);
  const CDriverInfo* Info(DriverRow row) const;

  QDWString register_key_;
  DWORD program_icon_ = 0;
  DWORD alarm_icon_ = 0;
  DWORD http_server_error_icon_ = 0;
  QDWString client_icon_name_ = L"ClientIco.bmp";
  QDWString program_name_;
  QDWString cfg_path_ = L"..\\Cfg\\";
  QDWString data_path_ = L"..\\Data\\";
  QDWString images_path_ = L"..\\Cfg\\Images\\";
  QDWString olson_time_zone_;
  QDWString current_language_;
  QDWString splash_bmp_name_;
  DWORD version_ = 0;
  std::atomic<bool> runtime_ = false;
  std::atomic<int> http_server_port_ = 80;
  std::atomic<bool> http_server_listens_ = true;
  std::vector<QDWString> driver_names_ = std::vector<QDWString>(kDriverTypes);

  mutable std::mutex changing_;  // guards what follows
  GUID scada_id_, device_id_, report_id_, status_tree_id_;
  SmtpSetup smtp_;
  RssSetup rss_;

  QDMeridaneGuids guids_;
};

// Where this installation keeps its user's settings, such as the windows' places.
inline RegistryKey UserSettings() {
  return {HKEY_CURRENT_USER, QDMeridaneSetup::Get().RegisterKey().View()};
}
