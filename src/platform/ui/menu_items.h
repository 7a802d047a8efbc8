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
  };
  std::vector<Entry> entries;
};

namespace ui {

// Gives each item of a menu a letter that chooses it, the first that is free, whatever the
// language.
class Letters {
 public:
  explicit Letters(const CMenu& menu);  // some may have theirs
  QString Mark(const QString& text);

 private:
  QString taken_;
};

// Has the toolkit's menu show, whenever it opens, what the owner then makes of `popup`. Popups in
// it do the same.
void FillWhenOpened(QMenu& shown, const CMenu& popup, CWnd* owner);
// Chooses the command in an open menu as a user would; 0 closes it.
bool PressMenu(QMenu& shown, int command);

}  // namespace ui
