#include "administration/add_device_dialog.h"

#include <algorithm>
#include <array>

#include "administration/device_tree.h"
#include "deviceconfig/device_dialogs.h"
#include "driversupport/devices/common/user_variable.h"
#include "platform/ui/message_box.h"
#include "support/driver_catalogue.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "system/device_nodes.h"
#include "tools/format.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/hyperlink.h"

namespace {

using namespace driver_type;
using namespace ui;

enum Family { kAnalysers = 5190, kRelays, kModules, kQuality, kOthers, kConnections, kCarPark };
// They share a row, each as wide as its links and its margins need.
constexpr int kSmallFamilies[] = {kQuality, kOthers, kCarPark};
enum { kExplanation = 5266, kVerify };

bool Is(std::wstring_view type, std::wstring_view other) { return type == other; }

struct Link {
  int box;
  int id;
  const wchar_t* type;
  QDWString line;  // the node's "Type"
};

int BoxOf(std::wstring_view family) {
  return family == L"CONVERTER"    ? kConnections
         : family == L"MEASURE"    ? kAnalysers
         : family == L"PROTECTION" ? kRelays
         : family == L"INOUT"      ? kModules
         : family == L"QUALITY"    ? kQuality
         : family == L"PARKING"    ? kCarPark
                                   : kOthers;
}

// These come first in their box, the others follow in the catalogue's order.
constexpr std::wstring_view kFirst[] = {
    kComParking,         kCadwel, kHarrow,       kGaldor,       kGenericModbus, kIpCamera,
    kComSerial,          kComUdp, kComModbusTcp, kComTcpJandor, kComGenericUdp, kComGenericTcp,
    kComGenericModbusTcp};

// One for each type, or for each line that a device of its own may have.
std::vector<Link> MakeLinks() {
  constexpr int kFirstId = 5050;
  std::vector<Link> links;
  for (const CDriverInfo& type : DriverCatalogue(false)) {
    std::vector<QDWString> lines;
    if (!QDDriver::HasConnection(type.type, lines) && !type.lines) continue;
    const bool has_choice =
        !type.IsConnection() && !Is(type.type, kOpcClient) && !Is(type.type, kMerdan);
    if (lines.empty() || !has_choice) lines = {L""};
    for (const QDWString& line : lines) {
      const int id = kFirstId + static_cast<int>(links.size());
      links.push_back({BoxOf(type.family), id, type.type, line});
    }
  }
  std::ranges::stable_sort(links, {}, [](const Link& link) {
    return std::tuple(link.box != kConnections, link.box, std::ranges::find(kFirst, link.type));
  });
  return links;
}

const std::vector<Link>& Links() {
  static const std::vector<Link> links = MakeLinks();
  return links;
}

constexpr Control kOtherControls[] = {
    {kConnections, kGroupBox, Text(33965)}, {kAnalysers, kGroupBox, Text(796)},
    {kRelays, kGroupBox, Text(33895)},      {kModules, kGroupBox},
    {kQuality, kGroupBox, Text(33045)},     {kOthers, kGroupBox, Text(33896)},
    {kCarPark, kGroupBox, Text(33970)},     {kExplanation, kLabel, Text(33894)},
    {kVerify, kCheckBox, Text(34366)},      {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};

Template LinksTable() {
  static const std::vector<Control> controls = [] {
    std::vector<Control> all;
    for (const Link& link : Links()) all.push_back({link.id, kHyperlink, {}, {.hidden = true}});
    all.insert(all.end(), std::begin(kOtherControls), std::end(kOtherControls));
    return all;
  }();
  Template table({560, 300}, kFixedFrame, Text(376));
  table.controls = controls.data();
  table.count = controls.size();
  return table;
}

CBitmap PictureOf(const Link& link) {
  // Seven rows of links must fit the screen.
  constexpr int kHighScreen = 1000;
  constexpr int kSmallPicture = 32;
  constexpr int kPictureOfElmara = 673;
  const int number =
      Is(link.type, kElmara) ? kPictureOfElmara : QDMeridaneSetup::Get().getMediumImage(link.type);
  const CBitmap picture = CBitmap::Load(number);
  return ScreenSize().cy >= kHighScreen ? picture : picture.Scaled(kSmallPicture, kSmallPicture);
}

}  // namespace

QDDlgDeviceSystemAddDevice::QDDlgDeviceSystemAddDevice(CWnd* parent, XmlNode* node,
                                                       XmlNode* parent_driver)
    : CDialog(LinksTable(), parent), node_(node), parent_driver_(parent_driver) {
  for (const Link& link : Links()) OnClick(link.id, &QDDlgDeviceSystemAddDevice::OnDriverLink);
}

QDDlgDeviceSystemAddDevice::QDDlgDeviceSystemAddDevice(CWnd* parent, XmlNode* node,
                                                       bool connections_only)
    : QDDlgDeviceSystemAddDevice(parent, node, nullptr) {
  connections_only_ = connections_only;
}

bool QDDlgDeviceSystemAddDevice::IsOffered(const wchar_t* type) const {
  if (Is(type, kComTcp) || !QDMeridaneSetup::Get().IsDriverEnabled(type)) return false;
  if (parent_driver_) return std::ranges::count(ChildTypesOf(*parent_driver_), QDWString(type)) > 0;
  std::vector<QDWString> unused;
  return QDDriver::HasConnection(type, unused) &&
         (!connections_only_ || QDDriver::CanHasChilds(type, L"", unused));
}

bool QDDlgDeviceSystemAddDevice::OnInitDialog() {
  SetDlgItemText(kModules,
                 QDFormat(L"%s / %s", QDLoadString(33882).Text(), QDLoadString(33883).Text()));
  for (const Link& link : Links()) {
    if (!IsOffered(link.type)) continue;
    QDHyperlink& shown = Item<QDHyperlink>(link.id);
    const bool tells_line = link.line == L"ModbusTCP" && !Is(link.type, kElmara);
    shown.SetWindowText(QDFormat(L"%s%s", QDMeridaneSetup::Get().DriverName(link.type),
                                 tells_line ? L" (ModbusTCP)" : L""));
    shown.SetImage(PictureOf(link), kMagenta);
    shown.SetVerticalAlign(QDHyperlink::kTop);
    shown.ShowWindow();
  }
  ShowDlgItem(kVerify, parent_driver_ != nullptr);
  CheckDlgButton(kVerify, VerifiesChildDevices());
  LayoutFamilies();
  return true;
}

std::vector<int> QDDlgDeviceSystemAddDevice::LinksOf(int box) const {
  std::vector<int> ids;
  for (const Link& link : Links()) {
    if (link.box == box && GetDlgItem(link.id)->IsWindowVisible()) ids.push_back(link.id);
  }
  return ids;
}

Cell QDDlgDeviceSystemAddDevice::MakeFamilyBox(int box) {
  constexpr size_t kMostInARow = 8;
  constexpr int kColumnShare = 100 / kMostInARow;
  const bool in_columns = std::ranges::count(kSmallFamilies, box) == 0;
  // A name takes a third line when it is as long as a converter's, or when more links beside each
  // other are narrow.
  size_t beside = 0;
  for (const int family : kSmallFamilies) beside += LinksOf(family).size();
  const int lines = box == kConnections || (!in_columns && beside > kMostInARow) ? 3 : 2;
  const int pixels =
      PictureOf(Links()[0]).Height() + lines * QDLayout::charHeight + QDLayout::halfSmallGap.cy;
  const std::vector<int> ids = LinksOf(box);
  ShowDlgItem(box, !ids.empty());
  std::vector<Cell> rows;
  for (size_t first = 0; first < ids.size(); first += kMostInARow) {
    std::vector<Cell> links;
    for (size_t i = first; i < std::min(first + kMostInARow, ids.size()); ++i) {
      links.insert(links.end(), {in_columns ? Sized(kColumnShare, Put(ids[i])) : Put(ids[i]), 0});
    }
    rows.push_back(Sized(QDLayout::Pixels2Size(pixels).cy, Row(std::move(links))));
  }
  return Box(box, {Column(std::move(rows))});
}

void QDDlgDeviceSystemAddDevice::LayoutFamilies() {
  if (QDLayout::charHeight == 0) QDLayout::SetupMetrics();
  const auto weight = [this](int box) {
    const int links = static_cast<int>(LinksOf(box).size());
    return links == 0 ? 0 : 2 * links + 1;
  };
  int sum = 0;
  for (const int box : kSmallFamilies) sum += weight(box);
  std::vector<Cell> shared;
  int left = 100;
  for (const int box : kSmallFamilies) {
    const int share = left * weight(box) / std::max(sum, 1);
    shared.push_back(Sized(share, MakeFamilyBox(box)));
    left -= share;
    sum -= weight(box);
  }
  Arrange(*this, Column{MakeFamilyBox(kConnections), MakeFamilyBox(kAnalysers),
                        MakeFamilyBox(kRelays), MakeFamilyBox(kModules), Row(std::move(shared)),
                        Put(kExplanation), Put(kVerify), OkCancel()});
}

bool QDDlgDeviceSystemAddDevice::HasRoomFor(const wchar_t* type) {
  const int limit = BusLimit(type);
  if (!parent_driver_ || limit == 0 || CountChildren(*parent_driver_, type) < limit) return true;
  if (!Is(type, kCadwel) && DriverTypeOf(*parent_driver_) != kComParking) return true;
  AfxMessageBox(QDFormat(QDLoadString(34423), QDMeridaneSetup::Get().DriverName(type), limit),
                MB_ICONERROR, this);
  return false;
}

void QDDlgDeviceSystemAddDevice::OnDriverLink(int id) {
  const Link& link = *std::ranges::find(Links(), id, &Link::id);
  if (!HasRoomFor(link.type)) return;
  node_->SetValue(L"Driver", link.type);
  if (!link.line.IsEmpty()) node_->SetValue(L"Type", link.line);
  if (Is(link.type, kComParking)) node_->SetValue(L"parkId", QDFormat(L"%08X", GetNewId()));
  if (Is(link.type, kGenericModbus) || Is(link.type, kOpcClient)) {
    SetFlag(*node_, kForcedAsShown, true);
  }
  if (parent_driver_) SetVerifiesChildDevices(IsDlgButtonChecked(kVerify));
  EndDialog(IDOK);
}
