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
    {kTokenSecond, L"second", kFunction, 0, kNumbers, 0, true},
    {kTokenMinute, L"minute", kFunction, 0, kNumbers, 0, true},
    {kTokenHour, L"hour", kFunction, 0, kNumbers, 0, true},
    {kTokenDay, L"day", kFunction, 0, kNumbers, 0, true},
    {kTokenMonth, L"month", kFunction, 0, kNumbers, 0, true},
    {kTokenYear, L"year", kFunction, 0, kNumbers, 0, true},
    {kTokenRound, L"round", kFunction, 1, kNumbers, 65},
    {kTokenTrunc, L"trunc", kFunction, 1, kNumbers, 67},
    {kTokenIf, L"if", kFunction, 3, kChoice, 69},
    {kTokenMod, L"mod", kFunction, 2, kNumbers, 72},
    {kTokenMax, L"max", kFunction, 2, kNumbers, 75},
    {kTokenMin, L"min", kFunction, 2, kNumbers, 77},
    {kTokenAbs, L"abs", kFunction, 1, kNumbers, 79},
    {kTokenRand, L"rand", kFunction, 0, kNumbers, 0, true},
    {kTokenSecondsInPeriod, L"secondsinperiod", kFunction, 0, kNumbers, 0, true},
    {kTokenMinutesInPeriod, L"minutesinperiod", kFunction, 0, kNumbers, 0, true},
    {kTokenHoursInPeriod, L"hoursinperiod", kFunction, 0, kNumbers, 0, true},
    {kTokenDaysInPeriod, L"daysinperiod", kFunction, 0, kNumbers, 0, true},
    {kTokenBeginSecond, L"beginsecond", kFunction, 0, kNumbers, 0, true},
    {kTokenBeginMinute, L"beginminute", kFunction, 0, kNumbers, 0, true},
    {kTokenBeginHour, L"beginhour", kFunction, 0, kNumbers, 0, true},
    {kTokenBeginDay, L"beginday", kFunction, 0, kNumbers, 0, true},
    {kTokenBeginMonth, L"beginmonth", kFunction, 0, kNumbers, 0, true},
    {kTokenBeginYear, L"beginyear", kFunction, 0, kNumbers, 0, true},
    {kTokenEndSecond, L"endsecond", kFunction, 0, kNumbers, 0, true},
    {kTokenEndMinute, L"endminute", kFunction, 0, kNumbers, 0, true},
    {kTokenEndHour, L"endhour", kFunction, 0, kNumbers, 0, true},
    {kTokenEndDay, L"endday", kFunction, 0, kNumbers, 0, true},
    {kTokenEndMonth, L"endmonth", kFunction, 0, kNumbers, 0, true},
    {kTokenEndYear, L"endyear", kFunction, 0, kNumbers, 0, true},
    {kTokenDayOfWeek, L"dayofweek", kFunction, 0, kNumbers, 0, true},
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
