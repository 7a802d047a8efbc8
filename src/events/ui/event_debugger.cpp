#include "events/ui/event_debugger.h"

#include <algorithm>

#include "core/debug_info.h"
#include "driversupport/locked_driver.h"
#include "driversupport/parking/parking_counter.h"
#include "events/ui/event_checks.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/progress_dialogs.h"

namespace {

enum Warning {
  kWrongCondition = 31,
  kEmptyCondition = 32,
  kNoTimeTable = 33,
  kWrongArgument = 34,
  kWrongSetting = 35,
  kWrongStopCondition = 36,
  kEmptyStopCondition = 37,
};

// Showing a name takes far longer than checking its event.
constexpr int kMostNamesShown = 100;

constexpr int kLongestErrorDelay = 99;
constexpr int kShortestStay = 3600;  // seconds
constexpr int kLongestStay = 99 * 3600;

void WarnOf(const QDWString& name, const QDWString& id, int warning, const QDWString& extra) {
  QDDebugInfo::Get().AddWarning(QDDebugInfo::kEvent + warning, name, id, extra);
}

void Warn(const XmlNode& event, int warning, const QDWString& extra = {}) {
  WarnOf(event.Value(L"name"), event.Value(L"id"), warning, extra);
}

// False after a warning.
bool DebugCondition(const XmlNode& event, const wchar_t* tag, int if_empty, int if_wrong) {
  const QDWString text = event.Value(tag);
  if (text.IsEmpty()) return Warn(event, if_empty), false;
  const QDWString fault = ConditionFault(text);
  if (!fault.IsEmpty()) Warn(event, if_wrong, fault);
  return fault.IsEmpty();
}

void DebugRange(const XmlNode& event, const wchar_t* tag, int least, int most, int text) {
  const int value = ReadInt(event.Value(tag));
  if (value < least || value > most) Warn(event, kWrongSetting, QDLoadString(text));
}

// Whether a day from this year on names a table that is gone. A week and a year are made of days.
bool LacksADay(const XmlNode& tables, const XmlNode& table) {
  return std::ranges::any_of(ChildrenOf(&table), [&](const XmlNode* child) {
    if (child->Tag() == L"year" && child->Size() > 0 &&
        ReadInt(child->Value(L"year")) < QDDateTime::LTC().Year()) {
      return false;
    }
    if (child->Size() > 0) return LacksADay(tables, *child);
    return child->Tag().View().starts_with(L"day") && !child->Value().IsEmpty() &&
           !FindTimeTable(tables, child->Value());
  });
}

void DebugActions(const XmlNode& event) {
  for (const ActionFaults& action : FindActionFaults(event, IsTrue(event, L"notify"))) {
    Warn(event, kWrongSetting, action.ActionErrorMsg(action.faults.front(), false));
  }
}

// Of the counters that a sign or another counter adds up, and that are gone since. `name` is whose
// warning it is, `lists` the tag of the lists that name them.
void DebugCounters(const XmlNode* counters, const QDWString& name, const XmlNode& element,
                   const wchar_t* lists) {
  int gone = 0;
  for (const XmlNode* list : ChildrenAt(&element, L"", lists)) {
    for (const XmlNode* counter : ChildrenOf(list)) {
      gone += counter->Tag() != L"num" && !ChildWith(counters, nullptr, L"id", counter->Value());
    }
  }
  if (gone == 0) return;
  WarnOf(name, element.Value(L"id"), kWrongSetting,
         QDFormat(QDLoadString(64841_text).Text(), gone));
}

}  // namespace

bool QDEventDebugger::Debug() {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  events_.Load(setup.CfgFile(L"default.xeve"));
  if (setup.HasParking()) parking_.Load(setup.CfgFile(L"default.xpark"));
  if (!time_tables_.Load(setup.CfgFile(L"default.xtmt"))) time_tables_.Create(L"main");

  CDlgProgress dialog;
  dialog.Setup(QDLoadString(601_text), L"", L"", false);
  RunJob(dialog, [this](CDlgProgress& progress) {
    InitializeEventDebuggerWork(progress);
    return true;
  });
  return true;
}

void QDEventDebugger::InitializeEventDebuggerWork(QDProgress& progress) const {
  const std::vector<const XmlNode*> events = ChildrenAt(events_.Root(), L"events", L"event");
  progress.SetRange(0, static_cast<int>(events.size()));
  const int named_every = 1 + static_cast<int>(events.size()) / kMostNamesShown;
  int position = 0;
  for (const XmlNode* event : events) {
    if (position % named_every == 0) {
      progress.SetText(QDFormat(QDLoadString(33810_text).Text(), event->Value(L"name")));
    }
    progress.SetPos(position++);
    DebugEvent(*event);
  }
  DebugParking();
}

void QDEventDebugger::DebugEvent(const XmlNode& event) const {
  if (!DebugCondition(event, L"condition", kEmptyCondition, kWrongCondition)) return;
  if (event.Node(L"conditionStop") &&
      !DebugCondition(event, L"conditionStop", kEmptyStopCondition, kWrongStopCondition)) {
    return;
  }
  if (const QDWString name = event.Value(L"timeTable"); !name.IsEmpty()) {
    const XmlNode* const table = FindTimeTable(*time_tables_.Root(), name);
    if (!table) return Warn(event, kNoTimeTable);
    if (LacksADay(*time_tables_.Root(), *table)) {
      Warn(event, kWrongSetting, QDLoadString(64870_text));
    }
  }
  for (const QDWString& fault : ArgumentFaults(event)) Warn(event, kWrongArgument, fault);
  DebugActions(event);
}

void QDEventDebugger::DebugParking() const {
  if (const XmlNode* error = parking_.Node(L"events/eventError")) {
    DebugRange(*error, L"delayToActivate", 0, kLongestErrorDelay, 34053_text);
  }
  if (const XmlNode* stay = parking_.Node(L"events/eventTime")) {
    DebugRange(*stay, L"time", kShortestStay, kLongestStay,
               stay->Node(L"time") ? 34054_text : 34055_text);
  }
  const XmlNode* const counters = parking_.Node(L"counters");
  for (const XmlNode* counter : ChildrenOf(counters)) {
    const int missing = static_cast<int>(MissingDevices(*counter).size());
    if (missing > 0) {
      Warn(*counter, kWrongSetting, QDFormat(QDLoadString(64840_text).Text(), missing));
    }
    DebugCounters(counters, counter->Value(L"name"), *counter, L"counterSensors");
  }
  for (const wchar_t* signs : {L"displays", L"ilvanes"}) {
    for (const XmlNode* sign : ChildrenAt(parking_.Root(), signs)) {
      const LockedDriver device{sign->Value(L"id")};
      if (device) DebugCounters(counters, device->Name(), *sign, L"counters");
    }
  }
}
