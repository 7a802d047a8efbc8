#include "driversupport/formulas/token_producer.h"

#include "driversupport/formulas/operations.h"
#include "platform/system/text/text.h"

namespace {

// What is written with signs. Of two that begin alike the longer one comes first.
struct Sign {
  std::wstring_view text;
  int type;
};
constexpr Sign kSigns[] = {
    {L"!=", kTokenNotEqual},
    {L"!", kTokenNot},
    {L"&&", kTokenAnd},
    {L"&", kTokenInvalid},
    {L"==", kTokenEqual},
    {L"=", kTokenInvalid},
    {L"||", kTokenOr},
    {L"|", kTokenInvalid},
    {L"<=", kTokenLessEqual},
    {L"<", kTokenLess},
    {L">=", kTokenGreaterEqual},
    {L">", kTokenGreater},
    {L"++", kTokenAddAdd},
    {L"+-", kTokenAddSubtract},
    {L"+", kTokenAdd},
    {L"-+", kTokenSubtractAdd},
    {L"--", kTokenSubtractSubtract},
    {L"-", kTokenSubtract},
    {L"*", kTokenMultiply},
    {L"/", kTokenDivide},
    {L"^", kTokenPower},
    {L"(", kTokenOpen},
    {L")", kTokenClose},
    {L",", kTokenComma},
};

}  // namespace

void QDTokenProducer::Set(const wchar_t* text) {
  text_ = text;
  InitFunctions();
}

void QDTokenProducer::Clear() {
  text_.Empty();
  functions_.clear();
  Reset();
}

void QDTokenProducer::InitFunctions() {
  functions_.clear();
  for (const FormulaOperation& function : FormulaFunctions()) {
    AddFunction(function.name, function.type);
  }
}

void QDTokenProducer::GetFunction(int index, QDWString& name) const {
  if (index >= 0 && index < NumberOfFunctions()) name = functions_[index].name.data();
}

int QDTokenProducer::GetFunctionId(int index) const {
  return index >= 0 && index < NumberOfFunctions() ? functions_[index].id : kTokenInvalid;
}

void QDTokenProducer::GetToken(QDToken& token) {
  token.Set(L"", position_, kTokenEnd, kNoOperand);
  while (At(position_) == ' ') ++position_;
  if (position_ >= text_.GetLength()) return;

  const wchar_t first = At(position_);
  if (first == '[') return GetVariableDevice(token);
  if (IsDigitUnit(first) || first == '.') return GetConstant(token);
  if (IsLetterUnit(first)) return GetVarOrFunction(token);
  const std::wstring_view rest = text_.View().substr(position_);
  for (const Sign& sign : kSigns) {
    if (!rest.starts_with(sign.text)) continue;
    token.Set(sign.type == kTokenInvalid ? L"" : sign.text.data(), position_, sign.type,
              kNoOperand);
    position_ += static_cast<int>(sign.text.size());
    return;
  }
  token.Set(L"", position_, kTokenInvalid, kNoOperand);
}

void QDTokenProducer::GetVariableDevice(QDToken& token) {
  const int bracket = position_++;
  const int end = ClosingBracket();
  if (end > position_) {
    token.Set(text_.Mid(position_, end - position_), position_, kTokenVariable, kNumericOperand);
  } else {
    token.Set(L"", bracket, kTokenInvalid, kNoOperand);
  }
  position_ = end < 0 ? text_.GetLength() : end + 1;
}

// The one that closes the bracket before the current position, or -1. Names may have brackets of
// their own; of one whose brackets don't pair, as older names may be, the first one ends it.
int QDTokenProducer::ClosingBracket() const {
  int open = 1;
  for (int i = position_; i < text_.GetLength(); ++i) {
    if (At(i) == '[') ++open;
    if (At(i) == ']' && --open == 0) return i;
  }
  return text_.Find(L']', position_);
}

void QDTokenProducer::GetVarOrFunction(QDToken& token) {
  const int start = position_;
  const auto in_name = [](wchar_t unit) {
    return IsLetterUnit(unit) || IsDigitUnit(unit) || unit == '_';
  };
  while (in_name(At(position_))) ++position_;
  QDWString name = TextFrom(start);
  for (const Function& function : functions_) {
    if (function.name != name.View()) continue;
    return token.Set(std::move(name), start, function.id, kNoOperand);
  }
  token.Set(std::move(name), start, kTokenName, kNumericOperand);
}

// Digits, a point among them or at either end, and an exponent.
void QDTokenProducer::GetConstant(QDToken& token) {
  const int start = position_;
  const auto digits = [this] {
    const int first = position_;
    while (IsDigitUnit(At(position_))) ++position_;
    return position_ - first;
  };
  int count = digits();
  if (At(position_) == '.') {
    ++position_;
    count += digits();
  }
  bool sound = count > 0;
  if (sound && (At(position_) == 'e' || At(position_) == 'E')) {
    ++position_;
    if (At(position_) == '+' || At(position_) == '-') ++position_;
    sound = digits() > 0;
  }
  if (!sound) return token.Set(L"", start, kTokenInvalid, kNoOperand);
  const UserDecimalSign point(L'.');
  token.Set(ReadDouble(TextFrom(start)), start, kTokenNumber, kNumericOperand);
}
