#pragma once

#include <limits>

#include "tools/string.h"

// What a token is. Users of formulas know some of these numbers.
enum QDTokenType : int {
  kTokenInvalid = -2,
  kTokenNone = -1,
  kTokenEnd = 0,  // of the text
  kTokenNumber = 1,
  kTokenName = 2,  // of another formula
  kTokenAdd = 3,
  kTokenSubtract = 4,
  kTokenMultiply = 5,
  kTokenDivide = 6,
  kTokenPower = 7,
  kTokenNegate = 8,
  kTokenOpen = 9,
  kTokenClose = 10,
  kTokenVariable = 21,  // of a device
  kTokenLess = 22,
  kTokenGreater = 23,
  kTokenLessEqual = 24,
  kTokenGreaterEqual = 25,
  kTokenEqual = 26,
  kTokenNotEqual = 27,
  kTokenAnd = 28,
  kTokenOr = 29,
  kTokenNot = 30,
  kTokenComma = 32,
  kTokenAddAdd = 33,  // two signs in a row: no formula has them
  kTokenAddSubtract = 34,
  kTokenSubtractAdd = 35,
  kTokenSubtractSubtract = 36,

  // Functions.
  kTokenSqrt = 11,
  kTokenLog = 12,
  kTokenExp = 13,
  kTokenSin = 14,
  kTokenCos = 15,
  kTokenTan = 16,
  kTokenAsin = 17,
  kTokenAcos = 18,
  kTokenAtan = 19,
  kTokenLog10 = 20,
  kTokenAtan2 = 31,
  kTokenPi = 37,
  kTokenE = 38,
  kTokenSecond = 39,
  kTokenMinute = 40,
  kTokenHour = 41,
  kTokenDay = 42,
  kTokenMonth = 43,
  kTokenYear = 44,
  kTokenRound = 45,
  kTokenTrunc = 46,
  kTokenIf = 47,
  kTokenMod = 48,
  kTokenMax = 49,
  kTokenMin = 50,
  kTokenAbs = 51,
  kTokenRand = 52,
  kTokenSecondsInPeriod = 53,
  kTokenMinutesInPeriod = 54,
  kTokenHoursInPeriod = 55,
  kTokenDaysInPeriod = 56,
  kTokenBeginSecond = 57,
  kTokenBeginMinute = 58,
  kTokenBeginHour = 59,
  kTokenBeginDay = 60,
  kTokenBeginMonth = 61,
  kTokenBeginYear = 62,
  kTokenEndSecond = 63,
  kTokenEndMinute = 64,
  kTokenEndHour = 65,
  kTokenEndDay = 66,
  kTokenEndMonth = 67,
  kTokenEndYear = 68,
  kTokenDayOfWeek = 69,
};

// What the value of an operand is.
enum QDTokenValueType : int { kNoOperand = -1, kNumericOperand = 0, kBooleanOperand = 1 };

// Stands wherever a formula has no value.
constexpr double kNoFormulaValue = std::numeric_limits<double>::min();

// A word of a formula.
class QDToken {
 public:
  void Clear() { *this = QDToken(); }
  void Set(QDWString text, int position, int type, int value_type) {
    Set(kNoFormulaValue, position, type, value_type);
    text_ = std::move(text);
  }
  void Set(double value, int position, int type, int value_type) {
    text_.Empty();
    value_ = value;
    type_ = type;
    position_ = position;
    value_type_ = value_type;
  }

  // As written, a variable without its brackets. Numbers have none.
  const QDWString& GetValue() const { return text_; }
  double GetDoubleValue() const { return value_; }
  int GetType() const { return type_; }
  // Where it begins in the formula; a variable behind its bracket.
  int GetPosition() const { return position_; }
  int GetValueType() const { return value_type_; }

  // The position takes no part.
  bool operator==(const QDToken& other) const {
    return type_ == other.type_ && text_ == other.text_ && value_ == other.value_ &&
           value_type_ == other.value_type_;
  }

 private:
  QDWString text_;
  double value_ = kNoFormulaValue;
  int type_ = kTokenNone;
  int position_ = 0;
  int value_type_ = kNoOperand;
};
