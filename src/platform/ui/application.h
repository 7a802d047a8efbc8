#pragma once

#include <functional>

#include "platform/ui/wnd.h"

// The program's loop and what belongs to the process as a whole.
namespace ui {

// One in a process, made in main() before any window and outliving them all. Sets the look, the
// fonts and the scale; numbers are still read and written with a decimal point.
class Application {
 public:
  Application(int& argc, char** argv);
  ~Application();
  Application(const Application&) = delete;
  Application& operator=(const Application&) = delete;

  // Handles messages until Quit; returns its code. An exception out of a handler ends it and is
  // thrown on to the caller.
  static int Run();
  static void Quit(int code = 0);
  static bool IsOffscreen();
};

// The window that owns dialogs without a parent, and receives what services post to the program.
// Its handle may be asked by any thread.
void SetMainWindow(CWnd* window);
CWnd* MainWindow();
HWND MainWindowHandle();

// What the toolkit itself says, as in its file dialog and the menus of edit fields: "en", "es".
// English when it knows no other.
void SetLanguage(const wchar_t* code);
// The caption of message boxes.
void SetProgramName(const wchar_t* name);
QDWString ProgramName();
// The icon of every window that sets none.
void SetProgramIcon(const CBitmap& icon);

// Called when the outermost loop has nothing to do, at most ten times a second; never while a modal
// dialog runs.
void SetIdleHandler(std::function<void()> handler);
// From now on all dialogs, message boxes and menus, those that run and those that are still to
// come, soon end as if the user had cancelled them, until the idle handler is taken away. One that
// this handler itself opens stays. For signal handlers; it returns at once.
void CancelDialogs();
// Called on the GUI thread when the desktop's session ends, or its user quits the program from
// outside.
void SetSessionEndHandler(std::function<void()> handler);
// How many dialogs, message boxes and menus run inside one another now.
int ModalDepth();

// Called on the GUI thread when the descriptor can be read; a null function ends it.
void WatchDescriptor(int descriptor, std::function<void()> readable);

// Handles what is due without waiting.
void PumpMessages();

}  // namespace ui

// While it lives, the wait cursor shows everywhere.
class CWaitCursor {
 public:
  CWaitCursor();
  ~CWaitCursor();
  CWaitCursor(const CWaitCursor&) = delete;
  CWaitCursor& operator=(const CWaitCursor&) = delete;
};
