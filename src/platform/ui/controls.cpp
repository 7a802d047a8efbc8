#include "platform/ui/controls.h"

#include <QtWidgets/QCheckBox>
#include <QtWidgets/QGroupBox>
#include <QtWidgets/QLabel>
#include <QtWidgets/QListWidget>
#include <QtWidgets/QPushButton>
#include <QtWidgets/QRadioButton>
#include <QtWidgets/QStyleOptionButton>
#include <QtWidgets/QStylePainter>

#include "platform/ui/item_views.h"

using ui::As;
using ui::Native;
using ui::ToQt;

namespace {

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
    const int line = metrics.height() / 2;
    const QRectF frame = QRectF(rect()).adjusted(0.5, line + 0.5, -0.5, -0.5);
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

}  // namespace

void CButton::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  QWidget* around = parent->widget;
  const QString text = ToQt(ui::CaptionText(control.text));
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

void CStatic::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  auto* label = new QLabel(parent->widget);
  label->setTextFormat(Qt::PlainText);
  label->setWordWrap(control.kind.look == kWrapped);
  label->setText(ToQt(ui::CaptionText(control.text)));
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

int CStatic::HeightFor(int width) const {
  const auto* label = As<QLabel>(*this);
  return label && label->wordWrap() ? label->heightForWidth(width) : 0;
}

namespace {

// Tells of a line that the keyboard has chosen.
class KeyedList : public QListWidget {
 public:
  KeyedList(QWidget* parent, ui::Native& native) : QListWidget(parent), native_(&native) {}

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    const QList<QListWidgetItem*> before = selectedItems();
    QListWidget::keyPressEvent(event);
    if (!native_ || selectedItems() == before) return;
    native_->Tell({.event = ui::Event::kSelect, .id = native_->id, .item = currentRow()});
  }

 private:
  const QPointer<ui::Native> native_;
};

}  // namespace

void CListBox::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  auto* list = new KeyedList(parent->widget, native);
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

int CListBox::GetCurSel() const {
  const auto* list = As<QListWidget>(*this);
  return list && !list->selectedItems().isEmpty() ? list->row(list->selectedItems()[0]) : -1;
}

void CListBox::SetCurSel(int index) {
  if (auto* list = As<QListWidget>(*this)) list->setCurrentRow(index);
}

QDWString CListBox::GetText(int index) const {
  const auto* list = As<QListWidget>(*this);
  return list && list->item(index) ? ui::FromQt(list->item(index)->text()) : QDWString();
}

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
