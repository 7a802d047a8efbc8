#include "deviceconfig/converter_pages.h"

#include <arpa/inet.h>

#include "core/ui/wait_behind.h"
#include "deviceconfig/converter_mode.h"
#include "platform/ui/message_box.h"
#include "platform/ui/value_controls.h"
#include "support/meridane_setup.h"
#include "system/device_nodes.h"
#include "tools/format.h"
#include "tools/hex.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/field_checks.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum {
  kPort = 5461,
  kPortLabel = 5463,
  kMaskLabel = 5504,
  kMask,
  kGatewayLabel,
  kGateway,
  kDhcp,
  kMac = 5510,
  kAddress,
  kExplanation,
  kMacLabel,
  kAddressLabel,
};

constexpr Control kAddressControls[] = {
    {kAddressLabel, kLabel, Text(371)},
    {kAddress, kIpAddress},
    {kMaskLabel, kLabel, Text(861)},
    {kMask, kIpAddress},
    {kGatewayLabel, kLabel, Text(862)},
    {kGateway, kIpAddress},
    {kDhcp, kCheckBox, Text(863)},
    {kPortLabel, kLabel, Text(370)},
    {kPort, kEdit, {}, {.limit = 5, .digits = true}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kAddressPage{{230, 170}, kFixedFrame, kAddressControls};

constexpr Control kMacControls[] = {
    {kMacLabel, kLabel, Text(860)},
    {kMac, kEdit},
    {kAddressLabel, kLabel, Text(371)},
    {kAddress, kIpAddress},
    {kExplanation, kParagraph, Text(864)},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kMacPage{{230, 140}, kFixedFrame, kMacControls};

constexpr DWORD kNoAddress = 0xFFFFFFFF;

QDWString WithTypeName(int text_id, const XmlNode& node) {
  return QDFormat(QDLoadString(text_id), QDMeridaneSetup::Get().DriverName(DriverTypeOf(node)));
}

// In network byte order.
DWORD AddressIn(const CWnd& page, int id) {
  uint32_t address = 0;
  page.Item<CIPAddressCtrl>(id).GetAddress(address);
  return htonl(address);
}

bool HoldsAnAddress(const CWnd& page, int id) {
  uint32_t address = 0;
  return page.Item<CIPAddressCtrl>(id).GetAddress(address) == 4 && address != 0 &&
         address != kNoAddress;
}

// Six pairs of digits with dashes between them.
std::optional<std::array<BYTE, 6>> ParseMac(QDWString text) {
  text.MakeUpper();
  if (text.GetLength() != 17) return std::nullopt;
  for (int i = 0; i < text.GetLength(); ++i) {
    const bool digit = IsDigitUnit(text[i]) || (text[i] >= 'A' && text[i] <= 'F');
    if (i % 3 == 2 ? text[i] != '-' : !digit) return std::nullopt;
  }
  std::array<BYTE, 6> mac{};
  for (size_t i = 0; i < mac.size(); ++i) mac[i] = HtoB(text.Text() + 3 * i);
  return mac;
}

}  // namespace

QDDlgConnectionCarvixAddressCfg::QDDlgConnectionCarvixAddressCfg(CWnd* parent, const wchar_t* mode,
                                                                 QDCarvix* converter,
                                                                 QDCarvix::Cfg* record,
                                                                 XmlNode* node)
    : CDialog(kAddressPage, parent),
      mode_(mode),
      converter_(converter),
      record_(record),
      node_(node) {
  OnClick(kDhcp, &QDDlgConnectionCarvixAddressCfg::OnDhcp);
}

bool QDDlgConnectionCarvixAddressCfg::OnInitDialog() {
  SetWindowText(QDLoadString(33944));
  Item<CIPAddressCtrl>(kAddress).SetAddress(ntohl(record_->ip));
  Item<CIPAddressCtrl>(kMask).SetAddress(ntohl(record_->netmask));
  Item<CIPAddressCtrl>(kGateway).SetAddress(ntohl(record_->gateway));
  SetDlgItemText(kPort, QDFormat(L"%d", record_->port));
  for (const int id : {kPortLabel, kPort}) ShowDlgItem(id, HasPort());
  CheckDlgButton(kDhcp, record_->ip == 0);
  OnDhcp();
  const Column fields{LabelAbove(kAddressLabel, kAddress), LabelAbove(kMaskLabel, kMask),
                      LabelAbove(kGatewayLabel, kGateway), Put(kDhcp),
                      LabelAbove(kPortLabel, kPort)};
  Arrange(*this, Column{Row{kMediumGap, fields, kMediumGap}, OkCancel()});
  return true;
}

void QDDlgConnectionCarvixAddressCfg::OnDhcp() {
  for (const int id : {kAddress, kMask, kGateway}) EnableDlgItem(id, !IsDlgButtonChecked(kDhcp));
}

bool QDDlgConnectionCarvixAddressCfg::IsValid() {
  const bool dhcp = IsDlgButtonChecked(kDhcp);
  const int port = ReadInt(GetDlgItemText(kPort));
  return PassesChecks(*this,
                      {
                          {dhcp || HoldsAnAddress(*this, kAddress), kAddress, 868_text},
                          {dhcp || HoldsAnAddress(*this, kMask), kMask, 869_text},
                          {dhcp || AddressIn(*this, kGateway) != kNoAddress, kGateway, 870_text},
                          {!HasPort() || (port > 0 && port <= 65535), kPort, 366_text},
                      });
}

bool QDDlgConnectionCarvixAddressCfg::Write(const QDCarvix::Cfg& place) const {
  constexpr DWORD kDhcpMask = 0xFFFFFF00;
  QDCarvix::Cfg present;
  if (!converter_->GetCfg(present, kConverterTimeOut)) return false;
  std::optional<QDCarvix::Cfg> wanted = SetupForMode(mode_, present, place.port);
  if (!wanted) return false;
  wanted->ip = place.ip;
  wanted->netmask = place.ip ? place.netmask : htonl(kDhcpMask);
  wanted->gateway = place.gateway;
  return *wanted == present || WriteConverter(*converter_, mode_, *wanted);
}

void QDDlgConnectionCarvixAddressCfg::OnOK() {
  if (!IsValid()) return;
  const bool dhcp = IsDlgButtonChecked(kDhcp);
  QDCarvix::Cfg place = *record_;
  place.ip = dhcp ? 0 : AddressIn(*this, kAddress);
  place.netmask = dhcp ? 0 : AddressIn(*this, kMask);
  place.gateway = dhcp ? 0 : AddressIn(*this, kGateway);
  place.port = ReadInt(GetDlgItemText(kPort));
  if (!WaitBehind(this, QDLoadString(601), [&](QDProgress&) { return Write(place); })) {
    AfxMessageBox(WithTypeName(33947_text, *node_), MB_OK, this);
    return;
  }
  *record_ = place;
  EndDialog(IDOK);
}

QDDlgConnectionCarvixMACAddressCfg::QDDlgConnectionCarvixMACAddressCfg(CWnd* parent,
                                                                       const wchar_t* address,
                                                                       XmlNode* node)
    : CDialog(kMacPage, parent),
      node_(node),
      address_(ParseDottedAddress(address).value_or(kNoAddress)) {}

bool QDDlgConnectionCarvixMACAddressCfg::OnInitDialog() {
  constexpr int kFourLines = -16;  // millimetres
  SetWindowText(QDLoadString(33944));
  if (address_ != kNoAddress) Item<CIPAddressCtrl>(kAddress).SetAddress(ntohl(address_));
  Arrange(*this, Column{LabelAbove(kMacLabel, kMac), LabelAbove(kAddressLabel, kAddress),
                        Sized(kFourLines, Put(kExplanation)), OkCancel()});
  return true;
}

void QDDlgConnectionCarvixMACAddressCfg::OnOK() {
  const auto mac = ParseMac(GetDlgItemText(kMac));
  if (!mac) return RefuseField(kMac, 867_text);
  if (!HoldsAnAddress(*this, kAddress)) return RefuseField(kAddress, 868_text);
  address_ = AddressIn(*this, kAddress);
  const bool answers = WaitBehind(this, WithTypeName(33945_text, *node_), [&](QDProgress&) {
    QDCarvix converter;
    QDCarvix::Cfg setup;
    return converter.SetupIPAddressFromMAC(mac->data(), address_) &&
           converter.GetCfg(setup, kConverterTimeOut);
  });
  if (!answers && !Confirm(this, WithTypeName(33946_text, *node_))) {
    return;
  }
  outcome_ = answers ? kAnswers : kGoOnWithout;
  EndDialog(IDOK);
}
