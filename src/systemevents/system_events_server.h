#pragma once

#include <atomic>
#include <mutex>

#include "tools/dates/date_time.h"
#include "tools/string.h"
#include "tools/xml/xml_document.h"

// What the diary knows, in the order of its texts. Names in brackets: the texts that go with it.
enum SystemEvent {
  kProgramStarted = 0,
  kProgramClosed,
  kRunModeEntered,
  kEditModeEntered,
  kDevicesChanged,
  kDeviceGroupsChanged,
  kDiscriminatorsChanged,
  kCalculatedVariablesChanged,
  kTextStylesChanged,
  kImagesChanged,
  kTimeTablesChanged,
  kEventGroupsChanged,
  kEventsChanged,
  kPreferencesChanged,
  kUsersChanged,
  kCommunicationsStopped,
  kCommunicationsStarted,
  kScreenCreated,  // [name]
  kScreenSaved,    // [name]
  kScreenDeleted,  // [name]
  kScreenRenamed,  // [old, new]
  kReportCreated,  // [name]
  kReportSaved,    // [name]
  kReportDeleted,
  kReportRenamed,  // [old, new]

  // Accesses over the web, each followed by the same when it was refused: [resource, user].
  kWebInformation = 4096,
  kWebInformationRefused,
  kWebScreen,
  kWebScreenRefused,
  kWebScreenForcing,
  kWebScreenForcingRefused,
  kWebReport,
  kWebReportRefused,
  kWebDeviceScreen,
  kWebDeviceScreenRefused,
  kWebDeviceForcing,
  kWebDeviceForcingRefused,
  kWebSetupRead,
  kWebSetupReadRefused,
  kWebSetupWritten,
  kWebSetupWrittenRefused,
  kWebDiary,
  kWebDiaryRefused,
};

// Keeps the program's diary: starts, changes and accesses, one file a month. Any thread may write.
class QDSystemEventsServer {
 public:
  // The program's one object, from its constructor to its destructor.
  static QDSystemEventsServer* instance;

  QDSystemEventsServer() { instance = this; }
  QDSystemEventsServer(const QDSystemEventsServer&) = delete;
  QDSystemEventsServer& operator=(const QDSystemEventsServer&) = delete;
  ~QDSystemEventsServer() { instance = nullptr; }

  // Nothing is written until the preferences say so. Always true.
  bool loadCfg(const XmlNode* preferences);

  // Writes a SystemEvent of now. Texts are UTF-8 or wide, and may be null. False when the diary is
  // switched off or cannot be written.
  bool saveSystemEvent(int code) { return saveSystemEvent(code, "", ""); }
  bool saveSystemEvent(int code, const char* text1, const char* text2);
  bool saveSystemEvent(int code, const wchar_t* text1, const wchar_t* text2);

  // Whether there is room at that time, in ticks, for another event that a stranger has caused: a
  // flood of them must show, but not fill the disk.
  bool AdmitStranger(uint32_t now);
  static constexpr int kStrangersAMinute = 20;

  // `path` becomes the name of the file for that time, in UTC.
  static QDWString& systemEventFileName(QDWString& path, const QDDateTime& time);

 private:
  std::atomic<bool> enabled_ = false;
  std::mutex writing_;
  std::mutex admitting_;  // guards the two below
  uint32_t minute_begin_ = 0;
  int strangers_ = 0;
};
