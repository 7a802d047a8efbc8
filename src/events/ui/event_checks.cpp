#include "events/ui/event_checks.h"

#include "driversupport/forcing.h"
#include "driversupport/formulas/operations.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "support/file_names.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"

namespace {

constexpr int kEmptyFormula = 32449_text;

QDWString TextIf(bool condition, int text) { return condition ? QDLoadString(text) : QDWString(); }

QDWString TypeFault(const QDWString& text, int type, int other_type_text) {
  const TriedFormula formula(text);
  if (formula.analysed != type) return formula.SyntaxErrorText();
  return formula.Fails() ? formula.ErrorText() : TextIf(formula.type != type, other_type_text);
}

std::vector<QDWString> ForceFindings(const XmlNode& action) {
  const QDWString name = action.Value(L"variable");
  const QDWString value = action.Value(L"value");
  const ForcedVariable variable(name);
  return {TextIf(name.IsEmpty(), kEmptyFormula), variable.fault,
          TextIf(value.IsEmpty(), kEmptyFormula),
          variable.ValueFault(TriedFormula(value, kFlagEvent, false))};
}

// One for each thing that is looked at.
std::vector<QDWString> Findings(const XmlNode& action, ActionKind kind) {
  const QDWString name = action.Value(L"name");
  QDWString id;
  switch (kind) {
    case kForceAction:
      return ForceFindings(action);
    case kDeviceAction:
      return {TextIf(!LockedDriver(name), 32085_text)};
    case kScreenAction:
      return {TextIf(!ScreenName2Id(name, id), 34117_text)};
    case kReportAction:
      return {TextIf(!ReportName2Id(name, id), 34118_text)};
    case kMailAction:
      return {TextIf(action.Value(L"message").IsEmpty(), 34174_text),
              TextIf(!action.Node(L"address"), 34175_text),
              TextIf(QDMeridaneSetup::Get().SmtpServer().IsEmpty(), 64830_text)};
    default:
      return {};
  }
}

}  // namespace

TriedFormula::TriedFormula(const QDWString& text, int flags, bool with_tariffs) : text(text) {
  QDEvaluator formula(text);
  formula.EnableDiscriminators(with_tariffs);
  formula.SetFlags(flags);
  analysed = formula.AnalizeExpression();
  is_one_variable = analysed == kNumericOperand && formula.IsOnlyOneDeviceVariable();
  is_constant = formula.IsConstant();
  if (analysed >= 0) code = formula.Check(value, type);
}

bool TriedFormula::IsProvisional() const { return code == kProvisional; }

QDWString TriedFormula::SyntaxErrorText() const {
  return QDLoadString(QDEvaluator::SyntaxErrorText(text));
}

QDWString TriedFormula::ErrorText() const {
  QDWString text;
  QDEvaluator::ErrorMsg(code, text);
  return text;
}

QDWString ConditionFault(const QDWString& text) {
  return TypeFault(text, kBooleanOperand, 32485_text);
}

QDWString NumberFault(const QDWString& text) {
  return TypeFault(text, kNumericOperand, 32878_text);
}

std::vector<QDWString> ArgumentFaults(const XmlNode& event) {
  std::vector<QDWString> faults;
  int number = 0;
  for (const XmlNode* argument : ChildrenAt(&event, L"arguments")) {
    ++number;
    const QDWString fault = NumberFault(argument->Value(L"value"));
    if (!fault.IsEmpty()) faults.push_back(QDFormat(QDLoadString(32879).Text(), number, fault));
  }
  return faults;
}

ForcedVariable::ForcedVariable(const QDWString& text) : name(WithoutBrackets(text)) {
  const TriedFormula formula(text, kFlagForcible, false);
  if (!formula.is_one_variable) {
    fault = formula.SyntaxErrorText();
  } else if (formula.Fails()) {
    fault = formula.ErrorText();
  } else if (!CanBeForced(text, has_two_states)) {
    fault = QDLoadString(32452_text);
  }
}

QDWString ForcedVariable::ValueFault(const TriedFormula& value) const {
  if (value.analysed < 0 || value.code == kUndefinedNames) return value.SyntaxErrorText();
  if (value.Fails()) return value.ErrorText();
  if (has_two_states) return {};
  if (value.type == kBooleanOperand) return QDLoadString(32838_text);
  QDDriverVariable variable(name);
  tagSVariableValueInfo info;
  QDDriver* const driver = CanBeForced(variable, info) ? variable.Driver() : nullptr;
  if (!value.is_constant || !driver || driver->TakesValue(variable.Id(), value.value)) {
    return {};
  }
  std::wstring taken;
  for (const int code : info.enum_codes) AppendFormat(taken, taken.empty() ? L"%d" : L", %d", code);
  return QDFormat(QDLoadString(64820_text), taken.c_str());
}

QDWString ActionFaults::ActionErrorMsg(const QDWString& fault, bool as_paragraphs) const {
  const QDWString action =
      QDFormat(QDLoadString(32882_text).Text(), QDLoadString(kMomentElements[moment].text),
               QDLoadString(kind->text));
  return QDFormat(as_paragraphs ? L"%s\n\n%s\n\n%s\n\n%s" : L"%s. %s %s %s",
                  QDLoadString(kSideElements[side].text), action, fault, QDLoadString(32883_text));
}

std::vector<ActionFaults> FindActionFaults(const XmlNode& event, bool is_acknowledged) {
  std::vector<ActionFaults> found;
  for (const ActionSide side : {kServerActions, kClientActions}) {
    const XmlNode* moments = event.Node(kSideElements[side].tag);
    for (int moment = 0; moment < (is_acknowledged ? kEventMoments : kOnAcknowledge); ++moment) {
      for (const XmlNode* action : ChildrenAt(moments, kMomentElements[moment].tag)) {
        const ActionElement* kind = KindOfAction(*action);
        if (!kind) continue;
        std::vector<QDWString> faults = Findings(*action, kind->kind);
        std::erase(faults, QDWString());
        if (!faults.empty()) found.push_back({side, EventMoment(moment), kind, std::move(faults)});
      }
    }
  }
  return found;
}

QDWString WithNote(int label_text, const QDWString& note, bool is_provisional) {
  const QDWString label = QDLoadString(label_text);
  return note.IsEmpty() ? label : QDFormat(L"%s (%s)%s", label, note, is_provisional ? L"*" : L"");
}
