#include "ctrlsupport/fields.h"

#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/locale_information.h"
#include "tools/xml/xml_nodes.h"
#include "xmlsupport/password_form.h"

namespace {

constexpr int kMostDecimals = 12;

QDWString PlainNumber(double number, int decimals) {
  return NumberText(number, std::clamp(decimals, -kMostDecimals, kMostDecimals), false);
}

}  // namespace

void QDCtrlLabel::ParseXml(const XmlNode& element, QDCtrlBase* owner) {
  const QDWString align = element.Value(L"font/horizontalAlign");
  CreateInner(label_, ui::kLabel, element, true,
              {.right = align == L"RIGHT", .centred = align == L"CENTER"});
  Join(owner);
}

void QDCtrlEdit::ParseXml(const XmlNode& element, QDCtrlBase* owner) {
  label_ = XmlText(&element);
  numeric_ = element.Value(L"type") == L"NUMERIC";
  password_ = IsTrue(element, L"password");
  read_only_ = IsTrue(element, L"readOnly");
  range_ = {ReadDouble(element.Value(L"minValue")),
            ReadDouble(element.Value(L"maxValue", L"2147483647")),
            std::max(ReadInt(element.Value(L"decimals")), 0)};
  digits_only_ = range_.decimals == 0;
  CreateInner(edit_, ui::kEdit, element, false,
              {.limit = std::max(ReadInt(element.Value(L"limitText")), 0),
               .number = numeric_,
               .password = password_,
               .readOnly = read_only_});

  QDWString value = element.Value(L"value");
  if (password_) value = DecodedPassword(value);
  numeric_ ? SetNumber(ReadDouble(value), range_.decimals) : SetText(value);
  initial_ = Text();
  if (numeric_) CWnd::OnChange(kInner, &QDCtrlEdit::OnChange);
  Join(owner);
}

void QDCtrlEdit::SetText(const wchar_t* text) {
  is_setting_ = true;
  edit_.SetWindowText(text);
  is_setting_ = false;
}

void QDCtrlEdit::SetNumber(double number, int decimals) { SetText(PlainNumber(number, decimals)); }

void QDCtrlEdit::SetRange(const Range& range) {
  range_ = range;
  if (range.decimals != 0) digits_only_ = false;
}

// Takes back a character that belongs into no number. A sign stays until the check: without it the
// rest would be another number.
void QDCtrlEdit::OnChange() {
  int caret = 0, end = 0;
  edit_.GetSel(caret, end);
  const QDWString text = Text();
  if (is_setting_ || caret <= 0 || caret > text.GetLength()) return;
  const wchar_t typed = text[caret - 1];
  if (IsDigitUnit(typed) || std::wstring_view(L"-.,").find(typed) != std::wstring_view::npos ||
      LocaleInformationWide().thousandSeparator.Find(typed) >= 0) {
    return;
  }
  edit_.SetSel(caret - 1, caret);
  edit_.ReplaceSel(L"");
}

QDWString QDCtrlEdit::ValueText() const {
  QDWString plain;
  return numeric_ ? UnformatNumber(Text(), plain) : Text();
}

double QDCtrlEdit::NumericValue() const { return ReadUserNumber(Text()); }

bool QDCtrlEdit::IsChanged() const {
  return IsWindowEnabled() && !read_only_ && Text() != initial_;
}

// Empty when there is none.
QDWString QDCtrlEdit::Fault() const {
  const QDWString text = Text();
  if (text.IsEmpty()) return numeric_ ? L"Introduzca un valor" : L"Introduzca el texto";
  if (!numeric_ || password_) return {};
  if (!IsValidNumber(text, range_.decimals)) {
    if (range_.decimals <= 0) return L"Introduzca un número sin decimales";
    return QDFormat(L"Introduzca un número con un máximo de %d decimales", range_.decimals);
  }
  const double number = NumericValue();
  if (number >= range_.minimum && number <= range_.maximum) return {};
  const int decimals = digits_only_ ? 0 : 3;
  return QDFormat(L"Introduzca un número entre %s y %s",
                  PlainNumber(range_.minimum, decimals).View(),
                  PlainNumber(range_.maximum, decimals).View());
}

bool QDCtrlEdit::IsValid() {
  const QDWString fault = IsChanged() ? Fault() : QDWString();
  return fault.IsEmpty() || Refuse(QDFormat(L"%s\n\n%s", label_.View(), fault.View()));
}

bool QDCtrlEdit::Refuse(const wchar_t* message) {
  AfxMessageBox(message);
  edit_.SetFocus();
  edit_.SetSel(0, -1);
  return false;
}

void QDCtrlEdit::CreateXml(XmlNode& result) {
  if (!IsChanged()) return;
  const QDWString value =
      numeric_ && range_.decimals > 0 ? ResultNumber(NumericValue()) : ValueText();
  XmlNode& edit = *result.NewChild(L"edit");
  edit.SetValue(L"id", Id().Text());
  edit.SetValue(L"type", numeric_ ? L"NUMERIC" : L"TEXT");
  password_ ? edit.SetValue(L"value", EncodedPassword(value).Text())
            : edit.SetValue(L"value", value.Text());
}

void QDCtrlComboBox::ParseXml(const XmlNode& element, QDCtrlBase* owner) {
  text_ = XmlText(&element);
  CreateInner(box_, ui::kComboBox, element, false);
  for (const XmlNode* option : ChildrenAt(&element, L"", L"option")) AddOption(*option);
  initial_ = NumericValue();
  On(ui::Event::kSelect, kInner, [this](const ui::Notice&) {
    TellChoice();
    return 0;
  });
  Join(owner);
}

void QDCtrlComboBox::AddOption(const XmlNode& option) {
  const QDWString caption = XmlText(&option);
  if (caption.IsEmpty() || !Support().HasRoom()) return;
  const XmlNode* data = option.Node(L"data");
  options_.push_back(
      {ReadDouble(option.Value(L"value")), data ? XmlDocument(*data) : XmlDocument()});
  const int index = box_.AddString(caption);
  if (index == 0 || IsTrue(option, L"selected")) box_.SetCurSel(index);
}

const QDCtrlComboBox::Option* QDCtrlComboBox::Selected() const {
  const int index = box_.GetCurSel();
  return index < 0 ? nullptr : &*std::next(options_.begin(), index);
}

const XmlNode* QDCtrlComboBox::SelectedData(const wchar_t* name) const {
  return Selected() ? Selected()->data.Node(name) : nullptr;
}

double QDCtrlComboBox::NumericValue() const { return Selected() ? Selected()->value : 0; }

bool QDCtrlComboBox::IsChanged() const {
  return IsWindowEnabled() && (!Selected() || Selected()->value != initial_);
}

bool QDCtrlComboBox::IsValid() {
  if (!IsWindowEnabled() || Selected()) return true;
  AfxMessageBox(QDFormat(L"%s\n\nSeleccione una opción", text_.View()));
  box_.SetFocus();
  return false;
}

void QDCtrlComboBox::CreateXml(XmlNode& result) {
  if (!IsChanged()) return;
  XmlNode& element = AppendValue(result, L"comboBox", Id(), ResultNumber(NumericValue()));
  if (!Selected()) element.Erase(L"value");
}
