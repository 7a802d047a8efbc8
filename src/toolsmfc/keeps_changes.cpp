#include "toolsmfc/keeps_changes.h"

#include "platform/ui/message_box.h"
#include "tools/texts/text_id.h"

bool MayLoseChanges(CDialog& dialog) {
  const int answer = AfxMessageBox(32472_text, MB_YESNOCANCEL | MB_ICONQUESTION, &dialog);
  if (answer == IDYES) dialog.SendMessage(WM_COMMAND, IDOK);
  return answer == IDNO;
}
