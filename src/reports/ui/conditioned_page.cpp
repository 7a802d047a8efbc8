#include "reports/ui/conditioned_page.h"

#include "core/ui/formula_wizard.h"
#include "reports/ui/text_pages.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

constexpr ListColumn kColumns[] = {{Text(32479)}};
// By QDCardConditioned::ChildKinds.
constexpr int kKindTexts[] = {32483_text, 32484_text, 32430_text, 32433_text, 34247_text};

}  // namespace

bool OptionalChoiceList::OnLButtonDown(POINT point, int) {
  const int row = HitTest(point), selected = GetNextSelected();
  if (selected < 0 || (row >= 0 && row != selected)) return false;
  Select(selected, false);
  return true;
}

QDCardConditionedProperties::QDCardConditionedProperties(const PageContext& context)
    : PropertyPage(context, {
                                {kFieldLabel, kLabel, Text(32408)},
                                {kField, kComboBox},
                                {kList, ui::kList, {}, {.columns = kColumns, .columnCount = 1}},
                                {kAdd, kImageButton, Text(32480), {.image = 152}},
                                {kRemove, kImageButton, Text(32481), {.image = 153}},
                                {kConditionLabel, kParagraph, Text(32479)},
                                {kCondition, kEdit, {}, {.limit = 512}},
                                {kWizard, kImageButton, {}, {.image = 1209}},
                                {kKindLabel, kLabel, Text(32482)},
                                {kKind, kComboBox},
                            }) {
  using Self = QDCardConditionedProperties;
  const std::span<const ElementKind> children = QDCardConditioned::ChildKinds();
  for (size_t i = 0; i < children.size(); ++i) {
    if (const EditorElement* row = context.kind.Element(children[i].tag)) {
      kinds_.push_back({kKindTexts[i], children[i].make(), row->make_page(context)});
    }
  }
  Bind(kList, list_);
  BindField({kFieldLabel, kField, 32477_text, L"conditioned"});
  OnItem(kList, &Self::OnItemchangedList);
  OnChange(kCondition, &Self::OnEditchangeCondition);
  OnSelect(kKind, &Self::OnSelchangeControlType);
  OnClick(kWizard, &Self::OnWizzard);
  OnEdit<QDCardConditioned>(Event::kClick, kAdd,
                            [this](QDCardConditioned& element) { return OnAddCondition(element); });
  OnEdit<QDCardConditioned>(Event::kClick, kRemove, [this](QDCardConditioned& element) {
    return OnRemoveCondition(element);
  });
  OnMessage(WM_ELEMENT_EDITED, &Self::OnChangeProperties);
  OnMessage(WM_PAGE_RESIZED, [this](WPARAM, LPARAM) {
    Layout();
    return 0;
  });
}

bool QDCardConditionedProperties::OnInitDialog() {
  for (const ChildKind& kind : kinds_) {
    Combo(kKind).AddString(QDLoadString(kind.text));
    kind.page->SetBorder(true);
    kind.page->Create(this);
  }
  return false;
}

int QDCardConditionedProperties::KindOf(const QDCardControl* child) const {
  for (int i = 0; child && i < std::ssize(kinds_); ++i) {
    if (child->Is(kinds_[i].model->Tag())) return i;
  }
  return -1;
}

void QDCardConditionedProperties::InitializeFields() {
  auto& element = *Shown<QDCardConditioned>();
  list_.DeleteAllItems();
  for (const auto& one : element.cases) list_.InsertItem(list_.GetItemCount(), one.condition);
  chosen_ = 0;
  SetDlgItemText(kCondition, L"");
  SelectRow(element, element.cases.empty() ? -1 : std::max(element.shown, 0));
}

void QDCardConditionedProperties::SelectRow(QDCardConditioned& element, int row) {
  element.shown = row;
  Showing([&] {
    if (row < 0) return;
    list_.Select(row);
    SetDlgItemText(kCondition, element.cases[row].condition);
    if (const int kind = KindOf(element.ShownChild()); kind >= 0) chosen_ = kind;
  });
  ShowChild();
}

void QDCardConditionedProperties::ShowChild() {
  const int kind = chosen_;
  const auto child = [this, kind]() -> QDCardControl* {
    const auto* element = Shown<QDCardConditioned>();
    return element && KindOf(element->ShownChild()) == kind ? element->ShownChild() : nullptr;
  };
  if (const QDCardControl* shown = child()) kinds_[kind].model = shown->Clone();
  // A condition without a child has no kind, until the user chooses one.
  const bool has_page = child() || SelectedRow() < 0;
  Combo(kKind).SetCurSel(has_page ? kind : -1);
  for (const ChildKind& one : kinds_) one.page->ShowWindow(has_page && &one == &kinds_[kind]);
  ChildPage().SetControl(
      [this, kind, child] { return child() ? child() : kinds_[kind].model.get(); });
}

std::unique_ptr<QDCardControl> QDCardConditionedProperties::GetActiveControl(
    const QDCardConditioned& element) const {
  std::unique_ptr<QDCardControl> child = kinds_[chosen_].model->Clone();
  if (child->Is(QDCardDynamicImage::kTag) && SelectedRow() >= 0) {
    child = std::make_unique<QDCardDynamicImage>();
  }
  child->InitializeId();
  child->SetFlags(element.flags);
  child->box = element.box;
  return child;
}

void QDCardConditionedProperties::OnItemchangedList() {
  auto* element = Shown<QDCardConditioned>();
  if (IsShowing() || !element || SelectedRow() >= std::ssize(element->cases)) return;
  SelectRow(*element, SelectedRow());
  Changed(kOnlyShown);
}

void QDCardConditionedProperties::OnEditchangeCondition() {
  auto* element = Shown<QDCardConditioned>();
  if (IsShowing() || !element) return;
  if (element->shown < 0) return Layout();
  element->cases[element->shown].condition = GetDlgItemText(kCondition);
  list_.SetItemText(element->shown, 0, GetDlgItemText(kCondition));
  Changed();
}

void QDCardConditionedProperties::OnSelchangeControlType() {
  auto* element = Shown<QDCardConditioned>();
  if (!element) return;
  chosen_ = std::max(Combo(kKind).GetCurSel(), 0);
  const bool replaces = element->shown >= 0 && KindOf(element->ShownChild()) != chosen_;
  if (replaces) element->cases[element->shown].child = GetActiveControl(*element);
  ShowChild();
  if (replaces) Changed();
}

bool QDCardConditionedProperties::OnAddCondition(QDCardConditioned& element) {
  const QDWString condition = GetDlgItemText(kCondition);
  if (condition.IsEmpty()) return false;
  element.cases.emplace_back(condition, GetActiveControl(element));
  SelectRow(element, list_.InsertItem(list_.GetItemCount(), condition));
  return true;
}

bool QDCardConditionedProperties::OnRemoveCondition(QDCardConditioned& element) {
  const int row = SelectedRow();
  if (!element.DeleteCondition(row)) return false;
  Showing([&] { list_.DeleteItem(row); });
  SelectRow(element, std::min(row, list_.GetItemCount() - 1));
  return true;
}

// What happens to a model is no change of the document.
LRESULT QDCardConditionedProperties::OnChangeProperties(WPARAM, LPARAM change) {
  const auto* element = Shown<QDCardConditioned>();
  const QDCardControl* child = element ? element->ShownChild() : nullptr;
  if (!child || KindOf(child) != chosen_) return 0;
  kinds_[chosen_].model = child->Clone();
  return GetParent()->SendMessage(WM_ELEMENT_EDITED, 0, change);
}

void QDCardConditionedProperties::OnWizzard() {
  const FormulaRules rules = context_.Rules();
  RunFormulaWizard(*this, kCondition,
                   {.flags = rules.WizardFlags(), .condition = true, .formulas = rules.formulas});
}

void QDCardConditionedProperties::ChangeVisibility() {
  EnableDlgItem(kAdd, SelectedRow() < 0);
  EnableDlgItem(kRemove, SelectedRow() >= 0);
  const FormulaTrial trial(GetDlgItemText(kCondition), kBooleanOperand, context_.Rules());
  const int result = trial.type != kBooleanOperand ? 32485_text
                     : trial.value == 1            ? 32486_text
                                                   : 32487_text;
  const QDWString caption = TrialCaption(32479_text, trial, QDLoadString(result));
  SetDlgItemText(kConditionLabel, caption);
  GetDlgItem(kConditionLabel)->SetTip(caption);
}

Cell QDCardConditionedProperties::Rows() const {
  return Column{LabelAbove(kFieldLabel, kField), Sized(-32, Put(kList)),
                Row{Put(kAdd), Put(kRemove)}, LabelAbove(kConditionLabel, kCondition, kWizard),
                LabelAbove(kKindLabel, kKind)};
}

int QDCardConditionedProperties::LayOutBelow(int bottom) {
  const int margin = QDLayout::smallGap.cx, top = bottom + QDLayout::smallGap.cy;
  ChildPage().MoveWindow(
      {margin, top, GetClientRect().right - margin, top + ChildPage().GetOptimalSize().cy});
  return top + ChildPage().GetOptimalSize().cy;
}
