#pragma once

#include <map>

#include "migration/journal.h"
#include "platform/system/guid.h"
#include "tools/xml/xml_document.h"

// Turns the alarms of a main configuration in braces into events, which are added to default.xeve,
// and their logs into event files of the form before 2.7. The old logs stay as they are.
class QDTransformAlarmCfgToEventXml {
 public:
  explicit QDTransformAlarmCfgToEventXml(Journal& journal) : journal_(journal) {}

  // Once, with the root of that configuration.
  void AlarmQDCfgFile2EventsXml(const XmlNode& root);

  // Afterwards: the id of each group of events, by that of the group of alarms it was.
  const std::map<QDWString, QDWString>& GroupIds() const { return group_ids_; }

 private:
  // One time that an alarm came; it lasts until it has also gone and been acknowledged.
  struct QDAlarmOccurrence {
    GUID id;
    GUID event;
    int seen = 0;  // bits of EventStatus
  };

  void AddGroup(const XmlNode& old, XmlNode& groups);
  void AddEvent(const XmlNode& alarm, XmlNode& events);
  void ConvertLog(const QDWString& name);
  void ConvertRecord(const uint8_t* old, std::string& out);

  Journal& journal_;
  std::map<QDWString, QDWString> group_ids_;
  std::map<uint32_t, GUID> event_ids_;                 // by the alarm's number
  std::map<uint32_t, QDAlarmOccurrence> occurrences_;  // the open ones, by their key
};
