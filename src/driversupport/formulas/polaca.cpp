#include "driversupport/formulas/polaca.h"

#include <algorithm>
#include <optional>

#include "driversupport/driver_variable.h"
#include "driversupport/formulas/evaluator.h"
#include "driversupport/formulas/operations.h"
#include "platform/system/threads.h"
#include "support/value.h"
#include "tools/dates/local_days.h"

namespace {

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

bool IsOfTime(int type) {
  return (type >= kTokenSecond && type <= kTokenYear) || type == kTokenDayOfWeek;
}

// Of a value with more to it, such as a flicker with its marks or the voltage that a dip has
// reached. 0 without any.
double MainNumber(const QDLoggerData::CDataRecord& record, int place) {
  const QDValue* other = record.OtherValue(place);
  return other && other->Complex() ? other->Complex()->Value() : record.Value(place);
}

}  // namespace

QDPolaca& QDPolaca::operator=(const QDPolaca& other) {
  translation_ = other.translation_;
  program_ = other.program_;
  operators_ = other.operators_;
  undefined_.clear();
  formulas_ = other.formulas_;
  flags_ = other.flags_;
  return *this;
}

void QDPolaca::Restart() {
  translation_.clear();
  program_.Clear();
  undefined_.clear();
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
    // A sign or function before its operand does not end the operations before it: they still wait
    // for this operand.
    if (operation.priority < kPrefixPriority) MoveOperators(operation.priority);
    operators_.push_back(token);
    return true;
  }
  switch (type) {
    case kTokenNumber:
    case kTokenName:
    case kTokenVariable:
      Translate(token);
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
    Translate(operators_.back());
    operators_.pop_back();
  }
}

void QDPolaca::Translate(const QDToken& token) {
  program_.Add(token, static_cast<int>(translation_.size()));
  translation_.push_back(token);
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

bool QDPolaca::AsksForTime() const {
  return std::ranges::any_of(translation_, IsOfTime, &QDToken::GetType);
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

int QDPolaca::Compute(double& value, int& type) {
  value = kNoFormulaValue;
  undefined_.clear();
  status_ = 0;
  double result = kNoFormulaValue;
  int result_type = type;
  int error = program_.Run(*this, result, result_type);
  if (error == 0 && !std::isfinite(result)) {
    error = OutsideDomain(kNotFinite, static_cast<int>(translation_.size()));
  }
  if (error != 0) return error;
  value = result;
  type = result_type;
  return status_;
}

int QDPolaca::Decide(int code, double& value, int& type) {
  const ValueRange range = Range();
  if (!range.IsKnown() || !std::isfinite(range.low)) return code;
  value = range.low;
  type = GetType();
  lacks_value_ = false;
  return 0;
}

ValueRange QDPolaca::Range() {
  const auto can_decide = [](const QDToken& token) {
    const int type = token.GetType();
    return type == kTokenName || type == kTokenAnd || type == kTokenOr || type == kTokenIf ||
           type == kTokenMax || type == kTokenMin;
  };
  if (!program_.IsSound() || std::ranges::none_of(translation_, can_decide)) return {};
  std::vector<ValueRange> values;
  std::map<std::pair<int, QDWString>, ValueRange> operands;  // each has one value throughout
  for (const QDToken& token : translation_) {
    const int type = token.GetType();
    const FormulaOperation& operation = OperationOf(type);
    if (operation.type == kTokenNone && type != kTokenNumber) {
      const auto [known, is_new] = operands.try_emplace({type, token.GetValue()});
      if (is_new) known->second = RangeOf(token);
      values.push_back(known->second);
    } else if (operation.type == kTokenNone || operation.changes) {
      values.push_back(RangeOf(token));
    } else {
      std::array<ValueRange, 3> taken;
      std::copy(values.end() - operation.operands, values.end(), taken.begin());
      values.resize(values.size() - operation.operands);
      values.push_back(ResultRange(type, operation.operands, taken));
    }
  }
  return values.back();
}

ValueRange QDPolaca::RangeOf(const QDToken& token) {
  std::optional<double> known;
  double value = 0;
  switch (token.GetType()) {
    case kTokenNumber:
      known = token.GetDoubleValue();
      break;
    case kTokenVariable:
      if (IsValidVariableDevice(token.GetValue(), value) == 0) known = value;
      break;
    case kTokenName:
      return AnswerOf(token.GetValue()).range;
    default:
      value = FunctionValue(token.GetType());
      if (value != kNoFormulaValue) known = value;
  }
  return known ? ValueRange{*known, *known} : ValueRange();
}

// A warning hides no error, and success hides neither.
void QDPolaca::Remember(int code) {
  if (code != 0 && (code != kProvisional || status_ == 0)) status_ = code;
}

// Where something is missing, 1 stands for it.
int QDPolaca::Operand(int place, double& number) {
  const QDToken& token = translation_[place];
  int code = 0;
  if (token.GetType() == kTokenVariable) {
    code = IsValidVariableDevice(token.GetValue(), number);
    if (code == kUnusableVariable) return code;
    if (code == kProvisional) number = 1;
    lacks_value_ |= code == kProvisional;
  } else {
    code = IsValidFormule(token.GetValue(), number);
    if (code == kUnusableVariable || code == kUndefinedNames) {
      AddUndefined(token);
      number = 1;
    } else if (code != 0 && code != kProvisional) {
      return code;
    }
  }
  Remember(code);
  return 0;
}

double QDPolaca::Function(int type) {
  const double value = FunctionValue(type);
  if (value != kNoFormulaValue) return value;
  Remember(kProvisional);
  return 1;
}

double QDPolaca::FunctionValue(int type) const {
  if (type == kTokenRand) return RandomNumber() / 32768.0;
  if (IsOfTime(type)) {
    const QDDateTime time = time_.Valid() ? time_.UTC2LTC() : QDDateTime::LTC();
    return type == kTokenDayOfWeek ? time.DayOfWeek() - 1 : Field(time, type - kTokenSecond);
  }
  const bool of_end = type >= kTokenEndSecond;
  const bool of_both = type <= kTokenDaysInPeriod;
  if ((!of_end && !from_.Valid()) || ((of_end || of_both) && !to_.Valid())) return kNoFormulaValue;
  switch (type) {
    case kTokenSecondsInPeriod:
      return (to_ - from_).TotalSeconds();
    case kTokenMinutesInPeriod:
      return (to_ - from_).TotalMinutes();
    case kTokenHoursInPeriod:
      return (to_ - from_).TotalHours();
    case kTokenDaysInPeriod:
      // A day has 23 hours when summer time begins, and 25 when it ends.
      return std::max((ToDayClock(to_) - ToDayClock(from_)).TotalDays(), (to_ - from_).TotalDays());
    default:
      return of_end ? Field(to_.UTC2LTC(), type - kTokenEndSecond)
                    : Field(from_.UTC2LTC(), type - kTokenBeginSecond);
  }
}

// The code for an operand that a function cannot take. The operand may come of a 1 that stands for
// an undefined name: then the undefined names are the error, those further on included.
int QDPolaca::OutsideDomain(int code, int place) {
  for (size_t i = place; i < translation_.size(); ++i) {
    const QDToken& token = translation_[i];
    double value = 0;
    if (token.GetType() != kTokenName) continue;
    const int found = IsValidFormule(token.GetValue(), value);
    if (found == kUnusableVariable || found == kUndefinedNames) AddUndefined(token);
  }
  return undefined_.empty() ? code : kUndefinedNames;
}

// An operand of a branch that is not chosen. It may lack a value, or give an error with the present
// values. One that can never be computed makes the formula wrong, as it would without the "if".
int QDPolaca::PassOver(int place) {
  const QDToken& token = translation_[place];
  if (token.GetType() == kTokenVariable) {
    QDDriverVariable variable(token.GetValue());
    return IsUsable(variable, token.GetValue()) ? 0 : kUnusableVariable;
  }
  const bool lacked_value = lacks_value_;
  double value = 0;
  const int code = IsValidFormule(token.GetValue(), value);
  lacks_value_ = lacked_value;
  if (code == kUndefinedNames) {
    AddUndefined(token);
    Remember(code);
  }
  return code == kWrongFormula ? code : 0;
}

void QDPolaca::AddUndefined(const QDToken& name) {
  if (std::find(undefined_.begin(), undefined_.end(), name) == undefined_.end()) {
    undefined_.push_back(name);
  }
}

QDPolaca::Answer QDPolaca::AnswerOf(const QDWString& name) const {
  Calls first_call;
  Calls& calls = calls_ ? *calls_ : first_call;
  auto found = calls.answered.find(name);
  if (found == calls.answered.end()) {
    found = calls.answered.emplace(name, Answered(name, calls)).first;
  }
  return found->second;
}

int QDPolaca::IsValidFormule(const QDWString& name, double& value) {
  const Answer answer = AnswerOf(name);
  for (const QDToken& undefined : answer.undefined) AddUndefined(undefined);
  lacks_value_ |= answer.lacks_value;
  value = answer.value;
  return answer.code;
}

QDPolaca::Answer QDPolaca::Answered(const QDWString& name, Calls& calls) const {
  const XmlNode* root = formulas_ ? formulas_->Root() : nullptr;
  const XmlNode* text = root ? root->NodeV(L"formule?name=%s?/text", name.Text()) : nullptr;
  if (!text) return {.code = kUndefinedNames};
  const auto same = [&name](const wchar_t* other) { return name == other; };
  const bool needs_itself = std::any_of(calls.open.begin(), calls.open.end(), same);
  QDEvaluator formula(text->Value());
  formula.SetFlags(flags_);
  if (needs_itself || calls.open.size() == kDeepestFormulas || formula.AnalizeExpression() < 0) {
    return {.code = kWrongFormula};
  }
  formula.SetFormules(formulas_);
  formula.SetRecordData(record_, info_);
  formula.SetPeriod(from_, to_);
  formula.SetTime(time_);
  formula.translation_.calls_ = &calls;
  calls.open.push_back(name);
  Answer answer;
  int type = 0;
  answer.code = formula.Check(answer.value, type);
  answer.range =
      answer.code == 0 ? ValueRange{answer.value, answer.value} : formula.translation_.Range();
  answer.undefined = *formula.GetUndefinedTokens();
  answer.lacks_value = formula.LacksValue();
  calls.open.pop_back();
  return answer;
}

bool QDPolaca::IsUsable(QDDriverVariable& variable, const QDWString& name) const {
  tagSVariableInfo info;
  return variable.Lock() && variable.Info(info) && info.flags & flags_ &&
         (discriminators_ || QDEvaluator::IsPlainVariable(name));
}

int QDPolaca::IsValidVariableDevice(const QDWString& name, double& value) const {
  QDDriverVariable variable(name);
  if (!IsUsable(variable, name)) return kUnusableVariable;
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
    value = MainNumber(*record_, place);
  }
  return value == kNoFormulaValue ? kProvisional : 0;
}
