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
#include "systemevents/system_events_server.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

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
  Wait(33855_text, [this] { plant_.StartDevices(); });
  status_bar_.SetCommState(0);
  SetTimer(kCommTimer, 2000);
}

void CMainFrame::StopCommSystem(int text_id) {
  KillTimer(kCommTimer);
  Wait(text_id, [this] { plant_.StopDevices(); });
  status_bar_.SetCommState(0);
}

void CMainFrame::OnRunMode() {
  if (IsRunMode()) return;
  if (SaveView() && RunDebugCheck() && SaveConfiguration()) EnterMode(true);
}

void CMainFrame::OnEditMode() {
  if (!IsEditMode() && AskEditionPassword() && SaveConfiguration()) EnterMode(false);
}

void CMainFrame::EnterMode(bool run_mode) {
  TellView(WM_STOP_VIEW_UPDATES);
  QDMeridaneSetup::Get().SetRuntime(run_mode);
  tool_bar_.ShowWindow(!run_mode && UserSettings().ReadDword(L"StateToolbar").value_or(1));
  ReloadAll(run_mode ? 32744_text : 32743_text, Plant::kAnotherMode);
}

bool CMainFrame::AskEditionPassword() {
  constexpr int kLongest = 8;
  const QDMainCfg& configuration = QDMainCfg::Get();
  const QDWString stored = configuration.Value(L"Preferences/EditionPassword/Password");
  if (stored.IsEmpty() || configuration.Value(L"Preferences/EditionPassword/Active") != L"T") {
    return true;
  }
  // A password that was protected on another machine cannot be read here. Its protected form is too
  // long for anybody to have typed it.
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

bool CMainFrame::ReloadAll(int text_id, Plant::Change change) {
  if (!SaveConfiguration()) return false;
  SaveLastView();
  SetView(nullptr);
  history_.clear();
  KillTimer(kHttpTimer);
  KillTimer(kCommTimer);
  QDWString problem;
  Wait(text_id, [&] { problem = plant_.Reload(change); });
  status_bar_.SetServerState(IsRunMode() ? -1 : 0);
  StartCommSystem();
  ApplyUserChecks();
  ScheduleHttpServerStart();
  OpenStartView();
  // The plant is watched meanwhile: whoever changed the mode may have left.
  if (!problem.IsEmpty()) AfxMessageBox(problem, MB_ICONERROR, this);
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
  KillTimer(kCommTimer);
  Wait(32036_text, [this] { plant_.StopAll(); });
  QDSystemEventsServer::instance->saveSystemEvent(kProgramClosed);
  DestroyWindow();
  ui::Application::Quit();
}
