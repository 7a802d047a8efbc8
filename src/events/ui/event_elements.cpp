#include "events/ui/event_elements.h"

#include "tools/format.h"
#include "tools/guid.h"
#include "tools/identifiers.h"

namespace {

XmlNode* EditAt(XmlNode& group, XmlNode& copy, std::ptrdiff_t place, const ElementEditor& edit) {
  if (!edit(**std::next(copy.ChildsBegin(), place), copy)) return nullptr;
  group = copy;
  return *std::next(group.ChildsBegin(), place);
}

}  // namespace

const ActionElement* KindOfAction(const XmlNode& action) {
  for (const ActionElement& kind : kActionElements) {
    if (action.Tag() == kind.tag) return &kind;
  }
  return nullptr;
}

const XmlNode* FindTimeTable(const XmlNode& tables, const QDWString& id_or_name) {
  if (id_or_name.IsEmpty()) return nullptr;
  for (const wchar_t* key : {L"id", L"name"}) {
    for (const auto& kind : kTimeTableElements) {
      const XmlNode* group = tables.Node(kind.group);
      if (const XmlNode* table = group ? ChildWith(*group, key, id_or_name) : nullptr) return table;
    }
  }
  return nullptr;
}

const XmlNode* FindDayTable(const XmlNode& days, const QDWString& id_or_name) {
  if (id_or_name.IsEmpty()) return nullptr;
  const XmlNode* day = ChildWith(days, L"id", id_or_name);
  return day ? day : ChildWith(days, L"name", id_or_name);
}

bool IsInGroup(const XmlNode& event, const XmlNode& group) {
  const XmlNode* groups = event.Node(L"eventsGroups");
  return groups && ChildWith(*groups, L"", group.Value(L"id"));
}

void AddToGroup(XmlNode& event, const XmlNode& group) {
  NodeOrNew(event, L"eventsGroups").NewChild(L"eventsGroup")->SetValue(group.Value(L"id"));
}

void RemoveFromGroup(XmlNode& event, const XmlNode& group) {
  XmlNode& groups = NodeOrNew(event, L"eventsGroups");
  for (XmlNode* membership : groups.Childs()) {
    if (membership->Value() == group.Value(L"id")) return groups.RemoveChild(membership);
  }
}

void SetNewId(XmlNode& element) { element.SetValue(L"id", NewGuidText()); }

XmlNode* ModifyElement(XmlNode& group, const XmlNode& element, const ElementEditor& edit) {
  const auto found = std::find(group.ChildsBegin(), group.ChildsEnd(), &element);
  if (found == group.ChildsEnd()) return nullptr;
  XmlDocument copy(group);
  return EditAt(group, *copy.Root(), std::distance(group.ChildsBegin(), found), edit);
}

XmlNode* AddElement(XmlNode& group, const wchar_t* tag, const ElementEditor& edit) {
  XmlDocument copy(group);
  SetNewId(*copy.Root()->NewChild(tag));
  return EditAt(group, *copy.Root(), group.Size(), edit);
}

XmlNode& PasteElement(XmlNode& group, const XmlNode& element, std::vector<QDWString>& taken) {
  const QDWString name = FreeName(element.Value(L"name"), [&](const QDWString& each) {
    return std::ranges::any_of(taken, [&](auto& other) { return CompareNoCase(each, other) == 0; });
  });
  taken.push_back(name);
  XmlNode& pasted = AppendCopy(group, element);
  SetNewId(pasted);
  pasted.SetValue(L"name", name);
  return pasted;
}
