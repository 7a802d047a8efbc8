#include "administration/groups_dialog.h"

#include <algorithm>
#include <set>

#include "driversupport/driver.h"
#include "platform/ui/menu.h"
#include "platform/ui/message_box.h"
#include "system/device_nodes.h"
#include "tools/format.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum {
  kAddGroupCommand = 1604,
  kRemoveGroupCommand,
  kAddDevices = 5006,
  kAddGroup,
  kGroupsBox = 5012,
  kRemoveDevices,
  kDevicesBox,
  kDevices,
  kChoiceBox,
  kRemoveGroup,
  kGroups,
};

constexpr ListColumn kName[] = {{Text(355)}};
constexpr Traits kDeviceList{.sorted = true, .multiple = true, .columns = kName, .columnCount = 1};
constexpr Control kOk{IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}};
constexpr Control kCancel{IDCANCEL, kImageButton, Text(312), {.image = 72}};

constexpr Control kControls[] = {
    {kGroupsBox, kGroupBox, Text(382)},
    {kGroups, kTree, {}, {.sorted = true, .editLabels = true}},
    {kAddGroup, kImageButton, Text(384), {.image = 114}},
    {kRemoveGroup, kImageButton, Text(385), {.image = 89}},
    {kDevicesBox, kGroupBox, Text(383)},
    {kDevices, {&Make<QDListCtrl>}, {}, kDeviceList},
    {kAddDevices, kImageButton, Text(386), {.image = 87}},
    {kRemoveDevices, kImageButton, Text(387), {.image = 88}},
    kOk,
    kCancel,
};
constexpr Template kEditor{{480, 270}, kSizingFrame, kControls, Text(381)};
constexpr ListButtons kDeviceButtons{kDevices, kAddDevices, 0, kRemoveDevices};

constexpr Control kChoiceControls[] = {
    {kChoiceBox, kGroupBox, Text(383)}, {kDevices, kList, {}, kDeviceList}, kOk, kCancel};
constexpr Template kChoice{{230, 230}, kSizingFrame, kChoiceControls};

constexpr int kDeepest = 20;  // levels below the root at which a new group may lie
constexpr int kLongestName = 249;

QDWString NameOf(const XmlNode& group) { return group.Value(L"Id", L"/"); }

std::set<QDWString> DevicesIn(const XmlNode& group) {
  std::set<QDWString> ids;
  for (const XmlNode* device : ChildrenAt(&group, L"Devices", L"Device")) {
    ids.insert(device->Value(L"Id"));
  }
  return ids;
}

std::set<QDWString> DevicesBelow(const XmlNode& group) {
  std::set<QDWString> ids = DevicesIn(group);
  for (const XmlNode* inner : ChildrenAt(&group, L"Groups", L"Group")) {
    ids.merge(DevicesBelow(*inner));
  }
  return ids;
}

void AppendDevice(XmlNode& group, const wchar_t* id) {
  NodeOrNew(group, L"Devices").NewChild(L"Device")->SetValue(L"Id", id);
}

}  // namespace

CDlgDefineGroups::CDlgDefineGroups(CWnd* parent, XmlNode* groups, const XmlNode* comm_system)
    : KeepsChanges(kEditor, parent), groups_(groups), comm_system_(comm_system) {
  using Self = CDlgDefineGroups;
  for (const XmlNode* device : AllDriverNodes(comm_system)) {
    if (device->Node(L"Id")) devices_.emplace(device->Value(L"Id"), device);
  }
  for (const int id : {kAddGroup, kAddGroupCommand}) OnClick(id, &Self::AddGroup);
  for (const int id : {kRemoveGroup, kRemoveGroupCommand}) OnClick(id, &Self::RemoveGroup);
  OnClick(kAddDevices, &Self::AddDevices);
  OnClick(kRemoveDevices, &Self::RemoveDevices);
  BindKeys(kDeviceButtons);
  OnItem(kDevices, &Self::UpdateButtons);
  OnSelect(kGroups, &Self::FillDeviceList);
  On(Event::kEdit, kGroups,
     [this](const Notice& notice) { return GroupOf(notice.node) == groups_; });
  On(Event::kEdited, kGroups, &Self::RenameGroup);
  On(Event::kKey, kGroups, &Self::OnTreeKey);
  On(Event::kRightClick, kGroups, &Self::OnTreeMenu);
  On(Event::kDrag, kGroups, &Self::OnDragGroup);
  On(Event::kDrag, kDevices, &Self::OnDragDevices);
}

bool CDlgDefineGroups::OnInitDialog() {
  Tree().SetImageList(Pictures({103, 104}));
  List(kDevices).SetImageList(DevicePictures());
  Arrange(*this, Column{Row{ListInBox(kGroupsBox, {kGroups, kAddGroup, 0, kRemoveGroup}),
                            ListInBox(kDevicesBox, kDeviceButtons)},
                        OkCancel()});
  FillGroupTree();
  return true;
}

CTreeCtrl& CDlgDefineGroups::Tree() const { return Item<CTreeCtrl>(kGroups); }

XmlNode* CDlgDefineGroups::GroupOf(HTREEITEM item) const {
  return reinterpret_cast<XmlNode*>(Tree().GetItemData(item));
}

XmlNode* CDlgDefineGroups::Current() const { return GroupOf(Tree().GetSelectedItem()); }

void CDlgDefineGroups::FillGroupTree() {
  const HTREEITEM root = InsertGroupItem(groups_, nullptr);
  Tree().Expand(root);
  Tree().SelectItem(root);
}

HTREEITEM CDlgDefineGroups::InsertGroupItem(XmlNode* group, HTREEITEM parent) {
  const QDWString name = parent ? group->Value(L"Id") : QDWString(L"/");
  const HTREEITEM item = Tree().InsertItem(name, parent, 0, 1, reinterpret_cast<LPARAM>(group));
  for (XmlNode* inner : ChildrenAt(group, L"Groups", L"Group")) InsertGroupItem(inner, item);
  return item;
}

void CDlgDefineGroups::FillDeviceList() {
  const XmlNode* group = Current();
  CListCtrl& list = List(kDevices);
  list.DeleteAllItems();
  SetDlgItemText(kDevicesBox,
                 group ? QDFormat(QDLoadString(193), NameOf(*group).Text()) : QDLoadString(383));
  for (const XmlNode* entry : ChildrenAt(group, L"Devices", L"Device")) {
    const QDWString id = entry->Value(L"Id");
    const auto device = devices_.find(id);
    const int row = device == devices_.end() ? AddRow(list, entry, -1, {id})
                                             : AddDriverRow(list, device->second, false);
    list.SetItemData(row, reinterpret_cast<LPARAM>(entry));
  }
  UpdateButtons();
}

void CDlgDefineGroups::UpdateButtons() {
  EnableDlgItem(kAddGroup, CanAddGroup());
  EnableDlgItem(kRemoveGroup, CanRemoveGroup());
  EnableButtons(kDeviceButtons, Current() != nullptr);
}

bool CDlgDefineGroups::CanAddGroup() const {
  int ancestors = 0;
  for (HTREEITEM item = Tree().GetSelectedItem(); (item = Tree().GetParentItem(item));) ++ancestors;
  return Current() && ancestors < kDeepest;
}

bool CDlgDefineGroups::CanRemoveGroup() const {
  return Tree().GetParentItem(Tree().GetSelectedItem()) != nullptr;
}

// A copy of the group, under the first name that is free there; it is selected.
HTREEITEM CDlgDefineGroups::AppendGroup(const XmlNode& group, HTREEITEM parent) {
  const std::vector<XmlNode*> siblings = ChildrenAt(GroupOf(parent), L"Groups", L"Group");
  const QDWString name = FreeName(group.Value(L"Id"), [&](const QDWString& each) {
    return std::ranges::any_of(siblings, [&](auto* other) { return other->Value(L"Id") == each; });
  });
  XmlNode& copy = AppendCopy(NodeOrNew(*GroupOf(parent), L"Groups"), group);
  copy.SetValue(L"Id", name);
  modified_ = true;
  const HTREEITEM item = InsertGroupItem(&copy, parent);
  Tree().Expand(parent);
  Tree().SelectItem(item);
  return item;
}

void CDlgDefineGroups::DeleteGroup(HTREEITEM item) {
  XmlNode* group = GroupOf(item);
  XmlNode* parent = GroupOf(Tree().GetParentItem(item));
  const std::set<QDWString> devices = DevicesBelow(*group);
  Tree().DeleteItem(item);
  parent->Node(L"Groups")->RemoveChild(group);
  KeepListed(devices, *parent);
  modified_ = true;
  FillDeviceList();
}

// Formulas, graphs and alarms offer devices by their groups: who has lost the last one joins this.
void CDlgDefineGroups::KeepListed(const std::set<QDWString>& devices, XmlNode& group) {
  const std::set<QDWString> listed = DevicesBelow(*groups_);
  for (const QDWString& id : devices) {
    if (devices_.contains(id) && !listed.contains(id)) AppendDevice(group, id);
  }
}

void CDlgDefineGroups::AddGroup() {
  if (!CanAddGroup()) return;
  XmlDocument group;
  group.Create(L"Group");
  group.Root()->SetValue(L"Id", QDLoadString(391));
  Tree().EditLabel(AppendGroup(*group.Root(), Tree().GetSelectedItem()));
}

void CDlgDefineGroups::RemoveGroup() {
  if (!CanRemoveGroup() || !Confirm(this, 388)) return;
  const HTREEITEM item = Tree().GetSelectedItem();
  Tree().SelectItem(Tree().GetParentItem(item));
  DeleteGroup(item);
}

// What follows an edit waits until the tree has ended it.
bool CDlgDefineGroups::RenameGroup(const Notice& notice) {
  const HTREEITEM parent = Tree().GetParentItem(notice.node);
  const QDWString name = notice.text;
  if (name.IsEmpty()) return false;
  const bool valid = IsValidId(name, true) && name.GetLength() <= kLongestName;
  const bool taken = std::ranges::any_of(
      ChildrenAt(GroupOf(parent), L"Groups", L"Group"),
      [&](const XmlNode* other) { return CompareNoCase(other->Value(L"Id"), name) == 0; });
  if (!valid || taken) {
    Post(Handle(), [this, valid] { AfxMessageBox(valid ? 393_text : 32764_text, MB_OK, this); });
    return false;
  }
  GroupOf(notice.node)->SetValue(L"Id", name);
  modified_ = true;
  FillDeviceList();
  Post(Handle(), [this, parent] { Tree().SortChildren(parent); });
  return true;
}

bool CDlgDefineGroups::OnTreeKey(const Notice& notice) {
  if (notice.key == VK_INSERT) AddGroup();
  if (notice.key == VK_DELETE) RemoveGroup();
  return notice.key == VK_INSERT || notice.key == VK_DELETE;
}

void CDlgDefineGroups::OnTreeMenu(const Notice& notice) {
  if (!notice.node) return;
  Tree().SelectItem(notice.node);
  CMenu menu;
  if (CanAddGroup()) menu.AppendMenu(kAddGroupCommand, QDLoadString(391));
  if (CanRemoveGroup()) menu.AppendMenu(kRemoveGroupCommand, QDLoadString(385));
  menu.TrackPopupMenu(notice.point, this);
}

void CDlgDefineGroups::AddDevices() {
  if (CDlgDefineGroupAddDevices(this, Current(), comm_system_).DoModal() != IDOK) return;
  modified_ = true;
  FillDeviceList();
}

void CDlgDefineGroups::RemoveDevices() {
  const HTREEITEM parent = Tree().GetParentItem(Tree().GetSelectedItem());
  std::set<QDWString> removed;
  for (XmlNode* entry : SelectedNodes(List(kDevices))) {
    removed.insert(entry->Value(L"Id"));
    Current()->Node(L"Devices")->RemoveChild(entry);
  }
  KeepListed(removed, parent ? *GroupOf(parent) : *groups_);
  modified_ = true;
  FillDeviceList();
}

void CDlgDefineGroups::DragToGroup(CBitmap picture, std::function<bool(HTREEITEM)> takes,
                                   std::function<void(bool copy)> drop) {
  const auto hover = [this, takes = std::move(takes)](POINT screen) {
    if (!Tree().GetWindowRect().Contains(screen)) return false;
    // Between and below the items, the one before stays the target.
    if (const HTREEITEM item = Tree().HitTest(Tree().ScreenToClient(screen))) drop_target_ = item;
    Tree().SelectDropTarget(drop_target_);
    return drop_target_ && takes(drop_target_);
  };
  drop_target_ = nullptr;
  BeginDrag({std::move(picture), true, hover, std::move(drop),
             [this] { Tree().SelectDropTarget(nullptr); }});
}

void CDlgDefineGroups::OnDragDevices() {
  XmlNode* source = Current();
  const std::vector<XmlNode*> entries = SelectedNodes(List(kDevices));
  if (entries.empty()) return;
  const auto drop = [this, source, entries](bool copy) {
    XmlNode& target = *GroupOf(drop_target_);
    std::set<QDWString> held = DevicesIn(target);
    for (XmlNode* entry : entries) {
      const QDWString id = entry->Value(L"Id");
      if (held.insert(id).second) AppendDevice(target, id);
      if (!copy) source->Node(L"Devices")->RemoveChild(entry);
    }
    modified_ = true;
    Tree().SelectItem(drop_target_);
  };
  DragToGroup(
      Item<QDListCtrl>(kDevices).CreateDragImageEx(),
      [this, source](HTREEITEM item) { return GroupOf(item) != source; }, drop);
}

void CDlgDefineGroups::OnDragGroup(const Notice& notice) {
  const HTREEITEM dragged = notice.node;
  if (!Tree().GetParentItem(dragged)) return;
  const auto lies_outside = [this, dragged](HTREEITEM item) {
    while (item && item != dragged) item = Tree().GetParentItem(item);
    return item == nullptr;
  };
  const auto drop = [this, dragged](bool copy) {
    if (!copy && drop_target_ == Tree().GetParentItem(dragged)) return;
    AppendGroup(*GroupOf(dragged), drop_target_);
    if (!copy) DeleteGroup(dragged);
  };
  DragToGroup(Tree().Grab().Part(Tree().GetItemRect(dragged)), lies_outside, drop);
}

CDlgDefineGroupAddDevices::CDlgDefineGroupAddDevices(CWnd* parent, XmlNode* group,
                                                     const XmlNode* comm_system)
    : CDialog(kChoice, parent), group_(group), comm_system_(comm_system) {}

bool CDlgDefineGroupAddDevices::OnInitDialog() {
  SetWindowText(QDFormat(QDLoadString(390), NameOf(*group_).Text()));
  CListCtrl& list = Item<CListCtrl>(kDevices);
  list.SetImageList(DevicePictures());
  const std::set<QDWString> held = DevicesIn(*group_);
  for (const XmlNode* device : AllDriverNodes(comm_system_)) {
    if (QDDriver::CanSelected(DriverTypeOf(*device)) && !held.contains(device->Value(L"Id"))) {
      AddDriverRow(list, device, false);
    }
  }
  Arrange(*this, Column{Box(kChoiceBox, {Put(kDevices)}), OkCancel()});
  return true;
}

void CDlgDefineGroupAddDevices::OnOK() {
  const std::vector<XmlNode*> chosen = SelectedNodes(Item<CListCtrl>(kDevices));
  if (chosen.empty()) return void(AfxMessageBox(3323_text, MB_ICONWARNING, this));
  for (const XmlNode* device : chosen) AppendDevice(*group_, device->Value(L"Id"));
  EndDialog(IDOK);
}
