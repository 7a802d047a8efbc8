#include "administration/preferences_dialog.h"
#include "app/configuration.h"
#include "app/main_frame.h"
#include "app/web_server.h"
#include "core/main_cfg.h"
#include "core/ui/password_dialog.h"
#include "core/ui/wait_behind.h"
#include "platform/system/programs.h"
#include "platform/ui/application.h"
#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

// What the user reads while the configuration is reloaded for another mode.
constexpr int kEnteringEditMode = 32743_text;
constexpr int kEnteringRunMode = 32744_text;

// The question, which takes the program's name.
QDWString AboutTheProgram(int question) {
  return QDFormat(QDLoadString(question), QDMeridaneSetup::Get().ProgramName().Text());
}

}  // namespace

void CMainFrame::Wait(int text_id, const std::function<void()>& job) {
  WaitBehind(this, QDLoadString(text_id), [&](QDProgress&) {
    job();
    return true;
  });
}

void CMainFrame::StartCommSystem() {
  Wait(33855_text, [] { QDCommSystem::Get().Start(); });
  status_bar_.SetCommState(0);
  SetTimer(kCommTimer, 2000);
}

void CMainFrame::StopCommSystem(int text_id) {
  KillTimer(kCommTimer);
  Wait(text_id, [] { QDCommSystem::Get().Stop(); });
  status_bar_.SetCommState(0);
}

void CMainFrame::OnRunMode() {
  if (IsRunMode()) return;
  if (!SaveView() || !RunDebugCheck() || !SaveConfiguration()) return;
  if (view_) view_->SendMessage(WM_STOP_VIEW_UPDATES);
  QDMeridaneSetup::Get().SetRuntime(true);
  tool_bar_.ShowWindow(false);
  ReloadAll(kEnteringRunMode);
}

void CMainFrame::OnEditMode() {
  if (IsEditMode() || !AskEditionPassword() || !SaveConfiguration()) return;
  if (view_) view_->SendMessage(WM_STOP_VIEW_UPDATES);
  QDMeridaneSetup::Get().SetRuntime(false);
  tool_bar_.ShowWindow(UserSettings().ReadDword(L"StateToolbar").value_or(1));
  ReloadAll(kEnteringEditMode);
}

bool CMainFrame::AskEditionPassword() {
  constexpr int kLongest = 8;
  const QDMainCfg& configuration = QDMainCfg::Get();
  const QDWString stored = configuration.Value(L"Preferences/EditionPassword/Password");
  if (stored.IsEmpty() || configuration.Value(L"Preferences/EditionPassword/Active") != L"T") {
    return true;
  }
  // One that was protected on another machine is too long to be typed.
  const QDWString password = ReadEditionPassword(stored).value_or(stored);
  return CPasswordDlg(this, password, kLongest, false).DoModal() == IDOK;
}

bool CMainFrame::RunDebugCheck() {
  QDDebugInfo& warnings = QDDebugInfo::Get();
  // Its rows lead to the warnings of the last check, which are gone from now on.
  debug_bar_.ShowBar(false);
  warnings.Invalidate();
  for (const Checker& checker : parts_.checkers) checker.check();
  // Both answers lead somewhere, so Escape gives neither.
  const auto wants_to_see = [this] {
    return AfxMessageBox(790, MB_YESNO | MB_ICONQUESTION, this) == IDYES;
  };
  if (warnings.Size() == 0 || !wants_to_see()) return true;
  debug_bar_.ShowWarnings();
  return false;
}

bool CMainFrame::SaveConfiguration() {
  QDMainCfg& configuration = QDMainCfg::Get();
  if (!configuration.Dirty() || configuration.Save()) return true;
  AfxMessageBox(60202, MB_ICONERROR, this);
  return false;
}

bool CMainFrame::ReloadAll(int text_id) {
  if (!SaveConfiguration()) return false;
  SaveLastView();
  SetView(nullptr);
  history_.clear();
  KillTimer(kHttpTimer);
  KillTimer(kCommTimer);
  QDWString problem;
  Wait(text_id, [&] {
    for (const RunModeService& service : parts_.services) service.stop();
    StopHttpServer();
    LoadConfiguration(&problem);
  });
  if (!problem.IsEmpty()) AfxMessageBox(problem, MB_ICONERROR, this);
  status_bar_.SetServerState(IsRunMode() ? -1 : 0);
  if (text_id == kEnteringRunMode || text_id == kEnteringEditMode) {
    QDSystemEventsServer::instance->saveSystemEvent(IsRunMode() ? kRunModeEntered
                                                                : kEditModeEntered);
  }
  QDMeridaneSetup::Get().InvalidateStatusTreeId();
  StartCommSystem();
  ApplyUserChecks();
  ScheduleHttpServerStart();
  OpenStartView();
  return true;
}

void CMainFrame::RestartHttpServer() {
  KillTimer(kHttpTimer);
  Wait(601_text, &StopHttpServer);
  ScheduleHttpServerStart();
}

bool CMainFrame::AskToClose() { return Confirm(this, AboutTheProgram(34195_text)) && SaveView(); }

void CMainFrame::OnClose() {
  if (ui::ModalDepth() == 0 && AskToClose()) CloseProgram();
}

void CMainFrame::RestartProgram() {
  if (!Confirm(this, AboutTheProgram(60203_text)) || !SaveView()) return;
  if (StartProgram(QDFormat(L"\"%s\" RELOAD", parts_.program)) != 0) {
    AfxMessageBox(61706, MB_ICONERROR, this);
    return;
  }
  // Not from within the command that asks for it.
  ui::Post(Handle(), [this] { CloseProgram(); });
}

void CMainFrame::CloseProgram() {
  KillTimer(kHttpTimer);
  SaveLastView();
  SetView(nullptr);
  StopCommSystem(32036_text);
  QDSystemEventsServer::instance->saveSystemEvent(kProgramClosed);
  DestroyWindow();
  ui::Application::Quit();
}
