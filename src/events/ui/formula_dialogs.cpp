#include "events/ui/formula_dialogs.h"

#include "core/ui/formula_wizard.h"
#include "core/ui/select_driver.h"
#include "events/ui/event_checks.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"

namespace {

using namespace ui;

enum {
  kValueLabel = 5677,
  kValue = 5678,
  kValueWizard = 5679,
  kIntegers = 5680,
  kDecimals = 5681,
  kPadLeft = 5682,
  kPadRight = 5683,
  kThousands = 5684,
  kIntegersLabel = 5685,
  kDecimalsLabel = 5686,
  kFormatBox = 5687,
  kVariable = 5708,
  kVariableButton = 5709,
  kVariableLabel = 5710,
};

constexpr Control kValueControl{kValue, kEdit, {}, {.limit = kLongestFormula}};
constexpr Control kForceControls[] = {
    {kVariableLabel, kLabel},
    {kVariable, kEdit, {}, {.limit = kLongestFormula}},
    WizardButton(kVariableButton),
    {kValueLabel, kLabel},
    kValueControl,
    WizardButton(kValueWizard),
    kOkButton,
    kCancelButton,
};
constexpr Template kForceDialog{{340, 100}, kFixedFrame, kForceControls};

constexpr Control kArgumentControls[] = {
    {kValueLabel, kLabel},
    kValueControl,
    WizardButton(kValueWizard),
    {kFormatBox, kGroupBox, Text(32432)},
    {kIntegersLabel, kLabel, Text(32736)},
    {kIntegers, kComboBox},
    {kDecimalsLabel, kLabel, Text(736)},
    {kDecimals, kComboBox},
    {kPadLeft, kCheckBox, Text(32737)},
    {kPadRight, kCheckBox, Text(32738)},
    {kThousands, kCheckBox, Text(32475)},
    kOkButton,
    kCancelButton,
};
constexpr Template kArgumentDialog{{340, 160}, kFixedFrame, kArgumentControls};

constexpr int kVariableText = 774_text;
constexpr int kValueText = 32110_text;
constexpr int kFormulaText = 32433_text;
constexpr int kEmptyNote = 32449_text;
constexpr int kMostIntegers = 12;
constexpr int kMostDecimals = 9;

Handler ValueWizard(CWnd* dialog) {
  return [dialog](const Notice&) -> LRESULT {
    return RunFormulaWizard(*dialog, kValue, {kFlagEvent, CDlgWizzard::kWithoutFormulas});
  };
}

QDWString ForcedValueLabel(const ForcedVariable& variable, const QDWString& text) {
  if (text.IsEmpty()) return WithNote(kValueText, QDLoadString(kEmptyNote));
  if (!variable.fault.IsEmpty()) return WithNote(kValueText, {});
  const TriedFormula value(text);
  if (const QDWString fault = variable.ValueFault(value); !fault.IsEmpty()) {
    const bool is_misplaced_condition = !value.Fails() && value.type == kBooleanOperand;
    return WithNote(kValueText, is_misplaced_condition ? QDLoadString(32446_text) : fault);
  }
  if (variable.has_two_states) {
    return WithNote(kValueText, QDLoadString(ForcesOn(value.value) ? 608_text : 607_text));
  }
  QDWString number;
  FormatDouble(number, value.value, -1, -1, false, false, false);
  return WithNote(kValueText, number, value.IsProvisional());
}

// "Automatic", then the numbers.
void FillCounts(CComboBox& list, int first, int last, int chosen) {
  list.AddString(QDLoadString(753_text), -1);
  for (int count = first; count <= last; ++count) list.AddString(QDFormat(L"%d", count), count);
  list.SetCurSel(std::max(list.FindItemData(chosen), 0));
}

int ChosenCount(const CComboBox& list) {
  return static_cast<int>(list.GetItemData(list.GetCurSel()));
}

}  // namespace

QDEDlgEventActionForceCfg::QDEDlgEventActionForceCfg(CWnd* parent, XmlNode* action,
                                                     const XmlNode* transition)
    : QDEventEditor(kForceDialog, parent), action_(*action), transition_(*transition) {
  OnChange(kVariable, &QDEDlgEventActionForceCfg::OnChangeVariable);
  OnChange(kValue, &QDEDlgEventActionForceCfg::OnChangeValue);
  OnClick(kVariableButton, &QDEDlgEventActionForceCfg::OnSelectVariable);
  OnClick(kValueWizard, ValueWizard(this));
}

bool QDEDlgEventActionForceCfg::OnInitDialog() {
  SetTitle(action_, L"variable", 32852_text, 32853_text);
  SetDlgItemText(kVariable, action_.Value(L"variable"));
  SetDlgItemText(kValue, action_.Value(L"value"));
  OnChangeVariable();
  Arrange(*this, Column{LabelAbove(kVariableLabel, kVariable, kVariableButton),
                        LabelAbove(kValueLabel, kValue, kValueWizard), OkCancel()});
  return true;
}

void QDEDlgEventActionForceCfg::OnChangeVariable() {
  const QDWString text = GetDlgItemText(kVariable);
  const QDWString note = text.IsEmpty() ? QDLoadString(kEmptyNote) : ForcedVariable(text).fault;
  SetDlgItemText(kVariableLabel, WithNote(kVariableText, note));
  OnChangeValue();
}

void QDEDlgEventActionForceCfg::OnChangeValue() {
  const ForcedVariable variable(GetDlgItemText(kVariable));
  SetDlgItemText(kValueLabel, ForcedValueLabel(variable, GetDlgItemText(kValue)));
}

void QDEDlgEventActionForceCfg::OnSelectVariable() {
  std::list<QDWString> names;
  if (QDSelectDriver::SelectDriverAndVar(this, names, kFlagForcible, 1) && !names.empty()) {
    SetDlgItemText(kVariable, QDFormat(L"[%s]", names.front()));
  }
}

bool QDEDlgEventActionForceCfg::IsValid() {
  const auto passes = [this](int field, int format, const QDWString& fault) {
    if (!fault.IsEmpty()) RefuseField(field, QDFormat(QDLoadString(format).Text(), fault));
    return fault.IsEmpty();
  };
  const QDWString name = GetDlgItemText(kVariable);
  const ForcedVariable variable(name);
  if (!IsFilled(kVariable, 32840_text) || !passes(kVariable, 32842_text, variable.fault)) {
    return false;
  }
  for (const XmlNode* other : ChildrenAt(&transition_, L"", action_.Tag())) {
    if (other != &action_ && other->Value(L"variable") == name) {
      return RefuseField(kVariable, 32839_text), false;
    }
  }
  const TriedFormula value(GetDlgItemText(kValue), kFlagEvent, false);
  return IsFilled(kValue, 32841_text) && passes(kValue, 32843_text, variable.ValueFault(value));
}

void QDEDlgEventActionForceCfg::OnOK() {
  if (!IsValid()) return;
  Store(action_, L"variable", GetDlgItemText(kVariable));
  Store(action_, L"value", GetDlgItemText(kValue));
  QDEventEditor::OnOK();
}

QDWString QDEDlgEventArgumentCfg::NumberFormat::Code() const {
  const auto part = [](int count, bool pads) {
    QDWString text = pads && count >= 0 ? L"0" : L"";
    if (count >= 0) text += static_cast<wchar_t>(L'0' + count);  // ten and more are ":", ";"...
    return text;
  };
  return (part(integers, pads_left) += L'.') += part(decimals, pads_right);
}

QDEDlgEventArgumentCfg::QDEDlgEventArgumentCfg(CWnd* parent, XmlNode* argument)
    : QDEventEditor(kArgumentDialog, parent), argument_(*argument) {
  OnChange(kValue, &QDEDlgEventArgumentCfg::OnChangeValue);
  OnSelect(FromTo(kIntegers, kDecimals), &QDEDlgEventArgumentCfg::OnChangeFormat);
  OnClick(FromTo(kPadLeft, kThousands), &QDEDlgEventArgumentCfg::OnChangeFormat);
  OnClick(kValueWizard, ValueWizard(this));
}

bool QDEDlgEventArgumentCfg::OnInitDialog() {
  SetTitle(argument_, L"value", 32809_text, 32810_text);
  ShowFormat();
  first_format_ = ChosenFormat();
  SetDlgItemText(kValue, argument_.Value(L"value"));
  const Cell counts =
      Row{LabelAbove(kIntegersLabel, kIntegers), LabelAbove(kDecimalsLabel, kDecimals)};
  Arrange(*this, Column{LabelAbove(kValueLabel, kValue, kValueWizard),
                        Box(kFormatBox, {counts, Put(kPadLeft), Put(kPadRight), Put(kThousands)}),
                        OkCancel()});
  return true;
}

void QDEDlgEventArgumentCfg::ShowFormat() {
  NumberFormat format;
  if (const XmlNode* code = argument_.Node(L"format")) {
    ParseFormat(code->Value(), format.integers, format.decimals, format.pads_left,
                format.pads_right);
  }
  FillCounts(Item<CComboBox>(kIntegers), 1, kMostIntegers, format.integers);
  FillCounts(Item<CComboBox>(kDecimals), 0, kMostDecimals, format.decimals);
  CheckDlgButton(kPadLeft, format.pads_left);
  CheckDlgButton(kPadRight, format.pads_right);
  CheckDlgButton(kThousands, IsTrue(argument_, L"thousandSeparator"));
  OnChangeFormat();
}

QDEDlgEventArgumentCfg::NumberFormat QDEDlgEventArgumentCfg::ChosenFormat() const {
  return {ChosenCount(Item<CComboBox>(kIntegers)), ChosenCount(Item<CComboBox>(kDecimals)),
          IsDlgButtonChecked(kPadLeft), IsDlgButtonChecked(kPadRight),
          IsDlgButtonChecked(kThousands)};
}

void QDEDlgEventArgumentCfg::OnChangeFormat() {
  for (const auto& [list, box] : {std::pair(kIntegers, kPadLeft), {kDecimals, kPadRight}}) {
    const bool can_pad = ChosenCount(Item<CComboBox>(list)) >= 1;
    EnableDlgItem(box, can_pad);
    if (!can_pad) CheckDlgButton(box, false);
  }
  OnChangeValue();
}

void QDEDlgEventArgumentCfg::OnChangeValue() {
  const QDWString text = GetDlgItemText(kValue);
  QDWString note = text.IsEmpty() ? QDLoadString(kEmptyNote) : NumberFault(text);
  if (!note.IsEmpty()) return SetDlgItemText(kValueLabel, WithNote(kFormulaText, note));
  const TriedFormula formula(text);
  const NumberFormat format = ChosenFormat();
  FormatDouble(note, formula.value, format.integers, format.decimals, format.has_thousands,
               format.pads_left, format.pads_right);
  SetDlgItemText(kValueLabel, WithNote(kFormulaText, note, formula.IsProvisional()));
}

bool QDEDlgEventArgumentCfg::IsValid() {
  return IsFilled(kValue, 32812_text) &&
         IsAccepted(kValue, 32811_text, NumberFault(GetDlgItemText(kValue)));
}

void QDEDlgEventArgumentCfg::OnOK() {
  if (!IsValid()) return;
  const NumberFormat format = ChosenFormat();
  modified_ = format != first_format_;
  Store(argument_, L"value", GetDlgItemText(kValue));
  if (modified_) {
    argument_.SetValue(L"format", format.Code());
    SetFlag(argument_, L"thousandSeparator", format.has_thousands);
  }
  QDEventEditor::OnOK();
}
