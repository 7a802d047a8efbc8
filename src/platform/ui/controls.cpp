#include "platform/ui/controls.h"

#include <QtGui/QKeyEvent>
#include <QtWidgets/QCheckBox>
#include <QtWidgets/QComboBox>
#include <QtWidgets/QGroupBox>
#include <QtWidgets/QLabel>
#include <QtWidgets/QLineEdit>
#include <QtWidgets/QListWidget>
#include <QtWidgets/QPlainTextEdit>
#include <QtWidgets/QPushButton>
#include <QtWidgets/QRadioButton>
#include <QtWidgets/QScrollBar>
#include <QtWidgets/QStyleOptionButton>
#include <QtWidgets/QStylePainter>

#include "platform/ui/item_views.h"

using ui::As;
using ui::Native;
using ui::ToQt;

namespace {

QString Text(const ui::Control& control) { return ToQt(ui::CaptionText(control.text)); }

// A button whose owner may draw its face.
class PushButton : public QPushButton {
 public:
  using QPushButton::QPushButton;

 protected:
  void paintEvent(QPaintEvent* event) override {
    const Native* native = Native::Of(this);
    auto* button = native ? dynamic_cast<CButton*>(native->owner) : nullptr;
    if (!button) return QPushButton::paintEvent(event);
    QStylePainter painter(this);
    QStyleOptionButton option;
    initStyleOption(&option);
    if (button->HasFrame()) painter.drawControl(QStyle::CE_PushButtonBevel, option);
    const QRect content =
        button->HasFrame() ? style()->subElementRect(QStyle::SE_PushButtonContents, &option, this)
                           : rect();
    ui::Painter inner;
    inner.painter = &painter;
    CDC dc(inner);
    dc.SetFont(native->font);
    const CButton::State state{isDown(), !isEnabled(), hasFocus(), underMouse(), isDefault()};
    if (!button->DrawItem(dc, ui::FromQt(content), state)) {
      painter.drawControl(QStyle::CE_PushButtonLabel, option);
    }
  }
};

// A line around its neighbours, open where the title stands.
class GroupBox : public QGroupBox {
 public:
  using QGroupBox::QGroupBox;

 protected:
  void paintEvent(QPaintEvent*) override {
    constexpr int kIndent = 8;
    QPainter painter(this);
    const QFontMetrics metrics = fontMetrics();
    const int width =
        title().isEmpty() ? 0 : metrics.size(Qt::TextShowMnemonic, title()).width() + 6;
    const QRectF frame = QRectF(rect()).adjusted(0.5, metrics.height() / 2 + 0.5, -0.5, -0.5);
    painter.save();
    painter.setClipRegion(QRegion(rect()) - QRect(kIndent, 0, width, metrics.height()));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QColor(0xC3, 0xCB, 0xD5));
    painter.drawRoundedRect(frame, 3, 3);
    painter.restore();
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawText(QRect(kIndent + 3, 0, width, metrics.height()), Qt::TextShowMnemonic, title());
  }
};

// What of `text`, entered by the user between two parts of the field, a field with limits takes.
QString Taken(const QString& text, int room, bool digits) {
  QString taken;
  for (QChar c : text) {
    if (taken.size() >= room) break;
    if (!digits || (c >= '0' && c <= '9')) taken += c;
  }
  return taken;
}

// A one-line field that refuses what the user may not enter, and leaves the program's texts alone.
class LineEdit : public QLineEdit {
 public:
  explicit LineEdit(QWidget* parent) : QLineEdit(parent) {}
  int limit = 0;
  bool digits = false;

  void Watch() {
    connect(this, &QLineEdit::textEdited, this, [this](const QString& now) { Check(now); });
    // Not the signal's own text: after a correction the refused one is told last.
    connect(this, &QLineEdit::textChanged, this, [this] { before_ = text(); });
  }

 private:
  void Check(const QString& now) {
    if ((!limit && !digits) || correcting_) return;
    const int end = cursorPosition();
    const int after = now.size() - end;
    int begin = 0;
    while (begin < end && begin < before_.size() - after && now[begin] == before_[begin]) ++begin;
    const QString entered = now.mid(begin, end - begin);
    const int others = now.size() - entered.size();
    const QString taken = Taken(entered, limit ? std::max(limit - others, 0) : 1 << 24, digits);
    if (taken == entered) return;
    correcting_ = true;
    setSelection(begin, entered.size());
    insert(taken);
    correcting_ = false;
  }

  QString before_;
  bool correcting_ = false;
};

class LinesEdit : public QPlainTextEdit {
 public:
  explicit LinesEdit(QWidget* parent) : QPlainTextEdit(parent) {}
  int limit = 0;

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    const bool types = !event->text().isEmpty() && (event->text()[0].isPrint() || IsBreak(*event));
    if (types && limit && Room() <= 0 && !textCursor().hasSelection()) return;
    QPlainTextEdit::keyPressEvent(event);
  }
  void insertFromMimeData(const QMimeData* source) override {
    if (!limit) return QPlainTextEdit::insertFromMimeData(source);
    textCursor().insertText(source->text().left(Room() + textCursor().selectedText().size()));
  }
  void resizeEvent(QResizeEvent* event) override {
    QPlainTextEdit::resizeEvent(event);
    if (settling_ || !verticalScrollBar()->isVisible()) return;
    // The bar narrows the lines, and may be needed for that alone.
    settling_ = true;
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    settling_ = false;
  }

 private:
  static bool IsBreak(const QKeyEvent& event) {
    return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
  }
  int Room() const { return std::max(limit - document()->characterCount() + 1, 0); }

  bool settling_ = false;
};

}  // namespace

// --- Buttons

void CButton::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  QWidget* around = parent->widget;
  const QString text = Text(control);
  QAbstractButton* button = nullptr;
  switch (static_cast<ButtonLook>(control.kind.look)) {
    case ButtonLook::kGroup: {
      auto* box = new GroupBox(text, around);
      box->setAttribute(Qt::WA_TransparentForMouseEvents);
      native.Attach(box);
      return;
    }
    case ButtonLook::kCheck:
      button = new QCheckBox(text, around);
      break;
    case ButtonLook::kRadio:
      button = new QRadioButton(text, around);
      break;
    case ButtonLook::kPush: {
      auto* push = new PushButton(text, around);
      push->setAutoDefault(true);  // Enter presses it while it has the focus
      push->setDefault(control.traits.isDefault);
      push->setMouseTracking(true);
      button = push;
      break;
    }
  }
  native.Attach(button);
  QObject::connect(button, &QAbstractButton::clicked, &native,
                   [&native] { native.Tell(ui::Event::kClick); });
  if (control.traits.image) SetPicture(CBitmap::Load(control.traits.image));
}

void CButton::SetCheck(bool check) {
  if (auto* button = As<QAbstractButton>(*this)) button->setChecked(check);
}

bool CButton::GetCheck() const {
  const auto* button = As<QAbstractButton>(*this);
  return button && button->isChecked();
}

bool CButton::IsBox() const { return As<QCheckBox>(*this) || As<QRadioButton>(*this); }

void CButton::Click() {
  if (auto* button = As<QAbstractButton>(*this)) button->click();
}

void CButton::SetPicture(const CBitmap& picture, COLORREF key) {
  auto* button = As<QAbstractButton>(*this);
  if (!button) return;
  const CBitmap clear = picture.WithKey(key);
  QIcon icon(ui::ToPixmap(clear));
  icon.addPixmap(ui::ToPixmap(clear.Greyed()), QIcon::Disabled);
  button->setIcon(icon);
  button->setIconSize({picture.Width(), picture.Height()});
}

bool CButton::DrawItem(CDC&, const RECT&, const State&) { return false; }

// --- Texts and pictures

void CStatic::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  auto* label = new QLabel(parent->widget);
  label->setTextFormat(Qt::PlainText);
  label->setWordWrap(control.kind.look == kWrapped);
  label->setText(Text(control));
  const ui::Traits& traits = control.traits;
  label->setAlignment((traits.right     ? Qt::AlignRight
                       : traits.centred ? Qt::AlignHCenter
                                        : Qt::AlignLeft) |
                      Qt::AlignVCenter);
  native.Attach(label);
  if (traits.image) SetBitmap(CBitmap::Load(traits.image));
}

void CStatic::SetBitmap(const CBitmap& bitmap) {
  auto* label = As<QLabel>(*this);
  if (!label) return;
  label->setAlignment(Qt::AlignCenter);
  label->setPixmap(ui::ToPixmap(bitmap.WithKey(kMagenta)));
}

// --- Edit fields

void CEdit::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  const ui::Traits& traits = control.traits;
  const auto changed = [&native] { native.Tell(ui::Event::kChange); };
  if (control.kind.look) {
    auto* lines = new LinesEdit(parent->widget);
    lines->setTabChangesFocus(true);
    lines->limit = traits.limit;
    lines->setReadOnly(traits.readOnly);
    if (control.kind.look == kLongLines) lines->setLineWrapMode(QPlainTextEdit::NoWrap);
    lines->setPlainText(Text(control));
    native.Attach(lines, lines->viewport());
    QObject::connect(lines, &QPlainTextEdit::textChanged, &native, changed);
    return;
  }
  auto* line = new LineEdit(parent->widget);
  line->limit = traits.limit;
  line->digits = traits.digits;
  line->setText(Text(control));
  line->Watch();
  line->setReadOnly(traits.readOnly);
  if (traits.password) line->setEchoMode(QLineEdit::Password);
  if (traits.right) line->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  native.Attach(line);
  QObject::connect(line, &QLineEdit::textChanged, &native, changed);
}

void CEdit::SetSel(int from, int to) {
  if (auto* line = As<QLineEdit>(*this)) {
    const int end = to < 0 ? line->text().size() : to;
    line->setCursorPosition(end);
    if (end != from) line->setSelection(from, end - from);
  } else if (auto* lines = As<QPlainTextEdit>(*this)) {
    QTextCursor cursor = lines->textCursor();
    const int last = lines->document()->characterCount() - 1;
    cursor.setPosition(std::min(from, last));
    cursor.setPosition(to < 0 ? last : std::min(to, last), QTextCursor::KeepAnchor);
    lines->setTextCursor(cursor);
  }
}

void CEdit::GetSel(int& from, int& to) const {
  from = to = 0;
  if (const auto* line = As<QLineEdit>(*this)) {
    from = line->hasSelectedText() ? line->selectionStart() : line->cursorPosition();
    to = line->hasSelectedText() ? line->selectionEnd() : from;
  } else if (const auto* lines = As<QPlainTextEdit>(*this)) {
    from = lines->textCursor().selectionStart();
    to = lines->textCursor().selectionEnd();
  }
}

void CEdit::ReplaceSel(const wchar_t* text) {
  if (auto* line = As<QLineEdit>(*this)) line->insert(ToQt(text));
  if (auto* lines = As<QPlainTextEdit>(*this)) lines->textCursor().insertText(ToQt(text));
}

void CEdit::SetLimitText(int characters) {
  if (As<QLineEdit>(*this)) static_cast<LineEdit*>(As<QLineEdit>(*this))->limit = characters;
  if (As<QPlainTextEdit>(*this)) {
    static_cast<LinesEdit*>(As<QPlainTextEdit>(*this))->limit = characters;
  }
}

void CEdit::SetReadOnly(bool read_only) {
  if (auto* line = As<QLineEdit>(*this)) line->setReadOnly(read_only);
  if (auto* lines = As<QPlainTextEdit>(*this)) lines->setReadOnly(read_only);
}

void CEdit::SetMargins(int left, int right) {
  if (auto* line = As<QLineEdit>(*this)) line->setTextMargins(left, 0, right, 0);
  if (auto* lines = As<QPlainTextEdit>(*this)) lines->document()->setDocumentMargin(left);
}

void CEdit::SetTextColor(COLORREF colour) {
  if (!HasWindow()) return;
  QPalette palette = Inner()->widget->palette();
  palette.setColor(QPalette::Text, ToQt(colour));
  Inner()->widget->setPalette(palette);
}

bool CEdit::HasLines() const { return As<QPlainTextEdit>(*this); }

// --- Combo boxes

void CComboBox::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  auto* combo = new QComboBox(parent->widget);
  combo->setInsertPolicy(QComboBox::NoInsert);
  combo->setFocusPolicy(Qt::StrongFocus);
  combo->setMaxVisibleItems(20);
  combo->setProperty("sorted", control.traits.sorted);
  if (control.kind.look) {
    auto* field = new LineEdit(combo);
    field->limit = control.traits.limit;
    field->digits = control.traits.digits;
    field->Watch();
    combo->setEditable(true);
    combo->setLineEdit(field);
    combo->setCompleter(nullptr);
    combo->setEditText(Text(control));
    QObject::connect(field, &QLineEdit::textEdited, &native,
                     [&native] { native.Tell(ui::Event::kChange); });
  }
  native.Attach(combo);
  QObject::connect(combo, &QComboBox::activated, &native, [&native](int index) {
    native.Tell({.event = ui::Event::kSelect, .id = native.id, .item = index});
  });
}

// Who scrolls past it changes nothing.
bool CComboBox::OnMouseWheel(POINT, int) { return !HasFocus(); }

int CComboBox::AddString(const wchar_t* text, LPARAM data) {
  const auto* combo = As<QComboBox>(*this);
  if (!combo) return -1;
  int place = combo->count();
  if (combo->property("sorted").toBool()) {
    place = ui::SortedPlace(place, ToQt(text), [combo](int i) { return combo->itemText(i); });
  }
  return InsertString(place, text, data);
}

int CComboBox::InsertString(int index, const wchar_t* text, LPARAM data) {
  auto* combo = As<QComboBox>(*this);
  if (!combo) return -1;
  const QString typed = combo->isEditable() ? combo->currentText() : QString();
  const bool first = combo->count() == 0;
  const int place = index < 0 ? combo->count() : std::min(index, combo->count());
  combo->insertItem(place, ToQt(text), QVariant::fromValue<qlonglong>(data));
  if (first) {  // the toolkit selects it
    combo->setCurrentIndex(-1);
    if (combo->isEditable()) combo->setEditText(typed);
  }
  return place;
}

void CComboBox::DeleteString(int index) {
  auto* combo = As<QComboBox>(*this);
  if (!combo) return;
  const bool selected = combo->currentIndex() == index;
  combo->removeItem(index);
  if (selected) combo->setCurrentIndex(-1);
}

void CComboBox::ResetContent() {
  if (auto* combo = As<QComboBox>(*this)) combo->clear();
}

int CComboBox::GetCount() const {
  const auto* combo = As<QComboBox>(*this);
  return combo ? combo->count() : 0;
}

int CComboBox::GetCurSel() const {
  const auto* combo = As<QComboBox>(*this);
  if (!combo) return -1;
  // Text typed over a selection is no longer that item.
  const int index = combo->currentIndex();
  return combo->isEditable() && index >= 0 && combo->itemText(index) != combo->currentText()
             ? -1
             : index;
}

void CComboBox::SetCurSel(int index) {
  auto* combo = As<QComboBox>(*this);
  if (!combo) return;
  combo->setCurrentIndex(index);
  if (combo->isEditable() && index >= 0) combo->setEditText(combo->itemText(index));
}

QDWString CComboBox::GetLBText(int index) const {
  const auto* combo = As<QComboBox>(*this);
  return combo ? ui::FromQt(combo->itemText(index)) : QDWString();
}

void CComboBox::SetItemData(int index, LPARAM data) {
  if (auto* combo = As<QComboBox>(*this)) {
    combo->setItemData(index, QVariant::fromValue<qlonglong>(data));
  }
}

LPARAM CComboBox::GetItemData(int index) const {
  const auto* combo = As<QComboBox>(*this);
  return combo ? static_cast<LPARAM>(combo->itemData(index).toLongLong()) : 0;
}

int CComboBox::FindStringExact(const wchar_t* text) const {
  const auto* combo = As<QComboBox>(*this);
  return combo ? combo->findText(ToQt(text), Qt::MatchFixedString) : -1;
}

int CComboBox::FindString(const wchar_t* beginning) const {
  const auto* combo = As<QComboBox>(*this);
  return combo ? combo->findText(ToQt(beginning), Qt::MatchStartsWith) : -1;
}

int CComboBox::FindItemData(LPARAM data) const {
  const auto* combo = As<QComboBox>(*this);
  return combo ? combo->findData(QVariant::fromValue<qlonglong>(data)) : -1;
}

void CComboBox::SetEditSel(int from, int to) {
  const auto* combo = As<QComboBox>(*this);
  if (!combo || !combo->isEditable()) return;
  const int end = to < 0 ? combo->currentText().size() : to;
  combo->lineEdit()->setCursorPosition(end);
  if (end != from) combo->lineEdit()->setSelection(from, end - from);
}

void CComboBox::GetEditSel(int& from, int& to) const {
  from = to = 0;
  const auto* combo = As<QComboBox>(*this);
  if (!combo || !combo->isEditable()) return;
  const QLineEdit* field = combo->lineEdit();
  from = field->hasSelectedText() ? field->selectionStart() : field->cursorPosition();
  to = field->hasSelectedText() ? field->selectionEnd() : from;
}

void CComboBox::LimitText(int characters) {
  const auto* combo = As<QComboBox>(*this);
  if (combo && combo->isEditable()) static_cast<LineEdit*>(combo->lineEdit())->limit = characters;
}

void CComboBox::SetItemImage(int index, const CBitmap& image) {
  if (auto* combo = As<QComboBox>(*this)) combo->setItemIcon(index, QIcon(ui::ToPixmap(image)));
}

// --- List boxes

void CListBox::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  auto* list = new QListWidget(parent->widget);
  list->setSortingEnabled(control.traits.sorted);
  if (control.traits.multiple) list->setSelectionMode(QAbstractItemView::ExtendedSelection);
  native.Attach(list, list->viewport());
  QObject::connect(
      list, &QListWidget::itemPressed, &native, [&native, list](QListWidgetItem* item) {
        native.Tell({.event = ui::Event::kSelect, .id = native.id, .item = list->row(item)});
      });
  QObject::connect(
      list, &QListWidget::itemDoubleClicked, &native, [&native, list](QListWidgetItem* item) {
        native.Tell({.event = ui::Event::kDoubleClick, .id = native.id, .item = list->row(item)});
      });
}

int CListBox::AddString(const wchar_t* text, LPARAM data) {
  auto* list = As<QListWidget>(*this);
  if (!list) return -1;
  auto* item = new QListWidgetItem(ToQt(text), list);
  item->setData(ui::kData, QVariant::fromValue<qlonglong>(data));
  return list->row(item);
}

void CListBox::DeleteString(int index) {
  if (auto* list = As<QListWidget>(*this)) delete list->takeItem(index);
}

void CListBox::ResetContent() {
  if (auto* list = As<QListWidget>(*this)) list->clear();
}

int CListBox::GetCount() const {
  const auto* list = As<QListWidget>(*this);
  return list ? list->count() : 0;
}

int CListBox::GetCurSel() const {
  const auto* list = As<QListWidget>(*this);
  return list && !list->selectedItems().isEmpty() ? list->row(list->selectedItems()[0]) : -1;
}

void CListBox::SetCurSel(int index) {
  if (auto* list = As<QListWidget>(*this)) list->setCurrentRow(index);
}

bool CListBox::GetSel(int index) const {
  const auto* list = As<QListWidget>(*this);
  return list && list->item(index) && list->item(index)->isSelected();
}

void CListBox::SetSel(int index, bool select) {
  const auto* list = As<QListWidget>(*this);
  if (list && list->item(index)) list->item(index)->setSelected(select);
}

QDWString CListBox::GetText(int index) const {
  const auto* list = As<QListWidget>(*this);
  return list && list->item(index) ? ui::FromQt(list->item(index)->text()) : QDWString();
}

LPARAM CListBox::GetItemData(int index) const {
  const auto* list = As<QListWidget>(*this);
  return list && list->item(index) ? list->item(index)->data(ui::kData).toLongLong() : 0;
}

// --- Progress bar

void CProgressCtrl::SetRange32(int lower, int upper) {
  lower_ = lower;
  upper_ = upper;
  Invalidate();
}

void CProgressCtrl::SetPos(int position) {
  position_ = std::clamp(position, lower_, std::max(lower_, upper_));
  Invalidate();
}

int CProgressCtrl::GetPos() const { return position_; }
void CProgressCtrl::SetStep(int step) { step_ = step; }
void CProgressCtrl::StepIt() { SetPos(position_ + step_); }

void CProgressCtrl::OnPaint(CDC& dc) {
  RECT bar = GetClientRect();
  dc.FillRect(bar, ui::SystemColour(ui::Colour::kWindow));
  dc.FrameRect(bar, ui::SystemColour(ui::Colour::kShadow));
  bar.Inflate(-2, -2);
  if (upper_ > lower_) {
    bar.right = bar.left +
                static_cast<int>(int64_t{bar.Width()} * (position_ - lower_) / (upper_ - lower_));
  }
  if (upper_ > lower_) dc.FillRect(bar, ui::SystemColour(ui::Colour::kSelection));
}
