#include "reports/formula_trial.h"

#include "driversupport/codes.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

constexpr wchar_t kNameless[] = L"abc123def456ghi789jkl";  // what nobody calls a formula

}  // namespace

void FormulaRules::ApplyTo(QDEvaluator& evaluator) const {
  evaluator.SetFlags(flags);
  evaluator.EnableDiscriminators(discriminators);
  evaluator.SetFormules(formulas);
}

int FormulaRules::WizardFlags() const {
  return discriminators ? flags | kFlagDiscriminable : flags;
}

FormulaTrial::FormulaTrial(const QDWString& text, int wanted, const FormulaRules& rules,
                           const wchar_t* name) {
  QDEvaluator evaluator(text);
  rules.ApplyTo(evaluator);
  NamedFormulas named = ReadNamedFormulas(rules.formulas);
  named.insert(named.begin(), {name ? name : kNameless, text});
  if (text.IsEmpty()) {
    fault = kEmpty;
  } else if (evaluator.AnalizeExpression() != wanted) {
    fault = kSyntax;
    syntax_text = QDEvaluator::SyntaxErrorText(text);
  } else if (CheckNamedFormulas(named, 1) == kFormulasAreCyclic) {
    fault = kCyclic;
  } else {
    code = evaluator.Check(value, type);
    unknown_names = static_cast<int>(evaluator.GetUndefinedTokens()->size());
    AddVariables(evaluator, named);
  }
}

// Each named formula once.
void FormulaTrial::AddVariables(const QDEvaluator& formula, NamedFormulas& named) {
  std::vector<QDToken> own;
  formula.GetDeviceVariables(own);
  variables.insert(variables.end(), own.begin(), own.end());
  std::vector<QDWString> names;
  formula.GetFormules(&names);
  for (const QDWString& name : names) {
    const auto found = std::ranges::find(named, name, &NamedFormula::name);
    if (found == named.end()) continue;
    QDEvaluator inner(found->text);
    named.erase(found);
    if (inner.AnalizeExpression() == kNumericOperand) AddVariables(inner, named);
  }
}

QDWString FormulaTrial::Reason() const {
  const int kTexts[] = {0, 32449_text, syntax_text, 32445_text};  // by fault
  if (fault != kNone) return QDLoadString(kTexts[fault]);
  QDWString text;
  QDEvaluator::ErrorMsg(code, text);
  return text;
}
