#include "administration/device_system_dialog.h"

#include <algorithm>
#include <ranges>

#include "administration/device_tree.h"
#include "deviceconfig/dialog_table.h"
#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum {
  kParentBox = 6000,
  kParents,
  kAddParent,
  kModifyParent,
  kRemoveParents,
  kChildBox,
  kChildren,
  kAddChild,
  kModifyChild,
  kRemoveChildren,
};

constexpr ListColumn kColumns[] = {{Text(355)}, {Text(544), 190}};
constexpr Traits kDrivers{.sorted = true, .multiple = true, .columns = kColumns, .columnCount = 2};
constexpr Control kControls[] = {
    {kParentBox, kGroupBox, Text(33938)},
    {kParents, kList, {}, kDrivers},
    {kAddParent, kImageButton, Text(378), {.image = 92}},
    {kModifyParent, kImageButton, Text(379), {.image = 93}},
    {kRemoveParents, kImageButton, Text(380), {.image = 94}},
    {kChildBox, kGroupBox},
    {kChildren, {&Make<QDListCtrl>}, {}, kDrivers},
    {kAddChild, kImageButton, Text(378), {.image = 92}},
    {kModifyChild, kImageButton, Text(379), {.image = 93}},
    {kRemoveChildren, kImageButton, Text(380), {.image = 94}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{740, 320}, kSizingFrame, kControls, Text(223)};

constexpr ListButtons kParentButtons{kParents, kAddParent, kModifyParent, kRemoveParents};
constexpr ListButtons kChildButtons{kChildren, kAddChild, kModifyChild, kRemoveChildren};

void SelectAlone(CListCtrl& list, int row) {
  for (int other = -1; (other = list.GetNextSelected(other)) >= 0;) list.Select(other, false);
  list.Select(row);
  list.SetFocusedRow(row);
  list.EnsureVisible(row);
}

}  // namespace

QDDlgDeviceSystemCfg::QDDlgDeviceSystemCfg(CWnd* parent, XmlNode* root, const wchar_t* selected)
    : KeepsChanges(kDialog, parent), root_(root), selected_(selected) {
  using Self = QDDlgDeviceSystemCfg;
  BindKeys(kParentButtons);
  BindKeys(kChildButtons);
  OnClick(kAddParent, &Self::OnAddParent);
  OnClick(kModifyParent, &Self::OnModifyParent);
  OnClick(kRemoveParents, &Self::OnRemoveParents);
  OnClick(kAddChild, &Self::OnAddChild);
  OnClick(kModifyChild, &Self::OnModifyChild);
  OnClick(kRemoveChildren, &Self::OnRemoveChildren);
  OnItem(kParents, &Self::FillChildList);
  OnItem(kChildren, &Self::UpdateChildButtons);
  On(Event::kDrag, kChildren, &Self::OnDragChildren);
}

bool QDDlgDeviceSystemCfg::OnInitDialog() {
  const CImageList pictures = DevicePictures();
  List(kParents).SetImageList(pictures);
  List(kChildren).SetImageList(pictures);
  Arrange(*this,
          Column{Row{ListInBox(kParentBox, kParentButtons), ListInBox(kChildBox, kChildButtons)},
                 OkCancel()});
  FillParentList(nullptr);
  if (!selected_.IsEmpty()) Select(selected_);
  return true;
}

XmlNode* QDDlgDeviceSystemCfg::SelectedParent() const { return OnlySelected(List(kParents)); }

void QDDlgDeviceSystemCfg::FillParentList(const XmlNode* changed) {
  CListCtrl& list = List(kParents);
  int selected = std::max(list.GetNextSelected(), 0);
  list.DeleteAllItems();
  for (const XmlNode* driver : ChildrenAt(root_, L"CommSystem", L"Device")) {
    AddDriverRow(list, driver);
  }
  if (list.GetItemCount() == 0) return FillChildList();
  const int row = list.FindItemData(reinterpret_cast<LPARAM>(changed));
  if (changed && row >= 0) selected = row;
  SelectAlone(list, std::min(selected, list.GetItemCount() - 1));
}

void QDDlgDeviceSystemCfg::FillChildList() {
  const XmlNode* parent = SelectedParent();
  const bool takes_devices = parent && !ChildTypesOf(*parent).empty();
  CListCtrl& list = List(kChildren);
  list.DeleteAllItems();
  for (const XmlNode* device : ChildrenAt(parent, L"ChildDevices")) AddDriverRow(list, device);
  list.EnableWindow(takes_devices);
  EnableDlgItem(kChildBox, parent != nullptr);
  const QDWString title = QDLoadString(takes_devices ? 33939_text : 33949_text);
  SetDlgItemText(kChildBox, parent ? QDFormat(title, parent->Value(L"Name").Text()) : QDWString());
  EnableButtons(kParentButtons);
  UpdateChildButtons();
}

void QDDlgDeviceSystemCfg::UpdateChildButtons() {
  EnableButtons(kChildButtons, List(kChildren).IsWindowEnabled());
}

void QDDlgDeviceSystemCfg::Select(const wchar_t* id) {
  for (int row = 0; row < List(kParents).GetItemCount(); ++row) {
    const XmlNode* parent = NodeOfRow(List(kParents), row);
    const XmlNode* child = parent->NodeV(L"ChildDevices/ChildDevice?Id=%s?", id);
    if (!child && parent->Value(L"Id") != id) continue;
    SelectAlone(List(kParents), row);
    if (child) {
      SelectAlone(List(kChildren), List(kChildren).FindItemData(reinterpret_cast<LPARAM>(child)));
    }
    return;
  }
}

void QDDlgDeviceSystemCfg::ParentsChanged(const XmlNode* changed) {
  modified_ = true;
  FillParentList(changed);
}

void QDDlgDeviceSystemCfg::OnAddParent() {
  if (const XmlNode* added = AddParentDriver(this, root_)) ParentsChanged(added);
}

void QDDlgDeviceSystemCfg::OnModifyParent() {
  XmlNode* parent = SelectedParent();
  if (!EditParentDriver(this, parent, root_)) return;
  confirmed_lines_.insert(parent->Value(L"Id"));
  ParentsChanged(parent);
}

bool QDDlgDeviceSystemCfg::AskToRemove(int list, const QDWString& rest) {
  constexpr size_t kMostNames = 15;  // a message has no scroll bar
  const auto nodes = SelectedNodes(List(list));
  QDWString question = QDLoadString(374);
  question += L"\n";
  for (const XmlNode* node : nodes | std::views::take(kMostNames)) {
    question += L"\n";
    question += node->Value(L"Name");
  }
  if (nodes.size() > kMostNames) question += L"\n...";
  return Confirm(this, question += rest);
}

void QDDlgDeviceSystemCfg::OnRemoveParents() {
  if (!AskToRemove(kParents, QDFormat(L"\n\n%s", QDLoadString(33950).Text()))) return;
  for (XmlNode* driver : SelectedNodes(List(kParents))) RemoveParentDriver(driver, root_);
  ParentsChanged(nullptr);
}

void QDDlgDeviceSystemCfg::ChildrenChanged(const XmlNode* changed) {
  modified_ = true;
  FillChildList();
  const int row = List(kChildren).FindItemData(reinterpret_cast<LPARAM>(changed));
  if (row >= 0) SelectAlone(List(kChildren), row);
  List(kChildren).SetFocus();
}

void QDDlgDeviceSystemCfg::OnAddChild() {
  const XmlNode* device = AddChildDriver(this, SelectedParent(), root_);
  device ? ChildrenChanged(device) : List(kChildren).SetFocus();
}

void QDDlgDeviceSystemCfg::OnModifyChild() {
  XmlNode* device = OnlySelected(List(kChildren));
  const bool changed = EditChildDriver(this, device, SelectedParent(), root_);
  changed ? ChildrenChanged(device) : List(kChildren).SetFocus();
}

void QDDlgDeviceSystemCfg::OnRemoveChildren() {
  if (!AskToRemove(kChildren, {})) return;
  for (XmlNode* device : SelectedNodes(List(kChildren))) {
    RemoveChildDriver(device, SelectedParent(), root_);
  }
  ChildrenChanged(nullptr);
}

void QDDlgDeviceSystemCfg::OnDragChildren() {
  XmlNode* source = SelectedParent();
  const std::vector<XmlNode*> devices = SelectedNodes(List(kChildren));
  if (!source || devices.empty()) return;
  CListCtrl& parents = List(kParents);
  const auto hover = [this, &parents, source, devices](POINT screen) {
    const bool inside = parents.GetWindowRect().Contains(screen);
    const int row = inside ? parents.HitTest(parents.ScreenToClient(screen)) : -1;
    drop_target_ = NodeOfRow(parents, row);
    const bool takes =
        drop_target_ && drop_target_ != source && CanMoveDevices(devices, *drop_target_);
    parents.SelectDropTarget(takes ? row : -1);
    return takes;
  };
  const auto drop = [this, source, devices](bool) {
    const auto has_settings = [this](XmlNode* device) {
      return !NeedsSettings(*device, *drop_target_) ||
             EditChildDriver(this, device, drop_target_, root_);
    };
    if (!std::ranges::all_of(devices, has_settings)) return;
    MoveDevices(devices, *source, *drop_target_);
    ChildrenChanged(nullptr);
  };
  BeginDrag({.picture = Item<QDListCtrl>(kChildren).CreateDragImageEx(),
             .hover = hover,
             .drop = drop,
             .unmark = [&parents] { parents.SelectDropTarget(-1); }});
}
