#include "platform/ui/dialog.h"

#include <QtCore/QEventLoop>
#include <QtGui/QWindow>
#include <QtWidgets/QAbstractButton>
#include <QtWidgets/QApplication>
#include <QtWidgets/QButtonGroup>
#include <QtWidgets/QComboBox>
#include <QtWidgets/QGroupBox>
#include <QtWidgets/QLineEdit>
#include <QtWidgets/QPlainTextEdit>
#include <QtWidgets/QPushButton>
#include <QtWidgets/QRadioButton>

#include "platform/ui/controls.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/message_box.h"
#include "platform/ui/native.h"
#include "platform/ui/store_on_ok.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

using ui::Native;

namespace {

Qt::WindowFlags Flags(ui::Frame frame) {
  const Qt::WindowFlags titled =
      Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowCloseButtonHint;
  switch (frame) {
    case ui::kChildPage:
      return Qt::Widget;
    case ui::kNoCaption:
      return Qt::Dialog | Qt::FramelessWindowHint;
    case ui::kMaximiseFrame:
      return titled | Qt::WindowMaximizeButtonHint;
    default:
      return titled;
  }
}

QRadioButton* Radio(const CWnd* item) {
  return item ? qobject_cast<QRadioButton*>(item->Inner()->widget) : nullptr;
}

// Says the size of its table to whatever arranges it: a dock, or a frame.
class DialogWidget : public QWidget {
 public:
  DialogWidget(QWidget* parent, Qt::WindowFlags flags, SIZE size)
      : QWidget(parent, flags), size_(size.cx, size.cy) {}
  QSize sizeHint() const override { return size_; }

 private:
  QSize size_;
};

// The buttons that exclude each other, in their order.
QList<QAbstractButton*> Group(const CWnd* first) {
  QRadioButton* radio = Radio(first);
  return radio && radio->group() ? radio->group()->buttons() : QList<QAbstractButton*>();
}

}  // namespace

CDialog::CDialog(const ui::Template& table, CWnd* parent) : table_(table), owner_(parent) {}

CDialog::~CDialog() {
  if (HasWindow()) DestroyWindow();
}

void CDialog::MakeNative(Native& native, Native*, const ui::Control&) {
  const bool page = table_.frame == ui::kChildPage;
  QWidget* parent = ui::OwnerFor(owner_);
  if (page && owner_ && owner_->HasWindow()) parent = owner_->Inner()->widget;
  const SIZE size = ui::Pixels(table_.size);
  auto* widget = new DialogWidget(parent, Flags(table_.frame), size);
  widget->setMouseTracking(true);
  widget->setAutoFillBackground(true);
  native.paints = true;
  native.is_dialog = true;
  native.fixed = table_.frame == ui::kFixedFrame || table_.frame == ui::kNoCaption;
  native.shown = false;
  if (page) widget->hide();  // also when its host shows
  native.Attach(widget);
  widget->setWindowTitle(ui::ToQt(ui::CaptionText(table_.title)));
  if (native.fixed) {
    widget->setFixedSize(size.cx, size.cy);
  } else {
    widget->resize(size.cx, size.cy);
  }
}

CWnd& CDialog::AddControl(const ui::Control& control) {
  ui::Control one = control;
  one.ids = control.ids.first;
  for (int i = 1; i < control.ids.count; ++i) {
    CreateControl(one);
    ++one.ids.first;
    if (one.text.kind == ui::Caption::kNumbered) ++one.text.number;
    one.traits.group = false;
  }
  return CreateControl(one);
}

CWnd& CDialog::CreateControl(const ui::Control& control) {
  CWnd* item = nullptr;
  for (const Binding& binding : bindings_) {
    if (binding.control && binding.id == control.ids.first) item = binding.control;
  }
  if (!item) item = controls_.emplace_back(control.kind.make()).get();
  item->MakeControl(Inner(), control);
  QWidget* made = item->Inner()->widget;
  if (control.traits.rect != RECT{}) {
    const RECT& place = control.traits.rect;
    const SIZE corner = ui::Pixels({place.left, place.top});
    const SIZE size = ui::Pixels({place.Width(), place.Height()});
    made->setGeometry(corner.cx, corner.cy, size.cx, size.cy);
  }
  item->OnCreate();
  if (QRadioButton* radio = Radio(item)) {
    const bool begins = !last_radio_ || control.traits.group;
    (begins ? new QButtonGroup(Inner()->widget) : Radio(last_radio_)->group())->addButton(radio);
    last_radio_ = item;
  }
  if (qobject_cast<QGroupBox*>(made)) {
    // It lies around its neighbours, not above them; and tabs around it, the first outermost.
    made->lower();
    for (auto other = controls_.rbegin(); other != controls_.rend(); ++other) {
      if (dynamic_cast<CTabCtrl*>(other->get())) (*other)->Inner()->widget->lower();
    }
  }
  return *item;
}

bool CDialog::CreateHidden(CWnd* parent) {
  if (HasWindow()) return false;
  owner_ = parent;
  ended_ = false;
  doubtful_numbers.clear();
  controls_.clear();
  MakeNative(*Inner(), nullptr, {0, {}});
  last_radio_ = nullptr;
  for (size_t row = 0; row < table_.count; ++row) AddControl(table_.controls[row]);
  OnCreate();
  UpdateData(false);
  if (OnInitDialog() && HasWindow()) {
    const Native* first = nullptr;
    for (const QWidget* next = Inner()->widget->nextInFocusChain(); next != Inner()->widget;
         next = next->nextInFocusChain()) {
      const Native* native = Native::Of(next);
      if (!(next->focusPolicy() & Qt::TabFocus) || !native || !native->shown ||
          !next->isEnabled()) {
        continue;
      }
      // Enter is OK at first: it must not press a button that resets counters.
      const auto* button = qobject_cast<const QPushButton*>(next);
      const bool is_other_button = button && !button->isDefault();
      if (!first || !is_other_button) first = native;
      if (!is_other_button) break;
    }
    if (first) GotoDlgCtrl(first->id);
  }
  Inner()->FitScreen();
  Inner()->TellSize();  // again: the dialog may have filled its controls after their layout
  return HasWindow();
}

int CDialog::DoModal() {
  if (ui::EndsEverything()) return IDCANCEL;
  ui::StoreOnOk::Begin(*this);
  QPointer<QWidget> before = QApplication::activeWindow();
  if (!CreateHidden(owner_)) return ended_ ? result_ : -1;
  if (!ended_) {
    QWidget* widget = Inner()->widget;
    QEventLoop loop;
    leave_loop_ = [&loop] { loop.quit(); };
    const ui::ModalScope scope({widget, this, [this](int result) { EndDialog(result); }});
    widget->window()->setWindowModality(Qt::ApplicationModal);
    if (IsShownAtOnce()) {
      CenterWindow();
      ShowWindow();
      widget->activateWindow();
    }
    loop.exec();
  }
  leave_loop_ = nullptr;
  const QWidget* outer = Inner()->Outer();
  // None was active when it opened right behind another one that closed.
  if (!before && outer && outer->isActiveWindow() && outer->parentWidget()) {
    before = outer->parentWidget()->window();
  }
  if (before) before->activateWindow();  // before this one goes, or another program's comes forward
  const QPointer<QWindow> closed = outer ? outer->windowHandle() : nullptr;
  DestroyWindow();
  // Once more when it has gone: a window manager that is behind loses the focus between several
  // that close. The toolkit asks it only while none of ours has the focus.
  if (closed) closed->destroy();
  if (before) before->activateWindow();
  ui::RethrowPending();
  return result_;
}

bool CDialog::Create(CWnd* parent) {
  if (!CreateHidden(parent)) return false;
  if (table_.frame != ui::kChildPage) {
    CenterWindow();
    ShowWindow();
  }
  return true;
}

void CDialog::EndDialog(int result) {
  if (result == IDOK && !ended_ && !ui::StoreOnOk::MayEnd(*this)) {
    return ShowWindow();  // some hide themselves before they end
  }
  result_ = result;
  ended_ = true;
  if (leave_loop_) {
    leave_loop_();
  } else if (HasWindow() && !IsPage()) {
    ShowWindow(false);
  }
}

bool CDialog::OnInitDialog() { return true; }

void CDialog::OnOK() {
  UpdateData(true);
  if (table_.frame != ui::kChildPage) EndDialog(IDOK);
}

void CDialog::OnCancel() {
  if (table_.frame != ui::kChildPage) EndDialog(IDCANCEL);
}

bool CDialog::PreTranslateKey(int) { return false; }

void CDialog::OnClose() { OnCommand(IDCANCEL); }

bool CDialog::AreNumbersMeant() {
  while (!doubtful_numbers.empty()) {
    const QDWString text = doubtful_numbers.begin()->first;
    QLineEdit* field = nullptr;
    for (QLineEdit* one : Inner()->widget->findChildren<QLineEdit*>()) {
      const bool is_shown = one->isEnabled() && ui::FromQt(one->text()) == text;
      if (!field && is_shown && doubtful_numbers.contains({text, one})) field = one;
    }
    const bool has_thousands = IsValidNumber(text, 0);
    const bool is_refused =
        !has_thousands && field && (field->inputMethodHints() & Qt::ImhDigitsOnly);
    QDWString meant = ui::MeantNumber(text);
    if (has_thousands) UnformatNumber(text, meant);
    if (has_thousands || is_refused || (field && meant != text)) {
      if (field) ShowPageOf(Native::Around(field)->id);
      const QDWString question = QDLoadString(64810_text);
      if (is_refused) AfxMessageBox(64811_text, MB_OK | MB_ICONWARNING, this);
      if (is_refused || !Confirm(this, QDFormat(question.Text(), text.Text(), meant.Text()))) {
        if (!field) return false;
        field->setFocus();
        field->selectAll();
        return false;
      }
    }
    std::erase_if(doubtful_numbers, [&text](const auto& one) { return one.first == text; });
  }
  return true;
}

bool CDialog::OnCommand(int id) {
  if (id == IDOK && !AreNumbersMeant()) return true;
  if (CWnd::OnCommand(id)) return true;
  if (id == IDOK) return OnOK(), true;
  if (id == IDCANCEL) return OnCancel(), true;
  return false;
}

bool CDialog::OnKeyDown(int key) {
  // Those of a page are for the dialog around it.
  if ((key != VK_RETURN && key != VK_ESCAPE) || table_.frame == ui::kChildPage) return false;
  int command = key == VK_RETURN ? IDOK : IDCANCEL;
  for (size_t row = 0; row < table_.count && key == VK_RETURN; ++row) {
    if (table_.controls[row].traits.isDefault) command = table_.controls[row].ids.first;
  }
  const CWnd* button = GetDlgItem(command);
  if (!button || button->IsWindowEnabled()) SendMessage(WM_COMMAND, command);
  return true;
}

void CDialog::OnPaint(CDC& dc) {
  if (table_.frame == ui::kNoCaption) {
    dc.FrameRect(GetClientRect(), ui::SystemColour(ui::Colour::kShadow));
  }
}

void CDialog::UpdateData(bool read) {
  for (const Binding& binding : bindings_) {
    if (binding.text && read) *binding.text = GetDlgItemText(binding.id);
    if (binding.text && !read) SetDlgItemText(binding.id, *binding.text);
    if (binding.index && read) *binding.index = GetCheckedRadio(binding.id);
    if (binding.index && !read) CheckRadio(binding.id, *binding.index);
  }
}

void CDialog::CheckDlgButton(int id, bool check) {
  if (auto* button = dynamic_cast<CButton*>(GetDlgItem(id))) button->SetCheck(check);
}

bool CDialog::IsDlgButtonChecked(int id) const {
  const auto* button = dynamic_cast<CButton*>(GetDlgItem(id));
  return button && button->GetCheck();
}

int CDialog::GetCheckedRadio(int first) const {
  const QList<QAbstractButton*> group = Group(GetDlgItem(first));
  for (int i = 0; i < group.size(); ++i) {
    if (group[i]->isChecked()) return i;
  }
  return -1;
}

void CDialog::CheckRadio(int first, int index) {
  const QList<QAbstractButton*> buttons = Group(GetDlgItem(first));
  if (buttons.isEmpty()) return;
  QButtonGroup* group = buttons[0]->group();
  group->setExclusive(false);
  for (int i = 0; i < buttons.size(); ++i) buttons[i]->setChecked(i == index);
  group->setExclusive(true);
}

void CDialog::GotoDlgCtrl(int id) {
  CWnd* item = GetDlgItem(id);
  if (!item) return;
  item->SetFocus();
  QWidget* widget = item->Inner()->widget;
  if (auto* edit = qobject_cast<QLineEdit*>(widget)) edit->selectAll();
  if (auto* lines = qobject_cast<QPlainTextEdit*>(widget)) lines->selectAll();
  auto* combo = qobject_cast<QComboBox*>(widget);
  if (combo && combo->isEditable()) combo->lineEdit()->selectAll();
}

void CDialog::RefuseField(int id, const wchar_t* text) {
  AfxMessageBox(text, MB_OK | MB_ICONWARNING, this);
  GotoDlgCtrl(id);
}

void CDialog::RefuseField(int id, int text_id) { RefuseField(id, QDLoadString(text_id)); }

void CDialog::Bind(int id, CWnd& control) { bindings_.push_back({id, &control, nullptr, nullptr}); }
void CDialog::BindText(int id, QDWString& text) {
  bindings_.push_back({id, nullptr, &text, nullptr});
}
void CDialog::BindRadio(int first, int& index) {
  bindings_.push_back({first, nullptr, nullptr, &index});
}
