#include "platform/ui/wnd.h"

#include <QtGui/QCursor>
#include <QtGui/QScreen>
#include <QtWidgets/QAbstractScrollArea>
#include <QtWidgets/QApplication>
#include <QtWidgets/QScrollArea>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/ui/menu.h"
#include "platform/ui/native.h"

using ui::Native;
using ui::ToQt;

struct CWnd::Handlers {
  struct Notified {
    ui::Event event;
    ui::Ids ids;
    ui::Handler handler;
  };
  struct Updated {
    ui::Ids ids;
    std::function<void(CCmdUI&)> handler;
  };
  std::vector<Notified> notified;
  std::vector<Updated> updated;
  std::map<UINT, std::function<LRESULT(WPARAM, LPARAM)>> messages;

  // The handler bound last.
  const ui::Handler* Find(ui::Event event, int id) const {
    for (auto it = notified.rbegin(); it != notified.rend(); ++it) {
      if (it->event == event && it->ids.Has(id)) return &it->handler;
    }
    return nullptr;
  }
};

namespace {

Qt::CursorShape Shape(ui::Cursor cursor) {
  switch (cursor) {
    case ui::Cursor::kWait:
      return Qt::WaitCursor;
    case ui::Cursor::kHand:
      return Qt::PointingHandCursor;
    case ui::Cursor::kSizeAcross:
      return Qt::SizeHorCursor;
    case ui::Cursor::kSizeDown:
      return Qt::SizeVerCursor;
    case ui::Cursor::kSizeAll:
      return Qt::SizeAllCursor;
    case ui::Cursor::kNo:
      return Qt::ForbiddenCursor;
    case ui::Cursor::kCross:
      return Qt::CrossCursor;
    case ui::Cursor::kText:
      return Qt::IBeamCursor;
    case ui::Cursor::kArrow:
      break;
  }
  return Qt::ArrowCursor;
}

// One of its own handlers may be running, so it is deleted later. Until then it takes no input:
// what the user did before may still be on its way, and the window that it would tell has gone.
void Discard(QWidget* widget) {
  widget->hide();
  widget->setEnabled(false);
  widget->deleteLater();
}

}  // namespace

CWnd::CWnd() : native_(std::make_unique<Native>(*this)) {}

CWnd::~CWnd() {
  // OnDestroy is no longer a derived class's: whoever needs it destroys the window before.
  if (QWidget* widget = native_->Outer()) {
    native_->Detach();
    Discard(widget);
  }
}

void CWnd::NoSuchItem(int id) {
  throw std::out_of_range("no control " + std::to_string(id) + " of that class");
}

void CWnd::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  auto* panel = new QWidget(parent ? parent->widget.data() : nullptr);
  panel->setMouseTracking(true);
  native.paints = true;
  native.Attach(panel);
  SetWindowText(ui::CaptionText(control.text));
}

void CWnd::MakeControl(Native* parent, const ui::Control& control) {
  native_->id = control.ids.first;
  MakeNative(*native_, parent, control);
  QWidget* widget = native_->widget;
  if (native_->font.Height()) widget->setFont(ToQt(native_->font));
  if (control.traits.disabled) widget->setEnabled(false);
  native_->shown = !control.traits.hidden;
  if (control.traits.hidden) widget->hide();
}

bool CWnd::CreateChild(CWnd* parent, const ui::Control& control, const RECT& rect) {
  if (HasWindow() || !parent || !parent->HasWindow()) return false;
  MakeControl(parent->Inner(), control);
  native_->widget->setGeometry(ToQt(rect));
  native_->widget->setVisible(native_->shown);
  OnCreate();
  native_->Sized();
  return true;
}

bool CWnd::DestroyWindow() {
  const QWidget* widget = native_->widget;
  if (!widget) return false;
  QWidget* outer = native_->Outer();
  OnDestroy();
  // Outer ones hear of it first, and nothing goes before all have heard. A handler may have
  // destroyed others.
  std::vector<HWND> inside;
  for (const QWidget* child : widget->findChildren<QWidget*>()) {
    const Native* inner = Native::Of(child);
    if (inner && inner->widget == child) inside.push_back(inner->owner->Handle());
  }
  for (const HWND window : inside) {
    if (CWnd* inner = FromHandle(window)) inner->OnDestroy();
  }
  for (const HWND window : inside) {
    if (const CWnd* inner = FromHandle(window)) inner->native_->Detach();
  }
  native_->Detach();
  Discard(outer);
  return true;
}

bool CWnd::HasWindow() const { return native_->widget; }
bool CWnd::IsPage() const { return native_->IsPage(); }
HWND CWnd::Handle() const { return HWND(native_->number.load()); }
int CWnd::GetDlgCtrlID() const { return native_->id; }

CWnd* CWnd::GetParent() const {
  const Native* parent = native_->Parent();
  return parent ? parent->owner : nullptr;
}

CWnd* CWnd::GetDlgItem(int id) const {
  if (!HasWindow()) return nullptr;
  for (QObject* child : native_->widget->children()) {
    if (!child->isWidgetType()) continue;
    const Native* native = Native::Of(static_cast<QWidget*>(child));
    if (native && native->id == id) return native->owner;
  }
  return nullptr;
}

HWND CWnd::Id2HWND(int id) const {
  const CWnd* item = GetDlgItem(id);
  return item ? item->Handle() : HWND();
}

void CWnd::SetWindowText(const wchar_t* text) {
  if (!ui::IsWindowThread()) return ui::Call([&] { SetWindowText(text); });
  if (HasWindow()) ui::SetWidgetText(native_->widget, ToQt(text));
}

QDWString CWnd::GetWindowText() const {
  QDWString text;
  ui::Call([&] {
    if (HasWindow()) text = ui::FromQt(ui::WidgetText(native_->widget));
  });
  return text;
}

void CWnd::SetDlgItemText(int id, const wchar_t* text) {
  if (CWnd* item = GetDlgItem(id)) item->SetWindowText(text);
}

QDWString CWnd::GetDlgItemText(int id) const {
  const CWnd* item = GetDlgItem(id);
  return item ? item->GetWindowText() : QDWString();
}

void CWnd::EnableWindow(bool enable) {
  if (HasWindow()) native_->widget->setEnabled(enable);
}

void CWnd::EnableDlgItem(int id, bool enable) {
  if (CWnd* item = GetDlgItem(id)) item->EnableWindow(enable);
}

bool CWnd::IsWindowEnabled() const {
  const QWidget* widget = native_->widget;
  return widget && widget->isEnabledTo(widget->parentWidget());
}

void CWnd::ShowWindow(bool show) {
  native_->shown = show;
  if (HasWindow()) native_->Outer()->setVisible(show);
}

void CWnd::ShowDlgItem(int id, bool show) {
  if (CWnd* item = GetDlgItem(id)) item->ShowWindow(show);
}

bool CWnd::IsWindowVisible() const { return HasWindow() && native_->shown; }

void CWnd::MoveWindow(const RECT& rect) {
  QWidget* widget = native_->Outer();
  if (!widget) return;
  const int width = std::max(rect.Width(), 0);
  const int height = std::max(rect.Height(), 0);
  if (widget->isWindow()) {
    const QSize frame = widget->frameGeometry().size() - widget->size();
    widget->move(rect.left, rect.top);
    native_->Resize(width - frame.width(), height - frame.height());
  } else {
    widget->setGeometry(rect.left, rect.top, width, height);
    native_->Sized();
  }
}

void CWnd::SetClientSize(SIZE size) {
  if (HasWindow()) native_->Resize(size.cx, size.cy);
}

void CWnd::SetMinimumSize(SIZE size) {
  if (HasWindow() && !native_->fixed) native_->widget->setMinimumSize(size.cx, size.cy);
}

void CWnd::CenterWindow() {
  QWidget* widget = native_->Outer();
  if (!widget) return;
  const QWidget* owner = widget->parentWidget() ? widget->parentWidget()->window() : nullptr;
  const QRect around =
      owner && owner->isVisible() ? owner->frameGeometry() : widget->screen()->availableGeometry();
  const QRect screen = widget->screen()->availableGeometry();
  QRect place(QPoint(), widget->frameGeometry().size());
  place.moveCenter(around.center());
  place.moveLeft(std::max(screen.left(), std::min(place.left(), screen.right() - place.width())));
  place.moveTop(std::max(screen.top(), std::min(place.top(), screen.bottom() - place.height())));
  widget->move(place.topLeft());
}

RECT CWnd::GetClientRect() const {
  return HasWindow() ? RECT{0, 0, native_->widget->width(), native_->widget->height()} : RECT{};
}

RECT CWnd::GetWindowRect() const {
  const QWidget* widget = native_->Outer();
  if (!widget) return {};
  if (widget->isWindow()) return ui::FromQt(widget->frameGeometry());
  return ui::FromQt(QRect(widget->mapToGlobal(QPoint()), widget->size()));
}

RECT CWnd::GetRectIn(const CWnd& parent) const {
  if (!HasWindow() || !parent.HasWindow()) return {};
  const QPoint corner =
      parent.Inner()->widget->mapFromGlobal(native_->widget->mapToGlobal(QPoint()));
  return ui::FromQt(QRect(corner, native_->widget->size()));
}

POINT CWnd::ClientToScreen(POINT point) const {
  return HasWindow() ? ui::FromQt(native_->widget->mapToGlobal(ToQt(point))) : point;
}

POINT CWnd::ScreenToClient(POINT point) const {
  return HasWindow() ? ui::FromQt(native_->widget->mapFromGlobal(ToQt(point))) : point;
}

void CWnd::BringToFront() {
  if (HasWindow()) native_->widget->raise();
}

void CWnd::Invalidate() {
  if (!HasWindow()) return;
  native_->widget->update();
  if (native_->input != native_->widget) native_->input->update();
}

void CWnd::UpdateWindow() {
  if (HasWindow()) native_->widget->repaint();
}

CBitmap CWnd::Grab() const {
  return HasWindow() ? ui::FromQt(native_->widget->grab().toImage()) : CBitmap();
}

void CWnd::SetFocus() {
  QWidget* widget = native_->widget;
  if (!widget) return;
  widget->setFocus(Qt::OtherFocusReason);
  if (auto* area = qobject_cast<QScrollArea*>(widget->window())) area->ensureWidgetVisible(widget);
}

bool CWnd::HasFocus() const {
  const QWidget* widget = native_->widget;
  const QWidget* focus = QApplication::focusWidget();
  return widget && focus && (focus == widget || widget->isAncestorOf(focus));
}

CWnd* CWnd::GetFocus() {
  const Native* native = Native::Around(QApplication::focusWidget());
  return native ? native->owner : nullptr;
}

void CWnd::SetTabStop() {
  if (HasWindow()) native_->widget->setFocusPolicy(Qt::StrongFocus);
}

void CWnd::SetFont(const CFont& font) {
  native_->font = font;
  if (HasWindow()) native_->widget->setFont(ToQt(font));
}

const CFont& CWnd::GetFont() const { return native_->font; }

void CWnd::SetIcon(const CBitmap& icon) {
  if (HasWindow()) native_->widget->setWindowIcon(ui::ToPixmap(icon));
}

void CWnd::SetTip(const wchar_t* text) {
  if (HasWindow()) native_->widget->setToolTip(ToQt(text));
}

void CWnd::SetCursor(ui::Cursor cursor) {
  if (HasWindow()) native_->input->setCursor(Shape(cursor));
}

void CWnd::SetCursor(const CBitmap& picture) {
  if (HasWindow()) native_->input->setCursor(QCursor(ui::ToPixmap(picture)));
}

void CWnd::SetBackColor(COLORREF colour) {
  QWidget* widget = native_->widget;
  if (!widget) return;
  QPalette palette = widget->palette();
  palette.setColor(QPalette::Window, ToQt(colour));
  palette.setColor(QPalette::Base, ToQt(colour));
  widget->setPalette(palette);
  widget->setAutoFillBackground(true);
}

void CWnd::SetTransparent(bool transparent) {
  QWidget* widget = native_->widget;
  if (!widget) return;
  widget->setAutoFillBackground(!transparent);
  if (auto* area = qobject_cast<QAbstractScrollArea*>(widget)) {
    area->setFrameShape(transparent ? QFrame::NoFrame : QFrame::StyledPanel);
    area->viewport()->setAutoFillBackground(!transparent);
    QPalette palette = widget->palette();
    QColor base = palette.color(QPalette::Base);
    base.setAlpha(transparent ? 0 : 255);
    palette.setColor(QPalette::Base, base);
    widget->setPalette(palette);
  }
}

int CWnd::SetTimer(int id, int milliseconds) {
  if (!HasWindow()) return 0;
  KillTimer(id);
  native_->timers[native_->startTimer(milliseconds, Qt::PreciseTimer)] = id;
  return id;
}

void CWnd::KillTimer(int id) {
  for (auto it = native_->timers.begin(); it != native_->timers.end();) {
    if (it->second != id) {
      ++it;
      continue;
    }
    native_->killTimer(it->first);
    it = native_->timers.erase(it);
  }
}

void CWnd::SetCapture() {
  if (HasWindow()) native_->input->grabMouse();
}

void CWnd::ReleaseCapture() {
  if (!HasCapture()) return;
  native_->input->releaseMouse();
  OnCaptureChanged();
}

bool CWnd::HasCapture() const { return HasWindow() && QWidget::mouseGrabber() == native_->input; }

LRESULT CWnd::SendMessage(UINT message, WPARAM wparam, LPARAM lparam) {
  return ::SendMessage(Handle(), message, wparam, lparam);
}

void CWnd::PostMessage(UINT message, WPARAM wparam, LPARAM lparam) {
  ::PostMessage(Handle(), message, wparam, lparam);
}

void CWnd::SetLayout(std::function<void(const RECT&)> layout) {
  native_->layout = std::move(layout);
  native_->TellSize();
}

LRESULT CWnd::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  if (handlers_) {
    const auto found = handlers_->messages.find(message);
    if (found != handlers_->messages.end()) {
      const auto handler = found->second;  // it may destroy this window
      return handler(wparam, lparam);
    }
  }
  if (message == WM_CLOSE) {
    OnClose();
  } else if (message == WM_KEYDOWN) {
    return OnKeyDown(static_cast<int>(wparam));
  } else if (message == WM_COMMAND) {
    const HWND self = Handle();
    const int id = static_cast<int>(wparam & 0xFFFF);
    if (OnCommand(id)) return 1;
    // What a hosted page leaves alone is its parent's business.
    CWnd* here = FromHandle(self);
    CWnd* parent = here && IsPage() ? GetParent() : nullptr;
    if (parent) return parent->SendMessage(message, wparam, lparam);
  }
  return 0;
}

bool CWnd::OnCommand(int id) {
  const ui::Handler* found = handlers_ ? handlers_->Find(ui::Event::kClick, id) : nullptr;
  if (!found) return false;
  const ui::Handler handler = *found;
  handler({.event = ui::Event::kClick, .id = id});
  return true;
}

LRESULT CWnd::OnNotify(const ui::Notice& notice) {
  if (notice.event == ui::Event::kClick) return OnCommand(notice.id);
  const ui::Handler* found = handlers_ ? handlers_->Find(notice.event, notice.id) : nullptr;
  if (!found) return 0;
  const ui::Handler handler = *found;
  return handler(notice);
}

LRESULT CWnd::TellParent(const ui::Notice& notice) { return native_->Tell(notice); }

bool CWnd::OnReflect(const ui::Notice&, LRESULT&) { return false; }

void CWnd::On(ui::Event event, ui::Ids ids, ui::Handler handler) {
  if (!handlers_) handlers_ = std::make_unique<Handlers>();
  handlers_->notified.push_back({event, ids, std::move(handler)});
}

void CWnd::OnMessage(UINT message, std::function<LRESULT(WPARAM, LPARAM)> handler) {
  if (!handlers_) handlers_ = std::make_unique<Handlers>();
  handlers_->messages[message] = std::move(handler);
}

void CWnd::OnUpdate(ui::Ids ids, std::function<void(CCmdUI&)> handler) {
  if (!handlers_) handlers_ = std::make_unique<Handlers>();
  handlers_->updated.push_back({ids, std::move(handler)});
}

void CWnd::Update(CCmdUI& command) {
  command.Enable(handlers_ && handlers_->Find(ui::Event::kClick, command.id));
  if (!handlers_) return;
  for (auto it = handlers_->updated.rbegin(); it != handlers_->updated.rend(); ++it) {
    if (!it->ids.Has(command.id)) continue;
    command.Enable();
    return it->handler(command);
  }
}

void CWnd::OnSize(int, int) {}
void CWnd::OnTimer(int) {}
void CWnd::OnPaint(CDC&) {}
bool CWnd::OnMouseMove(POINT, int) { return false; }
bool CWnd::OnLButtonDown(POINT, int) { return false; }
bool CWnd::OnLButtonUp(POINT, int) { return false; }
bool CWnd::OnLButtonDblClk(POINT) { return false; }
bool CWnd::OnMouseWheel(POINT, int) { return false; }
bool CWnd::OnKeyDown(int) { return false; }
bool CWnd::OnChar(int) { return false; }
void CWnd::OnClose() { DestroyWindow(); }

bool ui::IsKeyDown(int key) {
  const Qt::KeyboardModifiers held = HeldModifiers();
  return (key == VK_SHIFT && held & Qt::ShiftModifier) ||
         (key == VK_CONTROL && held & Qt::ControlModifier) ||
         (key == VK_MENU && held & Qt::AltModifier);
}

POINT ui::CursorPosition() { return ui::FromQt(QCursor::pos()); }
