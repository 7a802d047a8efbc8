#include "platform/ui/frame.h"

#include <QtCore/QTimer>
#include <QtGui/QCloseEvent>
#include <QtGui/QHelpEvent>
#include <QtGui/QShortcut>
#include <QtWidgets/QBoxLayout>
#include <QtWidgets/QDockWidget>
#include <QtWidgets/QLabel>
#include <QtWidgets/QLayout>
#include <QtWidgets/QMainWindow>
#include <QtWidgets/QMenuBar>
#include <QtWidgets/QStatusBar>
#include <QtWidgets/QToolBar>
#include <QtWidgets/QToolButton>
#include <QtWidgets/QToolTip>

#include "platform/ui/menu_items.h"
#include "platform/ui/native.h"
#include "tools/texts/string_table.h"

using ui::As;
using ui::Native;
using ui::ToQt;

namespace {

CFrameWnd* FrameAround(const CWnd& window) {
  for (CWnd* parent = window.GetParent(); parent; parent = parent->GetParent()) {
    if (auto* frame = dynamic_cast<CFrameWnd*>(parent)) return frame;
  }
  return nullptr;
}

// Line 0 of a command's text is its prompt, line 1 its tip.
QDWString Line(int text_id, int line) {
  return ui::FromQt(ToQt(QDLoadString(text_id)).section('\n', line, line));
}

// Runs a command once what it was chosen from has closed. One that was chosen twice finds the
// windows of the first time: nothing may run above a job's window, which could then never close.
void PostChosen(CFrameWnd& frame, int command) {
  ui::Post(frame.Handle(), [&frame, command] {
    if (!ui::IsBlocked(frame.Inner()->widget)) frame.SendMessage(WM_COMMAND, command);
  });
}

}  // namespace

void CToolBar::MakeNative(Native& native, Native* parent, const ui::Control&) {
  auto* bar = new QToolBar(parent->widget);
  bar->setMovable(false);
  bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
  native.Attach(bar);
}

void CToolBar::SetImageLists(const CImageList& normal, const CImageList& hot,
                             const CImageList& disabled) {
  normal_ = normal;
  hot_ = hot;
  disabled_ = disabled;
  if (auto* bar = As<QToolBar>(*this)) {
    bar->setIconSize({normal.ImageSize().cx, normal.ImageSize().cy});
  }
}

void CToolBar::AddButton(int command, int image, const wchar_t* text) {
  auto* bar = As<QToolBar>(*this);
  CFrameWnd* frame = FrameAround(*this);
  if (!bar || !frame) return;
  const CBitmap normal = normal_.Image(image);
  QIcon icon(ui::ToPixmap(normal));
  const CBitmap hot = hot_.Image(image);
  if (!hot.IsEmpty()) icon.addPixmap(ui::ToPixmap(hot), QIcon::Active);
  const CBitmap disabled = disabled_.Image(image);
  icon.addPixmap(ui::ToPixmap(disabled.IsEmpty() ? normal.Greyed() : disabled), QIcon::Disabled);
  QAction* action = bar->addAction(icon, ToQt(text));
  action->setData(command);
  if (*text == 0) bar->setToolButtonStyle(Qt::ToolButtonIconOnly);
  action->setToolTip(ToQt(frame->GetTipString(command)));
  action->setStatusTip(ToQt(frame->GetMessageString(command)));
  const HWND window = frame->Handle();
  QObject::connect(action, &QAction::triggered,
                   [window, command] { ::SendMessage(window, WM_COMMAND, command); });
}

void CToolBar::AddSeparator() {
  if (auto* bar = As<QToolBar>(*this)) bar->addSeparator();
}

void CToolBar::AddControl(CWnd& control, const ui::Control& table, int width) {
  auto* bar = As<QToolBar>(*this);
  if (!bar) return;
  control.CreateChild(this, table, {0, 0, width, 22});
  control.Inner()->widget->setFixedWidth(width);
  bar->addWidget(control.Inner()->widget);
}

int CToolBar::GetHeight() const { return HasWindow() ? Inner()->widget->height() : 0; }

RECT CToolBar::GetButtonRect(int command) const {
  const auto* bar = As<QToolBar>(*this);
  if (!bar) return {};
  for (QAction* action : bar->actions()) {
    if (action->data().toInt() == command) return ui::FromQt(bar->actionGeometry(action));
  }
  return {};
}

void CToolBar::EnableDocking(bool at_sides) {
  auto* bar = As<QToolBar>(*this);
  if (!bar) return;
  bar->setMovable(true);
  if (!at_sides) bar->setAllowedAreas(Qt::TopToolBarArea | Qt::BottomToolBarArea);
}

bool CToolBar::IsBarVisible() const { return HasWindow() && !Inner()->widget->isHidden(); }

namespace {

// A pane tells and shows itself through the status bar that it lies in.
class Pane : public QLabel {
 public:
  Pane(CStatusBar& bar, int index, int width) : bar_(bar), index_(index) { setFixedWidth(width); }
  bool owner_drawn = false;

 protected:
  void paintEvent(QPaintEvent* event) override {
    if (!owner_drawn) return QLabel::paintEvent(event);
    if (!isEnabled()) return;
    QPainter painter(this);
    ui::Painter inner;
    inner.painter = &painter;
    CDC dc(inner);
    bar_.DrawItem(dc, index_, ui::FromQt(rect()));
  }
  void mouseDoubleClickEvent(QMouseEvent*) override { bar_.OnPaneDoubleClick(index_); }
  bool event(QEvent* event) override {
    if (event->type() != QEvent::ToolTip) return QLabel::event(event);
    const QString tip = isEnabled() ? ToQt(bar_.GetPaneTip(index_)) : QString();
    QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), tip, this);
    return true;
  }

 private:
  CStatusBar& bar_;
  int index_;
};

Pane* PaneOf(const CStatusBar& bar, int pane) {
  if (!bar.HasWindow()) return nullptr;
  const auto panes = bar.Inner()->widget->findChildren<QLabel*>(QStringLiteral("pane"));
  return pane > 0 && pane <= panes.size() ? static_cast<Pane*>(panes[pane - 1]) : nullptr;
}

}  // namespace

void CStatusBar::MakeNative(Native& native, Native* parent, const ui::Control&) {
  auto* bar = new QStatusBar(parent->widget);
  bar->setMinimumHeight(25);
  native.Attach(bar);
}

void CStatusBar::SetPanes(const std::vector<int>& widths) {
  auto* bar = As<QStatusBar>(*this);
  if (!bar) return;
  for (size_t i = 0; i < widths.size(); ++i) {
    auto* pane = new Pane(*this, static_cast<int>(i) + 1, widths[i]);
    pane->setObjectName(QStringLiteral("pane"));
    pane->setAlignment(Qt::AlignCenter);
    bar->addPermanentWidget(pane);
  }
}

int CStatusBar::GetPaneCount() const {
  if (!HasWindow()) return 0;
  return 1 + Inner()->widget->findChildren<QLabel*>(QStringLiteral("pane")).size();
}

void CStatusBar::SetPaneText(int pane, const wchar_t* text) {
  if (Pane* found = PaneOf(*this, pane)) {
    found->setText(ToQt(text));
  } else if (auto* bar = As<QStatusBar>(*this); bar && pane == 0) {
    bar->showMessage(ToQt(text));
  }
}

QDWString CStatusBar::GetPaneText(int pane) const {
  if (const Pane* found = PaneOf(*this, pane)) return ui::FromQt(found->text());
  return HasWindow() && pane == 0 ? ui::FromQt(As<QStatusBar>(*this)->currentMessage())
                                  : QDWString();
}

void CStatusBar::SetOwnerDrawn(int pane, bool owner_drawn) {
  if (Pane* found = PaneOf(*this, pane)) found->owner_drawn = owner_drawn;
}

void CStatusBar::EnablePane(int pane, bool enable) {
  if (Pane* found = PaneOf(*this, pane)) found->setEnabled(enable);
}

bool CStatusBar::IsPaneEnabled(int pane) const {
  const Pane* found = PaneOf(*this, pane);
  return pane == 0 || (found && found->isEnabled());
}

RECT CStatusBar::GetItemRect(int pane) const {
  if (const Pane* found = PaneOf(*this, pane)) return ui::FromQt(found->geometry());
  if (pane != 0 || !HasWindow()) return {};
  RECT rest = GetClientRect();
  if (const Pane* first = PaneOf(*this, 1)) rest.right = first->x();
  return rest;
}

int CStatusBar::GetHeight() const { return HasWindow() ? Inner()->widget->height() : 0; }

namespace {

class Dock : public QDockWidget {
 public:
  Dock(CDialogBar& bar, QWidget* parent) : QDockWidget(parent), bar_(bar) {
    connect(this, &QDockWidget::topLevelChanged, this, [this](bool floats) {
      if (floats && floating_size.isValid()) resize(std::exchange(floating_size, {}));
    });
  }
  QSize floating_size;

 protected:
  void closeEvent(QCloseEvent* event) override {
    event->ignore();
    bar_.OnBarClosed();
  }

 private:
  CDialogBar& bar_;
};

Dock* DockOf(const CDialogBar& bar) {
  return bar.HasWindow() ? dynamic_cast<Dock*>(bar.Inner()->widget->parentWidget()) : nullptr;
}

bool LiesAcross(const QDockWidget* dock) {
  const auto* frame = static_cast<QMainWindow*>(dock->parentWidget());
  const Qt::DockWidgetArea area = frame->dockWidgetArea(const_cast<QDockWidget*>(dock));
  return area == Qt::BottomDockWidgetArea || area == Qt::TopDockWidgetArea;
}

}  // namespace

bool CDialogBar::Create(CFrameWnd& frame, Dock dock, const wchar_t* title, bool movable) {
  SetFrame(ui::kChildPage);
  if (!CDialog::Create(&frame)) return false;
  constexpr Qt::DockWidgetArea kAreas[] = {Qt::BottomDockWidgetArea, Qt::LeftDockWidgetArea,
                                           Qt::RightDockWidgetArea, Qt::TopDockWidgetArea};
  auto* main = As<QMainWindow>(frame);
  auto* around = new ::Dock(*this, main);
  // Stored places go by it: a title differs with the language.
  around->setObjectName(QStringLiteral("Bar%1").arg(main->findChildren<QDockWidget*>().size()));
  around->setWindowTitle(ToQt(title));
  around->setWidget(Inner()->widget);
  if (!movable) around->setAllowedAreas(kAreas[dock]);
  main->addDockWidget(kAreas[dock], around);
  ShowWindow();
  return true;
}

void CDialogBar::DockAtSidesOnly() {
  QDockWidget* dock = DockOf(*this);
  if (dock) dock->setAllowedAreas(Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea);
}

void CDialogBar::ShowBar(bool show) {
  if (QDockWidget* dock = DockOf(*this)) dock->setVisible(show);
}

bool CDialogBar::IsBarVisible() const { return DockOf(*this) && !DockOf(*this)->isHidden(); }
bool CDialogBar::IsFloating() const { return DockOf(*this) && DockOf(*this)->isFloating(); }

void CDialogBar::SetDockSize(int pixels) {
  QDockWidget* dock = DockOf(*this);
  if (!dock) return;
  const Qt::Orientation along = LiesAcross(dock) ? Qt::Vertical : Qt::Horizontal;
  static_cast<QMainWindow*>(dock->parentWidget())->resizeDocks({dock}, {pixels}, along);
}

int CDialogBar::GetDockSize() const {
  const QDockWidget* dock = DockOf(*this);
  return !dock ? 0 : LiesAcross(dock) ? dock->height() : dock->width();
}

SIZE CDialogBar::GetFloatingSize() const {
  const ::Dock* dock = DockOf(*this);
  if (!dock) return {};
  const QSize size = dock->isFloating() ? dock->size() : dock->floating_size;
  return size.isValid() ? SIZE{size.width(), size.height()} : SIZE{};
}

void CDialogBar::SetFloatingSize(SIZE size) {
  ::Dock* dock = DockOf(*this);
  if (!dock || size.cx <= 0 || size.cy <= 0) return;
  dock->floating_size = QSize(size.cx, size.cy);
  if (dock->isFloating()) dock->resize(dock->floating_size);
}

void CDialogBar::OnBarClosed() { ShowBar(false); }

CFrameWnd::CFrameWnd() = default;

CFrameWnd::~CFrameWnd() {
  if (HasWindow()) DestroyWindow();
}

void CFrameWnd::MakeNative(Native& native, Native* parent, const ui::Control&) {
  auto* main = new QMainWindow(parent ? parent->widget.data() : nullptr);
  if (parent) main->setWindowFlags(Qt::Widget);
  main->setContextMenuPolicy(Qt::NoContextMenu);
  // Stays while views come and go: docked bars would spread over an empty middle, and keep it.
  main->setCentralWidget(new QWidget);
  (new QVBoxLayout(main->centralWidget()))->setContentsMargins(0, 0, 0, 0);
  native.shown = false;
  native.Attach(main);
  auto* idle = new QTimer(main);
  QObject::connect(idle, &QTimer::timeout, [this, window = Handle()] {
    // The widget, and its timer, outlive the frame until the toolkit deletes them.
    if (IsWindow(window) && ui::ModalStack().empty()) UpdateCommands();
  });
  idle->start(150);
}

bool CFrameWnd::Create(const wchar_t* title, const RECT& rect, CWnd* parent) {
  if (HasWindow()) return false;
  MakeNative(*Inner(), parent ? parent->Inner() : nullptr, {0, {}});
  SetWindowText(title);
  Inner()->widget->setGeometry(ToQt(rect));
  if (!OnCreateFrame()) {
    DestroyWindow();
    return false;
  }
  OnCreate();
  UpdateCommands();
  Inner()->Sized();
  return true;
}

void CFrameWnd::SetMenu(const CMenu& menu) {
  auto* main = As<QMainWindow>(*this);
  if (!main) return;
  QMenuBar* bar = main->menuBar();
  bar->clear();
  ui::Letters letters(menu);
  for (const auto& entry : menu.Inner().entries) {
    if (!entry.popup) continue;
    QMenu* shown = bar->addMenu(letters.Mark(entry.text));
    ui::FillWhenOpened(*shown, CMenu(entry.popup), this);
    QObject::connect(shown, &QMenu::triggered,
                     [this](const QAction* action) { PostChosen(*this, action->data().toInt()); });
  }
}

bool CFrameWnd::ChooseFromMenu(int command) {
  auto* main = As<QMainWindow>(*this);
  if (!main) return false;
  for (QAction* popup : main->menuBar()->actions()) {
    emit popup->menu()->aboutToShow();
    if (ui::PressMenu(*popup->menu(), command)) return true;
  }
  return false;
}

void CFrameWnd::AddToolBar(CToolBar& bar, const wchar_t* title) {
  auto* main = As<QMainWindow>(*this);
  if (!main) return;
  bar.CreateChild(this, {0, {}}, {});
  auto* tool_bar = static_cast<QToolBar*>(bar.Inner()->widget.data());
  tool_bar->setWindowTitle(ToQt(title));
  tool_bar->setObjectName(QStringLiteral("ToolBar%1").arg(tool_bars_.size()));
  main->addToolBar(tool_bar);
  tool_bars_.push_back(&bar);
}

void CFrameWnd::AddToolBarBreak() {
  if (auto* main = As<QMainWindow>(*this)) main->addToolBarBreak();
}

void CFrameWnd::SetStatusBar(CStatusBar& bar) {
  auto* main = As<QMainWindow>(*this);
  if (!main) return;
  bar.CreateChild(this, {0, {}}, {});
  main->setStatusBar(static_cast<QStatusBar*>(bar.Inner()->widget.data()));
  status_bar_ = &bar;
}

void CFrameWnd::SetAccelerators(const std::vector<ui::Accelerator>& table) {
  if (!HasWindow()) return;
  for (const ui::Accelerator& key : table) {
    Qt::KeyboardModifiers held;
    if (key.modifiers & ui::Accelerator::kControl) held |= Qt::ControlModifier;
    if (key.modifiers & ui::Accelerator::kShift) held |= Qt::ShiftModifier;
    if (key.modifiers & ui::Accelerator::kAlt) held |= Qt::AltModifier;
    auto* shortcut =
        new QShortcut(QKeyCombination(held, Qt::Key(ui::KeyToQt(key.key))), Inner()->widget);
    QObject::connect(shortcut, &QShortcut::activated, [this, command = key.command] {
      // The toolkit knows nothing of modal windows that do not show yet.
      if (ui::IsBlocked(Inner()->widget)) return;
      if (CommandState(command).enabled) SendMessage(WM_COMMAND, command);
    });
  }
}

namespace {

// As high as the menus' titles, which would not fill a higher bar.
class CornerButton : public QToolButton {
 public:
  explicit CornerButton(QMenuBar* bar) : QToolButton(bar), size_(26, bar->sizeHint().height()) {}
  QSize sizeHint() const override { return size_; }
  QSize minimumSizeHint() const override { return size_; }

 private:
  const QSize size_;
};

}  // namespace

void CFrameWnd::AddCornerButton(int command, const CBitmap& picture) {
  auto* main = As<QMainWindow>(*this);
  if (!main) return;
  auto* button = new CornerButton(main->menuBar());
  button->setAutoRaise(true);
  button->setIcon(QIcon(ui::ToPixmap(picture.WithKey(kMagenta))));
  button->setToolTip(ToQt(GetTipString(command)));
  QObject::connect(button, &QToolButton::clicked, [this, command] { PostChosen(*this, command); });
  main->menuBar()->setCornerWidget(button);
}

void CFrameWnd::SetView(CWnd* view) {
  auto* main = As<QMainWindow>(*this);
  if (!main) return;
  QLayout* middle = main->centralWidget()->layout();
  if (const std::unique_ptr<QLayoutItem> before{middle->takeAt(0)}) before->widget()->hide();
  view_ = view;
  if (!view || !view->HasWindow()) return;
  QWidget* focus = view->Inner()->widget->focusWidget();  // lost when the view moves there
  middle->addWidget(view->Inner()->widget);
  view->ShowWindow();
  if (focus) focus->setFocus();
  RecalcLayout();
}

void CFrameWnd::RecalcLayout() {
  auto* main = As<QMainWindow>(*this);
  if (!main) return;
  main->layout()->invalidate();
  main->layout()->activate();
  if (view_ && view_->HasWindow()) view_->Inner()->Sized();
}

void CFrameWnd::SetMessageText(const wchar_t* text) {
  if (status_bar_) status_bar_->SetPaneText(0, text);
}

QDWString CFrameWnd::GetMessageText() const {
  return status_bar_ ? status_bar_->GetPaneText(0) : QDWString();
}

QDWString CFrameWnd::GetMessageString(int command) const { return Line(command, 0); }
QDWString CFrameWnd::GetTipString(int command) const { return Line(command, 1); }

void CFrameWnd::ShowMaximized() {
  Inner()->shown = true;
  if (HasWindow()) Inner()->widget->showMaximized();
}
bool CFrameWnd::IsMaximized() const { return HasWindow() && Inner()->widget->isMaximized(); }
bool CFrameWnd::IsMinimized() const { return HasWindow() && Inner()->widget->isMinimized(); }

void CFrameWnd::Activate() {
  QWidget* widget = Inner()->widget;
  if (!widget) return;
  widget->setWindowState(widget->windowState() & ~Qt::WindowMinimized);
  ShowWindow();
  widget->raise();
  widget->activateWindow();
}

// Of the bars' names. Places under other names would put all tool bars in one row.
constexpr int kBarNames = 1;

QDString CFrameWnd::GetBarState() const {
  const auto* main = As<QMainWindow>(*this);
  return main ? QDString(main->saveState(kBarNames).toBase64().constData()) : QDString();
}

void CFrameWnd::SetBarState(const QDString& state) {
  if (auto* main = As<QMainWindow>(*this)) {
    const QByteArray places(state.Text(), state.GetLength());
    main->restoreState(QByteArray::fromBase64(places), kBarNames);
  }
}

CCmdUI CFrameWnd::CommandState(int command) {
  CCmdUI state(command);
  Update(state);
  return state;
}

void CFrameWnd::UpdateCommands() {
  for (const CToolBar* bar : tool_bars_) {
    if (!bar->HasWindow()) continue;
    for (QAction* action : bar->Inner()->widget->actions()) {
      const int command = action->data().toInt();
      if (!command) continue;
      const CCmdUI state = CommandState(command);
      if (action->isEnabled() != state.enabled) action->setEnabled(state.enabled);
      if (action->isChecked() == state.checked) continue;
      action->setCheckable(state.checked);
      action->setChecked(state.checked);
    }
  }
}
