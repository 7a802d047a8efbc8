#include "platform/ui/menu.h"

#include <QtGui/QMouseEvent>

#include "platform/ui/frame.h"
#include "platform/ui/menu_items.h"
#include "platform/ui/native.h"

using ui::ToQt;

namespace {

CMenu::Items::Entry* Find(const CMenu& menu, int id) {
  for (auto& entry : menu.Inner().entries) {
    if (entry.id == id) return &entry;
  }
  return nullptr;
}

// The other mouse button on an item is the owner's business, and must not choose it.
class RightButton : public QObject {
 public:
  RightButton(QMenu& shown, const CMenu& menu, CWnd* owner)
      : QObject(&shown), shown_(shown), menu_(menu), owner_(owner) {
    shown.installEventFilter(this);
  }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::MouseButtonRelease) {
      return false;
    }
    const auto* mouse = static_cast<QMouseEvent*>(event);
    if (mouse->button() != Qt::RightButton) return false;
    const int position =
        static_cast<int>(shown_.actions().indexOf(shown_.actionAt(mouse->position().toPoint())));
    if (event->type() == QEvent::MouseButtonRelease && position >= 0) {
      owner_->OnMenuRButtonUp(menu_, position);
    }
    return true;
  }

 private:
  QMenu& shown_;
  CMenu menu_;
  CWnd* owner_;
};

// Lets the owner bring the menu's items up to date.
void Prepare(CMenu menu, CWnd* owner) {
  // Only frames know how each command looks; what a dialog pops up is as it was made.
  if (dynamic_cast<CFrameWnd*>(owner)) {
    for (auto& entry : menu.Inner().entries) {
      if (entry.id <= 0) continue;
      CCmdUI command(entry.id);
      owner->Update(command);
      entry.enabled = command.enabled;
      entry.checked = command.checked;
    }
  }
  owner->OnInitMenuPopup(menu);
}

void Fill(QMenu& shown, const CMenu& menu, CWnd* owner) {
  ui::Letters letters(menu);
  for (const QAction* action : shown.actions()) {
    if (action->menu()) action->menu()->deleteLater();
  }
  shown.clear();
  for (const auto& entry : menu.Inner().entries) {
    if (entry.id == 0) {
      shown.addSeparator();
      continue;
    }
    if (entry.popup) {
      QMenu* inner = shown.addMenu(letters.Mark(entry.text));
      inner->menuAction()->setEnabled(entry.enabled);
      ui::FillWhenOpened(*inner, CMenu(entry.popup), owner);
      continue;
    }
    QAction* action = shown.addAction(letters.Mark(entry.text));
    action->setData(entry.id);
    action->setEnabled(entry.enabled);
    action->setCheckable(entry.checked);
    action->setChecked(entry.checked);
    if (auto* frame = dynamic_cast<CFrameWnd*>(owner)) {
      action->setStatusTip(ToQt(frame->GetMessageString(entry.id)));
    }
  }
}

}  // namespace

namespace ui {

Letters::Letters(const CMenu& menu) {
  for (const auto& entry : menu.Inner().entries) {
    if (const int at = entry.text.indexOf('&'); at >= 0) taken_ += entry.text.mid(at + 1, 1);
  }
}

QString Letters::Mark(const QString& text) {
  if (text.contains('&')) return text;
  for (int i = 0; i < text.size() && text[i] != '\t'; ++i) {
    if (!text[i].isLetterOrNumber() || taken_.contains(text[i], Qt::CaseInsensitive)) continue;
    taken_ += text[i];
    return text.left(i) + '&' + text.mid(i);
  }
  return text;
}

void FillWhenOpened(QMenu& shown, const CMenu& popup, CWnd* owner) {
  new RightButton(shown, popup, owner);
  QObject::connect(&shown, &QMenu::aboutToShow, &shown, [&shown, popup, owner] {
    Prepare(popup, owner);
    Fill(shown, popup, owner);
  });
}

bool PressMenu(QMenu& shown, int command) {
  if (command == 0) return shown.close();
  for (QAction* action : shown.actions()) {
    if (action->menu()) {
      emit action->menu()->aboutToShow();
      if (action->isEnabled() && PressMenu(*action->menu(), command)) {
        shown.close();
        return true;
      }
    } else if (action->data().toInt() == command && action->isEnabled()) {
      action->trigger();
      shown.close();
      return true;
    }
  }
  return false;
}

}  // namespace ui

CMenu::CMenu() : items_(std::make_shared<Items>()) {}

void CMenu::AppendMenu(int id, const wchar_t* text) {
  items_->entries.push_back({id, ToQt(text), {}});
}
void CMenu::AppendSeparator() { items_->entries.push_back({0, {}, {}}); }

CMenu CMenu::AppendPopup(const wchar_t* text) {
  CMenu popup;
  items_->entries.push_back({-1, ToQt(text), popup.items_});
  return popup;
}

void CMenu::RemoveAll() { items_->entries.clear(); }
int CMenu::GetMenuItemCount() const { return static_cast<int>(items_->entries.size()); }

void CMenu::EnablePopup(const CMenu& popup, bool enable) {
  for (auto& entry : items_->entries) {
    if (entry.popup == popup.items_) entry.enabled = enable;
  }
}

void CMenu::CheckMenuItem(int id, bool check) {
  if (auto* entry = Find(*this, id)) entry->checked = check;
}

int CMenu::TrackPopupMenu(POINT screen, CWnd* owner) {
  if (!owner || !owner->HasWindow()) return 0;
  const HWND window = owner->Handle();
  int chosen = 0;
  {
    QMenu shown(owner->Inner()->widget);
    ui::FillWhenOpened(shown, *this, owner);
    QObject::connect(&shown, &QMenu::triggered,
                     [&chosen](const QAction* action) { chosen = action->data().toInt(); });
    const ui::ModalScope scope({nullptr, nullptr, [&shown](int) { shown.close(); }});
    shown.exec(ToQt(screen));
  }
  ui::RethrowPending();
  if (chosen) ::SendMessage(window, WM_COMMAND, chosen);
  return chosen;
}
