#include "core/ui/select_driver.h"

#include "driversupport/codes.h"
#include "imagesupport/image_text.h"
#include "platform/ui/application.h"
#include "platform/ui/item_controls.h"
#include "support/meridane_setup.h"
#include "support/text_block.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"
#include "user/internal_requests.h"

namespace {

using namespace ui;

enum { kGroupsBox = 5197, kDevicesBox = 5202, kDiscriminatorsBox = 5564, kSplitter = 5565 };
constexpr ListColumn kColumns[] = {{Text(355)}};
template <bool kMultiple>
constexpr Control kControls[9] = {
    {kGroupsBox, kGroupBox, Text(382)},
    {QDSelectDriver::kGroups, kTree},
    {kSplitter, kPanel},
    {kDevicesBox, kGroupBox, Text(383)},
    {QDSelectDriver::kDevices,
     kList,
     {},
     {.multiple = kMultiple, .columns = kColumns, .columnCount = 1}},
    {kDiscriminatorsBox, kGroupBox, Text(32355)},
    {QDSelectDriver::kDiscriminators, kComboBox},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
template <bool kMultiple>
constexpr Template kDialog{{340, 220}, kSizingFrame, kControls<kMultiple>, Text(195)};

constexpr int kIconSide = 16;
constexpr int kClosedFolder = 103, kOpenFolder = 104;
constexpr SIZE kSmallest{250, 200};
constexpr int kAllButTariffs = ~static_cast<int>(kFlagDiscriminable);

constexpr wchar_t kShareSetting[] = L"0x00C9";
constexpr int kSmallestShare = 10, kLargestShare = 90;
RegistryKey DialogSettings() { return UserSettings().Subkey(L"DialogSetup"); }
bool IsShare(int64_t percent) { return percent >= kSmallestShare && percent <= kLargestShare; }
int StoredShare() {
  const DWORD share = DialogSettings().ReadDword(kShareSetting).value_or(0);
  return IsShare(share) ? static_cast<int>(share) : 50;
}

constexpr struct {
  uint32_t flags;
  const char* word;
} kKinds[] = {
    {kFlagDiscriminable, "DISCRIMINABLE"},
    {kFlagEvent, "EVENT"},
    {kFlagForcible, "FORCED"},
    {kFlagScreen, "SCADA"},
    {kFlagReport, "REPORT"},
    {kFlagsLogged & ~kFlagReport, "LOGGER"},
    {kFlagStandard, "GSTD"},
    {kFlagHarmonics, "GARM"},
    {kFlagWaveform, "GFO"},
    {kFlagExtendedWaveform, "GXFO"},
    {kFlagHalfCycleEvents, "GHEVQ"},
    {kFlagExtendedEvents, "THXEVQ"},
    {kFlagDurationEvents, "GDEVQ"},
    {kFlagVoltageEvents, "GVEVQ"},
};

void AppendTypes(QDString& parameters, const QDSelectDriver::Names& types) {
  for (const QDWString& type : types) {
    QDString narrow;
    narrow.AssignNarrow(type);
    (parameters += "?deviceType=") += narrow;
  }
}

// The element's text block, or else that child of it.
QDWString Label(const XmlNode& node, const wchar_t* plain) {
  QDWString label = node.Value(plain);
  if (const XmlNode* text = node.Node(L"text")) ParseXMLText(*text, label);
  return label;
}

CBitmap Icon(const QDWString& base64) {
  CBitmap picture;
  COLORREF corner = kMagenta;
  if (!DecodeBase64Image(base64, picture, corner)) return {};
  if (picture.IsOpaque()) picture = picture.WithKey(corner);
  const bool fits = picture.Width() == kIconSide && picture.Height() == kIconSide;
  return fits ? picture : picture.Scaled(kIconSide, kIconSide);
}

}  // namespace

bool QDSelectDriver::FlagToParam(int flags, QDString& parameters) {
  parameters = flags == -1 ? "?type=ALL" : "";
  for (const auto& kind : kKinds) {
    if (flags != -1 && flags & kind.flags) (parameters += "?type=") += kind.word;
  }
  return true;
}

bool QDSelectDriver::Select(CWnd* parent, QDWString& result, const Names& device_types,
                            bool include_virtuals) {
  QDString parameters = QDFormat("?type=ALL?includeVirtuals=%s", include_virtuals ? "T" : "F");
  AppendTypes(parameters, device_types);
  Names results;
  const bool chosen = Run(parent, parameters, kAllButTariffs, false, nullptr, results);
  result = chosen ? results.front() : QDWString();
  return chosen;
}

bool QDSelectDriver::Select(CWnd* parent, QDWString& result, int flags) {
  QDString parameters;
  FlagToParam(flags, parameters);
  Names results;
  const bool chosen = Run(parent, parameters, flags, false, nullptr, results);
  result = chosen ? results.front() : QDWString();
  return chosen;
}

bool QDSelectDriver::SelectMultiDriver(CWnd* parent, Names& results, const Names* device_types,
                                       const Names* excluded_ids) {
  QDString parameters = "?type=ALL";
  if (device_types) AppendTypes(parameters, *device_types);
  return Run(parent, parameters, kAllButTariffs, true, excluded_ids, results);
}

bool QDSelectDriver::Run(CWnd* parent, const QDString& parameters, int flags, bool multi,
                         const Names* excluded_ids, Names& results) {
  XmlDocument info;
  {
    constexpr int kAsCurrentUser = 0;
    const CWaitCursor waiting;
    const QDString uri = QDString("/services/devices/devicesSelectionInfo.xml") += parameters;
    QDString body;
    if (!HttpGet(kAsCurrentUser, L"DevicesSelectionInfo", uri, body) || !info.Parse(body)) {
      return false;
    }
  }
  QDSelectDriver dialog(parent, &info, flags, multi, excluded_ids);
  if (dialog.DoModal() != IDOK) return false;
  dialog.Filter(results);
  return true;
}

QDSelectDriver::QDSelectDriver(CWnd* parent, const XmlDocument* info, int flags, bool multi,
                               const Names* excluded_ids)
    : CDialog(multi ? kDialog<true> : kDialog<false>, parent),
      info_(*info),
      flags_(flags),
      multi_(multi),
      excluded_ids_(excluded_ids),
      split_percent_(StoredShare()) {
  Bind(kSplitter, splitter_);
  splitter_.on_drag = [this](int x) { OnDragSplitter(x); };
  OnSelect(kGroups, &QDSelectDriver::ShowGroup);
  OnItem(kDevices, &QDSelectDriver::OnDeviceSelected);
  OnDoubleClick(kDevices, &QDSelectDriver::OnOK);
}

bool QDSelectDriver::OnInitDialog() {
  ReadPictures();
  FillDiscriminators();
  auto& groups = Item<CTreeCtrl>(kGroups);
  CImageList folders(kIconSide, kIconSide);
  for (const int picture : {kClosedFolder, kOpenFolder}) folders.Add(CBitmap::Load(picture));
  groups.SetImageList(folders);
  if (const XmlNode* root = info_.Node(L"root")) {
    const HTREEITEM top = AddGroup(*root, L"/", nullptr);
    groups.SelectItem(top);
    groups.Expand(top);
  }
  ShowGroup();
  Layout();
  return true;
}

void QDSelectDriver::ReadPictures() {
  CImageList pictures(kIconSide, kIconSide);
  const auto add = [&](const XmlNode* image) {
    if (!image || !image->Node(L"image64")) return;
    image_ids_.push_back(image->Value(L"imageId"));
    if (pictures.Add(Icon(image->Value(L"image64"))) < 0) pictures.AddEmpty();
  };
  for (const XmlNode* child : info_.Root()->Childs()) {
    if (child->Tag() == L"image") add(child);
    if (child->Tag() != L"devices") continue;
    for (const XmlNode* device : child->Childs()) add(device->Node(L"image"));
  }
  Item<CListCtrl>(kDevices).SetImageList(pictures);
}

// "None" stands first, wherever its words would sort.
void QDSelectDriver::FillDiscriminators() {
  Names names;
  if (const XmlNode* discriminators = info_.Node(L"discriminators")) {
    for (const XmlNode* one : discriminators->Childs()) names.push_back(one->Value(L"id"));
  }
  std::ranges::stable_sort(names, [](auto& a, auto& b) { return CompareNoCase(a, b) < 0; });
  auto& list = Item<CComboBox>(kDiscriminators);
  list.AddString(QDLoadString(358));
  for (const QDWString& name : names) list.AddString(name);
  list.SetCurSel(0);
  for (const int id : {int{kDiscriminators}, int{kDiscriminatorsBox}}) {
    const bool offered = flags_ & kFlagDiscriminable && !names.empty();
    EnableDlgItem(id, offered);
    ShowDlgItem(id, offered);
  }
}

HTREEITEM QDSelectDriver::AddGroup(const XmlNode& group, const QDWString& label, HTREEITEM parent) {
  const HTREEITEM item =
      Item<CTreeCtrl>(kGroups).InsertItem(label, parent, 0, 1, reinterpret_cast<LPARAM>(&group));
  for (const XmlNode* child : group.Childs()) {
    if (child->Tag() == L"group") AddGroup(*child, Label(*child, L"name"), item);
  }
  return item;
}

void QDSelectDriver::ShowGroup() {
  auto& groups = Item<CTreeCtrl>(kGroups);
  auto& list = Item<CListCtrl>(kDevices);
  list.DeleteAllItems();
  OnDeviceSelected();
  const HTREEITEM item = groups.GetSelectedItem();
  if (!item) return SetDlgItemText(kDevicesBox, QDLoadString(383));
  groups.EnsureVisible(item);
  SetDlgItemText(kDevicesBox, QDFormat(QDLoadString(193).Text(), groups.GetItemText(item).Text()));

  std::map<QDWString, const XmlNode*> devices;
  if (const XmlNode* all = info_.Node(L"devices")) {
    for (const XmlNode* device : all->Childs()) devices.try_emplace(device->Value(L"id"), device);
  }
  const auto* group = reinterpret_cast<const XmlNode*>(groups.GetItemData(item));
  for (const XmlNode* member : group->Childs()) {
    const auto found = member->Tag() == L"device" ? devices.find(member->Value()) : devices.end();
    if (found == devices.end() || !CanBeChosen(*found->second)) continue;
    const XmlNode& device = *found->second;
    const auto picture = std::ranges::find(image_ids_, device.Value(L"image/imageId"));
    list.InsertItem(list.GetItemCount(), Label(device, L"id"),
                    picture == image_ids_.end() ? 0 : picture - image_ids_.begin(),
                    reinterpret_cast<LPARAM>(&device));
  }
}

bool QDSelectDriver::CanBeChosen(const XmlNode& device) const {
  return IsTrue(device, L"enabled") && IsTrue(device, L"visible") &&
         !(excluded_ids_ && std::ranges::count(*excluded_ids_, device.Value(L"id")));
}

const XmlNode& QDSelectDriver::DeviceInRow(int row) const {
  return *reinterpret_cast<const XmlNode*>(Item<CListCtrl>(kDevices).GetItemData(row));
}

void QDSelectDriver::OnDeviceSelected() {
  const auto& list = Item<CListCtrl>(kDevices);
  auto& discriminators = Item<CComboBox>(kDiscriminators);
  const bool one = list.GetSelectedCount() == 1;
  EnableDlgItem(IDOK, one || multi_);
  if (!one || !discriminators.IsWindowVisible()) return;
  const XmlNode& device = DeviceInRow(list.GetNextSelected());
  const bool splits = IsTrue(device, L"discriminable");
  discriminators.EnableWindow(splits);
  const int usual = discriminators.FindStringExact(device.Value(L"defaultDiscriminator"));
  discriminators.SetCurSel(splits ? std::max(usual, 0) : 0);
}

void QDSelectDriver::OnOK() {
  const auto& list = Item<CListCtrl>(kDevices);
  if (list.GetSelectedCount() == 0) return;
  const auto& discriminators = Item<CComboBox>(kDiscriminators);
  QDWString filter;
  if (!multi_ && discriminators.IsWindowEnabled() && discriminators.GetCurSel() > 0) {
    filter = discriminators.GetLBText(discriminators.GetCurSel()) += L".XDCT:";
  }
  results_.clear();
  for (int row = -1; (row = list.GetNextSelected(row)) >= 0;) {
    results_.push_back(QDWString(filter) += DeviceInRow(row).Value(L"id"));
  }
  EndDialog(IDOK);
}

void QDSelectDriver::OnDragSplitter(int x) {
  const int share = x * 100 / std::max(GetClientRect().Width(), 1);
  if (share == split_percent_ || !IsShare(share)) return;
  split_percent_ = share;
  Layout();
}

void QDSelectDriver::Layout() {
  constexpr int kNoGap = 0, kBandMillimetres = -2;
  const Cell devices =
      Column{Box(kDevicesBox, {Put(kDevices)}), Box(kDiscriminatorsBox, {Put(kDiscriminators)})};
  Arrange(*this, Column{Row{Sized(split_percent_, Box(kGroupsBox, {Put(kGroups)})), kNoGap,
                            Sized(kBandMillimetres, Put(kSplitter)), kNoGap,
                            Sized(100 - split_percent_, devices)},
                        OkCancel()});
  SetMinimumSize(kSmallest);
}

void QDSelectDriver::OnDestroy() {
  if (split_percent_ != StoredShare()) DialogSettings().WriteDword(kShareSetting, split_percent_);
}
