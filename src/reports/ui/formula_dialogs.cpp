#include "reports/ui/formula_dialogs.h"

#include "core/ui/formula_wizard.h"
#include "core/ui/hosted_view.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/menu.h"
#include "platform/ui/message_box.h"
#include "reports/ui/dialog_buttons.h"
#include "tools/format.h"
#include "tools/identifiers.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/xml_clipboard.h"

using namespace ui;

namespace {

using One = CDlgNewFormule;
using All = CDlgFormules;

constexpr wchar_t kClipboardRoot[] = L"formulesClipboard";

constexpr Control kFormulaControls[] = {
    {One::kNameLabel, kLabel, Text(32435)},
    {One::kName, kEdit, {}, {.limit = 128}},
    {One::kTextLabel, kLabel, Text(32433)},
    {One::kText, kEdit, {}, {.limit = 512}},
    {One::kWizard, kImageButton, {}, {.image = 1209}},
    {One::kResultBox, kGroupBox, Text(32444)},
    {One::kResult, kLabel},
    kEditorOk,
    kEditorCancel,
};
constexpr Template kFormulaDialog{{300, 120}, kFixedFrame, kFormulaControls};

constexpr ListColumn kColumns[] = {{Text(32435)}, {Text(32433)}};
constexpr Control kListControls[] = {
    {All::kBox, kGroupBox, Text(32436)},
    {All::kList, kList, {}, {.multiple = true, .columns = kColumns, .columnCount = 2}},
    {All::kAdd, kImageButton, Text(32438), {.image = 1232}},
    {All::kModify, kImageButton, Text(32440), {.image = 1233}},
    {All::kDelete, kImageButton, Text(32439), {.image = 1234}},
    kEditorOk,
    kEditorCancel,
};
constexpr Template kListDialog{{320, 240}, kSizingFrame, kListControls, Text(32437)};

bool IsFunction(const QDWString& name) {
  const QDTokenProducer producer;
  QDWString function;
  for (int i = 0; i < producer.NumberOfFunctions() && function != name; ++i) {
    producer.GetFunction(i, function);
  }
  return function == name;
}

}  // namespace

CDlgNewFormule::CDlgNewFormule(CWnd* parent, int flags)
    : CDialog(kFormulaDialog, parent), rules_{flags, true} {
  OnChange(kName, &One::Evaluate);
  OnChange(kText, &One::Evaluate);
  OnClick(kWizard, &One::OnWizzard);
}

bool CDlgNewFormule::IsValidName(const QDWString& name) {
  const auto is_allowed = [](wchar_t unit) {
    return unit == L'_' || IsDigitUnit(unit) || IsLetterUnit(unit);
  };
  return std::ranges::any_of(name.View(), IsLetterUnit) && !IsDigitUnit(name[0]) &&
         std::ranges::all_of(name.View(), is_allowed) && !IsFunction(name);
}

bool CDlgNewFormule::OnInitDialog() {
  SetWindowText(QDLoadString(formula_ == NamedFormula() ? 32431_text : 32443_text));
  SetDlgItemText(kName, formula_.name);
  SetDlgItemText(kText, formula_.text);
  Evaluate();
  Arrange(*this, Column{LabelAbove(kNameLabel, kName), LabelAbove(kTextLabel, kText, kWizard),
                        Box(kResultBox, {Put(kResult)}), OkCancel()});
  return true;
}

bool CDlgNewFormule::Judge(QDWString& verdict) const {
  const auto refuse = [&verdict](int text_id) {
    verdict = QDLoadString(text_id);
    return false;
  };
  const QDWString name = GetDlgItemText(kName), text = GetDlgItemText(kText);
  if (text.IsEmpty()) return refuse(32449_text);
  if (!IsValidName(name)) return refuse(32451_text);
  NamedFormulas others = ReadNamedFormulas(rules_.formulas);
  std::erase_if(others, [this](const NamedFormula& one) { return one.name == formula_.name; });
  if (std::ranges::count(others, name, &NamedFormula::name)) return refuse(32450_text);

  XmlDocument document;
  WriteNamedFormulas(others, document);
  const FormulaTrial trial(text, kNumericOperand, {rules_.flags, rules_.discriminators, &document},
                           name);
  if (trial.fault != FormulaTrial::kNone) {
    verdict = trial.Reason();
    return false;
  }
  if (trial.HasResult()) {
    FormatDouble(verdict, trial.value, -1, -1, false, false, false);
    if (trial.code == kProvisional) verdict += L" *";
    return true;
  }
  if (trial.code != kUndefinedNames) {
    return refuse(trial.code == kUnusableVariable ? 32452_text : 32448_text);
  }
  verdict = QDFormat(QDLoadString(32447).Text(), trial.unknown_names);  // they may come next
  return true;
}

bool CDlgNewFormule::Evaluate() {
  QDWString verdict;
  const bool may_stand = Judge(verdict);
  SetDlgItemText(kResult, verdict);
  EnableDlgItem(IDOK, may_stand);
  return may_stand;
}

void CDlgNewFormule::OnOK() {
  if (!Evaluate()) return;
  formula_ = {GetDlgItemText(kName), GetDlgItemText(kText)};
  EndDialog(IDOK);
}

void CDlgNewFormule::OnWizzard() {
  RunFormulaWizard(*this, kText, {.flags = rules_.WizardFlags(), .formulas = rules_.formulas});
}

CDlgFormules::CDlgFormules(CWnd* parent, int flags)
    : KeepsChanges(kListDialog, parent), flags_(flags) {
  OnClick(kAdd, &All::OnXciAdd);
  OnClick(kModify, &All::OnXciModify);
  OnClick(kDelete, &All::OnXciDelete);
  OnClick(ID_EDIT_COPY, &All::CopyToClipboard);
  OnClick(ID_EDIT_CUT, &All::CutToClipboard);
  OnClick(ID_EDIT_PASTE, &All::PasteFromClipboard);
  OnDoubleClick(kList, &All::OnXciModify);
  OnItem(kList, &All::UpdateButtons);
  On(Event::kKey, kList, &All::OnKeydownXciList);
  On(Event::kRightClick, kList, &All::OnRclickXciList);
}

CListCtrl& CDlgFormules::List() const { return Item<CListCtrl>(kList); }

bool CDlgFormules::OnInitDialog() {
  for (const NamedFormula& formula : ReadNamedFormulas(document_)) Append(formula);
  if (List().GetItemCount() > 0) List().Select(0);
  UpdateButtons();
  Arrange(*this,
          Column{Box(kBox, {Put(kList), Row{Put(kAdd), Put(kModify), Put(kDelete)}}), OkCancel()});
  return true;
}

void CDlgFormules::OnSize(int, int) {
  if (GetDlgItem(kList)) ShareFormulaColumns(List());
}

NamedFormulas CDlgFormules::Rows(bool only_selected) const {
  NamedFormulas formulas;
  for (int row = 0; row < List().GetItemCount(); ++row) {
    if (only_selected && !List().IsSelected(row)) continue;
    formulas.push_back({List().GetItemText(row), List().GetItemText(row, 1)});
  }
  return formulas;
}

void CDlgFormules::Append(const NamedFormula& formula) {
  List().SetItemText(List().InsertItem(List().GetItemCount(), formula.name), 1, formula.text);
}

void CDlgFormules::UpdateButtons() {
  EnableDlgItem(kModify, List().GetSelectedCount() == 1);
  EnableDlgItem(kDelete, List().GetSelectedCount() > 0);
}

bool CDlgFormules::Edit(NamedFormula& formula) {
  XmlDocument all;
  WriteNamedFormulas(Rows(false), all);
  CDlgNewFormule dialog(this, flags_);
  dialog.EnableDiscriminators(discriminators_);
  dialog.SetData(&all);
  dialog.SetFormule(formula);
  if (dialog.DoModal() != IDOK) return false;
  formula = dialog.GetFormule();
  return true;
}

void CDlgFormules::OnXciAdd() {
  if (NamedFormula formula; Edit(formula)) Append(formula);
}

void CDlgFormules::OnXciModify() {
  const int row = List().GetNextSelected();
  if (row < 0) return;
  NamedFormula formula = Rows(true).front();
  if (!Edit(formula)) return;
  List().SetItemText(row, 0, formula.name);
  List().SetItemText(row, 1, formula.text);
}

void CDlgFormules::OnXciDelete() {
  std::vector<int> rows;
  for (int row = -1; (row = List().GetNextSelected(row)) >= 0;) rows.push_back(row);
  if (rows.empty()) return;
  for (auto row = rows.rbegin(); row != rows.rend(); ++row) List().DeleteItem(*row);
  const int after = rows.back() + 1 - static_cast<int>(rows.size());
  if (List().GetItemCount() > 0) List().Select(std::min(after, List().GetItemCount() - 1));
  UpdateButtons();
}

bool CDlgFormules::OnKeydownXciList(const Notice& notice) {
  if (notice.key == VK_DELETE) return OnCommand(kDelete);
  if (notice.key == VK_INSERT) return OnCommand(kAdd);
  if (!IsKeyDown(VK_CONTROL)) return false;
  if (notice.key == 'C') return OnCommand(ID_EDIT_COPY);
  if (notice.key == 'X') return OnCommand(ID_EDIT_CUT);
  return notice.key == 'V' && OnCommand(ID_EDIT_PASTE);
}

void CDlgFormules::OnRclickXciList(const Notice& notice) {
  CMenu menu;
  if (List().GetSelectedCount() > 0) {
    menu.AppendMenu(ID_EDIT_CUT, QDLoadString(32379) += L"\tCtrl+X");
    menu.AppendMenu(ID_EDIT_COPY, QDLoadString(732) += L"\tCtrl+C");
  }
  if (XmlDocument clipboard; GetXmlFromClipboard(kClipboardRoot, clipboard)) {
    menu.AppendMenu(ID_EDIT_PASTE, QDLoadString(742) += L"\tCtrl+V");
  }
  if (menu.GetMenuItemCount() > 0) menu.TrackPopupMenu(notice.point, this);
}

void CDlgFormules::CopyToClipboard() {
  if (List().GetSelectedCount() == 0) return;
  XmlDocument clipboard;
  WriteNamedFormulas(Rows(true), clipboard, kClipboardRoot);
  PutXmlToClipboard(*clipboard.Root());
}

void CDlgFormules::CutToClipboard() {
  CopyToClipboard();
  OnXciDelete();
}

void CDlgFormules::PasteFromClipboard() {
  XmlDocument clipboard;
  if (!GetXmlFromClipboard(kClipboardRoot, clipboard)) return;
  for (const auto& [name, text] : ReadNamedFormulas(&clipboard)) {
    if (name.IsEmpty() || text.IsEmpty()) continue;
    const auto is_listed = [this](const QDWString& each) { return List().FindItem(each) >= 0; };
    Append({FreeName(name, is_listed), text});
  }
}

void CDlgFormules::OnOK() {
  const NamedFormulas formulas = Rows(false);
  if (CheckNamedFormulas(formulas) == kFormulasAreCyclic) {
    AfxMessageBox(32445_text, MB_ICONWARNING, this);
    return;
  }
  if (document_) WriteNamedFormulas(formulas, *document_);
  EndDialog(IDOK);
}
