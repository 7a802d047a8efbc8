#include "administration/device_wizard.h"

#include <algorithm>

#include "administration/device_tree.h"
#include "platform/system/serial.h"
#include "platform/ui/message_box.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "system/device_nodes.h"
#include "tools/format.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/hyperlink.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum { kAddParent = 5001, kAddChild, kExplanation = 5004, kConnections = 6001 };

constexpr ListColumn kColumns[] = {{Text(355)}, {Text(544)}};
constexpr Control kControls[] = {
    {kAddParent, kHyperlink, Text(33938)},
    {kAddChild, kHyperlink, Text(34245)},
    {kConnections, kList, {}, {.columns = kColumns, .columnCount = 2}},
    {kExplanation, kParagraph, {}, {.centred = true}},
    {IDOK, kImageButton, {}, {.isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{300, 170}, kFixedFrame, kControls};

constexpr int kHighestPort = 10;  // that is tried

}  // namespace

QDDlgDeviceSystemWizzard::QDDlgDeviceSystemWizzard(CWnd* parent, XmlNode* root)
    : QDListsDialog(kDialog, parent), root_(root) {
  OnClick(kAddParent, &QDDlgDeviceSystemWizzard::OnAddParent);
  OnClick(kAddChild, &QDDlgDeviceSystemWizzard::OnAddChild);
  OnDoubleClick(kConnections, &QDDlgDeviceSystemWizzard::AddChildDevice);
  OnItem(kConnections, &QDDlgDeviceSystemWizzard::UpdateOkButton);
}

bool QDDlgDeviceSystemWizzard::OnInitDialog() {
  SetWindowText(QDMeridaneSetup::Get().ProgramName());
  List(kConnections).SetImageList(DevicePictures());
  Item<QDHyperlink>(kAddParent).SetImage(1013, kMagenta);
  Item<QDHyperlink>(kAddChild).SetImage(1014, kMagenta);
  SetPage(kFirstPage);
  return true;
}

void QDDlgDeviceSystemWizzard::SetPage(Page page) {
  page_ = page;
  const bool first = page == kFirstPage;
  for (const int id : {kAddParent, kAddChild}) ShowDlgItem(id, first);
  for (const int id : {int{kConnections}, int{IDCANCEL}}) ShowDlgItem(id, !first);
  SetDlgItemText(IDOK, QDLoadString(first ? 191_text : 311_text));
  Item<CImageButton>(IDOK).SetImage(first ? 95 : 73, kMagenta, false);
  SetDlgItemText(kExplanation, QDLoadString(first ? 34243_text : 34244_text));
  UpdateOkButton();
  constexpr int kChoicesHeight = -45;  // millimetres
  const Row choices{Put(kAddParent), Put(kAddChild), Put(kConnections)};
  Arrange(*this, Column{Sized(kChoicesHeight, choices), Sized(kTwoLinesHeight, Put(kExplanation)),
                        OkCancel()});
  GotoDlgCtrl(first ? int{kAddParent} : kConnections);
}

void QDDlgDeviceSystemWizzard::UpdateOkButton() {
  EnableDlgItem(IDOK, page_ == kFirstPage || List(kConnections).GetSelectedCount() == 1);
}

void QDDlgDeviceSystemWizzard::FindEntries() {
  entries_.clear();
  const std::vector<XmlNode*> drivers = ChildrenAt(root_, L"CommSystem", L"Device");
  for (XmlNode* driver : drivers) {
    if (!ChildTypesOf(*driver).empty()) entries_.push_back({driver->Value(L"Name"), driver});
  }
  for (int port = 1; port <= kHighestPort; ++port) {
    const bool used = std::ranges::any_of(drivers, [port](const XmlNode* driver) {
      return HasSerialPort(*driver) && HasNumber(*driver, L"Port", port);
    });
    if (used || !SerialPort().Open(port)) continue;
    entries_.push_back({QDFormat(L"%s %d", QDLoadString(34248).Text(), port), nullptr, port});
  }
  std::ranges::stable_sort(
      entries_, [](const Entry& a, const Entry& b) { return CompareNoCase(a.name, b.name) < 0; });
  entries_.push_back({QDLoadString(64404)});
}

void QDDlgDeviceSystemWizzard::OnAddChild() {
  FindEntries();
  CListCtrl& list = List(kConnections);
  list.DeleteAllItems();
  const int serial_picture = QDMeridaneSetup::DriverIndex(driver_type::kComSerial);
  for (const Entry& entry : entries_) {
    entry.driver ? AddDriverRow(list, entry.driver)
                 : AddRow(list, nullptr, entry.port ? serial_picture : -1, {entry.name});
  }
  list.Select(list.GetItemCount() - 1);
  SetPage(kConnectionPage);
}

void QDDlgDeviceSystemWizzard::OnAddParent() {
  ShowWindow(false);
  GoOn(AddParentDriver(this, root_) != nullptr);
}

XmlNode* QDDlgDeviceSystemWizzard::GetParentDriver(const Entry& entry) {
  if (entry.driver) return entry.driver;
  if (!entry.port) {
    XmlNode* connection = AddParentDriver(this, root_, true);
    modified_ |= connection != nullptr;
    return connection;
  }
  XmlNode& system = NodeOrNew(*root_, L"CommSystem");
  const QDWString name =
      FreeName(entry.name, [&](const QDWString& each) { return !IsNameAllowed(each, &system); });
  XmlNode& connection = AppendCopy(system, *NewDriverNode(L"Device").Root());
  connection.SetValue(L"Name", name);
  connection.SetValue(L"Driver", driver_type::kComSerial);
  connection.SetValue(L"Type", L"RS");
  connection.SetValue(L"Port", entry.port);
  return &connection;
}

void QDDlgDeviceSystemWizzard::AddChildDevice() {
  const int row = List(kConnections).GetNextSelected();
  XmlNode* parent = row < 0 ? nullptr : GetParentDriver(entries_[row]);
  if (!parent) return;
  ShowWindow(false);
  const bool added = AddChildDriver(this, parent, root_) != nullptr;
  // The connection of a free port was made for this device only.
  if (!added && entries_[row].port) root_->Node(L"CommSystem")->RemoveChild(parent);
  GoOn(added);
}

void QDDlgDeviceSystemWizzard::GoOn(bool added) {
  modified_ |= added;
  SetPage(kFirstPage);
  if (added && !Confirm(this, 604)) return EndDialog(IDOK);
  ShowWindow();
  BringToFront();
}

void QDDlgDeviceSystemWizzard::OnOK() {
  page_ == kFirstPage ? QDListsDialog::OnOK() : AddChildDevice();
}

void QDDlgDeviceSystemWizzard::OnCancel() {
  if (page_ != kFirstPage) return SetPage(kFirstPage);
  // The first page has no Cancel button: who closes its window hardly means to lose the devices.
  const auto keeps = [this] {
    return AfxMessageBox(63250_text, MB_YESNO | MB_ICONQUESTION, this) == IDYES;
  };
  if (modified_ && keeps()) return EndDialog(IDOK);
  QDListsDialog::OnCancel();
}
