#include "events/ui/time_tables_dialog.h"

#include <map>

#include "events/ui/time_table_dialogs.h"
#include "platform/ui/message_box.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/hyperlink.h"

namespace {

using namespace ui;

enum { kTables = 5600, kBox = 5601, kAdd = 5602, kModify = 5603, kDelete = 5604, kLinks = 5718 };

constexpr ListColumn kColumns[] = {{Text(355)}, {Text(544)}};
constexpr Control kControls[] = {
    {kBox, kGroupBox, Text(32773)},
    ListOf(kTables, kColumns),
    AddButton(kAdd, 1359),
    ModifyButton(kModify, 1361),
    DeleteButton(kDelete, 1362),
    kOkButton,
    kCancelButton,
};
constexpr Template kDialog{{280, 220}, kSizingFrame, kControls, Text(32772)};

constexpr Control Link(TimeTableKind kind, int image) {
  return {kLinks + int{kind}, kHyperlink, Text(kTimeTableElements[kind].text), {.image = image}};
}
constexpr Control kWizardControls[] = {
    {kBox, kGroupBox, Text(32776)}, Link(kDayTable, 1389), Link(kWeekTable, 1390),
    Link(kCalendarTable, 1391),     kCancelButton,
};
constexpr Template kWizard{{240, 90}, kFixedFrame, kWizardControls, Text(32775)};

using NewIds = std::map<std::wstring, QDWString>;

// In a week or a calendar: what names one of these ids gets the new one.
void FollowDays(XmlNode& node, const NewIds& days) {
  for (XmlNode* child : node.Childs()) {
    FollowDays(*child, days);
    const auto day = days.find(child->Value().Text());
    if (day != days.end() && child->Tag().View().starts_with(L"day")) child->SetValue(day->second);
  }
}

}  // namespace

QDDlgTimeTableSetup::QDDlgTimeTableSetup(CWnd* parent, XmlDocument* time_tables)
    : KeepsChanges(kDialog, parent),
      tables_(*time_tables->Root()),
      list_(ElementList::kByHeader, kTimeTablePictures) {
  using Self = QDDlgTimeTableSetup;
  BindList(kTables, list_, {kAdd, &Self::OnAdd}, {kModify, &Self::OnModify},
           {kDelete, &Self::OnDelete});
  BindClipboard(kTables, list_, L"eventsTimeTableClipboard",
                [this](const XmlNode& pasted) { PasteFromClipboard(pasted); });
}

bool QDDlgTimeTableSetup::OnInitDialog() {
  UpdateList();
  ArrangeAtLeast(
      Column{Box(kBox, {Put(kTables), Row{Put(kAdd), Put(kModify), Put(kDelete)}}), OkCancel()});
  return true;
}

void QDDlgTimeTableSetup::UpdateList() {
  ElementList::Rows rows;
  for (int kind = 0; kind < kTimeTableKinds; ++kind) {
    const auto& [group, tag, text] = kTimeTableElements[kind];
    for (XmlNode* table : ChildrenAt(&tables_, group, tag)) {
      rows.push_back({table, {table->Value(L"name"), QDLoadString(text)}, kind});
    }
  }
  list_.Show(std::move(rows));
}

bool QDDlgTimeTableSetup::Edit(int kind, XmlNode& table, XmlNode& group) {
  XmlNode* const days = &Group(kDayTable);
  XmlNode* const weeks = &Group(kWeekTable);
  XmlNode* const calendars = &Group(kCalendarTable);
  switch (kind) {
    case kDayTable:
      return QDDlgTimeTableDaily(this, &table, &group, weeks, calendars).DoModal() == IDOK;
    case kWeekTable:
      return QDDlgTimeTableWeekly(this, &table, &group, days, calendars).DoModal() == IDOK;
    default:
      return QDDlgTimeTableYearly(this, &table, &group, days, weeks).DoModal() == IDOK;
  }
}

void QDDlgTimeTableSetup::ShowEdited(const XmlNode* table) {
  if (!table) return;
  modified_ = true;
  UpdateList();
}

void QDDlgTimeTableSetup::OnAdd() {
  QDDlgTimeTableWizzard wizard(this);
  if (wizard.DoModal() != IDOK) return;
  const TimeTableKind kind = wizard.Kind();
  ShowEdited(
      AddElement(Group(kind), kTimeTableElements[kind].tag, [&](XmlNode& table, XmlNode& group) {
        if (kind == kDayTable) table.SetValue(L"color", L"FFFFFF");
        return Edit(kind, table, group);
      }));
}

void QDDlgTimeTableSetup::OnModify() {
  const ElementList::Row& row = *list_.OnlySelected();
  const int kind = row.image;
  ShowEdited(ModifyElement(Group(kind), *row.element, [&](XmlNode& table, XmlNode& group) {
    return Edit(kind, table, group);
  }));
}

void QDDlgTimeTableSetup::OnDelete() {
  if (!Confirm(this, 32774_text)) return;
  for (int row = -1; (row = list_.GetNextSelected(row)) >= 0;) {
    const ElementList::Row& table = list_.ShownRows()[row];
    Group(table.image).RemoveChild(table.element);
  }
  modified_ = true;
  UpdateList();
}

// Pasted weeks and calendars keep the days that they name. Where such a day is missing here, as
// after copying from another installation, its pasted copy takes its place.
void QDDlgTimeTableSetup::PasteFromClipboard(const XmlNode& pasted) {
  std::vector<QDWString> names = list_.Names();
  NewIds foreign_days;
  std::vector<XmlNode*> copies;
  for (const XmlNode* table : pasted.Childs()) {
    for (int kind = 0; kind < kTimeTableKinds; ++kind) {
      if (table->Tag() != kTimeTableElements[kind].tag || table->Value(L"name").IsEmpty()) continue;
      copies.push_back(&PasteElement(Group(kind), *table, names));
      const QDWString id = table->Value(L"id");
      if (kind == kDayTable && !id.IsEmpty() && !ChildWith(Group(kind), L"id", id)) {
        foreign_days[id.Text()] = copies.back()->Value(L"id");
      }
    }
  }
  for (XmlNode* copy : copies) FollowDays(*copy, foreign_days);
  UpdateList();
}

QDDlgTimeTableWizzard::QDDlgTimeTableWizzard(CWnd* parent) : CDialog(kWizard, parent) {
  OnClick(Run(kLinks, kTimeTableKinds), &QDDlgTimeTableWizzard::OnLink);
}

bool QDDlgTimeTableWizzard::OnInitDialog() {
  Arrange(*this,
          Column{Box(kBox, {Row{Put(kLinks), Put(kLinks + 1), Put(kLinks + 2)}}), OkCancel()});
  return true;
}

void QDDlgTimeTableWizzard::OnLink(int id) {
  kind_ = TimeTableKind(id - kLinks);
  EndDialog(IDOK);
}
