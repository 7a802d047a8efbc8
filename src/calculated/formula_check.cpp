#include "calculated/formula_check.h"

#include <deque>
#include <set>

#include "driversupport/formulas/evaluator.h"
#include "driversupport/formulas/operations.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"

namespace {

// A formula as the driver of calculated variables reads it: a number, without tariffs.
class Formula {
 public:
  explicit Formula(const wchar_t* text) : evaluator_(text) {
    evaluator_.EnableDiscriminators(false);
    sound_ = evaluator_.AnalizeExpression() == 0;
  }

  bool IsSound() const { return sound_; }

  std::vector<QDWString> References() const {
    std::vector<QDToken> tokens;
    if (sound_) evaluator_.GetDeviceVariables(tokens);
    std::vector<QDWString> names;
    for (const QDToken& token : tokens) names.push_back(token.GetValue());
    return names;
  }

  // 0, or a FormulaError. A variable may lack its value.
  int Try() {
    evaluator_.SetPeriod({2000, 1, 1, 0, 0, 0, 0, 0}, {2000, 1, 1, 1, 0, 0, 0, 0});
    double value = 0;
    int type = 0;
    const int code = evaluator_.Check(value, type);
    return code == kProvisional ? 0 : code;
  }

 private:
  QDEvaluator evaluator_;
  bool sound_;
};

// Where a formula leads, through other calculated variables.
struct Reached {
  bool itself = false;
  std::vector<tagSVariableInfo> devices;  // the variables of running drivers, nearest first
};

// Each variable is followed once, so that a cycle among others ends too.
Reached Follow(const Formula& formula, const EditedVariable& edited) {
  constexpr std::wstring_view kPrefix = driver_type::kVirtualCalculated;
  Reached reached;
  std::set<const XmlNode*> followed;
  std::deque<QDWString> waiting;
  std::ranges::copy(formula.References(), std::back_inserter(waiting));
  for (; !waiting.empty() && !reached.itself; waiting.pop_front()) {
    QDWString device, name;
    SplitDriverVariable(waiting.front(), device, name);
    if (!device.View().starts_with(kPrefix)) {
      if (const LockedDriver driver{device}) {
        WithVariable(*driver, name,
                     [&](unsigned, const auto& info) { reached.devices.push_back(info); });
      }
      continue;
    }
    const QDWString group_name = device.Mid(static_cast<int>(kPrefix.size()) + 1);
    const XmlNode* group = FindChild(&edited.groups, L"variablesGroup", L"name", group_name);
    const XmlNode* variable =
        FindChild(group ? group->Node(L"variables") : nullptr, L"variable", L"name", name);
    // By its element also under the name that it is about to lose.
    reached.itself =
        (group_name == edited.group && name == edited.name) || variable == &edited.element;
    if (variable && followed.insert(variable).second) {
      std::ranges::copy(Formula(variable->Value(L"value")).References(),
                        std::back_inserter(waiting));
    }
  }
  return reached;
}

int DefaultSampleMode(const std::vector<tagSVariableInfo>& variables) {
  for (const tagSVariableInfo& variable : variables) {
    const int mode = variable.sample_mode;
    if (mode == kSampleMax || mode == kSamplePfMax) return kSampleMax;
    if (mode == kSampleMin || mode == kSamplePfMin) return kSampleMin;
    if (mode == kSampleLast || mode == kSampleDifferential) return mode;
  }
  return kSampleAverage;
}

// Other values would not give it.
bool IsErrorOfValue(int code) {
  constexpr int kCodes[] = {kDivisionByZero, kNegativeRoot,    kLogarithmOfNothing,
                            kArcSineDomain,  kArcCosineDomain, kModuloZero};
  return std::ranges::count(kCodes, code) > 0;
}

// An evaluation ends at its first error, and may not have come to all variables.
int TryEach(const std::vector<QDWString>& references) {
  for (const QDWString& name : references) {
    if (const int code = Formula(QDFormat(L"[%s]", name.Text())).Try()) return code;
  }
  return 0;
}

QDWString ErrorText(int code) {
  QDWString text;
  if (code != 0) QDEvaluator::ErrorMsg(code, text);
  return text;
}

}  // namespace

FormulaVerdict CheckFormula(const QDWString& text, const EditedVariable& variable) {
  if (text.IsEmpty()) return {FormulaVerdict::kEmpty, QDLoadString(32449)};
  Formula formula(text);
  if (!formula.IsSound()) {
    return {FormulaVerdict::kSyntax, QDLoadString(QDEvaluator::SyntaxErrorText(text))};
  }
  const Reached reached = Follow(formula, variable);
  if (reached.itself) return {FormulaVerdict::kCircular, QDLoadString(32445)};

  // A load that is off now does not make a quotient wrong.
  const int code = formula.Try();
  const std::vector<QDWString> references = formula.References();
  const int fault = IsErrorOfValue(code) && !references.empty() ? TryEach(references) : code;
  if (fault != 0) return {FormulaVerdict::kEvaluation, ErrorText(fault)};

  uint32_t uses = kEveryCalculatedUse;
  for (const tagSVariableInfo& one : reached.devices) uses &= one.flags;
  return {FormulaVerdict::kNone, ErrorText(code), uses, DefaultSampleMode(reached.devices)};
}

const XmlNode* FindChild(const XmlNode* parent, const wchar_t* tag, const wchar_t* key,
                         const QDWString& text, const XmlNode* except) {
  if (!parent) return nullptr;
  for (const XmlNode* child : parent->Childs()) {
    if (child != except && child->Tag() == tag && child->Value(key) == text) return child;
  }
  return nullptr;
}
