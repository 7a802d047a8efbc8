#include "administration/security/security_tabs.h"
#include "administration/security/user_dialogs.h"
#include "platform/ui/menu.h"
#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/xml_clipboard.h"

namespace {

enum { kCopyCommand = 57634, kPasteCommand = 57637 };

}  // namespace

void QDDlgAuthentifiedTab::ListProfilesOf(const XmlNode* user, CListCtrl& list, bool last_first) {
  list.DeleteAllItems();
  std::vector<const XmlNode*> profiles = ChildrenAt(user, L"Profiles", L"Profile");
  if (last_first) std::ranges::reverse(profiles);
  for (const XmlNode* profile : profiles) {
    const QDWString name = profile->Value(L"Name");
    if (!name.IsEmpty()) AddRow(list, profile, 0, {name});
  }
}

bool QDDlgAuthentifiedTab::GrantProfiles(XmlNode& user, bool unauthenticated) {
  QDDlgAuthentifiedUserAddProfile picker(this, &user, Root().Node(kProfilesPath), unauthenticated);
  if (picker.DoModal() != IDOK) return false;
  MarkChanged();
  return true;
}

bool QDDlgAuthentifiedTab::WithdrawProfiles(XmlNode& user, const QDWString& whose,
                                            const CListCtrl& list) {
  if (!Confirm(this, QDFormat(QDLoadString(909), whose.Text()))) return false;
  for (XmlNode* profile : SelectedNodes(list)) user.Node(L"Profiles")->RemoveChild(profile);
  MarkChanged();
  return true;
}

QDAuthentifiedListTab::QDAuthentifiedListTab(const ui::Template& table, CWnd* parent,
                                             XmlDocument* security, const Elements& elements)
    : QDDlgAuthentifiedTab(table, parent, security), elements_(elements) {
  using Self = QDAuthentifiedListTab;
  const ListButtons& buttons = elements.buttons;
  BindKeys(buttons);
  OnClick(buttons.add, &Self::Add);
  OnClick(buttons.modify, &Self::Change);
  OnClick(buttons.remove, &Self::Remove);
  OnClick(kCopyCommand, &Self::Copy);
  OnClick(kPasteCommand, &Self::Paste);
  OnItem(buttons.list, &Self::OnSelection);
  On(ui::Event::kRightClick, buttons.list, &Self::OnListMenu);
}

void QDAuthentifiedListTab::Fill() {
  CListCtrl& list = List(elements_.buttons.list);
  list.DeleteAllItems();
  for (const XmlNode* element : ChildrenAt(&Root(), elements_.path, elements_.tag)) {
    if (!element->Value(L"Name").IsEmpty()) AddRowOf(*element);
  }
  list.GetItemCount() > 0 ? list.Select(0) : OnSelection();
}

void QDAuthentifiedListTab::OnSelection() {
  EnableButtons(elements_.buttons);
  ShowSelected();
}

void QDAuthentifiedListTab::Changed() {
  MarkChanged();
  Fill();
}

void QDAuthentifiedListTab::Add() {
  XmlDocument added;
  added.Create(elements_.tag);
  if (!Edit(*added.Root())) return;
  AppendCopy(NodeOrNew(Root(), elements_.path), *added.Root());
  Changed();
}

void QDAuthentifiedListTab::Change() {
  if (Edit(*Selected())) Changed();
}

void QDAuthentifiedListTab::Remove() {
  if (!Confirm(this, elements_.removal_question)) return;
  for (XmlNode* element : SelectedNodes(List(elements_.buttons.list))) {
    BeforeRemoval(*element);
    Root().Node(elements_.path)->RemoveChild(element);
  }
  Changed();
}

void QDAuthentifiedListTab::Copy() {
  XmlDocument copies;
  copies.Create(elements_.clipboard_tag);
  for (const XmlNode* element : SelectedNodes(List(elements_.buttons.list))) {
    if (!PrepareCopy(AppendCopy(*copies.Root(), *element))) return;
  }
  if (copies.Root()->Size() > 0) PutXmlToClipboard(*copies.Root());
}

void QDAuthentifiedListTab::Paste() {
  XmlDocument pasted;
  if (!GetXmlFromClipboard(elements_.clipboard_tag, pasted) || pasted.Root()->Size() == 0) return;
  XmlNode& all = NodeOrNew(Root(), elements_.path);
  const auto taken = [&](const QDWString& name) {
    return IsReserved(name) ||
           std::ranges::any_of(ChildrenAt(&all, L""), [&](const XmlNode* other) {
             return CompareNoCase(other->Value(L"Name"), name) == 0;
           });
  };
  for (XmlNode* element : ChildrenAt(pasted.Root(), L"", elements_.tag)) {
    const QDWString name = element->Value(L"Name");
    if (name.IsEmpty()) continue;
    element->SetValue(L"Name", FreeName(name, taken));
    AppendCopy(all, *element);
  }
  Changed();
}

bool QDAuthentifiedListTab::OnListKey(int list, int key) {
  if (list != elements_.buttons.list || !ui::IsKeyDown(VK_CONTROL)) return false;
  if (key == 'C') Copy();
  if (key == 'V') Paste();
  return key == 'C' || key == 'V';
}

void QDAuthentifiedListTab::OnListMenu(const ui::Notice& notice) {
  CMenu menu;
  if (List(elements_.buttons.list).GetSelectedCount() > 0) {
    menu.AppendMenu(kCopyCommand, QDLoadString(732) += L"\tCtrl+C");
  }
  if (XmlDocument pasted; GetXmlFromClipboard(elements_.clipboard_tag, pasted)) {
    menu.AppendMenu(kPasteCommand, QDLoadString(742) += L"\tCtrl+V");
  }
  if (menu.GetMenuItemCount() > 0) menu.TrackPopupMenu(notice.point, this);
}
