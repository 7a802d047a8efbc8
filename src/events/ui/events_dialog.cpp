#include "events/ui/events_dialog.h"

#include "events/ui/event_dialog.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"

namespace {

using namespace ui;

enum { kEvents = 5600, kBox = 5601, kAdd = 5602, kModify = 5603, kDelete = 5604 };

constexpr ListColumn kColumns[] = {{Text(355)}, {Text(32829)}, {Text(32799)}, {Text(32800)}};
constexpr Control kControls[] = {
    {kBox, kGroupBox, Text(32782)},
    ListOf(kEvents, kColumns),
    AddButton(kAdd, 1352),
    ModifyButton(kModify, 1353),
    DeleteButton(kDelete, 1354),
    kOkButton,
    kCancelButton,
};
constexpr Template kDialog{{600, 320}, kSizingFrame, kControls, Text(32791)};

QDWString YesOrNo(const XmlNode& event, const wchar_t* tag) {
  return QDLoadString(IsTrue(event, tag) ? 711_text : 712_text);
}

}  // namespace

QDEDlgEventsCfg::QDEDlgEventsCfg(CWnd* parent, XmlDocument* events, const XmlDocument* time_tables)
    : KeepsChanges(kDialog, parent),
      groups_(NodeOrNew(*events->Root(), L"eventsGroups")),
      events_(NodeOrNew(*events->Root(), L"events")),
      time_tables_(*time_tables->Root()),
      list_(ElementList::kByHeader, kEventPicture, {0, 30, 15, 15}) {
  using Self = QDEDlgEventsCfg;
  BindList(kEvents, list_, {kAdd, &Self::OnAdd}, {kModify, &Self::OnModify},
           {kDelete, &Self::OnDelete});
  BindClipboard(kEvents, list_, L"eventsClipboard",
                [this](const XmlNode& pasted) { PasteFromClipboard(pasted); });
}

bool QDEDlgEventsCfg::OnInitDialog() {
  UpdateList();
  ArrangeAtLeast(
      Column{Box(kBox, {Put(kEvents), Row{Put(kAdd), Put(kModify), Put(kDelete)}}), OkCancel()});
  return true;
}

void QDEDlgEventsCfg::UpdateList() {
  ElementList::Rows rows;
  for (XmlNode* event : ChildrenAt(&events_, L"", L"event")) {
    const XmlNode* table = FindTimeTable(time_tables_, event->Value(L"timeTable"));
    rows.push_back(
        {event,
         {event->Value(L"name"), table ? table->Value(L"name") : QDLoadString(32830_text),
          YesOrNo(*event, L"notify"), YesOrNo(*event, L"record")}});
  }
  list_.Show(std::move(rows));
}

bool QDEDlgEventsCfg::Edit(XmlNode& event, const XmlNode& events) {
  return QDEDlgEventCfg(this, &event, &events, &groups_, &time_tables_).DoModal() == IDOK;
}

void QDEDlgEventsCfg::ShowEdited(const XmlNode* event) {
  if (!event) return;
  modified_ = true;
  UpdateList();
  list_.SelectElement(event);
}

void QDEDlgEventsCfg::OnAdd() {
  ShowEdited(AddElement(events_, L"event", std::bind_front(&QDEDlgEventsCfg::Edit, this)));
}

void QDEDlgEventsCfg::OnModify() {
  ShowEdited(ModifyElement(events_, *list_.OnlySelected()->element,
                           std::bind_front(&QDEDlgEventsCfg::Edit, this)));
}

void QDEDlgEventsCfg::OnDelete() {
  const int first = list_.GetNextSelected();
  if (!RemoveSelected(list_, events_, 32792_text)) return;
  UpdateList();
  list_.SelectRow(std::min(first, list_.GetItemCount() - 1));
}

void QDEDlgEventsCfg::PasteFromClipboard(const XmlNode& pasted) {
  std::vector<QDWString> names = list_.Names();
  for (const XmlNode* event : ChildrenAt(&pasted, L"", L"event")) {
    if (!event->Value(L"name").IsEmpty()) PasteElement(events_, *event, names);
  }
  UpdateList();
}
