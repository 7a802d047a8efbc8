#include "driversupport/formulas/polaca.h"

#include <cmath>
#include <numbers>

#include "driversupport/driver_variable.h"
#include "driversupport/formulas/evaluator.h"
#include "driversupport/formulas/operations.h"
#include "platform/system/threads.h"
#include "support/value.h"
#include "tools/numbers.h"

namespace {

// The codes that are not those of missing or wrong operands.
constexpr int kUnusableVariable = 1;
constexpr int kDivisionByZero = 10;
constexpr int kNegativeRoot = 17;
constexpr int kLogarithmOfNothing = 20;
constexpr int kArcSineDomain = 31;
constexpr int kArcCosineDomain = 34;
constexpr int kUndefinedNames = 40;
constexpr int kNothingLeft = 41;
constexpr int kWrongFormula = 43;
constexpr int kProvisional = 62;
constexpr int kNoCondition = 71;
constexpr int kModuloZero = 74;

// So many formulas are evaluated for one name, where each uses several others.
constexpr int kMostCalls = 100'000;

// A warning hides no error, and success hides neither.
void Remember(int& status, int code) {
  if (code != 0 && (code != kProvisional || status == 0)) status = code;
}

// Rounding gives zeros with a minus sign; nobody wants to see it.
double PlainZero(double x) { return x + 0.0; }

// The functions of seconds, minutes, hours, days, months and years follow each other in this order.
double Field(const QDDateTime& time, int field) {
  switch (field) {
    case 0:
      return time.Second();
    case 1:
      return time.Minute();
    case 2:
      return time.Hour();
    case 3:
      return time.Day();
    case 4:
      return time.Month();
    default:
      return time.Year();
  }
}

}  // namespace

// --- The translation --------------------------------------------------------------------------

QDPolaca& QDPolaca::operator=(const QDPolaca& other) {
  translation_ = other.translation_;
  operators_ = other.operators_;
  formulas_ = other.formulas_;
  flags_ = other.flags_;
  return *this;
}

void QDPolaca::Restart() {
  translation_.clear();
  operators_.clear();
}

void QDPolaca::Clear() {
  Restart();
  formulas_ = nullptr;
  record_ = nullptr;
  info_ = nullptr;
  discriminators_ = true;
  flags_ = -1;
}

bool QDPolaca::AddToken(const QDToken& token) {
  const int type = token.GetType();
  const FormulaOperation& operation = OperationOf(type);
  if (operation.type != kTokenNone) {
    // What stands before its operands leaves alone what still waits for them.
    if (operation.priority < kPrefixPriority) MoveOperators(operation.priority);
    operators_.push_back(token);
    return true;
  }
  switch (type) {
    case kTokenNumber:
    case kTokenName:
    case kTokenVariable:
      translation_.push_back(token);
      break;
    case kTokenOpen:
      operators_.push_back(token);
      break;
    case kTokenComma:
    case kTokenClose:
      MoveOperators(1);
      if (type == kTokenClose && !operators_.empty()) operators_.pop_back();
      break;
    default:
      MoveOperators(0);
  }
  return true;
}

// An opening parenthesis has priority 0 and so holds back what stands before it.
void QDPolaca::MoveOperators(int lowest_priority) {
  while (!operators_.empty() &&
         OperationOf(operators_.back().GetType()).priority >= lowest_priority) {
    translation_.push_back(std::move(operators_.back()));
    operators_.pop_back();
  }
}

int QDPolaca::GetType() const {
  const int last = translation_.empty() ? kTokenEnd : translation_.back().GetType();
  if (last <= kTokenEnd || (last >= kTokenComma && last <= kTokenSubtractSubtract)) return -1;
  return last >= kTokenLess && last <= kTokenNot;
}

void QDPolaca::GetDeviceVariables(std::vector<QDToken>& variables) const {
  variables.clear();
  for (const QDToken& token : translation_) {
    if (token.GetType() == kTokenVariable) variables.push_back(token);
  }
}

bool QDPolaca::IsOnlyOneDeviceVariable() const {
  return translation_.size() == 1 && translation_.front().GetType() == kTokenVariable;
}

bool QDPolaca::GetFormules(std::vector<QDWString>* names) const {
  names->clear();
  for (const QDToken& token : translation_) {
    if (token.GetType() != kTokenName) continue;
    if (std::find(names->begin(), names->end(), token.GetValue()) == names->end()) {
      names->push_back(token.GetValue());
    }
  }
  return true;
}

// --- Settings ---------------------------------------------------------------------------------

bool QDPolaca::SetFormules(const XmlDocument* formulas) {
  formulas_ = formulas;
  return true;
}

bool QDPolaca::SetPeriod(const QDDateTime& from, const QDDateTime& to) {
  from_ = from;
  to_ = to;
  return true;
}

bool QDPolaca::SetRecordData(const QDLoggerData::CDataRecord* record, const QDLoggerInfo* info) {
  record_ = record;
  info_ = info;
  return true;
}

bool QDPolaca::SetFlags(int flags) {
  flags_ = flags;
  return true;
}

// --- The evaluation ---------------------------------------------------------------------------

int QDPolaca::Evaluate(double& value, int& type) {
  value = kNoFormulaValue;
  undefined_.clear();
  // No token leaves more than one value; Calculate may look at three behind the last.
  values_.resize(translation_.size() + 3);
  Value* const first = values_.data();
  Value* top = first;
  int status = 0;
  for (size_t i = 0; i < translation_.size(); ++i) {
    const QDToken& token = translation_[i];
    double number = token.GetDoubleValue();
    int code = 0;
    switch (token.GetType()) {
      case kTokenNumber:
        break;
      case kTokenName:
        code = IsValidFormule(token.GetValue(), number);
        if (code == kUnusableVariable || code == kUndefinedNames) {
          AddUndefined(token);
          number = 1;
        } else if (code != 0 && code != kProvisional) {
          return code;
        }
        break;
      case kTokenVariable:
        code = IsValidVariableDevice(token.GetValue(), number);
        if (code == kUnusableVariable) return code;
        if (code == kProvisional) number = 1;
        break;
      default: {
        const FormulaOperation& operation = OperationOf(token.GetType());
        if (operation.type == kTokenNone) continue;
        if (top - first < operation.operands) return operation.error;
        top -= operation.operands;
        code = CheckOperands(operation, top);
        if (code != 0) return code;
        code = Calculate(operation.type, top, status);
        if (code != 0) return OutsideDomain(code, i + 1);
        ++top;
        continue;
      }
    }
    Remember(status, code);
    *top++ = {number, kNumericOperand};
  }
  if (top == first) return kNothingLeft;
  value = top[-1].number;
  type = top[-1].type;
  return status;
}

int QDPolaca::CheckOperands(const FormulaOperation& operation, const Value* operands) {
  int conditions = 0;
  for (int i = 0; i < operation.operands; ++i) conditions += operands[i].type;
  bool accepted = conditions == 0;
  switch (operation.accepts) {
    case FormulaOperands::kNumbers:
      break;
    case FormulaOperands::kConditions:
      accepted = conditions == operation.operands;
      break;
    case FormulaOperands::kAlike:
      accepted = conditions != 1;
      break;
    case FormulaOperands::kChoice:
      if (operands[0].type != kBooleanOperand) return kNoCondition;
      accepted = conditions == 1;
      break;
  }
  return accepted ? 0 : operation.error + 1;
}

// The result replaces the first operand.
int QDPolaca::Calculate(int type, Value* operands, int& status) const {
  double& a = operands[0].number;
  const double b = operands[1].number;
  const double c = operands[2].number;
  const auto condition = [operands](bool holds) {
    operands[0] = {holds ? 1.0 : 0.0, kBooleanOperand};
    return 0;
  };
  operands[0].type = kNumericOperand;
  switch (type) {
    case kTokenAdd:
      a += b;
      break;
    case kTokenSubtract:
      a -= b;
      break;
    case kTokenMultiply:
      a *= b;
      break;
    case kTokenDivide:
      if (b == 0) return kDivisionByZero;
      a /= b;
      break;
    case kTokenPower:
      a = std::pow(a, b);
      break;
    case kTokenNegate:
      a = -a;
      break;

    case kTokenLess:
      return condition(a < b);
    case kTokenGreater:
      return condition(a > b);
    case kTokenLessEqual:
      return condition(a <= b);
    case kTokenGreaterEqual:
      return condition(a >= b);
    case kTokenEqual:
      return condition(a == b);
    case kTokenNotEqual:
      return condition(a != b);
    case kTokenAnd:
      return condition(a == 1 && b == 1);
    case kTokenOr:
      return condition(a == 1 || b == 1);
    case kTokenNot:
      return condition(a == 0);

    case kTokenSqrt:
      if (a < 0) return kNegativeRoot;
      a = std::sqrt(a);
      break;
    case kTokenLog:
    case kTokenLog10:
      if (a <= 0) return kLogarithmOfNothing;
      a = type == kTokenLog ? std::log(a) : std::log10(a);
      break;
    case kTokenExp:
      a = std::exp(a);
      break;
    case kTokenSin:
      a = std::sin(a);
      break;
    case kTokenCos:
      a = std::cos(a);
      break;
    case kTokenTan:
      a = std::tan(a);
      break;
    case kTokenAsin:
      if (a < -1 || a > 1) return kArcSineDomain;
      a = std::asin(a);
      break;
    case kTokenAcos:
      if (a < -1 || a > 1) return kArcCosineDomain;
      a = std::acos(a);
      break;
    case kTokenAtan:
      a = std::atan(a);
      break;
    case kTokenAtan2:
      a = std::atan2(a, b);
      break;
    case kTokenRound:
      a = PlainZero(RoundHalfToZero(a));
      break;
    case kTokenTrunc:
      a = PlainZero(std::trunc(a));
      break;
    case kTokenMod:
      if (std::trunc(b) == 0) return kModuloZero;
      a = PlainZero(std::fmod(std::trunc(a), std::trunc(b)));
      break;
    case kTokenAbs:
      a = std::fabs(a);
      break;
    case kTokenMax:
      a = a > b ? a : b;
      break;
    case kTokenMin:
      a = a < b ? a : b;
      break;
    case kTokenIf:
      a = a == 1 ? b : c;
      break;

    case kTokenPi:
      a = std::numbers::pi;
      break;
    case kTokenE:
      a = std::numbers::e;
      break;
    case kTokenRand:
      a = RandomNumber() / 32768.0;
      break;
    case kTokenDayOfWeek:
      a = QDDateTime::LTC().DayOfWeek() - 1;
      break;
    default:
      a = type <= kTokenYear ? Field(QDDateTime::LTC(), type - kTokenSecond)
                             : PeriodFunction(type, status);
  }
  return 0;
}

double QDPolaca::PeriodFunction(int type, int& status) const {
  const bool of_end = type >= kTokenEndSecond;
  const bool of_span = type < kTokenBeginSecond;
  if ((!of_end && !from_.Valid()) || ((of_end || of_span) && !to_.Valid())) {
    Remember(status, kProvisional);
    return 1;
  }
  switch (type) {
    case kTokenSecondsInPeriod:
      return (to_ - from_).TotalSeconds();
    case kTokenMinutesInPeriod:
      return (to_ - from_).TotalMinutes();
    case kTokenHoursInPeriod:
      return (to_ - from_).TotalHours();
    case kTokenDaysInPeriod:
      return (to_ - from_).TotalDays();
    default:
      return of_end ? Field(to_.UTC2LTC(), type - kTokenEndSecond)
                    : Field(from_.UTC2LTC(), type - kTokenBeginSecond);
  }
}

// --- Names ------------------------------------------------------------------------------------

// An operand that the function doesn't take may come of a 1 that stands for an undefined name. So
// names count that are still ahead.
int QDPolaca::OutsideDomain(int code, size_t next) {
  for (; next < translation_.size(); ++next) {
    const QDToken& token = translation_[next];
    double value = 0;
    if (token.GetType() != kTokenName) continue;
    const int found = IsValidFormule(token.GetValue(), value);
    if (found == kUnusableVariable || found == kUndefinedNames) AddUndefined(token);
  }
  return undefined_.empty() ? code : kUndefinedNames;
}

void QDPolaca::AddUndefined(const QDToken& name) {
  if (std::find(undefined_.begin(), undefined_.end(), name) == undefined_.end()) {
    undefined_.push_back(name);
  }
}

int QDPolaca::IsValidFormule(const QDWString& name, double& value) {
  const XmlNode* root = formulas_ ? formulas_->Root() : nullptr;
  const XmlNode* text = root ? root->NodeV(L"formule?name=%s?/text", name.Text()) : nullptr;
  if (!text) return kUndefinedNames;

  Calls first_call;
  Calls& calls = calls_ ? *calls_ : first_call;
  const auto same = [&name](const wchar_t* other) { return name == other; };
  if (std::any_of(calls.names.begin(), calls.names.end(), same)) return kWrongFormula;
  if (calls.names.size() == kDeepestFormulas || ++calls.count > kMostCalls) return kWrongFormula;

  QDEvaluator formula(text->Value());
  formula.SetFlags(flags_);
  if (formula.AnalizeExpression() < 0) return kWrongFormula;
  formula.SetFormules(formulas_);
  formula.SetRecordData(record_, info_);
  formula.SetPeriod(from_, to_);
  formula.translation_.calls_ = &calls;
  calls.names.push_back(name);
  int type = 0;
  const int code = formula.Evaluate(value, type);
  calls.names.pop_back();
  for (const QDToken& undefined : *formula.GetUndefinedTokens()) AddUndefined(undefined);
  return code;
}

int QDPolaca::IsValidVariableDevice(const QDWString& name, double& value) const {
  QDDriverVariable variable(name);
  tagSVariableInfo info;
  if (!variable.Lock() || !variable.Info(info) || !(info.flags & flags_)) return kUnusableVariable;
  if (!discriminators_ && !QDEvaluator::IsPlainVariable(name)) return kUnusableVariable;
  if (!record_) {
    QDValue present;
    if (!variable.ReadValue(present)) return kProvisional;
    value = present.Numeric();
  } else {
    const int place = info_ ? info_->VariableIndex(name) : -1;
    if (place < 0) return kProvisional;
    if (!record_->IsValid(place) && !info_->IsEnableVariablesDefaultValue()) {
      return kUnusableVariable;
    }
    value = record_->Value(place);  // 0 without one
  }
  return value == kNoFormulaValue ? kProvisional : 0;
}
