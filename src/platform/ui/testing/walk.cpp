#include "platform/ui/testing/walk.h"

#include <gtest/gtest.h>

#include <QtCore/QDirIterator>
#include <QtCore/QRegularExpression>
#include <QtWidgets/QApplication>
#include <QtWidgets/QButtonGroup>
#include <QtWidgets/QRadioButton>
#include <optional>

#include "platform/ui/application.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/message_box.h"
#include "platform/ui/native.h"
#include "testing/temporary_root.h"

namespace ui {

namespace {

constexpr const wchar_t* kLanguages[] = {L"en", L"es"};
// A date, a table or a bar of tools takes several presses of Tab.
constexpr size_t kPressesAControl = 8;

using Files = std::map<QString, QByteArray>;

QString Root() { return qEnvironmentVariable("MERIDANE_ROOT"); }

// Log and history are written by the engine, whatever dialogs do, and some settings with each
// record.
Files ReadFiles() {
  static const QRegularExpression engines(R"(\[.*\\(CounterSources|StoredAhead)\]\n(.+\n)*\n)");
  Files files;
  for (QDirIterator it(Root(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
       it.hasNext();) {
    QFile file(it.next());
    const QString name = file.fileName().mid(Root().size());
    if (name.endsWith("/log.txt") || name.contains("/Data/", Qt::CaseInsensitive)) continue;
    if (!file.open(QIODevice::ReadOnly)) continue;
    const QString text = QString::fromLatin1(file.readAll()).remove(engines);
    if (!text.isEmpty()) files[name] = text.toLatin1();
  }
  return files;
}

void ExpectUnchanged(Files before) {
  for (const auto& [name, bytes] : ReadFiles()) {
    const auto old = before.extract(name);
    if (!old || old.mapped() != bytes) ADD_FAILURE() << "was written: " << name.toStdString();
  }
  for (const auto& [name, bytes] : before) ADD_FAILURE() << "was removed: " << name.toStdString();
}

std::vector<CWnd*> UsableControls(const CWnd& window) {
  std::vector<CWnd*> controls;
  for (const QWidget* widget : window.Inner()->widget->findChildren<QWidget*>()) {
    const Native* native = Native::Of(widget);
    if (native && native->widget == widget && widget->isVisible() && widget->isEnabled() &&
        widget->window() == window.Inner()->widget->window()) {
      controls.push_back(native->owner);
    }
  }
  return controls;
}

// Where the keyboard must get for a control: a group of radio buttons is one stop. Null for what
// takes no input.
const QObject* StopOf(const CWnd& control) {
  const QWidget* widget = control.Inner()->widget;
  const auto* radio = qobject_cast<const QRadioButton*>(widget);
  if (radio && radio->group()) return radio->group();
  return widget->focusPolicy() != Qt::NoFocus || widget->focusProxy() ? widget : nullptr;
}

void ExpectTabReachesAll(CWnd& window) {
  const size_t presses = (UsableControls(window).size() + 1) * kPressesAControl;
  std::set<const QObject*> reached;
  const auto all_reached = [&] {
    return std::ranges::all_of(UsableControls(window), [&](const CWnd* control) {
      return !StopOf(*control) || reached.contains(StopOf(*control));
    });
  };
  for (size_t press = 0; press < presses && !all_reached(); ++press) {
    User(window).Press(VK_TAB);
    const Native* focus = Native::Around(window.Inner()->widget->window()->focusWidget());
    for (; focus; focus = focus->Parent()) reached.insert(StopOf(*focus->owner));
  }
  for (const CWnd* control : UsableControls(window)) {
    if (StopOf(*control) && !reached.contains(StopOf(*control))) {
      ADD_FAILURE() << "Tab does not reach " << control->GetDlgCtrlID();
    }
  }
}

void ExpectTextsFilledIn(CWnd& window) {
  static const QRegularExpression blank("%[0-9.]*[dfsu]");
  std::vector<CWnd*> shown = UsableControls(window);
  shown.push_back(&window);
  for (const CWnd* one : shown) {
    if (dynamic_cast<const CEdit*>(one)) continue;  // the user's own text
    const QString text = ToQt(one->GetWindowText());
    if (text.contains(blank)) ADD_FAILURE() << "is not filled in: " << text.toStdString();
  }
}

void InspectAsItIs(CWnd& window, const std::string& name) {
  SCOPED_TRACE(name);
  PumpMessages();
  const QString folder = qEnvironmentVariable("MERIDANE_PICTURES");
  if (!folder.isEmpty()) {
    window.Inner()->widget->grab().save(folder + "/walk " + QString::fromStdString(name) + ".png");
  }
  for (const QDString& fault : LayoutFaults(window)) ADD_FAILURE() << fault.Text();
  ExpectTextsFilledIn(window);
  ExpectTabReachesAll(window);
}

// Tabs that come into sight on the way are turned too.
void InspectTabs(CWnd& window, const std::string& name, std::set<uintptr_t>& turned) {
  std::vector<HWND> found;
  for (CWnd* control : UsableControls(window)) {
    if (dynamic_cast<CTabCtrl*>(control) && turned.insert(control->Handle().number).second) {
      found.push_back(control->Handle());
    }
  }
  std::string stem = name;  // later ones lie on the first page of those before
  for (const HWND handle : found) {
    auto* tabs = static_cast<CTabCtrl*>(CWnd::FromHandle(handle));
    const int first = tabs ? tabs->GetCurSel() : 0;
    const int count = tabs ? tabs->GetItemCount() : 0;
    for (int i = 1; i <= count; ++i) {
      const int tab = (first + i) % count;
      tabs->SetCurSel(tab);  // a click would miss those that are scrolled away
      tabs->Inner()->Tell({.event = Event::kSelect, .id = tabs->GetDlgCtrlID(), .item = tab});
      if (tab == first) break;
      const std::string page = stem + " tab " + std::to_string(tab + 1);
      InspectAsItIs(window, page);
      InspectTabs(window, page, turned);
    }
    stem += " tab " + std::to_string(first + 1);
  }
}

bool IsUsersDialog(CWnd& window) {
  const auto* dialog = dynamic_cast<CDialog*>(&window);
  return dialog && !dialog->EndsByItself() && !MessageText(window);
}

void Visit(const WalkRow& row, const std::string& name) {
  SCOPED_TRACE(name);
  const Files before = ReadFiles();
  {
    Script script(60000);
    for (const Move& move : row.way) script.OnWindow(&IsUsersDialog, move.deeds);
    const size_t depth = row.way.size();
    script.OnWindow(&IsUsersDialog, [&name](User& user) {
      Inspect(user.Window(), name);
      user.Press(VK_ESCAPE);
    });
    for (size_t i = 0; i < depth; ++i) {
      script.OnWindow(&IsUsersDialog, [](User& user) { user.Press(VK_ESCAPE); });
    }
    row.open();
  }
  ExpectUnchanged(before);
}

}  // namespace

void Inspect(CWnd& window, const std::string& name) {
  InspectAsItIs(window, name);
  std::set<uintptr_t> turned;
  InspectTabs(window, name, turned);
}

void Walk(const std::vector<WalkRow>& rows) {
  std::optional<TemporaryRoot> own_root;
  if (Root().isEmpty() || !QDir(Root()).exists()) own_root.emplace();
  for (const wchar_t* language : kLanguages) {
    SpeakLanguage(language);
    for (const WalkRow& row : rows) Visit(row, row.name + " " + ToQt(language).toStdString());
  }
  SpeakLanguage(FromQt(qEnvironmentVariable("MERIDANE_TEST_LANGUAGE", "en")));
}

}  // namespace ui
