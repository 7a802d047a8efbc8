#include "platform/ui/testing/script.h"

#include <cxxabi.h>
#include <gtest/gtest.h>

#include <QtCore/QDeadlineTimer>
#include <QtCore/QEventLoop>
#include <QtCore/QTimer>
#include <QtGui/QClipboard>
#include <QtGui/QKeyEvent>
#include <QtGui/QMouseEvent>
#include <QtGui/QShortcut>
#include <QtWidgets/QAbstractButton>
#include <QtWidgets/QApplication>
#include <QtWidgets/QColorDialog>
#include <QtWidgets/QComboBox>
#include <QtWidgets/QFileDialog>
#include <QtWidgets/QLineEdit>
#include <QtWidgets/QMenu>
#include <QtWidgets/QPlainTextEdit>
#include <QtWidgets/QToolTip>
#include <deque>

#include "platform/system/storage/files.h"
#include "platform/system/text/text.h"
#include "platform/ui/application.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "platform/ui/frame.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/menu_items.h"
#include "platform/ui/message_box.h"
#include "platform/ui/native.h"
#include "tools/paths.h"
#include "tools/texts/string_table.h"

// For the address sanitizer: what the toolkit's font library keeps until the process ends.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }

namespace {

std::string Narrow(const QDWString& text) { return ui::ToQt(text).toStdString(); }

std::string Readable(const char* type) {
  int status = 0;
  char* name = abi::__cxa_demangle(type, nullptr, nullptr, &status);
  const std::string readable = name ? name : type;
  std::free(name);
  return readable;
}

// What a user sees of a window: its title, and the texts of its controls.
std::string Describe(const CWnd& window) {
  std::string out = Readable(typeid(window).name()) + " \"" + Narrow(window.GetWindowText()) + "\"";
  for (const QWidget* widget : window.Inner()->widget->findChildren<QWidget*>()) {
    const ui::Native* native = ui::Native::Of(widget);
    if (!native || native->widget != widget || !widget->isVisibleTo(window.Inner()->widget))
      continue;
    const QString text = ui::WidgetText(widget);
    if (!text.isEmpty()) out += "\n  " + std::to_string(native->id) + ": " + text.toStdString();
  }
  return out;
}

void SendKey(QWidget* to, int key, Qt::KeyboardModifiers modifiers, const QString& text) {
  const QPointer<QWidget> target = to;
  QKeyEvent press(QEvent::KeyPress, key, modifiers, text);
  QApplication::sendEvent(to, &press);
  QWidget* now = QApplication::focusWidget();
  if (!target && !now) return;
  QKeyEvent release(QEvent::KeyRelease, key, modifiers, text);
  QApplication::sendEvent(target ? target.data() : now, &release);
}

Qt::KeyboardModifiers Modifiers(int keys) {
  Qt::KeyboardModifiers held;
  if (keys & MK_SHIFT) held |= Qt::ShiftModifier;
  if (keys & MK_CONTROL) held |= Qt::ControlModifier;
  return held;
}

void SendMouse(const QPointer<QWidget>& to, QEvent::Type type, QPoint at) {
  if (!to) return;
  const Qt::MouseButtons held = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
  QMouseEvent event(type, at, to->mapToGlobal(at), Qt::LeftButton, held, Qt::NoModifier);
  QApplication::sendEvent(to, &event);
}

void ClickWidget(QWidget* widget, QPoint at) {
  const QPointer<QWidget> target = widget;
  SendMouse(target, QEvent::MouseButtonPress, at);
  SendMouse(target, QEvent::MouseButtonRelease, at);
}

// With MERIDANE_PICTURES naming a folder, a run leaves a picture there of every window that it met.
void KeepPicture(QWidget& window) {
  static int count = 0;
  const QString folder = qEnvironmentVariable("MERIDANE_PICTURES");
  if (folder.isEmpty()) return;
  window.grab().save(QStringLiteral("%1/%2 %3.png")
                         .arg(folder)
                         .arg(++count, 3, 10, QLatin1Char('0'))
                         .arg(window.windowTitle().remove('/')));
}

// From client pixels to those of the part that takes the mouse.
QPoint InInput(const CWnd& item, const RECT& place) {
  const QPoint middle(place.left + 6, (place.top + place.bottom) / 2);
  return item.Inner()->input->mapFrom(item.Inner()->widget, middle);
}

class ApplicationForTests : public testing::Environment {
 public:
  void SetUp() override {
    // Drawn into memory, unless somebody wants to watch.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    static int argc = 1;
    static char name[] = "test";
    static char* argv[] = {name, nullptr};
    application_ = std::make_unique<ui::Application>(argc, argv);
    ui::SpeakLanguage(ui::FromQt(qEnvironmentVariable("MERIDANE_TEST_LANGUAGE", "en")));
  }
  void TearDown() override { application_.reset(); }

 private:
  std::unique_ptr<ui::Application> application_;
};

}  // namespace

namespace ui {

bool StartApplicationForTests() {
  static const bool once = testing::AddGlobalTestEnvironment(new ApplicationForTests) != nullptr;
  return once;
}

CWnd* User::Usable(int id, const char* deed) {
  CWnd* item = window_.GetDlgItem(id);
  const QWidget* widget = item ? item->Inner()->widget.data() : nullptr;
  const char* why = !item                              ? "there is no such control"
                    : !widget->isVisible()             ? "it is hidden"
                    : !widget->isEnabled()             ? "it is disabled"
                    : IsBlocked(item->Inner()->widget) ? "another window is in front"
                                                       : nullptr;
  if (!why) return item;
  ADD_FAILURE() << "cannot " << deed << " " << id << ": " << why << "\n" << Describe(window_);
  return nullptr;
}

User User::AtPageOf(int id) {
  for (const QWidget* widget : window_.Inner()->widget->findChildren<QWidget*>()) {
    const Native* native = Native::Of(widget);
    if (native && native->is_dialog && native->owner->GetDlgItem(id)) return User(*native->owner);
  }
  ADD_FAILURE() << "no page has " << id << "\n" << Describe(window_);
  return *this;
}

void User::Type(int id, const wchar_t* text) {
  CWnd* item = Usable(id, "type into");
  if (!item) return;
  item->SetFocus();
  QWidget* widget = item->Inner()->widget;
  SendKey(widget, Qt::Key_A, Qt::ControlModifier, {});
  if (!*text) SendKey(widget, Qt::Key_Delete, Qt::NoModifier, {});
  TypeHere(*item, text);
}

QDWString User::Tip() const { return FromQt(QToolTip::text()); }

void User::Append(int id, const wchar_t* text) {
  CWnd* item = Usable(id, "type into");
  if (!item) return;
  item->SetFocus();
  SendKey(item->Inner()->widget, Qt::Key_End, Qt::ControlModifier, {});  // of all lines
  SendKey(item->Inner()->widget, Qt::Key_End, {}, {});                   // of the only line
  TypeHere(*item, text);
}

void User::TypeHere(CWnd& item, const wchar_t* text) {
  const QPointer<QWidget> widget = item.Inner()->widget;
  for (QChar c : ToQt(text)) {
    if (widget)
      SendKey(widget, c == '\n' ? int{Qt::Key_Return} : c.toUpper().unicode(), {}, QString(c));
  }
}

void User::Paste(int id, const wchar_t* text) {
  CWnd* item = Usable(id, "paste into");
  if (!item) return;
  QApplication::clipboard()->setText(ToQt(text));
  item->SetFocus();
  SendKey(item->Inner()->widget, Qt::Key_V, Qt::ControlModifier, {});
}

void User::Click(int id) {
  CWnd* item = Usable(id, "click");
  if (!item) return;
  if (item->Inner()->widget->focusPolicy() & Qt::ClickFocus) item->SetFocus();
  const QRect area = item->Inner()->input->rect();
  // Boxes react where their mark and text are.
  const bool box = qobject_cast<QAbstractButton*>(item->Inner()->widget) &&
                   static_cast<QAbstractButton*>(item->Inner()->widget.data())->isCheckable();
  ClickWidget(item->Inner()->input, box ? QPoint(8, area.center().y()) : area.center());
}

void User::Pick(int id, int index) {
  CWnd* item = Usable(id, "pick from");
  if (!item) return;
  QWidget* widget = item->Inner()->widget;
  if (auto* combo = qobject_cast<QComboBox*>(widget)) {
    if (index < 0 || index >= combo->count()) {
      ADD_FAILURE() << id << " has no item " << index << "\n" << Describe(window_);
      return;
    }
    combo->setCurrentIndex(index);
    emit combo->activated(index);
  } else if (auto* tabs = dynamic_cast<CTabCtrl*>(item)) {
    ClickWidget(tabs->Inner()->input, InInput(*tabs, tabs->GetItemRect(index)));
  } else if (auto* list = dynamic_cast<CListCtrl*>(item)) {
    list->EnsureVisible(index);
    ClickWidget(list->Inner()->input, InInput(*list, list->GetItemRect(index)));
  } else if (auto* lines = dynamic_cast<CListBox*>(item)) {
    lines->SetCurSel(index);
    item->Inner()->Tell({.event = Event::kSelect, .id = id, .item = index});
  } else {
    ADD_FAILURE() << id << " has nothing to pick from";
  }
}

void User::Pick(int id, const wchar_t* text) {
  CWnd* item = Usable(id, "pick from");
  int index = -1;
  if (auto* combo = dynamic_cast<CComboBox*>(item)) index = combo->FindStringExact(text);
  if (auto* list = dynamic_cast<CListCtrl*>(item)) index = list->FindItem(text);
  if (index >= 0) {
    Pick(id, index);
  } else if (item) {
    ADD_FAILURE() << id << " has no item \"" << Narrow(text) << "\"\n" << Describe(window_);
  }
}

void User::PickNode(int id, HTREEITEM node) {
  if (auto* tree = dynamic_cast<CTreeCtrl*>(Usable(id, "pick from"))) tree->SelectItem(node);
}

void User::DoubleClick(int id, int row) {
  Pick(id, row);
  auto* list = dynamic_cast<CListCtrl*>(Usable(id, "double-click"));
  if (!list) return;
  SendMouse(list->Inner()->input.data(), QEvent::MouseButtonDblClick,
            InInput(*list, list->GetItemRect(row)));
}

void User::Mouse(int id, int type, POINT point, int keys) {
  const CWnd* item = id ? Usable(id, "use the mouse on") : &window_;
  if (!item) return;
  QWidget* to = QWidget::mouseGrabber() ? QWidget::mouseGrabber() : item->Inner()->input.data();
  const QPoint screen = ToQt(item->ClientToScreen(point));
  QMouseEvent event(QEvent::Type(type), to->mapFromGlobal(screen), screen,
                    type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                    keys & MK_LBUTTON ? Qt::LeftButton : Qt::NoButton, Modifiers(keys));
  QApplication::sendEvent(to, &event);
}

void User::MouseDown(int id, POINT point, int keys) {
  Mouse(id, QEvent::MouseButtonPress, point, keys | MK_LBUTTON);
}

void User::MouseMove(int id, POINT point, int keys) { Mouse(id, QEvent::MouseMove, point, keys); }

void User::MouseUp(int id, POINT point, int keys) {
  Mouse(id, QEvent::MouseButtonRelease, point, keys);
}

void User::ClickAt(int id, POINT point, int keys) {
  MouseDown(id, point, keys);
  MouseUp(id, point, keys);
}

void User::DoubleClickAt(int id, POINT point) {
  ClickAt(id, point);
  Mouse(id, QEvent::MouseButtonDblClick, point, MK_LBUTTON);
  MouseUp(id, point);
}

void User::Press(int key, int modifiers) {
  // A dialog that has just ended hands the keyboard back by a message.
  if (!QApplication::focusWidget()) QCoreApplication::processEvents();
  QWidget* focus = QApplication::focusWidget();
  if (!focus || focus->window() != window_.Inner()->widget->window())
    focus = window_.Inner()->widget;
  const Qt::KeyboardModifiers held = Modifiers(modifiers);
  // The keys of a frame are for no widget.
  for (QShortcut* shortcut : focus->window()->findChildren<QShortcut*>()) {
    if (shortcut->key() == QKeySequence(QKeyCombination(held, Qt::Key(KeyToQt(key))))) {
      emit shortcut->activated();
      return;
    }
  }
  // Characters come with the text that they enter.
  const bool types = (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z');
  SendKey(focus, KeyToQt(key), held, types && !modifiers ? QString(QChar(key)) : QString());
}

void User::TurnWheel(int id, int steps) {
  CWnd* item = Usable(id, "turn the wheel over");
  if (!item) return;
  QWidget* widget = item->Inner()->input;
  const QPointF at = widget->rect().center();
  QWheelEvent turn(at, widget->mapToGlobal(at), {}, {0, 120 * steps}, {}, {}, Qt::NoScrollPhase,
                   false);
  QApplication::sendEvent(widget, &turn);
}

void User::EditLabel(const wchar_t* text) {
  auto* editor = qobject_cast<QLineEdit*>(QApplication::focusWidget());
  if (!editor || Native::Of(editor)) {
    ADD_FAILURE() << "no label is being edited\n" << Describe(window_);
    return;
  }
  editor->selectAll();
  for (QChar c : ToQt(text)) SendKey(editor, c.toUpper().unicode(), {}, QString(c));
  SendKey(editor, Qt::Key_Return, {}, QStringLiteral("\r"));
  PumpMessages();
}

void User::Close() {
  QCloseEvent close;
  QApplication::sendEvent(window_.Inner()->Outer(), &close);
}

void User::Choose(int command) {
  auto* frame = dynamic_cast<CFrameWnd*>(&window_);
  if (!frame || !frame->ChooseFromMenu(command)) {
    ADD_FAILURE() << "command " << command << " is not to be chosen\n" << Describe(window_);
  }
}

struct Script::Inner {
  struct Step {
    std::string name;
    std::function<bool(CWnd&)> expects;
    std::function<void(User&)> deeds;
    int menu_command = -1;
    std::source_location where;
    std::function<bool(QWidget&)> answers = {};  // a dialog of the toolkit; false: another one
  };

  std::deque<Step> steps;
  int limit;
  QDeadlineTimer deadline;
  QWidget* met = nullptr;         // the window of the last step
  std::vector<QWidget*> at_work;  // those whose deeds are under way
  QWidget* shown = nullptr;       // the window looked at last
  QDeadlineTimer activation;
  bool waiting = false;
  std::shared_ptr<bool> alive = std::make_shared<bool>(true);

  // Looks again soon, from within whatever loop runs then.
  void Wake() {
    if (waiting) return;
    waiting = true;
    QTimer::singleShot(2, qApp, [this, alive = alive] {
      if (!*alive) return;
      waiting = false;
      Look();
    });
  }

  void Look() {
    if (ModalStack().empty()) {
      met = nullptr;
      return;
    }
    Wake();  // before the deeds: they may run a loop of their own
    const Modal modal = ModalStack().back();
    if (auto* menu =
            qobject_cast<QMenu*>(modal.widget ? nullptr : QApplication::activePopupWidget())) {
      return LookAtMenu(menu);
    }
    const bool busy = std::count(at_work.begin(), at_work.end(), modal.widget) > 0;
    if (!modal.window && modal.widget && modal.widget->isVisible() && !steps.empty() &&
        steps.front().answers && steps.front().answers(*modal.widget)) {
      steps.pop_front();
      return deadline.setRemainingTime(limit);
    }
    if (busy || !modal.window || !modal.widget || !modal.widget->isVisible()) return Wait(modal);
    // It becomes active a moment after it shows, and only then has the keyboard. Without a window
    // manager it never does.
    if (modal.widget != shown) {
      shown = modal.widget;
      activation.setRemainingTime(500);
    }
    if (!modal.widget->isActiveWindow() && !activation.hasExpired()) return;
    if (!steps.empty() && steps.front().expects && steps.front().expects(*modal.window)) {
      const Step step = steps.front();
      steps.pop_front();
      met = modal.widget;
      deadline.setRemainingTime(limit);
      User user(*modal.window);
      at_work.push_back(met);
      KeepPicture(*met);
      step.deeds(user);
      at_work.pop_back();
      deadline.setRemainingTime(limit);
      return;
    }
    const auto* dialog = dynamic_cast<CDialog*>(modal.window);
    if (modal.widget == met || (dialog && dialog->EndsByItself())) return Wait(modal);
    Fail("a window that no step expects", modal);
  }

  void LookAtMenu(QMenu* menu) {
    if (steps.empty() || steps.front().menu_command < 0) {
      ADD_FAILURE() << "a menu that no step expects";
      menu->close();
      return;
    }
    const Step step = steps.front();
    steps.pop_front();
    deadline.setRemainingTime(limit);
    PressMenu(*menu, step.menu_command);
  }

  void Wait(const Modal& modal) {
    if (deadline.hasExpired()) Fail("nothing happened in time", modal);
  }

  void Fail(const char* what, const Modal& modal) {
    const std::string next =
        steps.empty() ? "no step is left" : "the next step is " + steps.front().name;
    const std::source_location where =
        steps.empty() ? std::source_location::current() : steps.front().where;
    ADD_FAILURE_AT(where.file_name(), static_cast<int>(where.line()))
        << what << "; " << next
        << "\nopen: " << (modal.window ? Describe(*modal.window) : "a menu");
    EndsEverything() = true;
    steps.clear();
    for (auto open = ModalStack().rbegin(); open != ModalStack().rend(); ++open)
      open->end(IDCANCEL);
  }
};

Script::Script(int milliseconds_a_step) : inner_(std::make_unique<Inner>()) {
  inner_->limit = milliseconds_a_step;
  inner_->deadline.setRemainingTime(milliseconds_a_step);
  ModalHook() = [this] {
    if (ModalStack().size() == 1) inner_->deadline.setRemainingTime(inner_->limit);
    inner_->Wake();
  };
}

Script::~Script() {
  *inner_->alive = false;
  ModalHook() = nullptr;
  EndsEverything() = false;
  for (const Inner::Step& step : inner_->steps) {
    ADD_FAILURE_AT(step.where.file_name(), static_cast<int>(step.where.line()))
        << "never came: " << step.name;
  }
}

Script& Script::Add(const char* name, std::function<bool(CWnd&)> expects,
                    std::function<void(User&)> deeds, std::source_location where) {
  inner_->steps.push_back({Readable(name), std::move(expects), std::move(deeds), -1, where});
  return *this;
}

Script& Script::OnMessage(int text_id, int answer, std::source_location where) {
  return OnMessage(QDLoadString(text_id), answer, where);
}

Script& Script::OnMessage(const wchar_t* text, int answer, std::source_location where) {
  const QDWString wanted(text);
  inner_->steps.push_back(
      {"a message \"" + Narrow(wanted) + "\"",
       [wanted](CWnd& window) {
         const auto* message = MessageText(window);
         return message && message->StartsWith(wanted);
       },
       [answer](User& user) { answer ? user.Click(answer) : user.Press(VK_RETURN); }, -1, where});
  return *this;
}

Script& Script::OnMenu(int command, std::source_location where) {
  inner_->steps.push_back(
      {"a menu with command " + std::to_string(command), {}, {}, command, where});
  return *this;
}

Script& Script::OnColour(COLORREF colour, std::source_location where) {
  const auto answers = [colour](QWidget& widget) {
    auto* dialog = qobject_cast<QColorDialog*>(&widget);
    if (!dialog) return false;
    dialog->setCurrentColor(ToQt(colour));
    dialog->accept();
    return true;
  };
  inner_->steps.push_back({"the choice of a colour", {}, {}, -1, where, answers});
  return *this;
}

Script& Script::OnPath(const wchar_t* path, std::source_location where) {
  const QString typed = path ? QString::fromStdString(NativePath(path)) : QString();
  const auto answers = [typed](QWidget& widget) {
    QDialog* dialog = qobject_cast<QFileDialog*>(&widget);
    if (!dialog) return false;
    dialog->findChild<QLineEdit*>("fileNameEdit")->setText(typed);
    typed.isEmpty() ? dialog->reject() : dialog->accept();
    return true;
  };
  inner_->steps.push_back({"the choice of a file", {}, {}, -1, where, answers});
  return *this;
}

Script& Script::OnWindow(std::function<bool(CWnd&)> expects, std::function<void(User&)> deeds,
                         std::source_location where) {
  return Add("a dialog", std::move(expects), std::move(deeds), where);
}

void SpeakLanguage(const wchar_t* code) {
  QDWString folder;
  const std::wstring table =
      Format(L"%s..\\meridane\\lng\\Merdan.%s.stc", GetAppPath(folder), code);
  EXPECT_TRUE(SetQDLoadStringTableFile(table.c_str())) << WideToUtf8(table);
  SetLanguage(code);
}

void EndSession() { QCoreApplication::quit(); }

bool WaitFor(const std::function<bool()>& condition, int milliseconds) {
  const QDeadlineTimer deadline(milliseconds);
  while (!condition()) {
    if (deadline.hasExpired()) return false;
    QEventLoop loop;
    QTimer::singleShot(5, &loop, &QEventLoop::quit);
    loop.exec();
    PumpMessages();
  }
  return true;
}

}  // namespace ui
