#include "calculated/element_dialogs.h"

#include <span>

#include "core/ui/formula_wizard.h"
#include "tools/format.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/field_checks.h"
#include "toolsmfc/radio_box.h"

using namespace ui;

namespace {

using Group = QDDlgVirtualSetupNewModifyGroup;

constexpr Control kGroupControls[] = {
    {Group::kName - 1, kLabel, Text(355)},
    {Group::kName, kEdit, {}, {.limit = 64}},
    {Group::kDescription - 1, kLabel, Text(284)},
    {Group::kDescription, kEdit, {}, {.limit = 128}},
    kOkButton,
    kCancelButton,
};
constexpr Template kGroupDialog{{220, 90}, kFixedFrame, kGroupControls};

Cell Labelled(int field) { return LabelAbove(field - 1, field); }

}  // namespace

QDDlgVirtualSetupNewModifyGroup::QDDlgVirtualSetupNewModifyGroup(CWnd* parent, XmlNode& group,
                                                                 const XmlNode& root)
    : QDEventEditor(kGroupDialog, parent), group_(group), root_(root) {}

bool QDDlgVirtualSetupNewModifyGroup::OnInitDialog() {
  SetTitle(group_, L"name", 34082_text, 34083_text);
  SetDlgItemText(kName, group_.Value(L"name"));
  SetDlgItemText(kDescription, group_.Value(L"description"));
  Arrange(*this, Column{Labelled(kName), Labelled(kDescription), OkCancel()});
  return true;
}

void QDDlgVirtualSetupNewModifyGroup::OnOK() {
  const QDWString name = GetDlgItemText(kName);
  const bool taken = FindChild(&root_, L"variablesGroup", L"name", name, &group_) != nullptr;
  if (!IsValidName(kName, 34086_text, taken, 34087_text)) return;
  Store(group_, L"name", name);
  Store(group_, L"description", GetDlgItemText(kDescription));
  QDEventEditor::OnOK();
}

namespace {

using Variable = QDDlgVirtualSetupNewModifyVariable;
enum { kSampleModeBox = 6706, kDecimalsBox = 6723, kUsesBox = 6740 };
constexpr int kMostDecimals = 6;

constexpr Control kVariableControls[] = {
    {Variable::kName - 1, kLabel, Text(290)},
    {Variable::kName, kEdit, {}, {.limit = 20}},
    {Variable::kTitle - 1, kLabel, Text(355)},
    {Variable::kTitle, kEdit, {}, {.limit = 64}},
    {Variable::kDescription - 1, kLabel, Text(284)},
    {Variable::kDescription, kEdit, {}, {.limit = 128}},
    {Variable::kUnits - 1, kLabel, Text(407)},
    {Variable::kUnits, kEdit, {}, {.limit = 10}},
    {Variable::kForced, kCheckBox, Text(34419)},
    {kSampleModeBox, kGroupBox, Text(33831)},
    {Variable::kSampleMode, kRadioButton, Text(33832), {.group = true}},
    {Variable::kSampleMode + 1, kRadioButton, Text(33833)},
    {Variable::kSampleMode + 2, kRadioButton, Text(33834)},
    {Variable::kSampleMode + 3, kRadioButton, Text(33835)},
    {Variable::kSampleMode + 4, kRadioButton, Text(33836)},
    {kDecimalsBox, kGroupBox, Text(408)},
    {Variable::kDecimals, kRadioButton, Text(403), {.group = true}},
    {Run(Variable::kDecimals + 1, kMostDecimals), kRadioButton},
    {Variable::kFormulaBox, kGroupBox},
    {Variable::kFormula, kEdit, {}, {.limit = kLongestFormula}},
    WizardButton(Variable::kWizard),
    {kUsesBox, kGroupBox, Text(34208)},
    {Variable::kForTariffs, kLabel, Text(32355)},
    {Variable::kForEvents, kLabel, Text(32782)},
    {Variable::kForScreens, kLabel, Text(731)},
    {Variable::kForReports, kLabel, Text(32382)},
    {Variable::kForGraphs, kLabel, Text(217)},
    {Variable::kForTables, kLabel, Text(220)},
    kOkButton,
    kCancelButton,
};
constexpr Template kVariableDialog{{350, 300}, kFixedFrame, kVariableControls};

// From kForTariffs on.
constexpr uint32_t kUses[] = {kFlagDiscriminable, kFlagEvent,    kFlagScreen,
                              kFlagReport,        kFlagStandard, kFlagStandard};

struct Field {
  int id;
  const wchar_t* element;
};
// The formula is the last.
constexpr Field kFields[] = {{Variable::kName, L"name"},
                             {Variable::kTitle, L"title"},
                             {Variable::kDescription, L"description"},
                             {Variable::kUnits, L"units"},
                             {Variable::kFormula, L"value"}};

// By radio button.
struct SampleMode {
  std::wstring_view word;
  int mode;
};
constexpr SampleMode kSampleModes[] = {{L"MAX", kSampleMax},
                                       {L"MIN", kSampleMin},
                                       {L"AVERAGE", kSampleAverage},
                                       {L"LAST", kSampleLast},
                                       {L"DIFFERENTIAL", kSampleDifferential}};
constexpr int kAverageButton = 2;

template <typename Key>
int SampleModeButton(Key key, Key SampleMode::*member) {
  const SampleMode* found = std::ranges::find(kSampleModes, key, member);
  return found == std::end(kSampleModes) ? kAverageButton : static_cast<int>(found - kSampleModes);
}

// Digits, a point at most, and a minus sign before them.
bool IsNumber(std::wstring_view text) {
  if (text.starts_with(L'-')) text.remove_prefix(1);
  return text.find_first_not_of(L"0123456789.") == text.npos && std::ranges::count(text, L'.') <= 1;
}

}  // namespace

QDDlgVirtualSetupNewModifyVariable::QDDlgVirtualSetupNewModifyVariable(CWnd* parent,
                                                                       XmlNode& variable,
                                                                       const XmlNode& group,
                                                                       const XmlNode& root)
    : QDEventEditor(kVariableDialog, parent),
      variable_(variable),
      group_(group),
      root_(root),
      proposes_sample_mode_(variable.Value(L"name").IsEmpty()) {
  for (const Field& field : kFields) OnChange(field.id, &Variable::OnChangeField);
  OnClick(Run(kSampleMode, std::size(kSampleModes)), &Variable::OnSampleMode);
  OnClick(kWizard, &Variable::OnWizard);
}

bool QDDlgVirtualSetupNewModifyVariable::OnInitDialog() {
  SetTitle(variable_, L"name", 34092_text, 34093_text);
  for (const Field& field : kFields) SetDlgItemText(field.id, variable_.Value(field.element));
  touched_.clear();
  ShowChoices();
  ShowVerdict();
  Layout();
  return true;
}

void QDDlgVirtualSetupNewModifyVariable::ShowChoices() {
  CheckRadio(kSampleMode,
             SampleModeButton(variable_.Value(L"sampleMode").View(), &SampleMode::word));
  for (int count = 1; count <= kMostDecimals; ++count) {
    SetDlgItemText(kDecimals + count,
                   QDFormat(QDLoadString(count == 1 ? 404_text : 32330_text).Text(), count));
  }
  CheckRadio(kDecimals,
             std::clamp(ReadInt(variable_.Value(L"userDecimals", L"3")), 0, kMostDecimals));
  CheckDlgButton(kForced, IsTrue(variable_, L"isForced"));
}

void QDDlgVirtualSetupNewModifyVariable::Layout() {
  Arrange(*this, Column{Labelled(kName), Labelled(kTitle), Labelled(kDescription), Labelled(kUnits),
                        Put(kForced),
                        Row{RadioBox(kSampleModeBox, kSampleMode, std::size(kSampleModes)),
                            RadioBox(kDecimalsBox, kDecimals, kMostDecimals + 1)},
                        Box(kFormulaBox, {Row{Sized(90, Put(kFormula)), Put(kWizard)}}),
                        Box(kUsesBox, {Row{Put(kForTariffs), Put(kForScreens), Put(kForGraphs)},
                                       Row{Put(kForEvents), Put(kForReports), Put(kForTables)}}),
                        OkCancel()});
}

QDWString QDDlgVirtualSetupNewModifyVariable::TextOf(int field) const {
  if (touched_.contains(field)) return GetDlgItemText(field);
  return variable_.Value(std::ranges::find(kFields, field, &Field::id)->element);
}

FormulaVerdict QDDlgVirtualSetupNewModifyVariable::Verdict() const {
  return CheckFormula(TextOf(kFormula), {root_, variable_, group_.Value(L"name"), TextOf(kName)});
}

void QDDlgVirtualSetupNewModifyVariable::ShowVerdict() {
  const FormulaVerdict verdict = Verdict();
  QDWString caption = QDLoadString(32433);
  if (!verdict.reason.IsEmpty()) caption += QDFormat(L" (%s)", verdict.reason.Text());
  SetDlgItemText(kFormulaBox, caption);
  uses_ = verdict.uses;
  for (int i = 0; i < std::ssize(kUses); ++i) EnableDlgItem(kForTariffs + i, uses_ & kUses[i]);
  if (proposes_sample_mode_) {
    CheckRadio(kSampleMode, SampleModeButton(verdict.sample_mode, &SampleMode::mode));
  }
}

void QDDlgVirtualSetupNewModifyVariable::OnChangeField(int field) {
  touched_.insert(field);
  if (field == kFormula) ShowVerdict();
  if (field != kName) return;
  auto& edit = Item<CEdit>(kName);
  QDWString upper = edit.GetWindowText();
  upper.MakeUpper();
  if (upper == edit.GetWindowText()) return;
  int caret = 0, end = 0;
  edit.GetSel(caret, end);
  edit.SetWindowText(upper);
  edit.SetSel(caret, caret);
}

void QDDlgVirtualSetupNewModifyVariable::OnWizard() {
  const uint32_t uses = (uses_ ? uses_ : kEveryCalculatedUse) & ~kFlagDiscriminable;
  RunFormulaWizard(*this, kFormula, {static_cast<int>(uses), CDlgWizzard::kWithoutFormulas});
}

bool QDDlgVirtualSetupNewModifyVariable::CheckNames() {
  constexpr struct {
    int field, if_empty, if_invalid;
  } kNames[] = {{kName, 34096_text, 33823_text}, {kTitle, 34094_text, 33824_text}};
  for (const auto& [field, if_empty, if_invalid] : kNames) {
    if (!IsFilled(field, if_empty)) return false;
    if (touched_.contains(field) &&
        TextOf(field).View().find_first_of(L"#.:@") != std::wstring::npos) {
      RefuseField(field, (QDLoadString(if_invalid) += L"#, ., :, @").Text());
      return false;
    }
  }
  if (touched_.contains(kName) && !HasPairedBrackets(TextOf(kName).View())) {
    RefuseField(kName, 64755_text);
    return false;
  }
  const auto is_free = [this](const wchar_t* element, int field) {
    return !FindChild(group_.Node(L"variables"), L"variable", element, TextOf(field), &variable_);
  };
  // The driver has a STATUS of its own.
  return PassesChecks(*this,
                      {{TextOf(kName) != L"STATUS" && is_free(L"name", kName), kName, 34097_text},
                       {is_free(L"title", kTitle), kTitle, 34095_text}});
}

bool QDDlgVirtualSetupNewModifyVariable::CheckValue() {
  const bool forced = IsDlgButtonChecked(kForced);
  const QDWString formula = TextOf(kFormula);
  if (!PassesChecks(*this, {{!formula.IsEmpty(), kFormula, 33826_text},
                            {!forced || IsNumber(formula.View()), kFormula, 34420_text}})) {
    return false;
  }
  const FormulaVerdict verdict = Verdict();
  if (verdict.uses != 0) return true;
  QDWString message = QDLoadString(33827);
  if (forced || verdict.fault == FormulaVerdict::kNone) {
    (message += L"\n\n") += QDLoadString(33830);
  } else if (verdict.fault != FormulaVerdict::kSyntax) {
    (message += L"\n\n") += verdict.reason;
  }
  RefuseField(kFormula, message.Text());
  return false;
}

void QDDlgVirtualSetupNewModifyVariable::OnOK() {
  if (!CheckNames() || !CheckValue()) return;
  for (const Field& field : std::span(kFields).first(std::size(kFields) - 1)) {
    Store(variable_, field.element, TextOf(field.id));
  }
  Store(variable_, L"sampleMode", QDWString(kSampleModes[GetCheckedRadio(kSampleMode)].word));
  Store(variable_, L"userDecimals", QDFormat(L"%d", GetCheckedRadio(kDecimals)));
  Store(variable_, L"value", TextOf(kFormula));
  Store(variable_, L"isForced", TrueOrFalse(IsDlgButtonChecked(kForced)));
  QDEventEditor::OnOK();
}
