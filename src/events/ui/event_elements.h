#pragma once

#include <functional>

#include "events/event_actions.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"

// What the dialogs and the checker know of the documents of events and of time tables:
//
//   main       eventsGroups (eventsGroup...: id, name), events (event...)
//   event      id, name, condition and its other settings; eventsGroups (the ids of its groups),
//              arguments; actions and clientActions, each with an element for every moment
//   main       days (day...), weeks (week...), calendars (calendar...), each with id and name

struct NamedElement {
  const wchar_t* tag;
  int text;
};

// Who carries an action out: the program, or its viewers.
enum ActionSide { kServerActions, kClientActions, kActionSides };
constexpr NamedElement kSideElements[kActionSides] = {{L"actions", 34106_text},
                                                      {L"clientActions", 34107_text}};
constexpr NamedElement kMomentElements[kEventMoments] = {{L"activate", 32831_text},
                                                         {L"while", 32832_text},
                                                         {L"deactivate", 32833_text},
                                                         {L"acknowledge", 32834_text}};

// The kinds of action, as bits of a mask.
enum ActionKind : unsigned {
  kForceAction = 1,
  kShellExecuteAction = 2,
  kScreenAction = 4,
  kReportAction = 8,
  kDeviceAction = 16,
  kBeepAction = 32,
  kMailAction = 64,
};
struct ActionElement {
  ActionKind kind;
  const wchar_t* tag;
  int text;
};
constexpr ActionElement kActionElements[] = {
    {kForceAction, L"force", 32850_text},   {kShellExecuteAction, L"shellExecute", 32851_text},
    {kScreenAction, L"screen", 767_text},   {kReportAction, L"report", 32401_text},
    {kDeviceAction, L"device", 34112_text}, {kBeepAction, L"beep", 34111_text},
    {kMailAction, L"mail", 34141_text},
};
// Null for an element that is no action.
const ActionElement* KindOfAction(const XmlNode& action);

// In the order of their pictures in the strip.
enum TimeTableKind { kDayTable, kWeekTable, kCalendarTable, kTimeTableKinds };
constexpr int kTimeTablePictures = 1376;
constexpr struct {
  const wchar_t* group;
  const wchar_t* tag;
  int text;
} kTimeTableElements[kTimeTableKinds] = {{L"days", L"day", 32696_text},
                                         {L"weeks", L"week", 32697_text},
                                         {L"calendars", L"calendar", 32771_text}};

// The table that a text names: by id, else by name; null when there is none. `tables` is the root
// of their document.
const XmlNode* FindTimeTable(const XmlNode& tables, const QDWString& id_or_name);
// The table of a day that a text names, among the children of "days".
const XmlNode* FindDayTable(const XmlNode& days, const QDWString& id_or_name);

bool IsInGroup(const XmlNode& event, const XmlNode& group);
void AddToGroup(XmlNode& event, const XmlNode& group);
// Of an event that names the group twice, the first goes.
void RemoveFromGroup(XmlNode& event, const XmlNode& group);

void SetNewId(XmlNode& element);

// Both run `edit` on a copy of the group, and keep that copy when it answers true: every pointer
// into the group is then void, and the element is returned at its new address. Else null.
using ElementEditor = std::function<bool(XmlNode& element, XmlNode& group)>;
XmlNode* ModifyElement(XmlNode& group, const XmlNode& element, const ElementEditor& edit);
// The element is a new last one, with a new id.
XmlNode* AddElement(XmlNode& group, const wchar_t* tag, const ElementEditor& edit);

// Appends a copy with a new id. It keeps its name unless that is taken, in any case; it then gets
// the first free one of "name_1", "name_2"... Its name is added to those taken.
XmlNode& PasteElement(XmlNode& group, const XmlNode& element, std::vector<QDWString>& taken);
