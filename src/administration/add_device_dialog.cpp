#include "administration/add_device_dialog.h"

#include <algorithm>
#include <array>

#include "administration/device_tree.h"
#include "deviceconfig/device_dialogs.h"
#include "driversupport/devices/common/user_variable.h"
#include "platform/ui/message_box.h"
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

struct Link {
  Family family;
  int id;
  const wchar_t* type;
  int picture;
  const wchar_t* line = nullptr;  // the node's "Type"
  bool modbus_variant = false;    // its caption says so
};

// In the order in which they are shown.
constexpr Link kLinks[] = {
    {kConnections, 5063, kComSerial, 1713},
    {kConnections, 5066, kComUdp, 1712},
    {kConnections, 5061, kComModbusTcp, 1712},
    {kConnections, 5064, kComTcp, 1712},
    {kConnections, 5065, kComTcpJandor, 1712},
    {kConnections, 5060, kComGenericUdp, 1727},
    {kConnections, 5059, kComGenericTcp, 1726},
    {kConnections, 5058, kComGenericModbusTcp, 1732},
    {kAnalysers, 5054, kMorvath, 774},
    {kAnalysers, 5055, kMorvathRS, 774, L"RS"},
    {kAnalysers, 5056, kMorvathTCP, 774, L"UDP"},
    {kAnalysers, 5068, kFalko, 403},
    {kAnalysers, 5069, kFalkoTCP, 403, L"UDP"},
    {kAnalysers, 5070, kFalkoTCP, 403, L"ModbusTCP", true},
    {kAnalysers, 5071, kEskel, 453},
    {kAnalysers, 5072, kEskelTCP, 453, L"UDP"},
    {kAnalysers, 5073, kEskelTCP, 453, L"ModbusTCP", true},
    {kAnalysers, 5074, kDunmar, 603},
    {kAnalysers, 5075, kVestrin, 454},
    {kAnalysers, 5076, kBosk, 653},
    {kAnalysers, 5077, kArvel, 1673},
    {kAnalysers, 5078, kArvelTCP, 1673, L"ModbusTCP", true},
    {kAnalysers, 5079, kCorrin, 703},
    {kAnalysers, 5080, kMorquel, 488},
    {kAnalysers, 5081, kIstrel, 478},
    {kAnalysers, 5083, kGorran, 1528},
    {kAnalysers, 5084, kVarrow, 802},
    {kAnalysers, 5086, kUlvane, 512},
    {kAnalysers, 5095, kTamrik, 623},
    {kAnalysers, 5096, kSorvan, 2152},
    {kAnalysers, 5100, kNovrel, 1553},
    {kAnalysers, 5113, kBrannoc, 2354},
    {kRelays, 5050, kWendra, 973},
    {kRelays, 5051, kQuenby, 1602},
    {kRelays, 5052, kPelmar, 901},
    {kRelays, 5053, kOstrak, 931},
    {kRelays, 5067, kLomant, 2103},
    {kRelays, 5109, kRastel, 1461},
    {kRelays, 5110, kDovrin, 877},
    {kModules, 5082, kHadrel, 753},
    {kModules, 5089, kAbrel, 856},
    {kModules, 5090, kXarel, 1923, L"ModbusTCP", true},
    {kModules, 5091, kYalden, 1906},
    {kModules, 5092, kZephan, 673, L"UDP"},
    {kModules, 5093, kZephan, 673, L"ModbusTCP", true},
    {kModules, 5097, kFennick, 1652},
    {kModules, 5112, kElmara, 673, L"ModbusTCP"},
    {kQuality, 5102, kJandoral, 1153},
    {kQuality, 5103, kJandoralRS, 1153, L"RS"},
    {kQuality, 5104, kJandoralTCP, 1153, L"TCP"},
    {kQuality, 5105, kJandorin, 1153},
    {kQuality, 5106, kJandorinRS, 1153, L"RS"},
    {kQuality, 5107, kJandorinTCP, 1153, L"TCP"},
    {kQuality, 5108, kKestrom, 2053, L"TCP"},
    {kOthers, 5087, kGenericModbus, 1880},
    {kOthers, 5088, kIpCamera, 1950, L"TCP"},
    {kOthers, 5057, kCO, 2228},
    {kOthers, 5099, kOpcClient, 2255},
    {kOthers, 5101, kMerdan, 2308},
    {kCarPark, 5062, kComParking, 1820},
    {kCarPark, 5111, kCadwel, 1743},
    {kCarPark, 5085, kHarrow, 1753},
    {kCarPark, 5098, kGaldor, 1777},
    {kCarPark, 5094, kTalvery, 1753},
};
constexpr int kCarParkUdpPicture = 1734;

constexpr Control kOtherControls[] = {
    {kConnections, kGroupBox, Text(33965)}, {kAnalysers, kGroupBox, Text(796)},
    {kRelays, kGroupBox, Text(33895)},      {kModules, kGroupBox},
    {kQuality, kGroupBox, Text(33045)},     {kOthers, kGroupBox, Text(33896)},
    {kCarPark, kGroupBox, Text(33970)},     {kExplanation, kLabel, Text(33894)},
    {kVerify, kCheckBox, Text(34366)},      {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};

bool Is(std::wstring_view type, std::wstring_view other) { return type == other; }

Template LinksTable() {
  static const std::vector<Control> controls = [] {
    std::vector<Control> all;
    for (const Link& link : kLinks) all.push_back({link.id, kHyperlink, {}, {.hidden = true}});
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
  const bool car_park = Is(link.type, kComUdp) && QDMeridaneSetup::Get().HasParking();
  const CBitmap picture = CBitmap::Load(car_park ? kCarParkUdpPicture : link.picture);
  return ScreenSize().cy >= kHighScreen ? picture : picture.Scaled(kSmallPicture, kSmallPicture);
}

}  // namespace

QDDlgDeviceSystemAddDevice::QDDlgDeviceSystemAddDevice(CWnd* parent, XmlNode* node,
                                                       XmlNode* parent_driver)
    : CDialog(LinksTable(), parent), node_(node), parent_driver_(parent_driver) {
  for (const Link& link : kLinks) OnClick(link.id, &QDDlgDeviceSystemAddDevice::OnDriverLink);
}

QDDlgDeviceSystemAddDevice::QDDlgDeviceSystemAddDevice(CWnd* parent, XmlNode* node,
                                                       bool connections_only)
    : QDDlgDeviceSystemAddDevice(parent, node, nullptr) {
  connections_only_ = connections_only;
}

bool QDDlgDeviceSystemAddDevice::IsOffered(const wchar_t* type, bool modbus_variant) const {
  if (Is(type, kComTcp) || !QDMeridaneSetup::Get().IsDriverEnabled(type)) return false;
  if (parent_driver_) return std::ranges::count(ChildTypesOf(*parent_driver_), QDWString(type)) > 0;
  std::vector<QDWString> unused;
  return QDDriver::HasConnection(type, unused) &&
         (!connections_only_ ||
          QDDriver::CanHasChilds(type, modbus_variant ? L"ModbusTCP" : L"UDP", unused));
}

bool QDDlgDeviceSystemAddDevice::OnInitDialog() {
  SetDlgItemText(kModules,
                 QDFormat(L"%s / %s", QDLoadString(33882).Text(), QDLoadString(33883).Text()));
  for (const Link& link : kLinks) {
    if (!IsOffered(link.type, link.modbus_variant)) continue;
    QDHyperlink& shown = Item<QDHyperlink>(link.id);
    shown.SetWindowText(QDFormat(L"%s%s", QDMeridaneSetup::Get().DriverName(link.type),
                                 link.modbus_variant ? L" (ModbusTCP)" : L""));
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
  for (const Link& link : kLinks) {
    if (link.family == box && GetDlgItem(link.id)->IsWindowVisible()) ids.push_back(link.id);
  }
  return ids;
}

Cell QDDlgDeviceSystemAddDevice::MakeFamilyBox(int box) {
  constexpr size_t kMostInARow = 8;
  constexpr int kColumnShare = 100 / kMostInARow;
  const bool in_columns = std::ranges::count(kSmallFamilies, box) == 0;
  // More links beside each other are so narrow that a name takes a third line.
  size_t beside = 0;
  for (const int family : kSmallFamilies) beside += LinksOf(family).size();
  const int lines = !in_columns && beside > kMostInARow ? 3 : 2;
  const int pixels =
      PictureOf(kLinks[0]).Height() + lines * QDLayout::charHeight + QDLayout::halfSmallGap.cy;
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
  const Link& link = *std::ranges::find(kLinks, id, &Link::id);
  if (!HasRoomFor(link.type)) return;
  node_->SetValue(L"Driver", link.type);
  if (link.line) node_->SetValue(L"Type", link.line);
  if (Is(link.type, kComParking)) node_->SetValue(L"parkId", QDFormat(L"%08X", GetNewId()));
  if (Is(link.type, kGenericModbus) || Is(link.type, kOpcClient)) {
    SetFlag(*node_, kForcedAsShown, true);
  }
  if (parent_driver_) SetVerifiesChildDevices(IsDlgButtonChecked(kVerify));
  EndDialog(IDOK);
}
