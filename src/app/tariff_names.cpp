#include "app/tariff_names.h"

#include "core/main_cfg.h"
#include "core/ui/edited_document.h"
#include "driversupport/device.h"
#include "driversupport/locked_driver.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr std::wstring_view kExtension = L".XDCT";

// Whether a text below the node has changed.
bool RenameIn(XmlNode& node, const TariffRename& rename) {
  const QDWString text = node.Value();
  bool changed = false;
  if (text.Find(L':') >= 0) {
    const QDWString renamed = WithNewNames(text, rename);
    changed = renamed != text;
    if (changed) node.SetValue(renamed.Text());
  }
  for (XmlNode* child : node.Childs()) changed |= RenameIn(*child, rename);
  return changed;
}

bool RenameInDevices(XmlNode& node, const TariffRename& rename) {
  bool changed = false;
  for (XmlNode* child : node.Childs()) changed |= RenameInDevices(*child, rename);
  const QDWString tariff = node.Value(L"Discriminator");
  if (tariff == rename.to || CompareNoCase(tariff, rename.from) != 0) return changed;
  node.SetValue(L"Discriminator", rename.to);
  const LockedDriver driver(node.Value(L"Id"));
  if (auto* device = driver ? dynamic_cast<QDDriverDevice*>(&*driver) : nullptr) {
    device->SetDefaultDiscriminator(rename.to);
  }
  return true;
}

}  // namespace

QDWString WithNewNames(const QDWString& text, const TariffRename& rename) {
  const std::wstring_view rest = text.View();
  const std::wstring file = std::wstring(rename.from.View()) += kExtension;
  std::wstring renamed;
  for (size_t at = 0; at < rest.size();) {
    const size_t end = at + file.size();
    const bool names_it =
        (at == 0 || rest[at - 1] == L'[') && end < rest.size() &&
        (rest[end] == L'@' || rest[end] == L':') &&
        CompareNoCase(std::wstring(rest.substr(at, file.size())).c_str(), file.c_str()) == 0;
    if (!names_it) {
      renamed += rest[at++];
      continue;
    }
    (renamed += rename.to.View()) += kExtension;
    at = end;
    for (const auto& [from, to] : rename.hour_types) {
      const std::wstring type = L'@' + std::wstring(from.View()) + L':';
      if (!rest.substr(at).starts_with(type)) continue;
      ((renamed += L'@') += to.View()) += L':';
      at += type.size();
      break;
    }
  }
  return QDWString(renamed);
}

void CarryTariffNames(const TariffRename& rename) {
  QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  for (const wchar_t* documents : {L"*.XRPT", L"*.XSCN"}) {
    for (const FoundFile& file : FindFiles(setup.CfgFile(documents))) {
      XmlDocument document;
      if (file.is_folder || !document.Load(setup.CfgFile(file.name.c_str()))) continue;
      if (RenameIn(*document.Root(), rename)) SaveEdited(nullptr, document);
    }
  }
  setup.InvalidateReportId();
  setup.InvalidateScadaId();
  QDMainCfg& configuration = QDMainCfg::Get();
  XmlNode* const devices = configuration.Node(L"CommSystem");
  if (devices && RenameInDevices(*devices, rename)) SaveEdited(nullptr, configuration);
}
