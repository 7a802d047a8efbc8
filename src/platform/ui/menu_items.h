#pragma once

#include <QtWidgets/QMenu>
#include <vector>

#include "platform/ui/menu.h"

struct CMenu::Items {
  struct Entry {
    int id;  // 0 of a separator, -1 of a popup
    QString text;
    std::shared_ptr<Items> popup;
    bool enabled = true;
    bool checked = false;
    CBitmap image = {};
  };
  std::vector<Entry> entries;
};

namespace ui {

// Fills the toolkit's menu anew with what `menu` holds now, popups as menus that fill themselves
// when they open. Before that the owner brings them up to date.
void FillMenu(QMenu& shown, const CMenu& menu, CWnd* owner);
// Lets the owner bring the menu's items up to date.
void PrepareMenu(CMenu menu, CWnd* owner);
// Chooses the command in an open menu as a user would; 0 closes it.
bool PressMenu(QMenu& shown, int command);

}  // namespace ui
