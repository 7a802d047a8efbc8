// The main window's part in changing the devices: they are stopped while the user edits, and their
// lines are checked before they start again.
#include "administration/device_system_dialog.h"
#include "administration/device_wizard.h"
#include "administration/line_warnings_dialog.h"
#include "app/main_frame.h"
#include "core/main_cfg.h"
#include "core/ui/edited_document.h"
#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "system/device_nodes.h"
#include "system/device_pasts.h"
#include "systemevents/system_events_server.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/progress_dialogs.h"

namespace {

constexpr int kStopping = 32745_text;

}  // namespace

bool CMainFrame::OnDevicesCfg() {
  StopCommSystem(kStopping);
  const bool changed = EditDevices({});
  changed ? CheckAndReload(32746_text) : StartCommSystem();
  return changed;
}

void CMainFrame::OfferWizard() {
  if (!Confirm(this, 603)) return;
  if (IsRunMode() && !AskEditionPassword()) return;
  StopCommSystem(kStopping);
  const auto wizard = [this](XmlNode& root) {
    return QDDlgDeviceSystemWizzard(this, &root).DoModal();
  };
  ChangeDevices(wizard) ? CheckAndReload(601_text) : StartCommSystem();
}

bool CMainFrame::EditDevices(const QDWString& selected) {
  std::set<QDWString> confirmed;
  const auto edit = [&](XmlNode& root) {
    QDDlgDeviceSystemCfg editor(this, &root, selected);
    const int answer = editor.DoModal();
    confirmed = editor.ConfirmedLines();
    return answer;
  };
  if (!ChangeDevices(edit)) return false;
  changed_lines_.merge(confirmed);
  return true;
}

bool CMainFrame::ChangeDevices(const std::function<int(XmlNode& root)>& editor) {
  // Their history files follow when the configuration is loaded anew.
  bool has_tried = false;
  const auto note_names = [&](const XmlNode& before, XmlNode& after) {
    has_tried = true;
    // A new one in the place of another gets the id of that one.
    std::vector<const XmlNode*> lines = ChildrenOf(after.Node(L"CommSystem"));
    const std::set<QDWString> rewired =
        RewiredLines(before.Node(L"CommSystem"), after.Node(L"CommSystem"));
    std::erase_if(lines, [&](auto* line) { return !rewired.contains(line->Value(L"Id")); });
    SettleDevicePasts(before, after);
    for (const XmlNode* line : lines) changed_lines_.insert(line->Value(L"Id"));
    NoteRenamedDevices(before.Node(L"CommSystem"), after.Node(L"CommSystem"));
  };
  if (!EditAndSave(this, QDMainCfg::Get(), L"", editor, note_names)) {
    changed_lines_.clear();
    if (has_tried) OnViewRefresh();  // what the view holds of the configuration is gone
    return false;
  }
  QDMeridaneSetup::Get().InvalidateDeviceId();
  QDSystemEventsServer::instance->saveSystemEvent(kDevicesChanged);
  return true;
}

QDWString CMainFrame::CheckCommSystem() {
  QDMainCfg& configuration = QDMainCfg::Get();
  for (;;) {
    XmlDocument lines(*configuration.Node(L"CommSystem"));  // the checker's thread writes into it
    QDSetupCommSystem checker;
    checker.LoadCfg(lines.Root(), &changed_lines_);
    CDlgProgress dialog(this);
    dialog.Setup(QDMeridaneSetup::Get().ProgramName(), QDLoadString(33850), QDLoadString(32037),
                 true);
    dialog.SetButtonText(QDLoadString(312));
    const bool is_checked =
        RunJob(dialog, [&](CDlgProgress& progress) { return checker.Start(&progress), true; });
    if (checker.HasNewRates()) {
      *configuration.Node(L"CommSystem") = *lines.Root();
      // The devices are saved already, and must be reloaded whatever becomes of their speeds.
      if (!SaveEdited(this, configuration)) configuration.SetDirty(false);
    }
    if (!is_checked || checker.WarningsSize() == 0) return {};
    QDDlgSetupCommSystemWarnings warnings(this, &checker);
    if (warnings.DoModal() != IDOK) return warnings.ChosenDevice();
  }
}

void CMainFrame::CheckAndReload(int text_id) {
  SaveLastView();
  if (!SaveView()) SaveView();  // it goes in any case, so the user gets a second chance
  SetView(nullptr);
  for (QDWString device; !(device = CheckCommSystem()).IsEmpty() && EditDevices(device);) {
  }
  changed_lines_.clear();
  if (ReloadAll(text_id)) return;
  StartCommSystem();
  OnViewRefresh();
}
