#include "driversupport/formulas/operations.h"

#include <array>

namespace {

using enum FormulaOperands;

constexpr int8_t kFunction = kFunctionPriority;

constexpr FormulaOperation kFunctions[] = {
    {kTokenSqrt, L"sqrt", kFunction, 1, kNumbers, 15},
    {kTokenLog, L"log", kFunction, 1, kNumbers, 18},
    {kTokenExp, L"exp", kFunction, 1, kNumbers, 21},
    {kTokenSin, L"sin", kFunction, 1, kNumbers, 23},
    {kTokenCos, L"cos", kFunction, 1, kNumbers, 25},
    {kTokenTan, L"tan", kFunction, 1, kNumbers, 27},
    {kTokenAsin, L"asin", kFunction, 1, kNumbers, 29},
    {kTokenAcos, L"acos", kFunction, 1, kNumbers, 32},
    {kTokenAtan, L"atan", kFunction, 1, kNumbers, 35},
    {kTokenAtan2, L"atan2", kFunction, 2, kNumbers, 63},
    {kTokenLog10, L"log10", kFunction, 1, kNumbers, 37},
    {kTokenPi, L"pi", kFunction},
    {kTokenE, L"e", kFunction},
    {kTokenSecond, L"second", kFunction},
    {kTokenMinute, L"minute", kFunction},
    {kTokenHour, L"hour", kFunction},
    {kTokenDay, L"day", kFunction},
    {kTokenMonth, L"month", kFunction},
    {kTokenYear, L"year", kFunction},
    {kTokenRound, L"round", kFunction, 1, kNumbers, 65},
    {kTokenTrunc, L"trunc", kFunction, 1, kNumbers, 67},
    {kTokenIf, L"if", kFunction, 3, kChoice, 69},
    {kTokenMod, L"mod", kFunction, 2, kNumbers, 72},
    {kTokenMax, L"max", kFunction, 2, kNumbers, 75},
    {kTokenMin, L"min", kFunction, 2, kNumbers, 77},
    {kTokenAbs, L"abs", kFunction, 1, kNumbers, 79},
    {kTokenRand, L"rand", kFunction},
    {kTokenSecondsInPeriod, L"secondsinperiod", kFunction},
    {kTokenMinutesInPeriod, L"minutesinperiod", kFunction},
    {kTokenHoursInPeriod, L"hoursinperiod", kFunction},
    {kTokenDaysInPeriod, L"daysinperiod", kFunction},
    {kTokenBeginSecond, L"beginsecond", kFunction},
    {kTokenBeginMinute, L"beginminute", kFunction},
    {kTokenBeginHour, L"beginhour", kFunction},
    {kTokenBeginDay, L"beginday", kFunction},
    {kTokenBeginMonth, L"beginmonth", kFunction},
    {kTokenBeginYear, L"beginyear", kFunction},
    {kTokenEndSecond, L"endsecond", kFunction},
    {kTokenEndMinute, L"endminute", kFunction},
    {kTokenEndHour, L"endhour", kFunction},
    {kTokenEndDay, L"endday", kFunction},
    {kTokenEndMonth, L"endmonth", kFunction},
    {kTokenEndYear, L"endyear", kFunction},
    {kTokenDayOfWeek, L"dayofweek", kFunction},
};

constexpr FormulaOperation kOperators[] = {
    {kTokenNegate, L"-", kPrefixPriority, 1, kNumbers, 13},
    {kTokenNot, L"!", kPrefixPriority, 1, kConditions, 44},
    {kTokenPower, L"^", 6, 2, kNumbers, 11},
    {kTokenMultiply, L"*", 5, 2, kNumbers, 6},
    {kTokenDivide, L"/", 5, 2, kNumbers, 8},
    {kTokenAdd, L"+", 4, 2, kNumbers, 2},
    {kTokenSubtract, L"-", 4, 2, kNumbers, 4},
    {kTokenLess, L"<", 3, 2, kNumbers, 46},
    {kTokenGreater, L">", 3, 2, kNumbers, 48},
    {kTokenLessEqual, L"<=", 3, 2, kNumbers, 50},
    {kTokenGreaterEqual, L">=", 3, 2, kNumbers, 52},
    {kTokenEqual, L"==", 3, 2, kAlike, 54},
    {kTokenNotEqual, L"!=", 3, 2, kAlike, 56},
    {kTokenAnd, L"&&", 2, 2, kConditions, 58},
    {kTokenOr, L"||", 2, 2, kConditions, 60},
};

constexpr int kTypes = kTokenDayOfWeek + 1;

constexpr std::array<FormulaOperation, kTypes> ByType() {
  std::array<FormulaOperation, kTypes> rows;
  for (const FormulaOperation& row : kFunctions) rows[row.type] = row;
  for (const FormulaOperation& row : kOperators) rows[row.type] = row;
  return rows;
}
constexpr std::array<FormulaOperation, kTypes> kByType = ByType();

}  // namespace

const FormulaOperation& OperationOf(int type) {
  return kByType[type >= 0 && type < kTypes ? type : kTokenEnd];
}

std::span<const FormulaOperation> FormulaFunctions() { return kFunctions; }
