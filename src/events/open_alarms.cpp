#include "events/open_alarms.h"

#include "support/meridane_setup.h"
#include "tools/dates/date_text.h"
#include "tools/guid.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr struct {
  const wchar_t* tag;
  EventStatus status;
} kTimes[] = {{L"activated", kEventActivated},
              {L"deactivated", kEventDeactivated},
              {L"acknowledged", kEventAcknowledged}};

QDWString FilePath() { return QDMeridaneSetup::Get().CfgFile(L"alarms.xml"); }

}  // namespace

bool LoadOpenAlarms(std::vector<EventActivation>& open) {
  XmlDocument document;
  if (!document.Load(FilePath()) || document.Root()->Tag() != L"alarms") return false;
  for (const XmlNode* node : document.Root()->Childs()) {
    EventActivation& one = open.emplace_back();
    one.id = wtoguid(node->Value(L"id"));
    one.event = wtoguid(node->Value(L"event"));
    one.condition = node->Value(L"condition");
    one.notifies = IsTrue(*node, L"notify");
    one.is_logged = IsTrue(*node, L"record");
    one.annotation = QDString(WideToUtf8(node->Value(L"annotation").View()));
    if (!one.notifies) one.flags = kEventAcknowledged;
    for (const auto& [tag, status] : kTimes) {
      if (String2DateTime(one.TimeOf(status), node->Value(tag))) one.flags |= status;
    }
  }
  return true;
}

bool SaveOpenAlarms(const std::vector<const EventActivation*>& open) {
  XmlDocument document;
  document.Create(L"alarms");
  for (const EventActivation* one : open) {
    XmlNode& node = *document.Root()->NewChild(L"alarm");
    node.SetValue(L"id", guidtow(one->id));
    node.SetValue(L"event", guidtow(one->event));
    node.SetValue(L"condition", one->condition);
    SetFlag(node, L"notify", one->notifies);
    SetFlag(node, L"record", one->is_logged);
    node.SetValue(L"annotation", Utf8ToWide(one->annotation.View()).c_str());
    for (const auto& [tag, status] : kTimes) {
      QDWString time;
      if (DateTime2String(time, one->TimeOf(status), false, false)) node.SetValue(tag, time);
    }
  }
  return document.SaveAs(FilePath());
}
