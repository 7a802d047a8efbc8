#include "driversupport/formulas/evaluator.h"

#include "driversupport/formulas/operations.h"

namespace {

// Parentheses and signs may stand so deep in each other.
constexpr int kDeepest = 500;

bool IsBetweenTerms(int type) {
  return type == kTokenAdd || type == kTokenSubtract || (type >= kTokenLess && type <= kTokenOr);
}
bool IsBetweenFactors(int type) {
  return type == kTokenMultiply || type == kTokenDivide || type == kTokenPower;
}

}  // namespace

void QDEvaluator::Clear() {
  lexer_.Clear();
  token_.Clear();
  translation_.Clear();
}

void QDEvaluator::EnableDiscriminators(bool enable) {
  discriminators_ = enable;
  translation_.EnableDiscriminators(enable);
}

// A name with a filter has a colon.
bool QDEvaluator::IsPlainVariable(const QDWString& name) {
  return name.Find(L':') < 0 && name.Find(L'.') >= 0;
}

// The grammar
//
// Each function begins at the current token and ends at the first one that it doesn't take. An
// error leaves an invalid token there, which nothing takes.

int QDEvaluator::AnalizeExpression() {
  lexer_.Reset();
  translation_.Restart();
  depth_ = 0;
  AnalizeOperations();
  return token_.GetType() == kTokenEnd ? translation_.GetType() : -1;
}

// What stands between parentheses, commas or the ends of the text. The sign that ends it is passed
// on to the translation.
void QDEvaluator::AnalizeOperations() {
  Read();
  switch (token_.GetType()) {
    case kTokenAdd:
      Read();
      break;
    case kTokenSubtract:
      Negate();
      break;
    case kTokenNot:
      Next();
      break;
  }
  AnalizeTerm();
  while (IsBetweenTerms(token_.GetType())) {
    Next();
    AnalizeTerm();
  }
  if (token_.GetValueType() == kNoOperand) translation_.AddToken(token_);
}

void QDEvaluator::AnalizeTerm() {
  AnalizeFactor();
  while (IsBetweenFactors(token_.GetType())) {
    Next();
    AnalizeFactor();
  }
}

void QDEvaluator::AnalizeFactor() {
  if (depth_ == kDeepest) return Fail();
  ++depth_;
  switch (token_.GetType()) {
    case kTokenNumber:
    case kTokenName:
      Next();
      break;
    case kTokenVariable:
      discriminators_ || IsPlainVariable(token_.GetValue()) ? Next() : Fail();
      break;
    case kTokenSubtract:
      Negate();
      token_.GetType() == kTokenSubtract ? Fail() : AnalizeTerm();
      break;
    case kTokenOpen:
      AnalizeArguments(1);
      break;
    default:
      AnalizeFunction();
  }
  --depth_;
}

void QDEvaluator::AnalizeFunction() {
  const FormulaOperation& function = OperationOf(token_.GetType());
  if (function.priority != kFunctionPriority) return Fail();
  Next();
  if (function.operands > 0) return AnalizeArguments(function.operands);
  // Without arguments the parentheses may be left out.
  if (token_.GetType() != kTokenOpen) return;
  Read();
  token_.GetType() == kTokenClose ? Read() : Fail();
}

void QDEvaluator::AnalizeArguments(int count) {
  if (token_.GetType() != kTokenOpen) return Fail();
  translation_.AddToken(token_);
  for (int i = 1; i <= count; ++i) {
    AnalizeOperations();
    if (token_.GetType() != (i < count ? kTokenComma : kTokenClose)) return Fail();
  }
  Read();
}

void QDEvaluator::Next() {
  translation_.AddToken(token_);
  Read();
}

void QDEvaluator::Negate() {
  token_.Set(token_.GetValue(), token_.GetPosition(), kTokenNegate, kNoOperand);
  Next();
}

void QDEvaluator::Fail() { token_.Set(L"", token_.GetPosition(), kTokenInvalid, kNoOperand); }
