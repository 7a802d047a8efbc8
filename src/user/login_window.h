#pragma once

#include "tools/string.h"

class CWnd;

// The way to the person at the screen, which the program's window side provides. The window thread
// is the one that runs the windows.
class QDLoginWindow {
 public:
  virtual ~QDLoginWindow() = default;

  // Shows the login over `parent` until it is closed; false when it was cancelled. Window thread.
  virtual bool AskForLogin(CWnd* parent, const QDWString& prompt, QDWString& name,
                           QDWString& password) = 0;
  virtual bool IsWindowThread() const = 0;
  // Has the window thread call UserContextAuthorized with these values soon; the name stays until
  // then. False when there is no main window. Other threads.
  virtual bool PostAuthorizeUser(int type, const wchar_t* name) = 0;
  // Does what PostAuthorizeUser has asked for so far, and nothing else: the window thread calls it
  // while it waits for a thread that may wait for a login.
  virtual void HandleAuthorizeUser() = 0;
};

// The program sets it once its main window can ask, and null before that window goes.
void SetLoginWindow(QDLoginWindow* window);
QDLoginWindow* LoginWindow();
