// Fields in which users type, combo boxes among them.
#include <QtCore/QMimeData>
#include <QtGui/QKeyEvent>
#include <QtWidgets/QComboBox>
#include <QtWidgets/QLineEdit>
#include <QtWidgets/QPlainTextEdit>
#include <QtWidgets/QScrollBar>
#include <QtWidgets/QToolTip>

#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "platform/ui/item_views.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

using ui::As;
using ui::Native;
using ui::ToQt;

namespace {

// What of the entered text a field for whole numbers takes: its digits, up to a sign without which
// it would be another number. `refused` tells whether there was one. The sign `kept` stays.
QString WholeNumber(const QString& entered, bool at_begin, QChar kept, bool& refused) {
  QString taken;
  const QDWString text = ui::FromQt(entered.trimmed());
  const bool has_thousands = entered.size() > 1 && IsValidNumber(text, 0);
  for (QChar c : entered) {
    const bool minus = c == '-' && at_begin && taken.isEmpty();
    refused = minus || (!has_thousands && c != kept && (c == '.' || c == ','));
    if (refused) break;
    if (c == kept || (c >= '0' && c <= '9')) taken += c;
  }
  return taken;
}

// Whether its only sign is one between thousands: who writes "1,125" or "0,5" may mean decimals, as
// in other countries and as the number pad's key has it.
bool HasDoubtfulSign(const QDWString& text) {
  const std::wstring_view number = text.View();
  const QDWString& thousand = LocaleInformationWide().thousandSeparator;
  const QDWString& decimal = LocaleInformationWide().decimalSeparator;
  const size_t sign = thousand.IsEmpty() ? number.npos : number.find(thousand.View());
  return sign != number.npos && number.find(thousand.View(), sign + 1) == number.npos &&
         (decimal.IsEmpty() || number.find(decimal.View()) == number.npos);
}

// How many signs stand between thousands. In "1.1250" none does.
int ThousandSigns(const QString& number) {
  const QString sign = ToQt(LocaleInformationWide().thousandSeparator);
  if (sign.isEmpty()) return 0;
  const QString whole = number.section(ToQt(LocaleInformationWide().decimalSeparator), 0, 0);
  return whole.section(sign, -1).size() > 3 ? 0 : static_cast<int>(whole.count(sign));
}

}  // namespace

QDWString ui::MeantNumber(const QDWString& typed) {
  if (IsValidNumber(typed, -1) || !HasDoubtfulSign(typed)) return typed;
  const std::wstring_view sign = LocaleInformationWide().thousandSeparator.View();
  std::wstring text(typed.View());
  text.replace(text.find(sign), sign.size(), LocaleInformationWide().decimalSeparator.View());
  return IsValidNumber(text.c_str(), -1) ? QDWString(text) : typed;
}

QDWString ui::MeantWholeNumber(const QDWString& typed) {
  QDWString digits;
  return IsValidNumber(typed, 0) ? UnformatNumber(typed, digits) : typed;
}

namespace {

// Below the field, without taking the focus from it.
void ShowTip(QWidget& field, const QDWString& text) {
  QToolTip::showText(field.mapToGlobal(field.rect().bottomLeft()), ui::ToQt(text), &field);
}
void TellLimit(QWidget& field, int limit) {
  ShowTip(field, QDFormat(QDLoadString(64813).Text(), limit));
}

// A one-line field that refuses what the user may not enter, and leaves the program's texts alone.
class LineEdit : public QLineEdit {
 public:
  explicit LineEdit(QWidget* parent) : QLineEdit(parent) {}
  int limit = 0;
  bool digits = false;
  // The toolkit drops the selection with the focus; a button beside the field still asks for it.
  std::optional<std::pair<int, int>> left_selection;

  void Watch() {
    connect(this, &QLineEdit::textChanged, this, [this] { left_selection.reset(); });
    connect(this, &QLineEdit::cursorPositionChanged, this, [this] { left_selection.reset(); });
    connect(this, &QLineEdit::textEdited, this, [this](const QString& now) { Check(now); });
    // Not the signal's own text: after a correction the refused one is told last.
    connect(this, &QLineEdit::textChanged, this, [this] {
      before_ = text();
      if (!isModified()) has_typed_sign_ = false;
    });
  }

 protected:
  void focusInEvent(QFocusEvent* event) override {
    left_selection.reset();
    refused_at_ = kNowhere;
    QLineEdit::focusInEvent(event);
  }
  void mousePressEvent(QMouseEvent* event) override {
    refused_at_ = kNowhere;
    QLineEdit::mousePressEvent(event);
  }
  void keyPressEvent(QKeyEvent* event) override {
    const bool edits = event->key() >= Qt::Key_Escape && event->key() < Qt::Key_Shift;
    if (edits) refused_at_ = kNowhere;
    QLineEdit::keyPressEvent(event);
  }
  void focusOutEvent(QFocusEvent* event) override {
    const std::pair selection(selectionStart(), selectionEnd());
    QLineEdit::focusOutEvent(event);
    if (selection.first >= 0 && !hasSelectedText()) left_selection = selection;
  }

 private:
  void Check(const QString& now) {
    if (correcting_) return;
    const int end = cursorPosition();
    const int after = now.size() - end;
    int begin = 0;
    while (begin < end && begin < before_.size() - after && now[begin] == before_[begin]) ++begin;
    const QString entered = now.mid(begin, end - begin);
    const int others = now.size() - entered.size();
    const QDWString before = ui::FromQt(before_);
    const QChar kept = KeptSign();

    QString taken = entered;
    if (digits) {
      // Behind a refused sign the rest of its number is refused too.
      bool refused = begin == refused_at_ && others == before_.size() && !entered.isEmpty();
      taken = refused ? QString() : WholeNumber(entered, begin == 0, kept, refused);
      refused_at_ = refused ? begin + taken.size() : kNowhere;
      if (refused) ShowTip(*this, QDLoadString(64811));
    }
    // The limit of a number is one of digits.
    const bool has_decimals = inputMethodHints() & Qt::ImhFormattedNumbersOnly;
    const int room = limit - others + (has_decimals ? ThousandSigns(now) : now.count(kept));
    if (limit && taken.size() > room) {
      if (isRedoAvailable()) {  // somebody takes back what was cut: on to what stood there before
        correcting_ = true;
        undo();
        correcting_ = false;
        return;
      }
      taken.truncate(std::max(room, 0));
      TellLimit(*this, limit);
    }
    if (taken != entered) {
      correcting_ = true;
      setSelection(begin, entered.size());
      insert(taken);
      correcting_ = false;
    }
    if (has_decimals) {
      NoteSign(before, taken, ui::ToQt(LocaleInformationWide().thousandSeparator));
    } else if (!kept.isNull()) {
      NoteSign(before, taken, kept);
    }
  }

  // What stays in a whole number until OK asks about it or refuses it: the sign that nobody here
  // has before decimals. Blanks and apostrophes between thousands are left out at once.
  QChar KeptSign() const {
    if (!(inputMethodHints() & Qt::ImhDigitsOnly)) return {};
    return LocaleInformationWide().decimalSeparator == L"," ? '.' : ',';
  }

  // Whose OK can ask about a number; null elsewhere.
  CDialog* Dialog() const {
    const Native* window = Native::Of(this->window());
    return window ? dynamic_cast<CDialog*>(window->owner) : nullptr;
  }

  void NoteSign(const QDWString& before, const QString& taken, const QString& sign) {
    CDialog* dialog = Dialog();
    const QDWString now = ui::FromQt(text());
    const bool is_whole = IsValidNumber(now, 0);
    if (!dialog) {  // no OK will tell
      const bool has_sign = (inputMethodHints() & Qt::ImhDigitsOnly) && text().contains(sign);
      if (has_sign) ShowTip(*this, is_whole ? QDWString() : QDLoadString(64811));
      return;
    }
    has_typed_sign_ |= !dialog->doubtful_numbers.extract({before, this}).empty() ||
                       (!sign.isEmpty() && taken.contains(sign));
    const bool is_doubtful = HasDoubtfulSign(now) || !is_whole;
    if (has_typed_sign_ && is_doubtful) dialog->doubtful_numbers.insert({now, this});
  }

  static constexpr int kNowhere = -1;

  QString before_;
  bool correcting_ = false;
  int refused_at_ = kNowhere;    // where a whole number was about to get decimals
  bool has_typed_sign_ = false;  // between thousands, by the user
};

class LinesEdit : public QPlainTextEdit {
 public:
  explicit LinesEdit(QWidget* parent) : QPlainTextEdit(parent) {
    connect(this, &QPlainTextEdit::textChanged, this, [this] { settled_ = {}; });
  }
  int limit = 0;

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    const bool types = !event->text().isEmpty() && (event->text()[0].isPrint() || IsBreak(*event));
    if (types && limit && Room() <= 0 && !textCursor().hasSelection()) return;
    QPlainTextEdit::keyPressEvent(event);
  }
  void insertFromMimeData(const QMimeData* source) override {
    if (!limit) return QPlainTextEdit::insertFromMimeData(source);
    const auto room = Room() + textCursor().selectedText().size();
    textCursor().insertText(source->text().left(room));
    if (source->text().size() > room) TellLimit(*this, limit);
  }
  // Of the text's part of the room, which showing and hiding the bar resizes too.
  void resizeEvent(QResizeEvent* event) override {
    QPlainTextEdit::resizeEvent(event);
    SettleBar();
  }
  // The bar may take just what the whole has gained: then the text's part keeps its size.
  bool event(QEvent* event) override {
    const bool handled = QPlainTextEdit::event(event);
    if (event->type() == QEvent::Resize) SettleBar();
    return handled;
  }

 private:
  void SettleBar() {
    if (settled_ == size() || !isVisible()) return;
    settled_ = size();
    QMetaObject::invokeMethod(this, &LinesEdit::DecideOnBar, Qt::QueuedConnection);
  }

  // The bar narrows the lines, and may be needed for that alone: it is decided on without it. In a
  // room hardly wider than itself it would come and go for ever.
  void DecideOnBar() {
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    if (width() < 3 * verticalScrollBar()->sizeHint().width()) return;
    setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  }

  static bool IsBreak(const QKeyEvent& event) {
    return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
  }
  int Room() const { return std::max(limit - document()->characterCount() + 1, 0); }

  QSize settled_;  // for which the bar was decided on
};

// An end below 0 means that of the text.
void Select(QLineEdit& line, int from, int to) {
  const int end = to < 0 ? line.text().size() : to;
  line.setCursorPosition(end);
  if (end != from) line.setSelection(from, end - from);
}

void GetSelection(const QLineEdit& line, int& from, int& to) {
  from = line.hasSelectedText() ? line.selectionStart() : line.cursorPosition();
  to = line.hasSelectedText() ? line.selectionEnd() : from;
}

}  // namespace

void CEdit::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  const ui::Traits& traits = control.traits;
  const auto changed = [&native] { native.Tell(ui::Event::kChange); };
  if (control.kind.look) {
    auto* lines = new LinesEdit(parent->widget);
    lines->setTabChangesFocus(true);
    lines->limit = traits.limit;
    lines->setReadOnly(traits.readOnly);
    if (control.kind.look == kLongLines) lines->setLineWrapMode(QPlainTextEdit::NoWrap);
    lines->setPlainText(ToQt(ui::CaptionText(control.text)));
    native.Attach(lines, lines->viewport());
    QObject::connect(lines, &QPlainTextEdit::textChanged, &native, changed);
    return;
  }
  auto* line = new LineEdit(parent->widget);
  line->limit = traits.limit;
  line->digits = traits.digits;
  if (traits.number) line->setInputMethodHints(Qt::ImhFormattedNumbersOnly);
  // One that has room for thousands, and may be shown in a question.
  if (traits.digits && traits.limit > 3 && !traits.password) {
    line->setInputMethodHints(Qt::ImhDigitsOnly);
  }
  line->setText(ToQt(ui::CaptionText(control.text)));
  line->Watch();
  line->setReadOnly(traits.readOnly);
  if (traits.password) line->setEchoMode(QLineEdit::Password);
  if (traits.right) line->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  native.Attach(line);
  QObject::connect(line, &QLineEdit::textChanged, &native, changed);
}

void CEdit::SetSel(int from, int to) {
  if (auto* line = As<QLineEdit>(*this)) {
    Select(*line, from, to);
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
    GetSelection(*line, from, to);
    const auto& left = static_cast<const LineEdit*>(line)->left_selection;
    if (left && from == to) std::tie(from, to) = *left;
  } else if (const auto* lines = As<QPlainTextEdit>(*this)) {
    from = lines->textCursor().selectionStart();
    to = lines->textCursor().selectionEnd();
  }
}

void CEdit::ReplaceSel(const wchar_t* text) {
  if (auto* line = As<QLineEdit>(*this)) line->insert(ToQt(text));
  if (auto* lines = As<QPlainTextEdit>(*this)) lines->insertPlainText(ToQt(text));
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

void CEdit::DisableContextMenu() {
  if (HasWindow()) Inner()->widget->setContextMenuPolicy(Qt::PreventContextMenu);
}

bool CEdit::HasLines() const { return As<QPlainTextEdit>(*this); }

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
    combo->setEditText(ToQt(ui::CaptionText(control.text)));
    QObject::connect(field, &QLineEdit::textEdited, &native,
                     [&native] { native.Tell(ui::Event::kChange); });
  }
  native.Attach(combo);
  QObject::connect(combo, &QComboBox::activated, &native, [&native](int index) {
    native.Tell({.event = ui::Event::kSelect, .id = native.id, .item = index});
  });
}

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

LPARAM CComboBox::GetItemData(int index) const {
  const auto* combo = As<QComboBox>(*this);
  return combo ? static_cast<LPARAM>(combo->itemData(index).toLongLong()) : 0;
}

int CComboBox::FindStringExact(const wchar_t* text) const {
  const auto* combo = As<QComboBox>(*this);
  return combo ? combo->findText(ToQt(text), Qt::MatchFixedString) : -1;
}

int CComboBox::FindItemData(LPARAM data) const {
  const auto* combo = As<QComboBox>(*this);
  return combo ? combo->findData(QVariant::fromValue<qlonglong>(data)) : -1;
}

void CComboBox::SetEditSel(int from, int to) {
  const auto* combo = As<QComboBox>(*this);
  if (combo && combo->isEditable()) Select(*combo->lineEdit(), from, to);
}

void CComboBox::GetEditSel(int& from, int& to) const {
  from = to = 0;
  const auto* combo = As<QComboBox>(*this);
  if (combo && combo->isEditable()) GetSelection(*combo->lineEdit(), from, to);
}

void CComboBox::SetItemImage(int index, const CBitmap& image) {
  if (auto* combo = As<QComboBox>(*this)) combo->setItemIcon(index, QIcon(ui::ToPixmap(image)));
}
