#include "platform/ui/application.h"

#include <dlfcn.h>
#include <QtCore/QDir>
#include <QtCore/QLibraryInfo>
#include <QtCore/QSocketNotifier>
#include <QtCore/QTimer>
#include <QtCore/QTranslator>
#include <QtGui/QKeyEvent>
#include <QtGui/QPixmapCache>
#include <QtWidgets/QAbstractItemView>
#include <QtWidgets/QApplication>
#include <QtWidgets/QProxyStyle>
#include <QtWidgets/QStyleFactory>
#include <QtWidgets/QStyleOption>

#include <clocale>
#include <map>

#include "platform/ui/dialog.h"
#include "platform/ui/dispatcher.h"
#include "platform/ui/native.h"

namespace {

constexpr int kKilobytesOfPixmaps = 1024;

// The toolkit's plain look with the measures that layouts count on.
class Style : public QProxyStyle {
 public:
  Style() : QProxyStyle(QStyleFactory::create(QStringLiteral("Fusion"))) {}
  int pixelMetric(PixelMetric metric, const QStyleOption* option,
                  const QWidget* widget) const override {
    if (metric == PM_ScrollBarExtent) return ui::kScrollBar;
    if (metric == PM_SmallIconSize) return 16;
    return QProxyStyle::pixelMetric(metric, option, widget);
  }
  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* data) const override {
    if (hint == SH_ComboBox_Popup) return 0;
    if (hint == SH_EtchDisabledText || hint == SH_DialogButtonBox_ButtonsHaveIcons) return 0;
    if (hint == SH_TabBar_AllowWheelScrolling) return 0;  // who scrolls past tabs keeps the page
    return QProxyStyle::styleHint(hint, option, widget, data);
  }
  void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                   const QWidget* widget) const override {
    const auto* title = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
    const bool waits = option->state & State_Selected && !(option->state & State_Sunken);
    if (element != CE_MenuBarItem || !title || !waits) {
      return QProxyStyle::drawControl(element, option, painter, widget);
    }
    // Under the mouse, or reached with the keyboard: the plain look shows only open menus.
    QStyleOptionMenuItem marked = *title;
    marked.palette.setColor(QPalette::Window, kMarked);
    QProxyStyle::drawControl(element, &marked, painter, widget);
  }
  void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
    // Trees tell no widget.
    if (element == PE_FrameFocusRect &&
        (!widget || qobject_cast<const QAbstractItemView*>(widget))) {
      return OutlineCurrentRow(*option, *painter);
    }
    const auto* field = qstyleoption_cast<const QStyleOptionFrame*>(option);
    if (element == PE_PanelLineEdit && field && option->state & State_ReadOnly) {
      // Nobody should try to type where nothing can be typed.
      QStyleOptionFrame grey = *field;
      grey.palette.setBrush(QPalette::Base, grey.palette.brush(QPalette::Disabled, QPalette::Base));
      return QProxyStyle::drawPrimitive(element, &grey, painter, widget);
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
    if (element != PE_Frame || !(option->state & State_HasFocus)) return;
    // Lists and long texts, as the plain look marks fields of one line.
    painter->setPen(option->palette.highlight().color().darker(125));
    painter->setBrush(Qt::NoBrush);
    painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
  }

 private:
  // Where the keyboard goes on from. The plain look fills the row, as if it were selected.
  static void OutlineCurrentRow(const QStyleOption& option, QPainter& painter) {
    painter.save();
    painter.setPen(QPen(option.palette.color(QPalette::PlaceholderText), 1, Qt::DotLine));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(option.rect.adjusted(0, 0, -1, -1));
    painter.restore();
  }

  static constexpr QColor kMarked{0xD3, 0xE2, 0xF1};
};

QPalette Colours() {
  using ui::Colour;
  const auto colour = [](Colour which) { return ui::ToQt(ui::SystemColour(which)); };
  QPalette palette(colour(Colour::kFace));
  palette.setColor(QPalette::Window, colour(Colour::kFace));
  palette.setColor(QPalette::Button, QColor(0xE6, 0xEA, 0xEF));
  palette.setColor(QPalette::Base, colour(Colour::kWindow));
  palette.setColor(QPalette::AlternateBase, QColor(0xF7, 0xF9, 0xFB));
  palette.setColor(QPalette::Highlight, colour(Colour::kSelection));
  palette.setColor(QPalette::HighlightedText, colour(Colour::kSelectedText));
  palette.setColor(QPalette::ToolTipBase, QColor(0xFF, 0xFD, 0xF0));
  for (const auto role :
       {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText}) {
    palette.setColor(role, colour(Colour::kText));
    palette.setColor(QPalette::Disabled, role, colour(Colour::kGreyText));
  }
  palette.setColor(QPalette::PlaceholderText, colour(Colour::kGreyText));
  palette.setColor(QPalette::Disabled, QPalette::Base, colour(Colour::kFace));
  palette.setColor(QPalette::Disabled, QPalette::Highlight, colour(Colour::kShadow));
  return palette;
}

bool IsInput(QEvent::Type type) {
  switch (type) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Wheel:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::Shortcut:
    case QEvent::ShortcutOverride:
    case QEvent::ContextMenu:
    case QEvent::Close:
      return true;
    default:
      return false;
  }
}

std::exception_ptr& Pending() {
  static std::exception_ptr pending;
  return pending;
}

std::function<void()>& SessionEndHandler() {
  static std::function<void()> handler;
  return handler;
}

class App : public QApplication {
 public:
  using QApplication::QApplication;

  bool event(QEvent* event) override {
    // The toolkit would close the windows, which asks what nobody is there to answer.
    if (event->type() != QEvent::Quit || !SessionEndHandler()) return QApplication::event(event);
    SessionEndHandler()();
    return true;
  }

  bool notify(QObject* receiver, QEvent* event) override {
    if (auto* key = dynamic_cast<QKeyEvent*>(event->isInputEvent() ? event : nullptr)) {
      ui::HeldModifiers() = key->modifiers();  // counts the key itself when it is one of them
    } else if (event->isSinglePointEvent() && IsInput(event->type())) {
      ui::HeldModifiers() = static_cast<QSinglePointEvent*>(event)->modifiers();
    }
    if (IsInput(event->type()) && receiver->isWidgetType() &&
        KeepsBack(static_cast<QWidget*>(receiver), event)) {
      return true;
    }
    try {
      return QApplication::notify(receiver, event);
    } catch (...) {
      // The toolkit's loops let no exception through: the loop's caller throws it on.
      Pending() = std::current_exception();
      auto& modal = ui::ModalStack();
      modal.empty() ? exit(1) : modal.back().end(IDCANCEL);
      return true;
    }
  }

 private:
  static bool KeepsBack(QWidget* widget, QEvent* event) {
    if (event->type() == QEvent::Close && !event->spontaneous()) return false;
    if (ui::IsBlocked(widget)) {
      event->ignore();
      return true;
    }
    if (event->type() != QEvent::KeyPress || widget != focusWidget()) return false;
    const int key = ui::KeyFromQt(static_cast<QKeyEvent*>(event)->key());
    for (ui::Native* native = ui::Native::Around(widget); native; native = native->Parent()) {
      auto* dialog = native->is_dialog ? dynamic_cast<CDialog*>(native->owner) : nullptr;
      if (dialog && dialog->PreTranslateKey(key)) return true;
      if (!native->widget || !native->IsPage()) break;
    }
    return false;
  }
};

std::atomic<bool> cancels_dialogs = false;

// The others follow one by one: each one's end has first to reach who ran it.
void CancelInnermostDialog() {
  const ui::Modal& innermost = ui::ModalStack().back();
  const auto* dialog = dynamic_cast<const CDialog*>(innermost.window);
  if (dialog && dialog->EndsByItself()) {
    innermost.window->PostMessage(WM_COMMAND, IDCANCEL);  // a job may be cancelled or not
  } else {
    innermost.end(IDCANCEL);
  }
}

struct Program {
  std::unique_ptr<App> app;
  bool runs = false;
  std::atomic<uintptr_t> main_window{0};
  QDWString name = L"";
  std::unique_ptr<QTranslator> toolkit_texts;
  std::function<void()> idle;
  std::unique_ptr<QTimer> idle_timer;
  std::map<int, std::unique_ptr<QSocketNotifier>> watched;
};

Program& The() {
  static Program program;
  return program;
}

}  // namespace

namespace ui {

namespace {

// The toolkit ends the process when the display cannot be opened, and so where none is named. It
// brings the library that tells.
bool HasDisplay() {
  // A terminal may outlive its session, and still name it.
  const QString wayland = qEnvironmentVariable("WAYLAND_DISPLAY");
  const QDir sockets(qEnvironmentVariable("XDG_RUNTIME_DIR"));
  if (!wayland.isEmpty() && QFileInfo::exists(sockets.filePath(wayland))) return true;
  void* const library = dlopen("libX11.so.6", RTLD_NOW);
  const auto open =
      reinterpret_cast<void* (*)(const char*)>(library ? dlsym(library, "XOpenDisplay") : nullptr);
  const auto close =
      reinterpret_cast<int (*)(void*)>(library ? dlsym(library, "XCloseDisplay") : nullptr);
  if (!open || !close) return !qEnvironmentVariableIsEmpty("DISPLAY");
  void* const display = open(nullptr);
  if (display) close(display);
  return display;
}

}  // namespace

Application::Application(int& argc, char** argv) {
  if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !HasDisplay()) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
  }
  // Layouts count on our own font, colours and style, which a desktop's settings would replace.
  QGuiApplication::setDesktopSettingsAware(false);
  The().app = std::make_unique<App>(argc, argv);
  QApplication::setStyle(new Style);  // only now, else the environment's follows
  // For each window the toolkit draws its arrows and marks anew, and keeps them all.
  QPixmapCache::setCacheLimit(kKilobytesOfPixmaps);
  std::setlocale(LC_NUMERIC, "C");  // the toolkit took the user's: files would get decimal commas
  QApplication::setQuitOnLastWindowClosed(false);
  QApplication::setFont(ToQt(CFont()));
  QApplication::setPalette(Colours());
  StartDispatcher();
}

Application::~Application() {
  StopDispatcher();
  The().watched.clear();
  The().idle_timer.reset();
  The().toolkit_texts.reset();
  The().app.reset();
}

int Application::Run() {
  The().runs = true;
  const int code = QApplication::exec();
  The().runs = false;
  RethrowPending();
  return code;
}

void Application::Quit(int code) {
  if (The().runs) QApplication::exit(code);  // else it would end the loop of the next dialog
}

bool Application::IsOffscreen() {
  return QGuiApplication::platformName() == QLatin1String("offscreen");
}

void RethrowPending() {
  if (Pending()) std::rethrow_exception(std::exchange(Pending(), nullptr));
}

void SetMainWindow(CWnd* window) { The().main_window = window ? window->Handle().number : 0; }
HWND MainWindowHandle() { return HWND(The().main_window.load()); }
CWnd* MainWindow() { return CWnd::FromHandle(MainWindowHandle()); }

void SetLanguage(const wchar_t* code) {
  The().toolkit_texts = std::make_unique<QTranslator>();
  const QString folder = QLibraryInfo::path(QLibraryInfo::TranslationsPath);
  if (The().toolkit_texts->load("qtbase_" + ToQt(code), folder)) {
    QCoreApplication::installTranslator(The().toolkit_texts.get());
  }
}

void SetProgramName(const wchar_t* name) { The().name = name; }
QDWString ProgramName() { return The().name; }

void SetProgramIcon(const CBitmap& icon) { QApplication::setWindowIcon(QIcon(ToPixmap(icon))); }

void SetIdleHandler(std::function<void()> handler) {
  if (!handler) cancels_dialogs = false;
  The().idle = std::move(handler);
  The().idle_timer = std::make_unique<QTimer>();
  QObject::connect(The().idle_timer.get(), &QTimer::timeout, [] {
    if (!ModalStack().empty()) {
      if (cancels_dialogs) CancelInnermostDialog();
      return;
    }
    if (The().idle) The().idle();
  });
  if (The().idle) The().idle_timer->start(100);
}

void CancelDialogs() { cancels_dialogs = true; }

void SetSessionEndHandler(std::function<void()> handler) {
  SessionEndHandler() = std::move(handler);
}

void WatchDescriptor(int descriptor, std::function<void()> readable) {
  The().watched.erase(descriptor);
  if (!readable) return;
  auto notifier = std::make_unique<QSocketNotifier>(descriptor, QSocketNotifier::Read);
  QObject::connect(notifier.get(), &QSocketNotifier::activated, std::move(readable));
  The().watched[descriptor] = std::move(notifier);
}

void PumpMessages() {
  QCoreApplication::processEvents();
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  RethrowPending();
}

}  // namespace ui

CWaitCursor::CWaitCursor() { QApplication::setOverrideCursor(Qt::WaitCursor); }
CWaitCursor::~CWaitCursor() { QApplication::restoreOverrideCursor(); }
