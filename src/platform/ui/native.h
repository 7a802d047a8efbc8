#pragma once

#include <QtCore/QEventLoop>
#include <QtCore/QPointer>
#include <QtGui/QImage>
#include <QtGui/QPainter>
#include <QtWidgets/QWidget>
#include <array>
#include <atomic>
#include <map>
#include <set>

#include "platform/ui/wnd.h"

// The toolkit behind the windows. Only the layer's own sources include this.
namespace ui {

QString ToQt(const wchar_t* text);
QDWString FromQt(const QString& text);
inline QRect ToQt(const RECT& r) { return {r.left, r.top, r.Width(), r.Height()}; }
inline RECT FromQt(const QRect& r) { return {r.x(), r.y(), r.x() + r.width(), r.y() + r.height()}; }
inline QPoint ToQt(POINT p) { return {p.x, p.y}; }
inline POINT FromQt(const QPoint& p) { return {p.x(), p.y()}; }
inline QColor ToQt(COLORREF c) { return {GetRValue(c), GetGValue(c), GetBValue(c)}; }
inline COLORREF FromQt(const QColor& c) { return RGB(c.red(), c.green(), c.blue()); }
QFont ToQt(const CFont& font);
int KeyFromQt(int key);
int KeyToQt(int key);

struct Image {
  QImage image;  // ARGB32
};
QPixmap ToPixmap(const CBitmap& bitmap);
CBitmap FromQt(const QImage& image);

struct Painter {
  virtual ~Painter() = default;
  QPainter* painter = nullptr;
};

// What a window's caption says.
QDWString CaptionText(const Caption& caption);

// The widget of a window, its events, and its place in the table of windows.
struct Native : QObject {
  explicit Native(CWnd& window) : owner(&window) {}
  ~Native() override;

  // Takes the widget as this window's. `input` is the part of it that takes mouse and keys when
  // that is another widget.
  void Attach(QWidget* made, QWidget* input = nullptr);
  // Forgets the widget, and those of the children, without deleting them.
  void Detach();

  // A control tells: itself first, then the window it lies in. The window may destroy the control.
  LRESULT Tell(const Notice& notice);
  LRESULT Tell(Event event) { return Tell({.event = event, .id = id}); }

  void Resize(int width, int height);
  // A dialog that cannot be made as small as the screen gets bars to scroll it by: OK must be
  // within reach.
  void FitScreen();
  // What moves, shows and closes: the widget, or the frame in which it scrolls.
  QWidget* Outer() const { return frame ? frame : widget; }
  bool IsPage() const { return widget && !Outer()->isWindow(); }
  void Sized();  // tells the window its size if it has changed
  void TellSize() {
    told_size = {-1, -1};
    Sized();
  }

  static Native* Of(const QWidget* widget);
  // That of the widget, or of the nearest widget around it.
  static Native* Around(const QWidget* widget);
  Native* Parent() const;

  bool eventFilter(QObject* object, QEvent* event) override;
  void timerEvent(QTimerEvent* event) override;

  bool Mouse(QWidget* from, QMouseEvent* event);
  void Paint();

  CWnd* owner;
  QPointer<QWidget> widget;
  QPointer<QWidget> input;
  QPointer<QWidget> frame;           // only of a dialog that FitScreen has made smaller
  std::array<QWidget*, 3> parts{};   // all, as keys: they may be gone
  std::atomic<uintptr_t> number{0};  // the handle; read by any thread
  int id = 0;
  bool shown = true;    // as the window was told
  bool paints = false;  // by OnPaint
  bool fixed = false;   // the user cannot change its size
  bool is_dialog = false;
  QSize told_size{-1, -1};
  CFont font;
  std::function<void(const RECT&)> layout;
  std::map<int, int> timers;  // the toolkit's number to ours
  std::set<int> due;          // posted and not yet told
};

// The widget of a window, null when it is of another class or has gone.
template <class T>
T* As(const CWnd& window) {
  return qobject_cast<T*>(window.Inner()->widget);
}

// A modal window that runs now. While one does, nothing but it and its popups takes input.
struct Modal {
  QWidget* widget;
  CWnd* window;  // null of the toolkit's own dialogs and of menus
  std::function<void(int)> end;
};
std::vector<Modal>& ModalStack();

class ModalScope {
 public:
  explicit ModalScope(Modal modal);
  ~ModalScope();
};

// Tests answer for the user here; called when a modal window has begun to run.
std::function<void()>& ModalHook();
// Set when a test has failed: modal windows end at once.
bool& EndsEverything();

// The toolkit's loops let no exception through: a handler's ends the innermost loop, and whoever
// ran that throws it on with this.
void RethrowPending();

// Shift, Control and Alt, as the last event of keyboard or mouse had them.
Qt::KeyboardModifiers& HeldModifiers();

// Whether input for a widget is kept back by a modal window.
bool IsBlocked(const QWidget* widget);

// The table of windows. A number is never given twice.
uintptr_t RegisterWindow(CWnd* window);
void ForgetWindow(uintptr_t number);

// The text that a widget of any kind shows, as the program wrote it.
void SetWidgetText(QWidget* widget, const QString& text);
QString WidgetText(const QWidget* widget);
// What the user means in a field for numbers: "0,5" by "0.5", where nobody writes thousands so. Any
// other text as it is.
QDWString MeantNumber(const QDWString& typed);
// What he means in a field for whole numbers: "1000" by "1.000" or "1,000", whichever has thousands
// here.
QDWString MeantWholeNumber(const QDWString& typed);

// The widget that owns a new top-level window.
QWidget* OwnerFor(CWnd* parent);

}  // namespace ui
