#include "app/views.h"

#include "app/status_view.h"
#include "core/debug_info.h"
#include "core/main_cfg.h"
#include "reports/ui/editor_dialog.h"
#include "scada/screen_kind.h"
#include "scada/ui/scada_editor.h"
#include "support/meridane_setup.h"
#include "systemevents/system_events_server.h"
#include "tools/texts/text_id.h"
#include "user/security_manager.h"

namespace {

// The screen gets the size of the room in which it is shown.
void WriteScreenFor(const QDWString& name, const RECT& view, XmlDocument& file) {
  const auto length = [](int pixels) {
    return (pixels - ui::kScrollBar) / PageView::kPixelsAMillimetre;
  };
  WriteNewScreen(name, length(view.Width()), length(view.Height()), file);
}

void FollowStartScreen(const QDWString& old_name, const QDWString& name) {
  QDMainCfg& configuration = QDMainCfg::Get();
  XmlNode* start = configuration.Node(L"Preferences/StartScreen");
  if (!start || start->Value() != old_name) return;
  start->SetValue(name.Text());
  configuration.SetDirty(true);
  configuration.Save();  // at once, as the file has its new name; should it fail, it is tried again
}

constexpr DocumentCommands kScreenCommands{
    .caption = 731_text,
    .items = ui::FromTo(7500, 8499),
    .create = 9500,
    .drop_down = 31882,
    .picture = 6,
    .texts = {32384_text, 693_text, 694_text, 32393_text, 32391_text, 687_text},
    .created_event = kScreenCreated,
    .deleted_event = kScreenDeleted,
    .renamed_event = kScreenRenamed,
    .modified_message = WM_SCREENS_MODIFIED,
    .active_setting = nullptr,
    .reopens = false,
    .write_new = &WriteScreenFor,
    .follow = &FollowStartScreen,
};

constexpr ViewDocuments kScreens{
    .extension = L".XSCN",
    .right = QDSecurityManager::kScreen,
    .warnings = QDDebugInfo::kScreen,
    .save_as_title = 33859_text,
    .name_taken = 690_text,
    .changed = [] { QDMeridaneSetup::Get().InvalidateScadaId(); },
    .commands = &kScreenCommands,
};

constexpr DocumentCommands kReportCommands{
    .caption = 32382_text,
    .items = ui::FromTo(8500, 9449),
    .create = 9503,
    .drop_down = 31908,
    .picture = 17,
    .texts = {32385_text, 32386_text, 32387_text, 32394_text, 32390_text, 32392_text},
    .created_event = kReportCreated,
    .deleted_event = kReportDeleted,
    .renamed_event = kReportRenamed,
    .modified_message = WM_REPORTS_MODIFIED,
    .active_setting = L"ActiveReport",
    .reopens = true,
    .write_new = [](const QDWString& name, const RECT&,
                    XmlDocument& file) { WriteNewDocument(ReportKind(), name, {}, file); },
};

constexpr ViewDocuments kReports{
    .extension = L".XRPT",
    .right = QDSecurityManager::kReport,
    .warnings = QDDebugInfo::kReport,
    .save_as_title = 33858_text,
    .name_taken = 32388_text,
    .changed = [] { QDMeridaneSetup::Get().InvalidateReportId(); },
    .commands = &kReportCommands,
};

}  // namespace

const std::vector<HostedView>& HostedViews() {
  static const std::vector<HostedView> views = {
      {kScreenView, &CDlgScadaEditor::Open, &kScreens},
      {kReportView, &CDlgEditor::Open, &kReports},
      {kStatusView, &QDViewStatus::Open},
  };
  return views;
}
