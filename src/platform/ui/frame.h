#pragma once

#include <functional>
#include <vector>

#include "platform/ui/dialog.h"
#include "platform/ui/menu.h"

// A window with a menu bar, tool bars, docked dialogs, a status bar, and one view in the middle. It
// can stand alone or lie inside a dialog.

namespace ui {
struct Accelerator {
  enum { kControl = 1, kShift = 2, kAlt = 4 };
  int modifiers;
  int key;  // VK_ code
  int command;
};
}  // namespace ui

// Buttons with a picture and, beside it, a text. A button's picture, tip and state follow its
// command: the tip is the second line of the text whose number is the command.
class CToolBar : public CWnd {
 public:
  // Disabled pictures are made from the normal ones when the third list is empty.
  void SetImageLists(const CImageList& normal, const CImageList& hot = {},
                     const CImageList& disabled = {});
  void AddButton(int command, int image, const wchar_t* text = L"");
  void AddSeparator();
  void AddControl(CWnd& control, const ui::Control& table, int width);
  int GetHeight() const;
  RECT GetButtonRect(int command) const;
  // Lets the user drag it to the top or bottom of its frame, to the sides too, or away from it.
  void EnableDocking(bool at_sides);
  bool IsBarVisible() const;  // also as CFrameWnd::SetBarState has left it

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;

 private:
  CImageList normal_, hot_, disabled_;
};

// Pane 0 takes what the others leave and shows the prompt of the command under the mouse.
class CStatusBar : public CWnd {
 public:
  // Widths in pixels; the first is pane 1.
  void SetPanes(const std::vector<int>& widths);
  int GetPaneCount() const;
  void SetPaneText(int pane, const wchar_t* text);
  QDWString GetPaneText(int pane) const;
  // Panes that draw themselves.
  void SetOwnerDrawn(int pane, bool owner_drawn = true);
  void EnablePane(int pane, bool enable);
  bool IsPaneEnabled(int pane) const;
  RECT GetItemRect(int pane) const;
  int GetHeight() const;

  virtual void DrawItem(CDC&, int /*pane*/, const RECT&) {}
  virtual QDWString GetPaneTip(int /*pane*/) const { return {}; }
  virtual void OnPaneDoubleClick(int /*pane*/) {}

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;
};

class CFrameWnd;

// A dialog that docks at an edge of its frame, floats, or is hidden.
class CDialogBar : public CDialog {
 public:
  enum Dock { kBottom, kLeft, kRight, kTop };
  explicit CDialogBar(const ui::Template& table) : CDialog(table) {}

  using CDialog::Create;
  // One that is not `movable` floats, but docks nowhere else.
  bool Create(CFrameWnd& frame, Dock dock, const wchar_t* title, bool movable = true);
  void DockAtSidesOnly();
  void ShowBar(bool show = true);
  bool IsBarVisible() const;
  bool IsFloating() const;
  void SetDockSize(int pixels);  // across the edge where it lies
  int GetDockSize() const;
  // While it floats, or when it will for the first time; 0 x 0 as long as nobody knows.
  SIZE GetFloatingSize() const;
  void SetFloatingSize(SIZE size);
  // The bar's own close box. The base hides it.
  virtual void OnBarClosed();
  void OnOK() override {}
  void OnCancel() override {}
};

class CFrameWnd : public CWnd {
 public:
  CFrameWnd();
  ~CFrameWnd() override;

  // A top-level frame, or one inside `parent`; hidden. OnCreateFrame builds the bars; false from it
  // makes Create fail.
  bool Create(const wchar_t* title, const RECT& rect, CWnd* parent = nullptr);
  virtual bool OnCreateFrame() { return true; }

  void SetMenu(const CMenu& menu);
  void AddToolBar(CToolBar& bar, const wchar_t* title);
  void AddToolBarBreak();  // those that follow begin another row
  void SetStatusBar(CStatusBar& bar);
  void SetAccelerators(const std::vector<ui::Accelerator>& table);
  // A button at the right end of the menu bar, for what a title bar cannot have.
  void AddCornerButton(int command, const CBitmap& picture);

  // Puts a window of this frame in the middle, between the bars; null leaves it empty. The frame
  // does not own it.
  void SetView(CWnd* view);
  CWnd* GetView() const { return view_; }
  void RecalcLayout();

  // The prompt in the status bar.
  void SetMessageText(const wchar_t* text);
  QDWString GetMessageText() const;
  // What a command's prompt and tip are: by default the lines of the text of that number.
  virtual QDWString GetMessageString(int command) const;
  virtual QDWString GetTipString(int command) const;

  void ShowMaximized();
  bool IsMaximized() const;
  bool IsMinimized() const;
  void Activate();  // in front of other windows, with the keyboard
  // Places of bars and docks, for SetBarState.
  QDString GetBarState() const;
  void SetBarState(const QDString& state);

  // Brings tool-bar buttons up to date; the outermost loop does it when idle.
  void UpdateCommands();
  // How a command looks now.
  CCmdUI CommandState(int command);
  // Opens the menu that holds the command and chooses it, as a user would; false when it is not
  // there or disabled.
  bool ChooseFromMenu(int command);

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;

 private:
  CWnd* view_ = nullptr;
  CStatusBar* status_bar_ = nullptr;
  std::vector<CToolBar*> tool_bars_;
};

// The icon in the desktop's notification area. Where there is none, Show answers false. Tests put
// their own in its place.
class CTrayIcon {
 public:
  CTrayIcon();
  virtual ~CTrayIcon();
  virtual bool IsAvailable() const;
  virtual bool Show(const CBitmap& icon, const wchar_t* tip);
  virtual void SetIcon(const CBitmap& icon);
  virtual void Hide();
  virtual void ShowBalloon(const wchar_t* title, const wchar_t* text, bool error, int milliseconds);

  std::function<void()> on_click;  // also a click on the balloon
  std::function<void(POINT)> on_right_click;

 private:
  struct Inner;
  std::unique_ptr<Inner> inner_;
};
