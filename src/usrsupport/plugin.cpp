#include "usrsupport/plugin.h"

#include "core/main_cfg.h"
#include "driversupport/device.h"
#include "driversupport/variable_names.h"
#include "platform/ui/message_box.h"
#include "tools/texts/text_id.h"
#include "usrsupport/documents/plugin_documents.h"
#include "usrsupport/options_dialog.h"

namespace {

// Filled before main, then only read.
std::map<const CRuntimeClass*, const Plugin*>& Entries() {
  static std::map<const CRuntimeClass*, const Plugin*> entries;
  return entries;
}

// The registry asks only for drivers whose very class has an entry.
const Plugin& PluginOf(QDDriver* driver) { return *PluginEntry::Find(driver->GetRuntimeClass()); }

bool OptionsDlgProc(CWnd* parent, QDDriver* driver) {
  const Plugin& plugin = PluginOf(driver);
  auto* device = dynamic_cast<QDDriverDevice*>(driver);
  if (!device) return false;
  if (!plugin.options) {
    return !plugin.buttons.empty() &&
           QDDlgOptions(parent, *device, plugin.buttons).DoModal() == IDOK;
  }
  XmlNode* node = QDMainCfg::Get().DeviceNode(device->Id());
  if (!node || !plugin.options({parent, *device, node})) return false;
  QDMainCfg::Get().SetDirty(true);
  return true;
}

CDialog* CreateChildOptionsDlgProc(CWnd* parent, QDDriver* driver) {
  const Plugin& plugin = PluginOf(driver);
  auto* device = dynamic_cast<QDDriverDevice*>(driver);
  if (!device || plugin.buttons.empty()) return nullptr;
  auto page = std::make_unique<QDDlgOptions>(parent, *device, plugin.buttons);
  page->SetChild();
  return page->Create(parent) ? page.release() : nullptr;
}

bool SelectVarDlgProc(CWnd* parent, QDDriver* driver, QDDriverServices::Selection& selection,
                      int kinds, int maximum) {
  const Plugin& plugin = PluginOf(driver);
  if (!plugin.select) return false;
  const SelectionCall call{parent, *driver, selection, static_cast<uint32_t>(kinds), maximum};
  const uint32_t served = plugin.select_kinds ? plugin.select_kinds : call.driver.Flags();
  if (served == UINT32_MAX || call.mask & served) return plugin.select(call);
  AfxMessageBox(32239_text, MB_OK, parent);
  return false;
}

bool SelectOutputVarDlgProc(CWnd* parent, QDDriver* driver, QDDriverServices::Selection& selection,
                            int kinds, int maximum) {
  const auto select = PluginOf(driver).select_output;
  return select && select({parent, *driver, selection, static_cast<uint32_t>(kinds), maximum});
}

}  // namespace

bool AppendVariable(const SelectionCall& call, const wchar_t* code) {
  call.selection.push_back(JoinDriverVariable(call.driver.Name(), code));
  return true;
}

bool ToggleVariable(const SelectionCall& call, const wchar_t* code) {
  const QDWString name = JoinDriverVariable(call.driver.Name(), code);
  const bool chosen = std::ranges::count(call.selection, name) > 0;
  call.selection.clear();
  return chosen || AppendVariable(call, code);
}

PluginEntry::PluginEntry(const CRuntimeClass* driver_class, const Plugin& plugin) {
  Entries().try_emplace(driver_class, &plugin);
}

const Plugin* PluginEntry::Find(const CRuntimeClass* driver_class) {
  const auto found = Entries().find(driver_class);
  return found == Entries().end() ? nullptr : found->second;
}

void PluginEntry::RegisterAll() {
  static bool done = false;
  if (std::exchange(done, true)) return;
  for (const auto& [driver_class, plugin] : Entries()) {
    if (!QDDriverServices::Add(driver_class, &OptionsDlgProc, &SelectVarDlgProc,
                               &SelectOutputVarDlgProc)) {
      continue;
    }
    if (plugin->initialize) plugin->initialize();
    PluginDocuments::Register(driver_class);
    QDDriverServices::AddCreateChildOptionsDlg(driver_class, &CreateChildOptionsDlgProc);
  }
}
