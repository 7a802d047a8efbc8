#pragma once

#include <memory>

#include "platform/ui/wnd.h"

// A menu: a popup, or the menu bar of a frame. A copy means the same menu. Commands go to the
// window that owns it, where ui::Event::kClick handles them; a menu brings its items up to date
// (OnUpdate) when it opens.
class CMenu {
 public:
  CMenu();

  // Text and key, separated by a tab as in "Copy\tCtrl+C"; & marks the letter that chooses it.
  void AppendMenu(int id, const wchar_t* text);
  void AppendSeparator();
  CMenu AppendPopup(const wchar_t* text);
  void RemoveAll();

  int GetMenuItemCount() const;

  void EnablePopup(const CMenu& popup, bool enable);  // if it is one of this menu
  void CheckMenuItem(int id, bool check);

  // Opens the menu at a point of the screen and waits until it closes. The chosen command is sent
  // to the owner; returns it, 0 for none.
  int TrackPopupMenu(POINT screen, CWnd* owner);

  bool operator==(const CMenu& other) const { return items_ == other.items_; }

  struct Items;
  explicit CMenu(std::shared_ptr<Items> items) : items_(std::move(items)) {}
  Items& Inner() const { return *items_; }

 private:
  std::shared_ptr<Items> items_;
};

// A command that is about to be shown, in a menu or on a tool bar.
class CCmdUI {
 public:
  explicit CCmdUI(int id) : id(id) {}
  const int id;
  void Enable(bool enable = true) { enabled = enable; }
  void SetCheck(bool check = true) { checked = check; }

  bool enabled = true;
  bool checked = false;
};
