#include <cstring>

#include "app/main_frame.h"
#include "platform/system/programs.h"
#include "platform/system/text/text.h"
#include "platform/system/threads.h"
#include "platform/ui/application.h"
#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"

void CMainFrame::BindRequests() {
  OnMessage(WM_EXECUTE_PROGRAM, &CMainFrame::OnExecuteProgram);
  OnMessage(WM_SHOW_WARNING_SOURCE, &CMainFrame::OnShowWarningSource);
}

LRESULT CMainFrame::OnExecuteProgram(WPARAM program, LPARAM) {
  if (IsEditMode()) return 0;
  const auto& [name, parameters] = *reinterpret_cast<const ProgramToRun*>(program);
  const QDWString line = QDFormat(L"%s %s", name.Text(), parameters.Text());
  const int error = StartProgram(line);
  if (error == 0 || OpenDocument(name)) return 0;
  const std::wstring reason = Utf8ToWide(std::strerror(error));
  // An event may ask each second. One message tells of them all: else none could be closed for long
  // enough to mend the event, or they would pile up where nobody is.
  constexpr DWORD kSeriesPauseMs = 60000;
  FailedProgram& failed = failed_programs_[name.Text()];
  const DWORD now = GetTickCount();
  const bool goes_on = failed.last && now - *failed.last < kSeriesPauseMs;
  failed.last = now;
  if (goes_on || failed.has_message) return 0;
  failed.has_message = true;
  AfxMessageBox(QDFormat(QDLoadString(32347), line.Text(), reason.c_str()), MB_OK, this);
  failed.has_message = false;
  return 0;
}

LRESULT CMainFrame::OnShowWarningSource(WPARAM, LPARAM index) {
  const QDDebugInfo& warnings = QDDebugInfo::Get();
  if (index < 0 || index >= warnings.Size() || ui::ModalDepth() > 0) return 0;
  const int warning = static_cast<int>(index);
  const QDWString name = warnings.Name(warning);
  const QDWString element = warnings.Info(warning);
  for (const Checker& checker : parts_.checkers) {
    if (!checker.show || checker.resource != warnings.ResourceType(warning)) continue;
    checker.show(*this, name, element);
    return 0;
  }
  for (const HostedView& hosted : parts_.views) {
    if (!hosted.documents || hosted.documents->warnings != warnings.ResourceType(warning)) continue;
    const bool is_shown = IsShown(hosted.kind, name);
    if (!is_shown && !OpenView(hosted.kind, name)) return 0;
    view_->SendMessage(WM_SELECT_CONTROL_BY_ID, reinterpret_cast<WPARAM>(element.Text()));
    // The next key is meant for the warnings, not for what the editor has selected.
    if (!is_shown) debug_bar_.TakeKeyboard();
    return 0;
  }
  return 0;
}
