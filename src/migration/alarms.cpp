#include "migration/alarms.h"

#include "events/event_file.h"
#include "migration/old_event_file.h"
#include "migration/steps.h"
#include "tools/guid.h"
#include "tools/hex.h"
#include "tools/old_configuration.h"

using namespace migration;

namespace {

// "Alarms MM-YYYY.alm": a header, then records. Numbers are big-endian.
constexpr std::wstring_view kLogPrefix = L"Alarms";
constexpr std::string_view kLogMark = "ALARM";
constexpr size_t kLogHeaderSize = 11;
constexpr size_t kLogRecordSize = 13;
enum { kKey = 0, kSeconds = 4, kAlarm = 8, kState = 12 };  // where a record's fields begin
enum { kAlarmGone = 1, kAlarmCame = 2, kAlarmAcknowledged = 4 };

// 0 for a state that means nothing.
int StatusOf(int state) {
  if (state == kAlarmCame) return kEventActivated;
  if (state == kAlarmGone) return kEventDeactivated;
  return state == kAlarmAcknowledged ? kEventAcknowledged : 0;
}

// What the event file holds, ready for more records. False when it is of another kind.
bool ReadToAppend(const wchar_t* path, std::string& bytes) {
  using namespace old_event_file;
  if (!ReadFileBytes(path, bytes) && Exists(path)) return false;
  if (bytes.empty()) bytes.assign(kHeader, kHeaderSize);
  if (!bytes.starts_with(kMark) || bytes.size() < kHeaderSize) return false;
  bytes.erase(bytes.size() - (bytes.size() - kHeaderSize) % Record::kSize);
  return true;
}

}  // namespace

void QDTransformAlarmCfgToEventXml::AlarmQDCfgFile2EventsXml(const XmlNode& root) {
  const QDWString path = CfgFilePath(kEventsFile);
  XmlDocument document;
  LoadOrCreate(document, path, L"main");
  XmlNode& groups = NodeOrNew(*document.Root(), L"eventsGroups");
  for (const XmlNode* old : ChildrenAt(&root, L"AlarmGroups", L"AlarmGroup"))
    AddGroup(*old, groups);
  XmlNode& events = NodeOrNew(*document.Root(), L"events");
  for (const XmlNode* alarm : ChildrenAt(&root, L"Alarms", L"Alarm")) AddEvent(*alarm, events);
  SaveDocument(document, path);

  // An occurrence may end in the month after its beginning.
  std::vector<QDWString> logs = FilesOf(kOldDataFolder, L"Alarms*.alm");
  std::ranges::stable_sort(logs, {},
                           [](const QDWString& name) { return FileMonth(TitleOf(name)); });
  for (const QDWString& name : logs) ConvertLog(name);
}

void QDTransformAlarmCfgToEventXml::AddGroup(const XmlNode& old, XmlNode& groups) {
  const QDWString old_id = old.Value(L"Id"), name = old.Value(L"Name");
  if (old_id.IsEmpty() || name.IsEmpty()) {
    return Log(L"the group of alarms \"%s%s\" lacks its name or id, and is left out", name, old_id);
  }
  const QDWString id = NewGuidText();
  group_ids_.try_emplace(old_id, id);
  XmlNode& group = *groups.NewChild(L"eventsGroup");
  group.SetValue(L"id", id);
  group.SetValue(L"name", name);
}

void QDTransformAlarmCfgToEventXml::AddEvent(const XmlNode& alarm, XmlNode& events) {
  QDWString number = alarm.Value(L"Id");
  const QDWString name = alarm.Value(L"ShortText");
  if (number.IsEmpty() || name.IsEmpty()) {
    return Log(L"the alarm \"%s%s\" lacks its name or id, and is left out", name, number);
  }
  GUID id;
  NewGUID(&id);
  number.MakeUpper();
  event_ids_.try_emplace(HtoL(number.Text(), number.GetLength()), id);
  QDWString condition;
  if (const XmlNode* tree = alarm.Node(L"Expression")) Expression2Condition(condition, *tree);

  XmlNode& event = *events.NewChild(L"event");
  event.SetValue(L"id", guidtow(id));
  CopyTexts(event, alarm, {{L"name", L"ShortText"}, {L"description", L"LongText"}});
  event.SetValue(L"condition", condition);
  SetFlag(event, L"notify", true);
  CopyTexts(event, alarm, {{L"record", L"SaveEvent"}, {L"delayToActivate", L"Delay"}});
  event.SetValue(L"delayToDeactivate", 0);
  event.NewChild(L"annotation");
  if (const auto group = group_ids_.find(alarm.Value(L"AlarmGroupId")); group != group_ids_.end()) {
    event.SetValue(L"eventsGroups/eventsGroup", group->second);
  }
  XmlNode& actions = *event.NewChild(L"actions");
  for (const wchar_t* moment : {L"activate", L"while", L"deactivate", L"acknowledge"}) {
    actions.NewChild(moment);
  }
}

void QDTransformAlarmCfgToEventXml::ConvertLog(const QDWString& name) {
  const QDWString from = Joined(kOldDataFolder, name);
  std::string old;
  if (!ReadFileBytes(from, old) || !old.starts_with(kLogMark)) return LogUnreadable(from);
  const QDWString month = TitleOf(name).Mid(kLogPrefix.size());
  const QDWString to = DataFilePath(QDFormat(L"Events%s.eve", month.Text()));
  std::string bytes;
  if (!IsPossiblePath(to) || !ReadToAppend(to, bytes)) {
    return Log(L"\"%s\" is not converted: it cannot be added to \"%s\"", from, to);
  }
  for (size_t at = kLogHeaderSize; at + kLogRecordSize <= old.size(); at += kLogRecordSize) {
    ConvertRecord(reinterpret_cast<const uint8_t*>(&old[at]), bytes);
  }
  journal_.WillChange(to);
  WriteFile(to, bytes);
}

void QDTransformAlarmCfgToEventXml::ConvertRecord(const uint8_t* old, std::string& out) {
  const auto [place, is_new] = occurrences_.try_emplace(GetBig32(old + kKey));
  QDAlarmOccurrence& occurrence = place->second;
  if (is_new) {
    NewGUID(&occurrence.id);
    if (const auto event = event_ids_.find(GetBig32(old + kAlarm)); event != event_ids_.end()) {
      occurrence.event = event->second;
    } else {
      NewGUID(&occurrence.event);
    }
  }
  const auto status = static_cast<uint8_t>(StatusOf(old[kState]));
  old_event_file::Record{occurrence.id, GetBig32(old + kSeconds), occurrence.event,
                         status != 0 ? status : old[kState]}
      .AppendTo(out);
  occurrence.seen |= status;
  if (occurrence.seen == (kEventActivated | kEventDeactivated | kEventAcknowledged)) {
    occurrences_.erase(place);
  }
}
