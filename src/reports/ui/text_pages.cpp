#include "reports/ui/text_pages.h"

#include "core/ui/formula_wizard.h"
#include "core/ui/hosted_view.h"
#include "platform/ui/value_controls.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/align_control.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

constexpr const wchar_t* kPatterns[] = {L"dd/MM/yyyy", L"HH:mm:ss", QDCardDate::kWholePattern};
constexpr int kMostIntegers = 12;
constexpr int kMostDecimals = 9;

// "Automatic", then these counts; each entry's data is its count.
void FillDigits(CComboBox& box, int first, int last) {
  if (box.GetCount() > 0) return;
  box.AddString(QDLoadString(753), QDCardFormule::kAutomatic);
  for (int count = first; count <= last; ++count) box.AddString(QDFormat(L"%d", count), count);
}

int ChosenDigits(const CComboBox& box) {
  return static_cast<int>(box.GetItemData(box.GetCurSel()));
}

}  // namespace

QDWString TrialCaption(int caption_text, const FormulaTrial& trial, const QDWString& result) {
  return QDFormat(L"%s (%s)%s", QDLoadString(caption_text).Text(),
                  (trial.HasResult() ? result : trial.Reason()).Text(),
                  trial.code == kProvisional ? L"*" : L"");
}

TextPropertyPage::TextPropertyPage(const PageContext& context, const Look& look,
                                   const PageControls& own)
    : PropertyPage(
          context,
          PageControls{{kFieldLabel, kLabel, Text(32408)}, {kField, kComboBox}} +
              StyleControls::Controls(look.style_list) + FontControls::Controls(look.family_list) +
              PageControls{{kAlignLabel, kLabel, Text(32638)}, {kAlign, kAlignPicker}} + own),
      styles_(*this, look.style_list, 32624_text),
      font_(*this, look.family_list, context.fonts) {
  BindField({kFieldLabel, kField, look.own_text, look.field_type});
  BindAlignment();
  for (const FontControls::Event done : font_.Events()) {
    OnEdit<QDCardLabel>(done.event, done.id, [this, done](QDCardLabel& label) {
      if (!font_.Edit(done, label.font, label.color)) return false;
      label.style = {};
      styles_.ShowNone();
      return true;
    });
  }
  OnEdit<QDCardLabel>(Event::kSelect, styles_.List(),
                      [this](QDCardLabel& label) { TakeChosenStyle(label); });
  OnEdit<QDCardLabel>(Event::kClick, styles_.Button(), [this](QDCardLabel& label) {
    if (!styles_.AddStyle(label.font, label.color)) return false;
    TakeChosenStyle(label);
    ::PostMessage(context_.frame, WM_STYLES_MODIFIED);  // it may have replaced one
    return true;
  });
}

void TextPropertyPage::TakeChosenStyle(QDCardLabel& label) {
  const QDWString name = styles_.Chosen();
  label.style.SetName(name);
  label.GetStyleFromFile(name);
  font_.Show(label.font, label.color);
  EnableDlgItem(styles_.Button(), name.IsEmpty());
}

void TextPropertyPage::InitializeFields() {
  const auto& label = *Shown<QDCardLabel>();
  styles_.Show(label.style);
  font_.Show(label.font, label.color);
  ShowAlignment(kAlign);
}

Cell TextPropertyPage::TextRows() const {
  return Column{LabelAbove(kFieldLabel, kField),
                styles_.Rows(),
                font_.Rows(),
                Put(kAlignLabel),
                kLabelEditGap,
                Sized(-20, Put(kAlign))};
}

QDCardLabelProperties::QDCardLabelProperties(const PageContext& context)
    : TextPropertyPage(context, {1367, 1353, 32425_text, L"label"},
                       {{kValueLabel, kLabel, Text(32424)}, {kValue, kEdit, {}, {.limit = 128}}}) {
  OnEdit<QDCardLabel>(Event::kChange, kValue,
                      [this](QDCardLabel& label) { label.text = GetDlgItemText(kValue); });
}

void QDCardLabelProperties::InitializeFields() {
  TextPropertyPage::InitializeFields();
  SetDlgItemText(kValue, Shown<QDCardLabel>()->text);
}

void QDCardLabelProperties::ChangeVisibility() {
  ShowItems({kValueLabel, kValue}, Shown()->field.IsEmpty());
}

void QDCardLabelProperties::OnFieldChosen(const QDWString& name) {
  Shown<QDCardLabel>()->text = name.IsEmpty() ? GetDlgItemText(kValue) : name;
}

Cell QDCardLabelProperties::Rows() const {
  return Column{TextRows(), LabelAbove(kValueLabel, kValue)};
}

QDCardDateProperties::QDCardDateProperties(const PageContext& context)
    : TextPropertyPage(context, {1370, 1353, 32429_text, L"date"},
                       {
                           {kPatternLabel, kLabel, Text(32428)},
                           {kPattern, kEditComboBox, {}, {.limit = 64}},
                           {kValueLabel, kLabel, Text(32430)},
                           {kDate, kDatePicker},
                           {kTime, kTimePicker},
                       }) {
  for (const Event event : {Event::kSelect, Event::kChange}) {
    OnEdit<QDCardDate>(event, kPattern,
                       [this](QDCardDate& date) { date.pattern = GetDlgItemText(kPattern); });
  }
  for (const int picker : {kDate, kTime}) {
    OnEdit<QDCardDate>(Event::kScroll, picker,
                       [this, picker](QDCardDate& date) { TakeMoment(date, picker); });
  }
}

// Both pickers hold the whole moment, in local time.
void QDCardDateProperties::TakeMoment(QDCardDate& date, int picker) {
  const QDDateTime local = Item<CDateTimeCtrl>(picker).GetTime();
  Item<CDateTimeCtrl>(picker == kDate ? kTime : kDate).SetTime(local);
  date.SetMoment(local.LTC2UTC());
}

void QDCardDateProperties::InitializeFields() {
  TextPropertyPage::InitializeFields();
  const auto& date = *Shown<QDCardDate>();
  CComboBox& patterns = Combo(kPattern);
  if (patterns.GetCount() == 0) {
    for (const wchar_t* pattern : kPatterns) patterns.AddString(pattern);
  }
  const QDWString pattern = date.pattern.IsEmpty() ? QDCardDate::kWholePattern : date.pattern;
  patterns.SetCurSel(patterns.FindStringExact(pattern));
  patterns.SetWindowText(pattern);
  const QDDateTime local = date.Moment().Valid() ? date.Moment().UTC2LTC() : QDDateTime::LTC();
  for (const int picker : {kDate, kTime}) Item<CDateTimeCtrl>(picker).SetTime(local);
}

void QDCardDateProperties::ChangeVisibility() {
  ShowItems({kValueLabel, kDate, kTime}, Shown()->field.IsEmpty());
}

void QDCardDateProperties::OnFieldChosen(const QDWString& name) {
  auto& date = *Shown<QDCardDate>();
  date.value = name;
  if (name.IsEmpty()) TakeMoment(date, kDate);
}

Cell QDCardDateProperties::Rows() const {
  return Column{TextRows(), LabelAbove(kPatternLabel, kPattern), Put(kValueLabel), kLabelEditGap,
                Row{Put(kDate), Put(kTime)}};
}

QDCardFormuleProperties::QDCardFormuleProperties(const PageContext& context)
    : TextPropertyPage(
          context, {1377, 1375, 32434_text, L"formule"},
          {
              {kFormatLabel, kLabel, Text(32432)},
              {kIntegersLabel, kLabel, Text(32736)},
              {kIntegers, kComboBox},
              {kDecimalsLabel, kLabel, Text(736)},
              {kDecimals, kComboBox},
              {kPadLeft, kCheckBox, Text(32737)},
              {kPadRight, kCheckBox, Text(32738)},
              {kThousands, kCheckBox, Text(32475)},
              {kValueLabel, kParagraph, Text(32433)},
              {kValue, kEdit, {}, {.limit = 512}},
              {kWizard, kImageButton, {}, {.image = 1209}},
              {kDefaultValue, kCheckBox, Text(34770), {.hidden = !context.kind.has_default_value}},
          }) {
  using Formula = QDCardFormule;
  OnEdit<Formula>(Event::kChange, kValue,
                  [this](Formula& formula) { formula.value = GetDlgItemText(kValue); });
  OnEdit<Formula>(Event::kSelect, kIntegers, [this](Formula& formula) {
    formula.integers = ChosenDigits(Combo(kIntegers));
    formula.left_padding &= formula.integers > 0;
  });
  OnEdit<Formula>(Event::kSelect, kDecimals, [this](Formula& formula) {
    formula.decimals = ChosenDigits(Combo(kDecimals));
    formula.right_padding &= formula.decimals > 0;
  });
  BindFlag(kPadLeft, &Formula::left_padding);
  BindFlag(kPadRight, &Formula::right_padding);
  BindFlag(kThousands, &Formula::thousands);
  BindFlag(kDefaultValue, &Formula::default_value);
  OnClick(kWizard, &QDCardFormuleProperties::OnWizzard);
}

void QDCardFormuleProperties::InitializeFields() {
  TextPropertyPage::InitializeFields();
  const auto& formula = *Shown<QDCardFormule>();
  CComboBox &integers = Combo(kIntegers), &decimals = Combo(kDecimals);
  FillDigits(integers, 1, kMostIntegers);
  FillDigits(decimals, 0, kMostDecimals);
  integers.SetCurSel(std::max(integers.FindItemData(formula.integers), 0));
  decimals.SetCurSel(std::max(decimals.FindItemData(formula.decimals), 0));
  if (formula.field.IsEmpty()) SetDlgItemText(kValue, formula.value);
  CheckDlgButton(kThousands, formula.thousands);
  CheckDlgButton(kDefaultValue, formula.default_value);
}

void QDCardFormuleProperties::ChangeVisibility() {
  const auto& formula = *Shown<QDCardFormule>();
  const auto show_padding = [this](int box, int digits, bool padding) {
    const bool can_pad = ChosenDigits(Combo(digits)) > 0;
    EnableDlgItem(box, can_pad);
    CheckDlgButton(box, can_pad && padding);
  };
  show_padding(kPadLeft, kIntegers, formula.left_padding);
  show_padding(kPadRight, kDecimals, formula.right_padding);
  ShowItems({kValueLabel, kValue, kWizard}, formula.field.IsEmpty());
  const FormulaTrial trial(formula.value, kNumericOperand, context_.Rules());
  const QDWString caption = TrialCaption(32433_text, trial, formula.Formatted(trial.value));
  SetDlgItemText(kValueLabel, caption);
  GetDlgItem(kValueLabel)->SetTip(caption);  // for a bar that is made narrower meanwhile
}

void QDCardFormuleProperties::OnFieldChosen(const QDWString& name) {
  Shown<QDCardFormule>()->value = name.IsEmpty() ? GetDlgItemText(kValue) : name;
}

void QDCardFormuleProperties::OnWizzard() {
  const FormulaRules rules = context_.Rules();
  RunFormulaWizard(*this, kValue, {.flags = rules.WizardFlags(), .formulas = rules.formulas});
}

Cell QDCardFormuleProperties::Rows() const {
  return Column{TextRows(),
                Put(kFormatLabel),
                kLabelEditGap,
                Row{LabelAbove(kIntegersLabel, kIntegers), LabelAbove(kDecimalsLabel, kDecimals)},
                kLabelEditGap,
                Put(kPadLeft),
                kLabelEditGap,
                Put(kPadRight),
                kLabelEditGap,
                Put(kThousands),
                LabelAbove(kValueLabel, kValue, kWizard),
                Put(kDefaultValue)};
}
