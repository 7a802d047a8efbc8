#pragma once

#include <functional>
#include <source_location>
#include <typeinfo>
#include <vector>

#include "platform/ui/wnd.h"

// Drives dialogs in a test as a user would, without a display:
//
//   ui::Script script;  // each step meets the next modal window
//   script.On<NameDialog>([](ui::User& user) { user.Type(5580, L"A.B"); user.Click(IDOK); })
//       .OnMessage(32764)  // by text number, answered with OK
//       .On<NameDialog>([](ui::User& user) { user.Type(5580, L"Line 1"); user.Click(IDOK); });
//   EXPECT_EQ(dialog.DoModal(), IDOK);
//
// A step runs when the window's loop is idle. A window that no step expects, or a step that no
// window meets in time, closes all loops and fails the test with the window's title and texts.
namespace ui {

// What a user can do with a window. Doing it to a control that is hidden or disabled fails the
// test.
class User {
 public:
  explicit User(CWnd& window) : window_(window) {}

  void Type(int id, const wchar_t* text);  // in place of the present text, key by key
  void Append(int id, const wchar_t* text);
  void Paste(int id, const wchar_t* text);
  void Click(int id);
  void Pick(int id, int index);  // a combo box's item, a list's row, a tab
  void Pick(int id, const wchar_t* text);
  void PickNode(int id, HTREEITEM item);
  void DoubleClick(int id, int row);
  // The left button, at client pixels of a control; 0 means the window itself. MK_ keys are held.
  void MouseDown(int id, POINT point, int keys = 0);
  void MouseMove(int id, POINT point, int keys = MK_LBUTTON);
  void MouseUp(int id, POINT point, int keys = 0);
  void ClickAt(int id, POINT point, int keys = 0);
  void DoubleClickAt(int id, POINT point);
  void Press(int key, int modifiers = 0);  // VK_ code, to whatever has the focus
  void TurnWheel(int id, int steps);       // with the mouse over the control; down is negative
  void EditLabel(const wchar_t* text);     // in the label that is being edited, ended with Enter
  void Close();                            // the close box
  // Chooses a command of the menu bar after opening its menu.
  void Choose(int command);

  CWnd& Window() { return window_; }
  // The user at the page, inside this window, on which that control lies.
  User AtPageOf(int id);
  QDWString Text(int id) const { return window_.GetDlgItemText(id); }
  QDWString Tip() const;  // what shows beside the mouse or a field

 private:
  CWnd* Usable(int id, const char* deed);
  void Mouse(int id, int type, POINT point, int keys);
  static void TypeHere(CWnd& item, const wchar_t* text);
  CWnd& window_;
};

class Script {
 public:
  explicit Script(int milliseconds_a_step = 10000);
  ~Script();  // fails the test when steps are left
  Script(const Script&) = delete;
  Script& operator=(const Script&) = delete;

  // The next modal window is a T. The function gets ui::User&, or User& and T&.
  template <class T, class F>
  Script& On(F deeds, std::source_location where = std::source_location::current()) {
    return Add(
        typeid(T).name(), [](CWnd& window) { return dynamic_cast<T*>(&window) != nullptr; },
        [deeds](User& user) {
          if constexpr (std::is_invocable_v<F, User&, T&>) {
            deeds(user, dynamic_cast<T&>(user.Window()));
          } else {
            deeds(user);
          }
        },
        where);
  }
  // The next modal window is a message with that text, or the beginning of it.
  Script& OnMessage(int text_id, int answer = 0,
                    std::source_location where = std::source_location::current());
  Script& OnMessage(const wchar_t* text, int answer = 0,
                    std::source_location where = std::source_location::current());
  // The next modal window is a popup menu; chooses the command, 0 closes it.
  Script& OnMenu(int command, std::source_location where = std::source_location::current());
  // The next modal window asks for a colour, or for a file or folder; null cancels.
  Script& OnColour(COLORREF colour, std::source_location where = std::source_location::current());
  Script& OnPath(const wchar_t* path, std::source_location where = std::source_location::current());
  // The next modal window is one that the function expects.
  Script& OnWindow(std::function<bool(CWnd&)> expects, std::function<void(User&)> deeds,
                   std::source_location where = std::source_location::current());

 private:
  Script& Add(const char* name, std::function<bool(CWnd&)> expects,
              std::function<void(User&)> deeds, std::source_location where);
  struct Inner;
  std::unique_ptr<Inner> inner_;
};

// Every test that includes this has an application, made before its first test, and the English
// texts; with MERIDANE_TEST_LANGUAGE=es, the Spanish.
bool StartApplicationForTests();
inline const bool kHasApplication = StartApplicationForTests();

// From now on the texts are those that the program's users read: "en" or "es".
void SpeakLanguage(const wchar_t* code);

// What the toolkit makes of the end of a desktop's session.
void EndSession();

// Waits until the condition holds, handling messages meanwhile; false after the limit.
bool WaitFor(const std::function<bool()>& condition, int milliseconds = 10000);

// What is wrong with how a window's controls lie, one line each: cut texts, covered controls,
// controls that leave the window or have no room. Empty when all is well.
std::vector<QDString> LayoutFaults(const CWnd& window);

}  // namespace ui
