#include "systemevents/system_events_server.h"

#include "platform/system/text/text.h"
#include "support/meridane_setup.h"
#include "systemevents/system_event_file.h"
#include "tools/xml/xml_nodes.h"

QDSystemEventsServer* QDSystemEventsServer::instance = nullptr;

bool QDSystemEventsServer::loadCfg(const XmlNode* preferences) {
  enabled_ = preferences != nullptr && IsTrue(*preferences, L"SaveSystemEvents");
  return true;
}

bool QDSystemEventsServer::saveSystemEvent(int code, const char* text1, const char* text2) {
  if (!enabled_) return false;
  std::string annotation = text1 != nullptr ? text1 : "";
  if (text2 != nullptr && *text2 != 0) {
    if (!annotation.empty()) annotation += ';';
    annotation += text2;
  }

  const std::lock_guard lock(writing_);
  const QDDateTime now = QDDateTime::UTC();
  QDWString path;
  systemEventFileName(path, now);
  QDSystemEventFile file;
  if (!OpenToAdd(file, path, [&] { return QDSystemEventFile::Create(path); })) return false;
  if (!file.NewRecord()) return false;
  // The clock may have been set back: no event is lost for that, and the times go on ascending.
  const bool is_back = file.EndTime().Valid() && now < file.EndTime();
  file.SetDateValue(is_back ? file.EndTime() : now);
  file.SetEvent(code, annotation.c_str());
  return file.Update();
}

bool QDSystemEventsServer::saveSystemEvent(int code, const wchar_t* text1, const wchar_t* text2) {
  const auto narrow = [](const wchar_t* text) { return text ? WideToUtf8(text) : std::string(); };
  return saveSystemEvent(code, narrow(text1).c_str(), narrow(text2).c_str());
}

bool QDSystemEventsServer::AdmitStranger(uint32_t now) {
  constexpr int32_t kMinuteMs = 60000;
  const std::lock_guard lock(admitting_);
  if (strangers_ == 0 || static_cast<int32_t>(now - minute_begin_) / kMinuteMs != 0) {
    minute_begin_ = now;
    strangers_ = 0;
  }
  if (strangers_ == kStrangersAMinute) return false;
  ++strangers_;
  return true;
}

QDWString& QDSystemEventsServer::systemEventFileName(QDWString& path, const QDDateTime& time) {
  path = QDMeridaneSetup::Get().DataPath();
  path += Format(L"%04d\\%02d\\systemEvents %02d-%04d.eve", time.Year(), time.Month(), time.Month(),
                 time.Year())
              .c_str();
  return path;
}
