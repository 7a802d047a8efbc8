#include "reports/conditioned_element.h"

#include "reports/element_check.h"
#include "reports/element_values.h"
#include "reports/image_elements.h"
#include "reports/text_elements.h"
#include "tools/texts/text_id.h"

namespace {

constexpr ElementKind kChildKinds[] = {kKindOf<QDCardLabel>, kKindOf<QDCardImage>,
                                       kKindOf<QDCardDate>, kKindOf<QDCardFormule>,
                                       kKindOf<QDCardDynamicImage>};

std::unique_ptr<QDCardControl> ReadChild(const XmlNode& control) {
  for (const XmlNode* node : control.Childs()) {
    if (auto child = MakeElement(kChildKinds, node->Tag().View())) {
      child->Load(*node);
      return child;
    }
  }
  return nullptr;
}

}  // namespace

std::span<const ElementKind> QDCardConditioned::ChildKinds() { return kChildKinds; }

bool QDCardConditioned::DeleteCondition(int index) {
  if (index < 0 || index >= std::ssize(cases)) return false;
  cases.erase(cases.begin() + index);
  if (shown > index || shown == std::ssize(cases)) --shown;
  return true;
}

QDCardControl* QDCardConditioned::ShownChild() const {
  return shown >= 0 && shown < std::ssize(cases) ? cases[shown].child.get() : nullptr;
}

std::vector<QDCardControl*> QDCardConditioned::Children() const {
  std::vector<QDCardControl*> children;
  for (const Case& one : cases) {
    if (one.child) children.push_back(one.child.get());
  }
  return children;
}

void QDCardConditioned::InitializeId() {
  QDCardControl::InitializeId();
  for (QDCardControl* child : Children()) child->InitializeId();
}

void QDCardConditioned::SetFlags(int kinds_of_variables) {
  QDCardControl::SetFlags(kinds_of_variables);
  for (QDCardControl* child : Children()) child->SetFlags(kinds_of_variables);
}

void QDCardConditioned::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.List(L"control", cases, [this](ElementFields& control, Case& one) {
    control.Formula(L"condition", one.condition);
    if (control.Source()) {
      one.child = ReadChild(*control.Source());
    } else if (one.child) {
      const std::unique_ptr<QDCardControl> placed = one.child->Clone();
      placed->box = box;
      placed->Save(*control.Target()->NewChild(placed->Tag()), control.GetPurpose());
    }
  });
  if (fields.Source()) shown = cases.empty() ? -1 : 0;
}

void QDCardConditioned::ApplyStyle(TextStyles& styles) {
  for (QDCardControl* child : Children()) child->ApplyStyle(styles);
}

void QDCardConditioned::LoadPictures() {
  for (QDCardControl* child : Children()) child->LoadPictures();
}

void QDCardConditioned::ForgetPeriod() {
  for (QDCardControl* child : Children()) child->ForgetPeriod();
}

void QDCardConditioned::CollectFormulas(std::vector<QDWString>& formulas) const {
  for (const Case& one : cases) formulas.push_back(one.condition);
  for (const QDCardControl* child : Children()) child->CollectFormulas(formulas);
}

void QDCardConditioned::AppendValue(std::string& out, ElementValues& values) const {
  const auto holds = std::ranges::find_if(
      cases, [&values](const Case& one) { return values.Holds(one.condition); });
  const bool found = holds != cases.end();
  AppendFormat(out, "<condition>%d</condition>", found ? holds - cases.begin() : -1);
  if (found && holds->child) holds->child->AppendValue(out, values);
}

void QDCardConditioned::Check(ElementCheck& check) const {
  if (cases.empty()) check.Warn(kWarnNoCondition);
  for (const Case& one : cases) {
    check.Formula(
        one.condition, kBooleanOperand,
        {kWarnNoCondition, kWarnConditionSyntax, kWarnUnknownFormula, kWarnConditionVariable});
    one.child ? one.child->Check(check) : check.WarnOf(61901_text);
  }
}
