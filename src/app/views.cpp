#include "app/views.h"

#include "app/status_view.h"
#include "core/debug_info.h"
#include "reports/ui/editor_dialog.h"
#include "support/meridane_setup.h"
#include "systemevents/system_events_server.h"
#include "tools/text_id.h"
#include "user/security_manager.h"

namespace {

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
      {kReportView, &CDlgEditor::Open, &kReports},
      {kStatusView, &QDViewStatus::Open},
  };
  return views;
}
