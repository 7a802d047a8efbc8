#include "platform/ui/value_controls.h"

#include <QtGui/QKeyEvent>
#include <QtGui/QRegularExpressionValidator>
#include <QtWidgets/QCalendarWidget>
#include <QtWidgets/QDateTimeEdit>
#include <QtWidgets/QLineEdit>
#include <QtWidgets/QScrollBar>
#include <QtWidgets/QSlider>
#include <QtWidgets/QToolButton>
#include <QtWidgets/QVBoxLayout>

#include "platform/ui/native.h"
#include "tools/texts/locale_information.h"

using ui::As;
using ui::Native;
using ui::ToQt;

namespace {

int FieldHeight(const CWnd& window) { return window.GetFont().TextSize(L"0").cy + 9; }

// Two buttons, one above the other; also takes the keys up and down of the widget it watches.
class Arrows : public QWidget {
 public:
  Arrows(QWidget* parent, std::function<void(int)> step) : QWidget(parent), step_(std::move(step)) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    for (const int by : {1, -1}) {
      auto* button = new QToolButton(this);
      button->setArrowType(by > 0 ? Qt::UpArrow : Qt::DownArrow);
      button->setAutoRepeat(true);
      button->setFocusPolicy(Qt::NoFocus);
      button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
      connect(button, &QToolButton::clicked, this, [this, by] { step_(by); });
      column->addWidget(button);
    }
  }

 protected:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::KeyPress || !isEnabled()) return false;
    const int key = static_cast<QKeyEvent*>(event)->key();
    if (key != Qt::Key_Up && key != Qt::Key_Down) return false;
    step_(key == Qt::Key_Up ? 1 : -1);
    return true;
  }

 private:
  const std::function<void(int)> step_;
};

QString Separator(const QDWString& regional, char otherwise) {
  return '\'' + (regional.IsEmpty() ? QString(QChar(otherwise)) : ToQt(regional)) + '\'';
}

QString DateFormat() {
  const auto& locale = LocaleInformationWide();
  const QStringList orders[] = {{"MM", "dd", "yyyy"}, {"dd", "MM", "yyyy"}, {"yyyy", "MM", "dd"}};
  return orders[std::clamp(locale.dateOrder, 0, 2)].join(Separator(locale.dateSeparator, '/'));
}

QString TimeFormat() {
  return QStringList{"HH", "mm", "ss"}.join(Separator(LocaleInformationWide().timeSeparator, ':'));
}

}  // namespace

void CSpinButtonCtrl::MakeNative(Native& native, Native* parent, const ui::Control&) {
  native.Attach(new Arrows(parent->widget, [&native, self = QPointer(&native)](int by) {
    if (self && native.widget) static_cast<CSpinButtonCtrl*>(native.owner)->Step(by);
  }));
}

void CSpinButtonCtrl::SetBuddy(CWnd* buddy) {
  if (!HasWindow()) return;
  if (const CWnd* old = FromHandle(buddy_))
    old->Inner()->widget->removeEventFilter(Inner()->widget);
  buddy_ = buddy ? buddy->Handle() : HWND();
  if (buddy_) buddy->Inner()->widget->installEventFilter(Inner()->widget);
}

void CSpinButtonCtrl::SetRange(int lower, int upper) {
  lower_ = lower;
  upper_ = std::max(lower, upper);
}

void CSpinButtonCtrl::SetPos(int position) {
  position_ = std::clamp(position, lower_, upper_);
  if (CWnd* buddy = FromHandle(buddy_))
    buddy->SetWindowText(ui::FromQt(QString::number(position_)));
}

int CSpinButtonCtrl::GetPos() const {
  const CWnd* buddy = FromHandle(buddy_);
  const qlonglong shown = buddy ? ToQt(buddy->GetWindowText()).toLongLong() : position_;
  return static_cast<int>(std::clamp<qlonglong>(shown, lower_, upper_));
}

void CSpinButtonCtrl::Step(int by) {
  const int now = GetPos();
  SetPos(now == (by > 0 ? upper_ : lower_) ? now : now + by);
  Inner()->Tell({.event = ui::Event::kScroll, .id = GetDlgCtrlID(), .item = position_});
}

int CSpinButtonCtrl::FixedHeight() const { return FieldHeight(*this); }

void CSliderCtrl::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  const bool down = control.kind.look == kDown;
  QAbstractSlider* slider = nullptr;
  if (control.kind.look == kBar) {
    slider = new QScrollBar(Qt::Horizontal, parent->widget);
    slider->setPageStep(1);
  } else {
    slider = new QSlider(down ? Qt::Vertical : Qt::Horizontal, parent->widget);
  }
  slider->setInvertedAppearance(down);
  slider->setInvertedControls(down);
  slider->setRange(0, 100);
  native.Attach(slider);
  QObject::connect(slider, &QAbstractSlider::valueChanged, &native, [&native](int position) {
    native.Tell({.event = ui::Event::kScroll, .id = native.id, .item = position});
  });
}

void CSliderCtrl::SetRange(int lower, int upper) {
  auto* slider = As<QAbstractSlider>(*this);
  if (!slider) return;
  const QSignalBlocker silent(slider);
  slider->setRange(lower, upper);
  if (As<QScrollBar>(*this)) return;
  slider->setPageStep(static_cast<int>(std::max<int64_t>((int64_t{upper} - lower) / 5, 1)));
}

void CSliderCtrl::SetPos(int position) {
  auto* slider = As<QAbstractSlider>(*this);
  if (!slider) return;
  const QSignalBlocker silent(slider);
  slider->setValue(position);
}

int CSliderCtrl::GetPos() const {
  const auto* slider = As<QAbstractSlider>(*this);
  return slider ? slider->value() : 0;
}

int CSliderCtrl::FixedHeight() const {
  const auto* slider = As<QAbstractSlider>(*this);
  return slider && slider->orientation() == Qt::Horizontal ? FieldHeight(*this) : 0;
}

void CDateTimeCtrl::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  auto* field = new QDateTimeEdit(parent->widget);
  field->setTimeSpec(Qt::UTC);  // no hour is missing in spring
  field->setFocusPolicy(Qt::StrongFocus);
  field->setDisplayFormat(control.kind.look == kDate ? DateFormat() : TimeFormat());
  if (control.kind.look == kDate) {
    field->setDateRange({1999, 1, 1}, {2134, 12, 31});
    field->setCalendarPopup(true);
    const int first = LocaleInformationWide().firstDayOfWeek;
    field->calendarWidget()->setFirstDayOfWeek(Qt::DayOfWeek(first == 1 ? 7 : first - 1));
  } else {
    field->setWrapping(true);
  }
  native.Attach(field);
  SetTime(moment_.Valid() ? moment_ : QDDateTime::LTC());
  QObject::connect(field, &QDateTimeEdit::dateTimeChanged, &native, [this] {
    moment_ = GetTime();
    Inner()->Tell(ui::Event::kScroll);
  });
}

void CDateTimeCtrl::SetTime(const QDDateTime& moment) {
  if (!moment.Valid()) return;
  moment_ = moment;
  auto* field = As<QDateTimeEdit>(*this);
  if (!field) return;
  const QSignalBlocker silent(field);
  if (field->calendarPopup()) {
    field->setDate({moment.Year(), moment.Month(), moment.Day()});
  } else {
    field->setTime({moment.Hour(), moment.Minute(), moment.Second()});
  }
}

QDDateTime CDateTimeCtrl::GetTime() const {
  const auto* field = As<QDateTimeEdit>(*this);
  if (!field) return moment_;
  const QDDateTime& m = moment_;
  if (field->calendarPopup()) {
    const QDate date = field->date();
    return {date.year(), date.month(), date.day(), m.Hour(), m.Minute(), m.Second(), 0, 0};
  }
  const QTime time = field->time();
  return {m.Year(), m.Month(), m.Day(), time.hour(), time.minute(), time.second(), 0, 0};
}

int CDateTimeCtrl::FixedHeight() const { return FieldHeight(*this); }

void CIPAddressCtrl::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  CEdit::MakeNative(native, parent, control);
  auto* line = As<QLineEdit>(*this);
  const QString number = QStringLiteral("(25[0-5]|2[0-4][0-9]|[01]?[0-9]{0,2})");
  const QRegularExpression address(number + "(\\." + number + "){0,3}");
  line->setValidator(new QRegularExpressionValidator(address, line));
  line->setPlaceholderText(QStringLiteral("0.0.0.0"));
  QObject::connect(line, &QLineEdit::textEdited, &native,
                   [&native] { native.Tell(ui::Event::kScroll); });
}

void CIPAddressCtrl::SetAddress(uint32_t address) {
  QStringList numbers;
  for (int shift = 24; shift >= 0; shift -= 8) numbers << QString::number(address >> shift & 0xFF);
  SetWindowText(ui::FromQt(numbers.join('.')));
}

int CIPAddressCtrl::GetAddress(uint32_t& address) const {
  const QStringList numbers = ToQt(GetWindowText()).split('.');
  int present = 0;
  address = 0;
  for (int i = 0; i < 4; ++i) {
    address = address << 8 | (numbers.value(i).toUInt() & 0xFF);
    present += !numbers.value(i).isEmpty();
  }
  return present;
}
