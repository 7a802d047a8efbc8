#pragma once

#include <functional>
#include <memory>

#include "platform/ui/drawing.h"
#include "platform/ui/notice.h"

class CMenu;
class CCmdUI;

namespace ui {
struct Native;  // the toolkit's side of a window
enum class Cursor { kArrow, kWait, kHand, kSizeAcross, kSizeDown, kSizeAll, kNo, kCross, kText };
}  // namespace ui

// Messages between windows. Those above WM_USER mean to each class of window what it says.
enum : UINT {
  WM_CLOSE = 0x10,
  WM_KEYDOWN = 0x100,
  WM_COMMAND = 0x111,  // wParam: the command
  WM_USER = 0x400,
  WM_APP = 0x8000,
};

// Keys, as they are told to windows. Letters and digits are their upper-case characters.
enum : int {
  VK_BACK = 0x08,
  VK_TAB = 0x09,
  VK_RETURN = 0x0D,
  VK_SHIFT = 0x10,
  VK_CONTROL = 0x11,
  VK_MENU = 0x12,
  VK_ESCAPE = 0x1B,
  VK_SPACE = 0x20,
  VK_PRIOR = 0x21,
  VK_NEXT = 0x22,
  VK_END = 0x23,
  VK_HOME = 0x24,
  VK_LEFT = 0x25,
  VK_UP = 0x26,
  VK_RIGHT = 0x27,
  VK_DOWN = 0x28,
  VK_INSERT = 0x2D,
  VK_DELETE = 0x2E,
  VK_ADD = 0x6B,
  VK_SUBTRACT = 0x6D,
  VK_F1 = 0x70,
  VK_F2 = 0x71,
  VK_F5 = 0x74,
  VK_F6 = 0x75,
};

// Sends a message and returns the handler's answer, 0 when there is no handler or no such window.
// Any thread may call it; off the GUI thread it waits until the GUI thread has answered, so the
// caller must hold no lock that a window wants.
LRESULT SendMessage(HWND window, UINT message, WPARAM wparam = 0, LPARAM lparam = 0);
// Returns at once; posts are handled in order, also inside modal loops. Any thread.
void PostMessage(HWND window, UINT message, WPARAM wparam = 0, LPARAM lparam = 0);
// Posts data that wParam points to while the message is handled; freed whether it is
// handled or its window has gone.
void PostMessage(HWND window, UINT message, std::shared_ptr<void> data, LPARAM lparam = 0);
bool IsWindow(HWND window);  // any thread

namespace ui {
bool IsWindowThread();
// Runs the function on the GUI thread and waits for it. Not run once the program's loop has ended.
void Call(const std::function<void()>& function);
// Runs it there later. Dropped when the window has gone meanwhile.
void Post(HWND window, std::function<void()> function);

bool IsKeyDown(int key);  // VK_SHIFT, VK_CONTROL, VK_MENU
POINT CursorPosition();   // on the screen
}  // namespace ui

// A window or control. The object outlives its window: created, destroyed and created again, it
// stays the same object, and calls without a window do nothing and answer 0. Used by the GUI
// thread; only Handle, SetWindowText and GetWindowText may be called by any thread.
class CWnd {
 public:
  CWnd();
  virtual ~CWnd();  // destroys the window first
  CWnd(const CWnd&) = delete;
  CWnd& operator=(const CWnd&) = delete;

  // A child window of its own, at pixels of the parent's client area. The control's traits hold as
  // in a template; its text too.
  bool CreateChild(CWnd* parent, const ui::Control& control, const RECT& rect);
  // False when there is none.
  virtual bool DestroyWindow();
  bool HasWindow() const;
  bool IsPage() const;  // lies inside another window
  HWND Handle() const;
  // The object of a window; null when it is gone.
  static CWnd* FromHandle(HWND window);

  int GetDlgCtrlID() const;
  CWnd* GetParent() const;
  // The child of that id, null when there is none.
  CWnd* GetDlgItem(int id) const;
  // The control of that id, which must exist and be of that class.
  template <class T>
  T& Item(int id) const {
    T* item = dynamic_cast<T*>(GetDlgItem(id));
    if (!item) NoSuchItem(id);
    return *item;
  }
  // The window that an id of a child means, or none.
  HWND Id2HWND(int id) const;

  void SetWindowText(const wchar_t* text);
  QDWString GetWindowText() const;
  void SetDlgItemText(int id, const wchar_t* text);
  QDWString GetDlgItemText(int id) const;

  void EnableWindow(bool enable = true);
  void EnableDlgItem(int id, bool enable);
  // As the window itself was told, whatever its parents are.
  bool IsWindowEnabled() const;
  void ShowWindow(bool show = true);
  void ShowDlgItem(int id, bool show);
  bool IsWindowVisible() const;

  // A child moves in its parent's client area, a top-level window (its frame included) on the
  // screen. The size handler runs at once, also of a hidden window.
  void MoveWindow(const RECT& rect);
  void SetClientSize(SIZE size);
  // The user cannot make the window smaller; 0 leaves a direction free.
  void SetMinimumSize(SIZE size);
  void CenterWindow();  // on its owner, or the screen
  RECT GetClientRect() const;
  RECT GetWindowRect() const;                // on the screen
  RECT GetRectIn(const CWnd& parent) const;  // in another window's client area
  POINT ClientToScreen(POINT point) const;
  POINT ScreenToClient(POINT point) const;
  void BringToFront();

  void Invalidate();
  void UpdateWindow();   // paints at once what is due
  CBitmap Grab() const;  // a picture of the window and all it holds

  void SetFocus();
  bool HasFocus() const;  // the window or one inside it
  static CWnd* GetFocus();
  // Lets Tab and the mouse give the keyboard to a window that paints itself. Once it exists.
  void SetTabStop();
  void SetFont(const CFont& font);
  const CFont& GetFont() const;
  void SetIcon(const CBitmap& icon);
  void SetTip(const wchar_t* text);
  void SetCursor(ui::Cursor cursor);
  void SetCursor(const CBitmap& picture);
  void SetBackColor(COLORREF colour);
  // What lies behind the window shows through.
  void SetTransparent(bool transparent);

  // Tells OnTimer every so many milliseconds, also inside modal loops. Returns the id.
  int SetTimer(int id, int milliseconds);
  void KillTimer(int id);

  void SetCapture();
  void ReleaseCapture();
  bool HasCapture() const;

  LRESULT SendMessage(UINT message, WPARAM wparam = 0, LPARAM lparam = 0);
  void PostMessage(UINT message, WPARAM wparam = 0, LPARAM lparam = 0);
  // Where every message arrives. Looks up the handlers of OnMessage; WM_COMMAND goes to OnCommand.
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam);

  // The layout of the window: called with the client area at every change of size, before OnSize.
  // When the window exists both are called at once.
  void SetLayout(std::function<void(const RECT& client)> layout);

  // What a window is told. The base class does what a window does by itself.

  // Every command first. The base looks up the handlers of OnClick and answers whether one ran;
  // what a hosted page leaves alone goes on to its parent.
  virtual bool OnCommand(int id);
  // What a child tells. The base looks up the handlers of On.
  virtual LRESULT OnNotify(const ui::Notice& notice);
  // A control's own notice, before its window hears of it. True keeps it from the window.
  virtual bool OnReflect(const ui::Notice& notice, LRESULT& answer);

  // The height in pixels that a layout gives a control of this class; 0 leaves it to the layout.
  virtual int FixedHeight() const { return 0; }

  virtual void OnCreate() {}   // the window exists, its children too
  virtual void OnDestroy() {}  // it still exists, its children too
  virtual void OnSize(int width, int height);
  virtual void OnTimer(int id);
  // Only of windows that paint themselves: plain CWnd and what derives from it.
  virtual void OnPaint(CDC& dc);
  // The mouse, in client pixels. `keys` holds MK_ flags. False lets the control act as it does.
  virtual bool OnMouseMove(POINT point, int keys);
  virtual void OnMouseLeave() {}
  virtual bool OnLButtonDown(POINT point, int keys);
  virtual bool OnLButtonUp(POINT point, int keys);
  virtual bool OnLButtonDblClk(POINT point);
  virtual bool OnMouseWheel(POINT point, int steps);
  // Whether a point is part of the window; elsewhere the mouse reaches what lies behind.
  virtual bool OnHitTest(POINT) { return true; }
  virtual void OnCaptureChanged() {}
  // A key that no child took; false hands it on to the parent.
  virtual bool OnKeyDown(int key);
  virtual bool OnChar(int unit);
  virtual void OnSetFocus() {}
  virtual void OnKillFocus() {}
  virtual void OnContextMenu(POINT) {}
  // The close box. The base destroys the window.
  virtual void OnClose();
  // A menu is about to open; its items have been updated.
  virtual void OnInitMenuPopup(CMenu&) {}
  // The right mouse button on an item of an open menu.
  virtual void OnMenuRButtonUp(CMenu&, int /*position*/) {}

  // How a command looks now, as the handlers of OnUpdate say.
  void Update(CCmdUI& command);

  ui::Native* Inner() const { return native_.get(); }

 protected:
  // Handlers, bound in the constructor. A later one goes before an earlier one, so that a derived
  // class replaces what its base does. A method takes nothing, the id (int), or const ui::Notice&.
  template <class T, class R, class... A>
  void On(ui::Event event, ui::Ids ids, R (T::*method)(A...)) {
    On(event, ids, ui::Bind(this, method));
  }
  void On(ui::Event event, ui::Ids ids, ui::Handler handler);

  template <class M>
  void OnClick(ui::Ids ids, M method) {
    On(ui::Event::kClick, ids, method);
  }
  template <class M>
  void OnDoubleClick(ui::Ids ids, M method) {
    On(ui::Event::kDoubleClick, ids, method);
  }
  template <class M>
  void OnChange(ui::Ids ids, M method) {
    On(ui::Event::kChange, ids, method);
  }
  template <class M>
  void OnSelect(ui::Ids ids, M method) {
    On(ui::Event::kSelect, ids, method);
  }
  template <class M>
  void OnItem(ui::Ids ids, M method) {
    On(ui::Event::kItem, ids, method);
  }

  // A message's handler: LRESULT (T::*)(WPARAM, LPARAM).
  template <class T>
  void OnMessage(UINT message, LRESULT (T::*method)(WPARAM, LPARAM)) {
    OnMessage(message, [this, method](WPARAM w, LPARAM l) {
      return (static_cast<T*>(this)->*method)(w, l);
    });
  }
  void OnMessage(UINT message, std::function<LRESULT(WPARAM, LPARAM)> handler);

  // How a command looks now: void (T::*)(CCmdUI&). A command with a click handler and none of these
  // is enabled, one without either is not.
  template <class T>
  void OnUpdate(ui::Ids ids, void (T::*method)(CCmdUI&)) {
    OnUpdate(ids, [this, method](CCmdUI& command) { (static_cast<T*>(this)->*method)(command); });
  }
  void OnUpdate(ui::Ids ids, std::function<void(CCmdUI&)> handler);

  // For a control that paints itself: tells the window it lies in, and returns the answer.
  LRESULT TellParent(const ui::Notice& notice);

  // Makes the toolkit's side; the layer's own controls override it.
  virtual void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control);

 private:
  friend class CDialog;
  // Makes the window of a control; shown with its parent unless its traits say otherwise.
  void MakeControl(ui::Native* parent, const ui::Control& control);
  [[noreturn]] static void NoSuchItem(int id);
  struct Handlers;

  std::unique_ptr<ui::Native> native_;
  std::unique_ptr<Handlers> handlers_;
};

enum : int { MK_LBUTTON = 1, MK_RBUTTON = 2, MK_SHIFT = 4, MK_CONTROL = 8 };
