#include "carpark/height_dialog.h"

#include "driversupport/locked_driver.h"
#include "driversupport/parking/cadwel.h"
#include "platform/ui/message_box.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "support/text_block.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"
#include "toolsmfc/progress_dialogs.h"
#include "user/internal_requests.h"

using namespace ui;

namespace {

using Dialog = QDDlgSensorsHeightSetup;

constexpr int kTreeBox = 5403, kHeightBox = 5402;
constexpr Control kControls[] = {
    {kTreeBox, kGroupBox, Text(34356)},
    {Dialog::kTree, kTree},
    {kHeightBox, kGroupBox},
    {Dialog::kHeight, kHeightCtrl},
    {Dialog::kSend, kImageButton, Text(34357), {.image = 78}},
    {IDCANCEL, kImageButton, Text(191), {.image = 95}},
};
constexpr Template kDialog{{340, 230}, kFixedFrame, kControls, Text(34030)};

constexpr int kLowest = 155, kHighest = 400, kUsual = 180;  // centimetres

enum TreePicture { kClosedFolder, kOpenFolder, kSensor };
constexpr LPARAM kIsSensor = 1;

// On the worker. Gives the number of sensors that did not take it.
int SendHeight(const std::vector<QDWString>& names, int height, QDProgress& progress) {
  const int count = static_cast<int>(names.size());
  int failures = 0;
  progress.SetRange(0, count);
  for (int i = 0; i < count; ++i) {
    progress.SetText(QDFormat(QDLoadString(34361), names[i].Text(), i + 1, count));
    const LockedDriver driver(names[i]);
    auto* sensor = driver ? dynamic_cast<QDDriverDeviceCadwel*>(&*driver) : nullptr;
    if (!sensor || !sensor->SetDeviceHeight(height)) ++failures;
    progress.SetPos(i + 1);
  }
  return failures;
}

}  // namespace

Dialog::QDDlgSensorsHeightSetup(CWnd* parent) : CDialog(kDialog, parent) {
  Bind(kHeight, height_);
  OnSelect(kTree, &Dialog::OnSelchangedTree);
  OnClick(kSend, &Dialog::OnBnClickedDshsSend);
}

bool Dialog::OnInitDialog() {
  SetDlgItemText(kHeightBox, QDLoadString(34018) += L" (cm)");
  CImageList pictures;
  for (const int picture :
       {103, 104, QDMeridaneSetup::Get().DriverImage(driver_type::kCadwel, false)}) {
    pictures.Add(CBitmap::Load(picture));
  }
  Tree().SetImageList(pictures);
  height_.SetRange(kLowest, kHighest);
  height_.SetPos(kUsual);
  Arrange(
      *this,
      Column{Row{Box(kTreeBox, {Put(kTree)}),
                 Box(kHeightBox, {kMediumGap, Row{kBigGap, Put(kHeight), kBigGap}, kMediumGap})},
             OkCancel(kSend, IDCANCEL)});
  UpdateTree();
  UpdateButtons();
  return true;
}

void Dialog::UpdateTree() {
  constexpr int kAsCurrentUser = 0;
  const CWaitCursor waiting;
  QDString uri = "/services/devices/devicesSelectionInfo.xml?type=ALL?deviceType=";
  uri += WideToUtf8(driver_type::kCadwel).c_str();
  QDString body;
  XmlDocument info;
  if (!HttpGet(kAsCurrentUser, L"DevicesSelectionInfo", uri, body) || !info.Parse(body)) return;
  const HTREEITEM top = Tree().InsertItem(L"/", nullptr, kClosedFolder, kOpenFolder);
  if (const XmlNode* root = info.Node(L"root")) GroupToTree(*root, top);
  Tree().SelectItem(top);
  Tree().Expand(top);
}

bool Dialog::GroupToTree(const XmlNode& group, HTREEITEM item) {
  for (const XmlNode* member : group.Childs()) {
    if (member->Tag() == L"device") {
      Tree().InsertItem(member->Value(), item, kSensor, kSensor, kIsSensor);
    } else if (member->Tag() == L"group") {
      QDWString name = member->Value(L"name");
      if (const XmlNode* text = member->Node(L"text")) ParseXMLText(*text, name);
      const HTREEITEM inner = Tree().InsertItem(name, item, kClosedFolder, kOpenFolder);
      if (!GroupToTree(*member, inner)) Tree().DeleteItem(inner);
    }
  }
  return Tree().GetChildItem(item) != nullptr;
}

std::vector<QDWString> Dialog::SelectedSensors() const {
  const CTreeCtrl& tree = Tree();
  std::vector<QDWString> names;
  std::vector<HTREEITEM> items;
  if (tree.GetSelectedItem()) items.push_back(tree.GetSelectedItem());
  for (size_t i = 0; i < items.size(); ++i) {
    for (HTREEITEM one = tree.GetChildItem(items[i]); one; one = tree.GetNextSiblingItem(one)) {
      items.push_back(one);
    }
    const QDWString name = tree.GetItemText(items[i]);
    if (tree.GetItemData(items[i]) == kIsSensor && !std::ranges::count(names, name)) {
      names.push_back(name);
    }
  }
  return names;
}

void Dialog::OnSelchangedTree() {
  if (const HTREEITEM item = Tree().GetSelectedItem()) Tree().EnsureVisible(item);
  UpdateButtons();
}

void Dialog::OnBnClickedDshsSend() {
  const std::vector<QDWString> names = SelectedSensors();
  const int height = static_cast<int>(height_.GetPos());
  const QDWString question = QDFormat(QDLoadString(34355), height);
  if (AfxMessageBox(question, MB_YESNO | MB_ICONWARNING, this) != IDYES) return;

  int failures = static_cast<int>(names.size());
  CDlgProgress dialog(this);
  dialog.Setup(QDLoadString(601), L"", L"", false);
  RunJob(dialog, [&](QDProgress& progress) {
    failures = SendHeight(names, height, progress);
    return true;
  });
  if (failures > 0) {
    AfxMessageBox(QDFormat(QDLoadString(34360), failures), MB_ICONWARNING, this);
  } else {
    AfxMessageBox(34359_text, MB_ICONINFORMATION, this);
  }
}
