#include "core/ui/wait_behind.h"

#include "support/meridane_setup.h"

bool WaitBehind(CWnd* parent, const wchar_t* text, const QDJob& job, bool bar) {
  QDWaitDlg dialog(parent);
  dialog.SetText(text);
  dialog.SetWaitImage(CBitmap::Load(QDMeridaneSetup::Get().ProgramIDResource()), kMagenta);
  dialog.ShowBar(bar);
  return RunJob(dialog, job);
}
