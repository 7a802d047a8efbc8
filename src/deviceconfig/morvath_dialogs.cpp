#include "deviceconfig/morvath_dialogs.h"

#include <algorithm>

#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "support/protected_password.h"
#include "system/device_nodes.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"

using namespace ui;

namespace {

constexpr wchar_t kLinkAddress[] = L"AddressLink", kMeasurePoint[] = L"Measure";
constexpr wchar_t kAccess[] = L"Access", kDownloadIec[] = L"DownloadIEC", kZone[] = L"OlsonZone";
constexpr int kKeyDigits = 10;

// What a new meter's field shows.
QDWString DefaultAccessKey() {
  return UserSettings().ReadString(L"DefaultMeterAccessKey", kKeyDigits).value_or(L"1").c_str();
}

constexpr FormRow kDownloadRow = {{QDDlgNewModifyMorvath::kDownload, kCheckBox, Text(63280)}};
constexpr FormRow LinkField(int label, int id) {
  return EditField(label, Text(202), id, kLinkAddress, 5).Digits().Or(L"1").Half();
}
constexpr FormRow MeasureField(int label, int id) {
  return EditField(label, Text(203), id, kMeasurePoint, 5).Digits().Or(L"1").Half();
}
constexpr FormRow AccessField(int label, int id) {
  FormRow row = EditField(label, Text(206), id, kAccess, kKeyDigits).Digits().Half();
  row.control.traits.password = true;
  return row;
}
constexpr FormRow ZoneField(int label, int id) { return {{id, kComboBox}, label, Text(34358)}; }

// A meter with a line of its own: these rows, and then those of the line.
constexpr MorvathIecIds kOwnLineIds = {5607, 5609, 5611, 5760};
template <typename... Rows>
constexpr auto OwnLineRows(Rows... line) {
  return std::array{NameField(5745, 5746),
                    DescriptionField(5747, 5748),
                    StationField(5749, 5750),
                    kDownloadRow,
                    LinkField(5605, kOwnLineIds.link_address),
                    MeasureField(5608, kOwnLineIds.measure_point),
                    AccessField(5610, kOwnLineIds.access_key),
                    ZoneField(5759, kOwnLineIds.time_zone),
                    line...,
                    AdvancedButton(5758).Beside()};
}
constexpr auto kSerialRows = OwnLineRows(SerialPortField(5753, 5754));
constexpr auto kNetworkRows =
    OwnLineRows(EditField(5751, Text(371), 5752, L"Address", 64), SocketField(5753, 5754),
                SetupPortField(5755, 5756).Beside(), ConverterButton(5757));

constexpr MorvathIecIds kChildIds = {5605, 5607, 5609, 6522};
constexpr FormRow kChildRows[] = {
    NameField(5601, 5600),
    DescriptionField(5603, 5602),
    StationField(5611, 5610),
    kDownloadRow,
    LinkField(5604, kChildIds.link_address),
    MeasureField(5606, kChildIds.measure_point),
    AccessField(5608, kChildIds.access_key),
    ZoneField(6521, kChildIds.time_zone),
};

// Whether the line hands on any bytes, and not only Modbus.
bool CarriesIec(const XmlNode& parent) {
  using namespace driver_type;
  const QDWString type = parent.Value(L"Driver");
  return type == kComSerial || type == kComUdp || type == kComGenericTcp ||
         type == kComGenericUdp || parent.Value(L"Type") == L"UDP";
}

// It has no line and no devices.
XmlNode* NoParent() {
  static XmlDocument empty;
  if (!empty.Root()) empty.Create(L"Device");
  return empty.Root();
}

}  // namespace

template <typename Base>
bool QDMorvathForm<Base>::OnInitDialog() {
  Base::OnInitDialog();
  const XmlNode& node = this->Node();
  // A key that was protected on another computer shows as none.
  QDString key;
  UnprotectPassword(node.Value(kAccess, DefaultAccessKey()), key);
  shown_key_ = Utf8ToWide(key.View()).c_str();
  this->SetTyped(kAccess, shown_key_);
  this->CheckDlgButton(kDownload, this->IsModifying() && IsTrue(node, kDownloadIec));
  FillTimeZones();
  OnMorvathEnergiesCheck();
  return true;
}

template <typename Base>
void QDMorvathForm<Base>::FillTimeZones() {
  CComboBox& box = this->template Item<CComboBox>(ids_.time_zone);
  for (const TimeZoneInfo& zone : zones_.Zones()) box.AddString(zone.display_name);
  box.SetCurSel(zones_.Find(this->Node().Value(kZone)));
}

template <typename Base>
const TimeZoneInfo* QDMorvathForm<Base>::ChosenZone() const {
  const int place = this->template Item<CComboBox>(ids_.time_zone).GetCurSel();
  return place < 0 ? nullptr : &zones_.Zones()[place];
}

template <typename Base>
void QDMorvathForm<Base>::OnMorvathEnergiesCheck() {
  const bool download =
      this->IsDlgButtonChecked(kDownload) && this->GetDlgItem(kDownload)->IsWindowEnabled();
  for (const int id : {ids_.link_address, ids_.measure_point, ids_.access_key, ids_.time_zone}) {
    this->EnableRow(id, download);
  }
}

template <typename Base>
bool QDMorvathForm<Base>::CheckRange(const wchar_t* key, int64_t highest,
                                     const QDWString& complaint) {
  const int64_t number = ReadInt64(this->Typed(key));
  return (number >= 0 && number <= highest) || this->Refuse(key, complaint);
}

template <typename Base>
bool QDMorvathForm<Base>::CheckIecRows() {
  return CheckRange(kLinkAddress, UINT16_MAX, QDFormat(QDLoadString(533), 0, UINT16_MAX)) &&
         CheckRange(kMeasurePoint, UINT16_MAX, QDFormat(QDLoadString(535), 0, UINT16_MAX)) &&
         CheckRange(kAccess, UINT32_MAX, QDFormat(QDLoadString(536), 0u, UINT32_MAX)) &&
         this->Require(ProtectAccessKey(), kAccess, 62900_text);
}

template <typename Base>
bool QDMorvathForm<Base>::ProtectAccessKey() {
  const QDWString typed = this->Typed(kAccess);
  protected_key_ = this->Node().Value(kAccess);
  return (typed == shown_key_ && IsProtectedPassword(protected_key_)) ||
         ProtectPassword(WideToUtf8(typed.View()).c_str(), protected_key_);
}

template <typename Base>
bool QDMorvathForm<Base>::HaveIecRowsChanged() const {
  const XmlNode& node = this->Node();
  const TimeZoneInfo* zone = ChosenZone();
  return !this->IsTypedAsStored(kLinkAddress) || !this->IsTypedAsStored(kMeasurePoint) ||
         !node.Node(kAccess) || this->Typed(kAccess) != shown_key_ ||
         node.Value(kDownloadIec) != DownloadWord() ||
         (zone && node.Value(kZone) != zone->olson_name);
}

template <typename Base>
void QDMorvathForm<Base>::WriteIecRows(XmlNode& node) const {
  for (const wchar_t* key : {kLinkAddress, kMeasurePoint}) node.SetValue(key, this->Typed(key));
  node.SetValue(kAccess, protected_key_);
  node.SetValue(kDownloadIec, DownloadWord());
  if (const TimeZoneInfo* zone = ChosenZone()) node.SetValue(kZone, zone->olson_name);
}

template <typename Base>
XmlDocument QDMorvathForm<Base>::ProbeNode() const {
  XmlDocument probe = Base::ProbeNode();
  WriteIecRows(*probe.Root());
  return probe;
}

template <typename Base>
void QDMorvathForm<Base>::Store() {
  Base::Store();
  WriteIecRows(this->Node());
}

template class QDMorvathForm<QDDlgRSDeviceCfg>;
template class QDMorvathForm<QDDlgXportDeviceCfg>;
template class QDMorvathForm<QDDlgChildDeviceCfg>;

QDDlgRSMorvathDeviceCfg::QDDlgRSMorvathDeviceCfg(CWnd* parent, XmlNode* device, XmlNode* root)
    : QDMorvathForm(kOwnLineIds, Form{250, kSerialRows}, parent, device, root) {}

QDDlgXportMorvathDeviceCfg::QDDlgXportMorvathDeviceCfg(CWnd* parent, XmlNode* device, XmlNode* root)
    : QDMorvathForm(kOwnLineIds, Form{280, kNetworkRows}, parent, device, root) {}

QDDlgNewModifyMorvath::QDDlgNewModifyMorvath(CWnd* parent, XmlNode* device, XmlNode* parent_driver,
                                             XmlNode* root)
    : QDMorvathForm(kChildIds, Form{250, kChildRows}, parent, device,
                    parent_driver ? parent_driver : NoParent(), root),
      has_parent_(parent_driver != nullptr) {}

bool QDDlgNewModifyMorvath::OnInitDialog() {
  EnableDlgItem(kDownload, !has_parent_ || CarriesIec(ParentNode()));
  return QDMorvathForm::OnInitDialog();
}

bool QDDlgNewModifyMorvath::IsValid() {
  return CheckName() && CheckStation() && CheckIecRows() && CheckNameIsFree() &&
         CheckStationIsFree() && CheckLinkAddressIsFree();
}

bool QDDlgNewModifyMorvath::CheckLinkAddressIsFree() {
  const auto holds_it = [this](const XmlNode* other) {
    return other->Value(L"Id") != Node().Value(L"Id") &&
           HasNumber(*other, kLinkAddress, TypedNumber(kLinkAddress));
  };
  return Require(!IsDlgButtonChecked(kDownload) ||
                     std::ranges::none_of(ChildrenAt(&ParentNode(), L"ChildDevices"), holds_it),
                 kLinkAddress, 201_text);
}

bool QDDlgNewModifyMorvath::HasChanged() const {
  return QDMorvathForm::HasChanged() || HaveIecRowsChanged();
}

XmlDocument QDDlgNewModifyMorvath::ProbeNode() const {
  XmlDocument probe = QDMorvathForm::ProbeNode();
  probe.Root()->SetValue(L"StNum", Typed(L"StNum"));
  return probe;
}

bool QDDlgNewModifyMorvath::InitializeSearchDeviceWork(QDProgress& progress,
                                                       QDDriverConnection& line,
                                                       const XmlNode& probe, int) {
  constexpr int kRates[] = {19200, 9600, 4800, 38400};
  if (!line.Open()) return false;
  const TrialDriver<QDDriverDevice> meter = NewTrialDevice(probe);
  return meter && meter->Start() &&
         SearchAtRates(progress, line, kRates, [&] { return meter->ReadVersion(line, false); });
}
