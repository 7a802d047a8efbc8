#include "platform/ui/wnd.h"

#pragma once

enum : UINT {
  MB_OK = 0,
  MB_OKCANCEL = 1,
  MB_YESNOCANCEL = 3,
  MB_YESNO = 4,
  MB_RETRYCANCEL = 5,
  MB_ICONERROR = 0x10,
  MB_ICONQUESTION = 0x20,
  MB_ICONWARNING = 0x30,
  MB_ICONINFORMATION = 0x40,
  MB_DEFBUTTON2 = 0x100,
};

// A message with the program's name as caption, until the user answers: IDOK, IDCANCEL, IDYES, IDNO
// or IDRETRY. Escape answers Cancel, or OK when that is the only button. From a worker it is shown
// by the GUI thread while the worker waits. Without a parent the active window owns it.
int AfxMessageBox(const wchar_t* text, UINT type = MB_OK, CWnd* parent = nullptr);
// The text of that number.
int AfxMessageBox(int text_id, UINT type = MB_OK, CWnd* parent = nullptr);

// Asks a question that is answered with Yes or No; true after Yes.
bool Confirm(CWnd* parent, const wchar_t* question);
bool Confirm(CWnd* parent, int question_id);

namespace ui {
// For a program without a display: from now on messages go to standard error. The answer is the one
// that asks for nothing: Cancel, else No, else OK.
void WriteMessages();

// The text of a message box; null of any other window.
const QDWString* MessageText(const CWnd& window);
}  // namespace ui
