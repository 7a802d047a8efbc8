#include "deviceconfig/dialog_table.h"

#include <map>

#include "deviceconfig/connection_dialogs.h"
#include "deviceconfig/device_dialogs.h"
#include "deviceconfig/morvath_dialogs.h"
#include "support/driver_types.h"
#include "system/device_nodes.h"

namespace {

using namespace driver_type;

template <typename Dialog>
std::unique_ptr<CDialog> Connection(CWnd* owner, XmlNode* node, XmlNode*, XmlNode* root) {
  return std::make_unique<Dialog>(owner, node, root->Node(L"CommSystem"));
}

template <typename Dialog>
std::unique_ptr<CDialog> Device(CWnd* owner, XmlNode* node, XmlNode*, XmlNode* root) {
  return std::make_unique<Dialog>(owner, node, root);
}

std::unique_ptr<CDialog> BillingMeter(CWnd* owner, XmlNode* node, XmlNode* parent, XmlNode* root) {
  return std::make_unique<QDDlgNewModifyMorvath>(owner, node, parent, root);
}

template <bool kHexadecimal>
std::unique_ptr<CDialog> Child(CWnd* owner, XmlNode* node, XmlNode* parent, XmlNode* root) {
  auto dialog = std::make_unique<QDDlgChildDeviceCfg>(owner, node, parent, root);
  dialog->SetHexaStnum(kHexadecimal);
  return dialog;
}

using Table = std::map<std::pair<DriverLevel, QDWString>, MakeDriverDialog>;

Table SharedDialogs() {
  const struct {
    DriverLevel level;
    MakeDriverDialog make;
    std::vector<const wchar_t*> types;
  } rows[] = {
      {kParentDriver, &Connection<QDDlgConnectionRSCfg>, {kComSerial}},
      {kParentDriver,
       &Connection<QDDlgConnectionGenericTcpUdpCfg>,
       {kComGenericModbusTcp, kComGenericTcp, kComGenericUdp}},
      {kParentDriver,
       &Connection<QDDlgConnectionCarvixCfg>,
       {kComModbusTcp, kComParking, kComTcp, kComTcpJandor, kComUdp}},
      {kParentDriver,
       &Device<QDDlgXportDeviceCfg>,
       {kFalkoTCP, kEskelTCP, kArvelTCP, kXarel, kZephan, kJandoralTCP, kJandorinTCP, kKestrom,
        kElmara}},
      {kParentDriver, &Device<QDDlgRSDeviceCfg>, {kJandoralRS, kJandorinRS}},
      {kParentDriver, &Device<QDDlgRSMorvathDeviceCfg>, {kMorvathRS}},
      {kParentDriver, &Device<QDDlgXportMorvathDeviceCfg>, {kMorvathTCP}},
      {kChildDriver, &BillingMeter, {kMorvath}},
      {kChildDriver,
       &Child<false>,
       {kWendra,    kQuenby,        kPelmar,   kOstrak,   kLomant, kFalko,  kEskel,
        kVestrin,   kArvel,         kMorquel,  kIstrel,   kHadrel, kGorran, kVarrow,
        kUlvane,    kGenericModbus, kAbrel,    kYalden,   kTamrik, kSorvan, kFennick,
        kOpcClient, kMerdan,        kJandoral, kJandorin, kRastel, kDovrin, kBrannoc}},
      {kChildDriver, &Child<true>, {kHarrow}},
  };
  Table table;
  for (const auto& row : rows) {
    for (const wchar_t* type : row.types) table[{row.level, type}] = row.make;
  }
  return table;
}

Table& Dialogs() {
  static Table table = SharedDialogs();
  return table;
}

bool Edit(DriverLevel level, CWnd* owner, XmlNode* node, XmlNode* parent, XmlNode* root) {
  const auto row = Dialogs().find({level, DriverTypeOf(*node)});
  return row != Dialogs().end() && row->second(owner, node, parent, root)->DoModal() == IDOK;
}

}  // namespace

void SetDriverDialog(DriverLevel level, const wchar_t* type, MakeDriverDialog make) {
  Dialogs()[{level, type}] = make;
}

bool EditParentDriver(CWnd* owner, XmlNode* node, XmlNode* root) {
  NodeOrNew(*root, L"CommSystem");
  return Edit(kParentDriver, owner, node, nullptr, root);
}

bool EditChildDriver(CWnd* owner, XmlNode* node, XmlNode* parent_driver, XmlNode* root) {
  return Edit(kChildDriver, owner, node, parent_driver, root);
}
