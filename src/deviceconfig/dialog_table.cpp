#include "deviceconfig/dialog_table.h"

#include <map>

#include "deviceconfig/connection_dialogs.h"
#include "deviceconfig/device_dialogs.h"
#include "deviceconfig/morvath_dialogs.h"
#include "support/driver_catalogue.h"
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

template <typename Dialog>
std::unique_ptr<CDialog> Child(CWnd* owner, XmlNode* node, XmlNode* parent, XmlNode* root) {
  return std::make_unique<Dialog>(owner, node, parent, root);
}

std::unique_ptr<CDialog> UsualChild(CWnd* owner, XmlNode* node, XmlNode* parent, XmlNode* root) {
  auto dialog = std::make_unique<QDDlgChildDeviceCfg>(owner, node, parent, root);
  dialog->SetHexaStnum(DriverInfo(DriverTypeOf(*node).View()).stations.hex_digits > 0);
  return dialog;
}

// The types with a dialog of their own; plug-ins add theirs.
auto& OwnDialogs() {
  constexpr MakeDriverDialog kGateway = &Connection<QDDlgConnectionGenericTcpUdpCfg>;
  static std::map<std::pair<DriverLevel, QDWString>, MakeDriverDialog> table{
      {{kParentDriver, kComSerial}, &Connection<QDDlgConnectionRSCfg>},
      {{kParentDriver, kComGenericModbusTcp}, kGateway},
      {{kParentDriver, kComGenericTcp}, kGateway},
      {{kParentDriver, kComGenericUdp}, kGateway},
      {{kParentDriver, kMorvathRS}, &Device<QDDlgRSMorvathDeviceCfg>},
      {{kParentDriver, kMorvathTCP}, &Device<QDDlgXportMorvathDeviceCfg>},
      {{kChildDriver, kMorvath}, &Child<QDDlgNewModifyMorvath>},
      // They stand below no line, but a configuration may say so.
      {{kChildDriver, kOpcClient}, &UsualChild},
      {{kChildDriver, kMerdan}, &UsualChild},
  };
  return table;
}

// By how the type is reached; null for one that does not stand there.
MakeDriverDialog UsualDialog(DriverLevel level, const QDWString& type) {
  const CDriverInfo& info = DriverInfo(type.View());
  if (level == kChildDriver) return info.lines && !*info.own_lines ? &UsualChild : nullptr;
  if (info.IsConnection()) return &Connection<QDDlgConnectionCarvixCfg>;
  if (!*info.own_lines) return nullptr;
  return info.own_lines == std::wstring_view(L"RS") ? &Device<QDDlgRSDeviceCfg>
                                                    : &Device<QDDlgXportDeviceCfg>;
}

bool Edit(DriverLevel level, CWnd* owner, XmlNode* node, XmlNode* parent, XmlNode* root) {
  const QDWString type = DriverTypeOf(*node);
  const auto own = OwnDialogs().find({level, type});
  const MakeDriverDialog make = own != OwnDialogs().end() ? own->second : UsualDialog(level, type);
  return make && make(owner, node, parent, root)->DoModal() == IDOK;
}

}  // namespace

void SetDriverDialog(DriverLevel level, const wchar_t* type, MakeDriverDialog make) {
  OwnDialogs()[{level, type}] = make;
}

bool EditParentDriver(CWnd* owner, XmlNode* node, XmlNode* root) {
  NodeOrNew(*root, L"CommSystem");
  return Edit(kParentDriver, owner, node, nullptr, root);
}

bool EditChildDriver(CWnd* owner, XmlNode* node, XmlNode* parent_driver, XmlNode* root) {
  return Edit(kChildDriver, owner, node, parent_driver, root);
}
