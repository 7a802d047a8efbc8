#include "events/open_alarms.h"

#include "support/meridane_setup.h"
#include "tools/dates/date_text.h"
#include "tools/guid.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr wchar_t kTime[] = L"time";
constexpr wchar_t kForcing[] = L"forcing";
constexpr wchar_t kAtEnd[] = L"atEnd";
constexpr wchar_t kForced[] = L"forced";
constexpr wchar_t kOutput[] = L"output";
constexpr wchar_t kTakenBack[] = L"takenBack";
constexpr struct {
  const wchar_t* tag;
  EventStatus status;
} kTimes[] = {{L"activated", kEventActivated},
              {L"deactivated", kEventDeactivated},
              {L"acknowledged", kEventAcknowledged}};

QDWString FilePath() { return QDMeridaneSetup::Get().CfgFile(L"alarms.xml"); }

std::vector<ForcedOutput> ReadOutputs(const XmlNode* parent, const wchar_t* tag) {
  std::vector<ForcedOutput> outputs;
  for (const XmlNode* node : ChildrenAt(parent, L"", tag)) {
    outputs.push_back({node->Value(L"event"), node->Value(L"variable"), node->Value(L"value"),
                       node->Value(L"device")});
  }
  return outputs;
}

void AddOutputs(XmlNode& parent, const wchar_t* tag, const std::vector<ForcedOutput>& outputs) {
  for (const ForcedOutput& output : outputs) {
    XmlNode& node = *parent.NewChild(tag);
    node.SetValue(L"event", output.event);
    node.SetValue(L"variable", output.variable);
    node.SetValue(L"value", output.value);
    if (!output.device.IsEmpty()) node.SetValue(L"device", output.device);
  }
}

}  // namespace

OpenAlarms LoadOpenAlarms() {
  OpenAlarms open;
  XmlDocument document;
  if (!document.Load(FilePath()) || document.Root()->Tag() != L"alarms") return open;
  String2DateTime(open.time, document.Value(kTime));
  for (const XmlNode* node : ChildrenAt(document.Root(), L"", L"alarm")) {
    EventActivation& one = open.activations.emplace_back();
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
    for (const XmlNode* output : ChildrenAt(node, L"", kForcing)) {
      one.forcing.push_back(output->Value());
    }
    one.at_end = ReadOutputs(node, kAtEnd);
    if (const XmlNode* forced = node->Node(kForced)) one.forced = ReadOutputs(forced, kOutput);
  }
  open.taken_back = ReadOutputs(document.Root(), kTakenBack);
  return open;
}

bool SaveOpenAlarms(const OpenAlarms& open) {
  const auto set_time = [](XmlNode& node, const wchar_t* tag, const QDDateTime& time) {
    QDWString text;
    if (DateTime2String(text, time, false, false)) node.SetValue(tag, text);
  };
  XmlDocument document;
  document.Create(L"alarms");
  set_time(*document.Root(), kTime, open.time);
  for (const EventActivation& one : open.activations) {
    XmlNode& node = *document.Root()->NewChild(L"alarm");
    node.SetValue(L"id", guidtow(one.id));
    node.SetValue(L"event", guidtow(one.event));
    node.SetValue(L"condition", one.condition);
    SetFlag(node, L"notify", one.notifies);
    SetFlag(node, L"record", one.is_logged);
    node.SetValue(L"annotation", Utf8ToWide(one.annotation.View()).c_str());
    for (const auto& [tag, status] : kTimes) set_time(node, tag, one.TimeOf(status));
    for (const QDWString& output : one.forcing) node.NewChild(kForcing)->SetValue(output);
    AddOutputs(node, kAtEnd, one.at_end);
    if (one.forced) AddOutputs(*node.NewChild(kForced), kOutput, *one.forced);
  }
  AddOutputs(*document.Root(), kTakenBack, open.taken_back);
  return document.SaveAs(FilePath());
}
