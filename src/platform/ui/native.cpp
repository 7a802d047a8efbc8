#include "platform/ui/native.h"

#include <QtCore/QHash>
#include <QtGui/QMouseEvent>
#include <QtWidgets/QAbstractButton>
#include <QtWidgets/QAbstractSpinBox>
#include <QtWidgets/QApplication>
#include <QtWidgets/QComboBox>
#include <QtWidgets/QGroupBox>
#include <QtWidgets/QLabel>
#include <QtWidgets/QLineEdit>
#include <QtWidgets/QPlainTextEdit>
#include <QtWidgets/QScrollArea>
#include <QtWidgets/QSlider>

#include "platform/ui/application.h"
#include "tools/texts/string_table.h"

namespace ui {

namespace {

QHash<const QObject*, Native*>& Widgets() {
  static auto* widgets = new QHash<const QObject*, Native*>;
  return *widgets;
}

constexpr struct {
  int qt;
  int key;
} kKeys[] = {
    {Qt::Key_Backspace, VK_BACK}, {Qt::Key_Tab, VK_TAB},       {Qt::Key_Return, VK_RETURN},
    {Qt::Key_Enter, VK_RETURN},   {Qt::Key_Shift, VK_SHIFT},   {Qt::Key_Control, VK_CONTROL},
    {Qt::Key_Alt, VK_MENU},       {Qt::Key_Escape, VK_ESCAPE}, {Qt::Key_Space, VK_SPACE},
    {Qt::Key_PageUp, VK_PRIOR},   {Qt::Key_PageDown, VK_NEXT}, {Qt::Key_End, VK_END},
    {Qt::Key_Home, VK_HOME},      {Qt::Key_Left, VK_LEFT},     {Qt::Key_Up, VK_UP},
    {Qt::Key_Right, VK_RIGHT},    {Qt::Key_Down, VK_DOWN},     {Qt::Key_Insert, VK_INSERT},
    {Qt::Key_Delete, VK_DELETE},  {Qt::Key_Plus, VK_ADD},      {Qt::Key_Minus, VK_SUBTRACT},
    {Qt::Key_F1, VK_F1},          {Qt::Key_F2, VK_F2},         {Qt::Key_F5, VK_F5},
    {Qt::Key_F6, VK_F6},
};

// That the wheel would change.
bool HoldsValue(const QWidget* widget) {
  return qobject_cast<const QComboBox*>(widget) || qobject_cast<const QAbstractSpinBox*>(widget) ||
         qobject_cast<const QSlider*>(widget);
}

int HeldKeys(const QSinglePointEvent& event) {
  int keys = 0;
  if (event.buttons() & Qt::LeftButton) keys |= MK_LBUTTON;
  if (event.buttons() & Qt::RightButton) keys |= MK_RBUTTON;
  if (event.modifiers() & Qt::ShiftModifier) keys |= MK_SHIFT;
  if (event.modifiers() & Qt::ControlModifier) keys |= MK_CONTROL;
  return keys;
}

}  // namespace

int KeyFromQt(int key) {
  for (const auto& pair : kKeys) {
    if (pair.qt == key) return pair.key;
  }
  // Other characters share their numbers with keys of another meaning.
  const bool named = (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z');
  return named ? key : 0;
}

int KeyToQt(int key) {
  for (const auto& pair : kKeys) {
    if (pair.key == key) return pair.qt;
  }
  return key;
}

QDWString CaptionText(const Caption& caption) {
  switch (caption.kind) {
    case Caption::kTextId:
      return QDLoadString(caption.number);
    case Caption::kLiteral:
      return caption.literal;
    case Caption::kNumbered:
      return FromQt(QString::number(caption.number));
    case Caption::kNone:
      break;
  }
  return {};
}

void SetWidgetText(QWidget* widget, const QString& text) {
  if (auto* edit = qobject_cast<QLineEdit*>(widget)) {
    edit->setText(text);
  } else if (auto* label = qobject_cast<QLabel*>(widget)) {
    label->setText(text);
  } else if (auto* button = qobject_cast<QAbstractButton*>(widget)) {
    button->setText(text);
  } else if (auto* box = qobject_cast<QGroupBox*>(widget)) {
    box->setTitle(text);
  } else if (auto* lines = qobject_cast<QPlainTextEdit*>(widget)) {
    lines->setPlainText(QString(text).remove('\r'));
  } else if (auto* combo = qobject_cast<QComboBox*>(widget)) {
    if (combo->isEditable()) combo->setEditText(text);
  } else {
    widget->setWindowTitle(text);
  }
}

QString WidgetText(const QWidget* widget) {
  if (auto* edit = qobject_cast<const QLineEdit*>(widget)) {
    const Qt::InputMethodHints hints = edit->inputMethodHints();
    if (hints & Qt::ImhFormattedNumbersOnly) return ToQt(MeantNumber(FromQt(edit->text())));
    if (hints & Qt::ImhDigitsOnly) return ToQt(MeantWholeNumber(FromQt(edit->text())));
    return edit->text();
  }
  if (auto* label = qobject_cast<const QLabel*>(widget)) return label->text();
  if (auto* button = qobject_cast<const QAbstractButton*>(widget)) return button->text();
  if (auto* box = qobject_cast<const QGroupBox*>(widget)) return box->title();
  if (auto* lines = qobject_cast<const QPlainTextEdit*>(widget)) {
    return lines->toPlainText().replace('\n', QStringLiteral("\r\n"));
  }
  if (auto* combo = qobject_cast<const QComboBox*>(widget)) return combo->currentText();
  return widget->windowTitle();
}

Native::~Native() { Detach(); }

void Native::Attach(QWidget* made, QWidget* input_part) {
  widget = made;
  input = input_part ? input_part : made;
  parts = {made, input.data()};
  for (QWidget* part : {made, input.data()}) {
    Widgets().insert(part, this);
    part->installEventFilter(this);  // once, however often it is asked
  }
  // Whoever deletes it: a widget made later may get its address.
  connect(made, &QObject::destroyed, this, [this] { Detach(); });
  number = RegisterWindow(owner);
}

void Native::Detach() {
  if (!number) return;
  ForgetWindow(number.exchange(0));
  for (const auto& [qt_timer, ours] : timers) killTimer(qt_timer);
  timers.clear();
  due.clear();  // what is on its way will not arrive
  for (const QObject* part : parts) Widgets().remove(part);
  if (widget) {
    widget->removeEventFilter(this);
    widget->disconnect(this);
    input->removeEventFilter(this);
  }
  if (frame) frame->removeEventFilter(this);
  widget = nullptr;
  input = nullptr;
  frame = nullptr;
  layout = nullptr;
  told_size = {-1, -1};
}

Native* Native::Of(const QWidget* widget) { return Widgets().value(widget); }

Native* Native::Around(const QWidget* widget) {
  for (; widget; widget = widget->parentWidget()) {
    if (Native* native = Of(widget)) return native;
  }
  return nullptr;
}

Native* Native::Parent() const { return widget ? Around(Outer()->parentWidget()) : nullptr; }

LRESULT Native::Tell(const Notice& notice) {
  LRESULT answer = 0;
  const HWND parent(Parent() ? Parent()->number.load() : 0);
  if (owner->OnReflect(notice, answer)) return answer;
  CWnd* window = CWnd::FromHandle(parent);
  return window ? window->OnNotify(notice) : 0;
}

void Native::Resize(int width, int height) {
  if (fixed && !IsPage()) {
    widget->setFixedSize(width, height);
  } else {
    widget->resize(width, height);
  }
  if (widget->isVisible()) FitScreen();
  Sized();
}

void Native::FitScreen() {
  constexpr int kTitleBar = 40;
  if (!is_dialog || IsPage()) return;
  const QSize room = Outer()->screen()->availableSize() - QSize(0, kTitleBar);
  const QSize least = widget->minimumSize(), whole = widget->size().expandedTo(least);
  const bool high = least.height() > room.height(), wide = least.width() > room.width();
  if (!frame && !high && !wide) {
    if (!widget->isVisible()) widget->resize(widget->size().boundedTo(room));
    return;
  }
  if (!frame) {
    const bool visible = widget->isVisible();
    const QPointer<QWidget> focus = widget->focusWidget();
    auto* area = new QScrollArea(widget->parentWidget());
    area->setWindowFlags(widget->windowFlags());
    area->setWindowModality(widget->windowModality());
    area->setWindowTitle(widget->windowTitle());
    connect(widget, &QWidget::windowTitleChanged, area, &QWidget::setWindowTitle);
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setWidget(widget);
    frame = parts[2] = area;
    Widgets().insert(area, this);
    area->installEventFilter(this);
    if (focus) focus->setFocus();
    area->setVisible(visible);
  }
  const QSize bars(high ? kScrollBar : 0, wide ? kScrollBar : 0);
  const QSize seen = (whole + bars).boundedTo(room);
  fixed ? frame->setFixedSize(seen) : frame->resize(seen);
}

void Native::Sized() {
  if (!widget || widget->size() == told_size) return;
  told_size = widget->size();
  if (layout) layout({0, 0, told_size.width(), told_size.height()});
  if (widget) owner->OnSize(told_size.width(), told_size.height());
}

void Native::Paint() {
  QPainter painter(widget);
  Painter inner;
  inner.painter = &painter;
  CDC dc(inner);
  dc.SetFont(font);
  owner->OnPaint(dc);
}

bool Native::Mouse(QWidget* from, QMouseEvent* event) {
  const POINT point = FromQt(from == widget ? event->position().toPoint()
                                            : from->mapTo(widget, event->position().toPoint()));
  const int keys = HeldKeys(*event);
  const bool is_left = event->button() == Qt::LeftButton;
  const bool inside = owner->OnHitTest(point);
  if (!inside && event->type() != QEvent::MouseMove) return true;
  switch (event->type()) {
    case QEvent::MouseMove:
      return owner->OnMouseMove(point, keys);
    case QEvent::MouseButtonPress:
      return is_left && owner->OnLButtonDown(point, keys);
    case QEvent::MouseButtonRelease:
      return is_left && owner->OnLButtonUp(point, keys);
    default:
      return is_left && owner->OnLButtonDblClk(point);
  }
}

bool Native::eventFilter(QObject* object, QEvent* event) {
  if (!widget) return false;
  switch (event->type()) {
    case QEvent::Resize:
      if (object == widget) Sized();
      break;
    case QEvent::Paint:
      if (!paints || object != widget) break;
      Paint();
      return true;
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
      if (object != input) break;
      return Mouse(input, static_cast<QMouseEvent*>(event));
    case QEvent::Wheel: {
      auto* wheel = static_cast<QWheelEvent*>(event);
      if (object != input) break;
      // Who scrolls past a field changes nothing in it, but moves what scrolls around it.
      if (HoldsValue(widget) && !owner->HasFocus()) {
        event->ignore();
        return true;
      }
      return owner->OnMouseWheel(FromQt(wheel->position().toPoint()),
                                 wheel->angleDelta().y() / 120);
    }
    case QEvent::Leave:
      if (object == input) owner->OnMouseLeave();
      break;
    case QEvent::ContextMenu:
      // The key of menus is told at the outer part of lists and trees, a click at the inner one.
      if (object == input ||
          static_cast<QContextMenuEvent*>(event)->reason() == QContextMenuEvent::Keyboard) {
        owner->OnContextMenu(FromQt(static_cast<QContextMenuEvent*>(event)->globalPos()));
      }
      break;
    case QEvent::FocusIn: {
      owner->OnSetFocus();
      const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
      const bool returned = reason == Qt::ActiveWindowFocusReason || reason == Qt::PopupFocusReason;
      if (widget) Tell({.event = Event::kFocus, .id = id, .returned = returned});
      break;
    }
    case QEvent::FocusOut:
      owner->OnKillFocus();
      if (widget) Tell(Event::kBlur);
      break;
    case QEvent::UngrabMouse:
      owner->OnCaptureChanged();
      break;
    case QEvent::KeyPress: {
      if (object != widget && object != frame) break;
      auto* key = static_cast<QKeyEvent*>(event);
      if (owner->OnKeyDown(KeyFromQt(key->key()))) return true;
      if (widget && !key->text().isEmpty() && owner->OnChar(key->text()[0].unicode())) return true;
      break;
    }
    case QEvent::Close:
      if (object != Outer() || IsPage()) break;
      event->ignore();
      owner->OnClose();
      return true;
    default:
      break;
  }
  return false;
}

void Native::timerEvent(QTimerEvent* event) {
  const auto timer = timers.find(event->timerId());
  if (timer == timers.end()) return;
  // Told by a post, so that a handler that runs a dialog keeps no timer from ticking.
  const int ours = timer->second;
  if (!due.insert(ours).second) return;
  Post(HWND(number), [this, ours] {
    due.erase(ours);
    for (const auto& [qt_timer, running] : timers) {
      if (running == ours) return owner->OnTimer(ours);
    }
  });
}

std::vector<Modal>& ModalStack() {
  static std::vector<Modal> stack;
  return stack;
}

std::function<void()>& ModalHook() {
  static std::function<void()> hook;
  return hook;
}

bool& EndsEverything() {
  static bool ends = false;
  return ends;
}

Qt::KeyboardModifiers& HeldModifiers() {
  static Qt::KeyboardModifiers held;
  return held;
}

ModalScope::ModalScope(Modal modal) {
  // Or the new window would not get the mouse.
  if (Native* holder = Native::Around(QWidget::mouseGrabber())) holder->owner->ReleaseCapture();
  ModalStack().push_back(std::move(modal));
  if (ModalHook()) ModalHook()();
}

ModalScope::~ModalScope() { ModalStack().pop_back(); }

int ModalDepth() { return static_cast<int>(ModalStack().size()); }

bool IsBlocked(const QWidget* widget) {
  // Menus run above dialogs, but take only what is for them: they are popups.
  const QWidget* top = nullptr;
  for (const Modal& modal : ModalStack()) {
    if (modal.widget) top = modal.widget;
  }
  if (!top || !widget) return false;
  for (const QWidget* window = widget->window(); window;
       window = window->parentWidget() ? window->parentWidget()->window() : nullptr) {
    if (window == top->window() || window->windowType() == Qt::Popup) return false;
  }
  return true;
}

QWidget* OwnerFor(CWnd* parent) {
  // Nothing may hide behind the dialog that runs now.
  for (auto modal = ModalStack().rbegin(); modal != ModalStack().rend(); ++modal) {
    if (modal->widget && modal->widget->isVisible()) return modal->widget;
  }
  if (!parent || !parent->HasWindow()) parent = MainWindow();
  return parent && parent->HasWindow() ? parent->Inner()->widget->window() : nullptr;
}

}  // namespace ui
