#include "core/ui/formula_wizard.h"

#include "core/ui/select_driver.h"
#include "driversupport/formulas/token_producer.h"
#include "platform/ui/controls.h"
#include "platform/ui/item_controls.h"
#include "tools/format.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum { kBox = 7006, kQuestion = 7014, kDecimalsLabel = 7031 };
constexpr int kPreview = FormulaWizardStep::kPreview;
constexpr int kRows = FormulaWizardList::kList;

constexpr Control kPreviewLine{kPreview, kEdit, {}, {.readOnly = true}};
constexpr Control kOk{IDOK, kImageButton, Text(32441), {.image = 73, .isDefault = true}};
constexpr Control kCancel{IDCANCEL, kImageButton, Text(32442), {.image = 72}};

constexpr Control kKindControls[] = {
    {kQuestion, kLabel, Text(32454)},
    {7015, kRadioButton, Text(32456), {.group = true}},
    {7016, kRadioButton, Text(32455)},
    {7017, kRadioButton, Text(32457)},
    {7018, kRadioButton, Text(32458)},
    kPreviewLine,
    kOk,
    kCancel,
};
constexpr Template kKindDialog{{240, 130}, kFixedFrame, kKindControls, Text(32453)};
constexpr const wchar_t* kPlaceholders[] = {L"[Vx]", L"Fx", L"F(x)", L"x"};  // by kind

constexpr ListColumn kColumns[] = {{Text(32435)}, {Text(32433)}};
constexpr Control kFormulaControls[] = {
    {kBox, kGroupBox, Text(32436)},
    {kRows, kList, {}, {.columns = kColumns, .columnCount = 2}},
    kPreviewLine,
    kOk,
    kCancel,
};
constexpr Template kFormulaDialog{{280, 200}, kSizingFrame, kFormulaControls, Text(32459)};

constexpr Control kFunctionControls[] = {
    {kBox, kGroupBox, Text(32461)},
    {kRows, kList, {}, {.columns = kColumns, .columnCount = 1}},
    kPreviewLine,
    {CDlgAddFunctionWizzard::kOpenBracket, kRadioButton, L"(", {.group = true}},
    {CDlgAddFunctionWizzard::kBothBrackets, kRadioButton, L"( )"},
    kOk,
    kCancel,
};
constexpr Template kFunctionDialog{{240, 220}, kSizingFrame, kFunctionControls, Text(32460)};

// The symbols come first. Each inserts what it shows, but for the two numbers and "&&".
constexpr int kArithmeticSymbols = 9;
constexpr int kSymbols = 18;
constexpr int kAnd = 7036;
constexpr Control kOtherControls[] = {
    {7021, kRadioButton, L"(", {.group = true}},
    {7022, kRadioButton, L")"},
    {7023, kRadioButton, L"^"},
    {7025, kRadioButton, L"*"},
    {7024, kRadioButton, L"/"},
    {7008, kRadioButton, L"+"},
    {7027, kRadioButton, L"-"},
    {CDlgAddOtherWizzard::kPi, kRadioButton, L"Pi"},
    {CDlgAddOtherWizzard::kE, kRadioButton, L"e"},
    {7032, kRadioButton, L"<"},
    {7034, kRadioButton, L">"},
    {7035, kRadioButton, L"<="},
    {7037, kRadioButton, L">="},
    {7038, kRadioButton, L"=="},
    {7040, kRadioButton, L"!="},
    {7033, kRadioButton, L"!"},
    {kAnd, kRadioButton, L"&&&&"},  // a button shows one of two
    {7039, kRadioButton, L"||"},
    {kDecimalsLabel, kLabel, Text(32463), {.right = true}},
    {CDlgAddOtherWizzard::kDecimals, kComboBox},
    kPreviewLine,
    kOk,
    kCancel,
};
constexpr Template kOtherDialog{{300, 110}, kFixedFrame, kOtherControls, Text(32462)};
constexpr int kMostDecimals = 10;
constexpr int kFirstDecimals = 4;
constexpr double kValueOfPi = 3.141592653589;
constexpr double kValueOfE = 2.718281828459;

Cell SymbolRow(int first) {
  const auto at = [first](int i) { return Put(kOtherControls[first + i].ids.first); };
  return Row{at(0), 0, at(1), 0, at(2), 0, at(3), 0, at(4), 0, at(5), 0, at(6), 0, at(7), 0, at(8)};
}

}  // namespace

void FormulaWizardStep::SetExpression(const QDWString& expression, int start, int end) {
  expression_ = expression;
  start_ = std::clamp(start, 0, expression.GetLength());
  end_ = std::clamp(end, start_, expression.GetLength());
}

QDWString FormulaWizardStep::With(const QDWString& piece) const {
  QDWString text = expression_.Left(start_);
  text += piece;
  text += expression_.Mid(end_);
  return text;
}

void FormulaWizardStep::EndWith(const QDWString& piece) {
  expression_ = With(piece);
  EndDialog(IDOK);
}

void FormulaWizardStep::EndWith(FormulaWizardStep& step) {
  step.SetExpression(expression_, start_, end_);
  if (step.DoModal() != IDOK) return;
  expression_ = step.Expression();
  EndDialog(IDOK);
}

FormulaWizardList::FormulaWizardList(const Template& table, CWnd* parent,
                                     const wchar_t* placeholder)
    : FormulaWizardStep(table, parent), placeholder_(placeholder) {
  OnItem(kList, &FormulaWizardList::ActualizeExpression);
  OnDoubleClick(kList, &FormulaWizardList::OnOK);
}

void FormulaWizardList::ActualizeExpression() {
  const auto& list = Item<CListCtrl>(kList);
  const int row = list.GetNextSelected();
  Preview(row < 0 ? QDWString(placeholder_) : Piece(list.GetItemText(row)));
  EnableDlgItem(IDOK, row >= 0);
}

void FormulaWizardList::OnOK() {
  const auto& list = Item<CListCtrl>(kList);
  if (const int row = list.GetNextSelected(); row >= 0) EndWith(Piece(list.GetItemText(row)));
}

CDlgAddFormuleWizzard::CDlgAddFormuleWizzard(CWnd* parent)
    : FormulaWizardList(kFormulaDialog, parent, kPlaceholders[CDlgWizzard::kFormula]) {}

bool CDlgAddFormuleWizzard::OnInitDialog() {
  auto& list = Item<CListCtrl>(kList);
  for (const NamedFormula& formula : formulas_) {
    list.SetItemText(list.InsertItem(list.GetItemCount(), formula.name), 1, formula.text);
  }
  if (!formulas_.empty()) list.Select(0);
  ActualizeExpression();
  Arrange(*this, Column{Box(kBox, {Put(kList)}), Put(kPreview), OkCancel()});
  return true;
}

void CDlgAddFormuleWizzard::OnSize(int, int) {
  if (GetDlgItem(kList)) ShareFormulaColumns(Item<CListCtrl>(kList));
}

CDlgAddFunctionWizzard::CDlgAddFunctionWizzard(CWnd* parent)
    : FormulaWizardList(kFunctionDialog, parent, kPlaceholders[CDlgWizzard::kFunction]) {
  OnClick(Run(kOpenBracket, 2), &CDlgAddFunctionWizzard::ActualizeExpression);
}

bool CDlgAddFunctionWizzard::OnInitDialog() {
  auto& list = Item<CListCtrl>(kList);
  const QDTokenProducer producer;
  for (int i = 0; i < producer.NumberOfFunctions(); ++i) {
    QDWString name;
    producer.GetFunction(i, name);
    list.InsertItem(i, name);
  }
  CheckDlgButton(kOpenBracket, true);
  list.Select(0);
  Arrange(*this, Column{Box(kBox, {Put(kList)}), Put(kPreview),
                        Row{kBigGap, Put(kOpenBracket), Put(kBothBrackets), kBigGap}, OkCancel()});
  return true;
}

QDWString CDlgAddFunctionWizzard::Piece(const QDWString& row) const {
  return QDFormat(IsDlgButtonChecked(kBothBrackets) ? L"%s()" : L"%s(", row);
}

CDlgAddOtherWizzard::CDlgAddOtherWizzard(CWnd* parent) : FormulaWizardStep(kOtherDialog, parent) {
  for (int i = 0; i < kSymbols; ++i) {
    OnClick(kOtherControls[i].ids, &CDlgAddOtherWizzard::ActualizeExpression);
  }
  OnSelect(kDecimals, &CDlgAddOtherWizzard::ActualizeExpression);
}

bool CDlgAddOtherWizzard::OnInitDialog() {
  auto& decimals = Item<CComboBox>(kDecimals);
  for (int i = 0; i <= kMostDecimals; ++i) decimals.AddString(QDFormat(L"%d", i));
  decimals.SetCurSel(kFirstDecimals);
  CheckDlgButton(kOtherControls[0].ids.first, true);
  for (int i = kArithmeticSymbols; i < kSymbols; ++i) {
    EnableDlgItem(kOtherControls[i].ids.first, condition_);
  }
  ActualizeExpression();
  Arrange(*this,
          Column{SymbolRow(0), SymbolRow(kArithmeticSymbols),
                 Row{Put(kDecimalsLabel), Sized(22, Put(kDecimals))}, Put(kPreview), OkCancel()});
  return true;
}

void CDlgAddOtherWizzard::ActualizeExpression() {
  EnableDlgItem(kDecimals, IsDlgButtonChecked(kPi) || IsDlgButtonChecked(kE));
  Preview(Piece());
}

QDWString CDlgAddOtherWizzard::Piece() const {
  int i = 0;
  while (i < kSymbols - 1 && !IsDlgButtonChecked(kOtherControls[i].ids.first)) ++i;
  const int id = kOtherControls[i].ids.first;
  if (id == kAnd) return L"&&";
  if (id != kPi && id != kE) return kOtherControls[i].text.literal;
  const QDWString format = QDFormat(L"%%.%df", Item<CComboBox>(kDecimals).GetCurSel());
  return QDFormat(format.Text(), id == kPi ? kValueOfPi : kValueOfE);
}

CDlgWizzard::CDlgWizzard(CWnd* parent, int flags, int kinds)
    : FormulaWizardStep(kKindDialog, parent), flags_(flags), kinds_(kinds) {
  OnClick(Run(kFirstKind, 4), &CDlgWizzard::ActualizeExpression);
}

bool CDlgWizzard::OnInitDialog() {
  CheckDlgButton(kFirstKind + int{kVariable}, true);
  for (int kind = kVariable; kind <= kOther; ++kind) {
    EnableDlgItem(kFirstKind + kind, Allows(kind));
    ShowDlgItem(kFirstKind + kind, Allows(kind));
  }
  ActualizeExpression();
  Arrange(*this, Column{Put(kQuestion), Put(kFirstKind), Put(kFirstKind + 1), Put(kFirstKind + 2),
                        Put(kFirstKind + 3), Put(kPreview), OkCancel()});
  return true;
}

void CDlgWizzard::ActualizeExpression() {
  result_ = kVariable;
  while (result_ < kOther && !IsDlgButtonChecked(kFirstKind + result_)) ++result_;
  Preview(kPlaceholders[result_]);
}

void CDlgWizzard::OnOK() {
  constexpr void (CDlgWizzard::*kSteps[])() = {
      &CDlgWizzard::AddingVariable, &CDlgWizzard::AddingFormule, &CDlgWizzard::AddingFunction,
      &CDlgWizzard::AddingOther};
  if (Allows(result_)) (this->*kSteps[result_])();
}

void CDlgWizzard::AddingVariable() {
  std::list<QDWString> names;
  if (QDSelectDriver::SelectDriverAndVar(this, names, flags_, 1) && !names.empty()) {
    EndWith(QDFormat(L"[%s]", names.front()));
  }
}

void CDlgWizzard::AddingFormule() {
  CDlgAddFormuleWizzard step(this);
  step.SetFormules(formulas_);
  EndWith(step);
}

void CDlgWizzard::AddingFunction() {
  CDlgAddFunctionWizzard step(this);
  EndWith(step);
}

void CDlgWizzard::AddingOther() {
  CDlgAddOtherWizzard step(this);
  step.SetCondition(condition_);
  EndWith(step);
}

bool RunFormulaWizard(CWnd& window, int field, const FormulaWizardOptions& options) {
  auto* combo = dynamic_cast<CComboBox*>(window.GetDlgItem(field));
  const QDWString before = window.GetDlgItemText(field);
  int start = 0;
  int end = 0;
  combo ? combo->GetEditSel(start, end) : window.Item<CEdit>(field).GetSel(start, end);

  CDlgWizzard wizard(&window, options.flags, options.kinds);
  wizard.SetExpression(before, start, end);
  wizard.SetFormules(options.formulas);
  wizard.EnableCondition(options.condition);
  if (wizard.DoModal() != IDOK) return false;

  window.SetDlgItemText(field, wizard.Expression());
  window.GetDlgItem(field)->SetFocus();
  const int caret = wizard.Expression().GetLength() - (before.GetLength() - end);
  combo ? combo->SetEditSel(caret, caret) : window.Item<CEdit>(field).SetSel(caret, caret);
  return true;
}

void ShareFormulaColumns(CListCtrl& list) {
  list.SetColumnWidth(0, std::max(list.GetClientRect().Width() / 3, 1));
}
