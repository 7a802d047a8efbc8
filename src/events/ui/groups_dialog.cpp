#include "events/ui/groups_dialog.h"

#include "events/ui/select_dialog.h"
#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"

namespace {

using namespace ui;

enum {
  kName = 5090,
  kNameBox = 5091,
  kGroups = 5600,
  kGroupsBox = 5601,
  kAdd = 5602,
  kModify = 5603,
  kDelete = 5604,
  kEventsBox = 5606,
  kEvents = 5608,
  kAddEvents = 5610,
  kRemoveEvents = 5611,
};

constexpr Control kControls[] = {
    {kGroupsBox, kGroupBox, Text(382)},
    ListOf(kGroups, kNameColumn),
    AddButton(kAdd, 1355),
    ModifyButton(kModify, 1356),
    DeleteButton(kDelete, 1357),
    {kEventsBox, kGroupBox},
    ListOf(kEvents, kNameColumn),
    AddButton(kAddEvents, 1367),
    DeleteButton(kRemoveEvents, 1369),
    kOkButton,
    kCancelButton,
};
constexpr Template kDialog{{500, 240}, kSizingFrame, kControls, Text(32787)};

constexpr Control kNameControls[] = {
    {kNameBox, kGroupBox, Text(355)},
    {kName, kEdit, {}, {.limit = 64}},
    kOkButton,
    kCancelButton,
};
constexpr Template kNameDialog{{220, 70}, kFixedFrame, kNameControls};

QDWString About(int text, const XmlNode& group) {
  return QDFormat(QDLoadString(text).Text(), group.Value(L"name"));
}

}  // namespace

QDEDlgEventGroupsCfg::QDEDlgEventGroupsCfg(CWnd* parent, XmlDocument* events)
    : KeepsChanges(kDialog, parent),
      groups_(NodeOrNew(*events->Root(), L"eventsGroups")),
      events_(NodeOrNew(*events->Root(), L"events")) {
  using Self = QDEDlgEventGroupsCfg;
  BindList(kGroups, groups_list_, {kAdd, &Self::OnAdd}, {kModify, &Self::OnModify},
           {kDelete, &Self::OnDelete});
  BindList(kEvents, events_list_, {kAddEvents, &Self::OnAddEvent}, {},
           {kRemoveEvents, &Self::OnDeleteEvent});
  OnItem(kGroups, &Self::UpdateEventList);
}

bool QDEDlgEventGroupsCfg::OnInitDialog() {
  UpdateList();
  ArrangeAtLeast(
      Column{Row{Box(kGroupsBox, {Put(kGroups), Row{Put(kAdd), Put(kModify), Put(kDelete)}}),
                 Box(kEventsBox, {Put(kEvents), Row{Put(kAddEvents), Put(kRemoveEvents)}})},
             OkCancel()});
  return true;
}

const XmlNode* QDEDlgEventGroupsCfg::SelectedGroup() const {
  const ElementList::Row* row = groups_list_.OnlySelected();
  return row ? row->element : nullptr;
}

void QDEDlgEventGroupsCfg::UpdateList() {
  ElementList::Rows rows;
  for (XmlNode* group : ChildrenAt(&groups_, L"", L"eventsGroup")) {
    rows.push_back({group, {group->Value(L"name")}});
  }
  groups_list_.Show(std::move(rows));
}

void QDEDlgEventGroupsCfg::UpdateEventList() {
  const XmlNode* group = SelectedGroup();
  SetDlgItemText(kEventsBox, group ? About(32783_text, *group) : QDLoadString(32782_text));
  ElementList::Rows rows;
  for (XmlNode* event : ChildrenAt(&events_, L"", L"event")) {
    if (group && IsInGroup(*event, *group)) rows.push_back({event, {event->Value(L"name")}});
  }
  events_list_.Show(std::move(rows));
}

void QDEDlgEventGroupsCfg::UpdateButtons() {
  QDEventEditor::UpdateButtons();
  const size_t events = ChildrenAt(&events_, L"", L"event").size();
  EnableDlgItem(kAddEvents, SelectedGroup() && events_list_.ShownRows().size() < events);
}

bool QDEDlgEventGroupsCfg::Edit(XmlNode& group, const XmlNode& groups) {
  return QDDlgEventNewModifyGroup(this, &group, &groups).DoModal() == IDOK;
}

void QDEDlgEventGroupsCfg::ShowEdited(const XmlNode* group) {
  if (!group) return;
  modified_ = true;
  UpdateList();
}

void QDEDlgEventGroupsCfg::OnAdd() {
  ShowEdited(
      AddElement(groups_, L"eventsGroup", std::bind_front(&QDEDlgEventGroupsCfg::Edit, this)));
}

void QDEDlgEventGroupsCfg::OnModify() {
  ShowEdited(
      ModifyElement(groups_, *SelectedGroup(), std::bind_front(&QDEDlgEventGroupsCfg::Edit, this)));
}

void QDEDlgEventGroupsCfg::OnDelete() {
  if (RemoveSelected(groups_list_, groups_, 32788_text)) UpdateList();
}

void QDEDlgEventGroupsCfg::OnAddEvent() {
  const XmlNode* group = SelectedGroup();
  if (!group) return;
  std::vector<XmlNode*> others = ChildrenAt(&events_, L"", L"event");
  std::erase_if(others, [group](const XmlNode* event) { return IsInGroup(*event, *group); });
  std::list<QDWString> names;
  for (const XmlNode* event : others) names.push_back(event->Value(L"name"));
  if (QDDlgSelect(this, names, QDDlgSelect::kEvents).DoModal() != IDOK) return;
  for (XmlNode* event : others) {
    if (std::ranges::count(names, event->Value(L"name"))) AddToGroup(*event, *group);
  }
  modified_ = true;
  UpdateEventList();
}

void QDEDlgEventGroupsCfg::OnDeleteEvent() {
  const XmlNode& group = *SelectedGroup();
  if (!Confirm(this, About(32786_text, group))) return;
  for (XmlNode* event : events_list_.SelectedElements()) RemoveFromGroup(*event, group);
  modified_ = true;
  UpdateEventList();
}

QDDlgEventNewModifyGroup::QDDlgEventNewModifyGroup(CWnd* parent, XmlNode* group,
                                                   const XmlNode* groups)
    : QDEventEditor(kNameDialog, parent), group_(*group), groups_(*groups) {}

bool QDDlgEventNewModifyGroup::OnInitDialog() {
  SetTitle(group_, L"name", 32789_text, 32790_text);
  SetDlgItemText(kName, group_.Value(L"name"));
  Arrange(*this, Column{Box(kNameBox, {Put(kName)}), OkCancel()});
  return true;
}

void QDDlgEventNewModifyGroup::OnOK() {
  const XmlNode* namesake = ChildWith(groups_, L"name", GetDlgItemText(kName));
  if (!IsValidName(kName, 32907_text, namesake && namesake != &group_, 32908_text)) return;
  Store(group_, L"name", GetDlgItemText(kName));
  QDEventEditor::OnOK();
}
