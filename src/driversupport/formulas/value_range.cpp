#include "driversupport/formulas/value_range.h"

#include <algorithm>
#include <cmath>

#include "driversupport/formulas/arithmetic.h"
#include "driversupport/formulas/token.h"

namespace {

ValueRange Condition(bool always, bool ever) { return {always ? 1.0 : 0.0, ever ? 1.0 : 0.0}; }

// Whether the operation's result is at its extremes where the operands are at theirs.
bool IsStraight(int type, const ValueRange& last) {
  return type == kTokenAdd || type == kTokenSubtract || type == kTokenMultiply ||
         type == kTokenNegate || (type == kTokenDivide && last.IsKnown());
}

ValueRange Computed(int type, int count, const std::array<ValueRange, 3>& operands) {
  const bool all_known = std::all_of(operands.begin(), operands.begin() + count,
                                     [](const ValueRange& operand) { return operand.IsKnown(); });
  if (!all_known && !IsStraight(type, operands[1])) return {};
  ValueRange result;
  std::swap(result.low, result.high);
  for (int corner = 0; corner < 1 << count; ++corner) {
    double numbers[3] = {};
    for (int i = 0; i < count; ++i) {
      numbers[i] = corner >> i & 1 ? operands[i].high : operands[i].low;
    }
    if (CalculateOperation(type, numbers) != 0 || std::isnan(numbers[0])) return {};
    result = {std::min(result.low, numbers[0]), std::max(result.high, numbers[0])};
  }
  return result;
}

}  // namespace

ValueRange ResultRange(int type, int count, const std::array<ValueRange, 3>& operands) {
  const auto& [a, b, c] = operands;
  switch (type) {
    case kTokenAnd:
    case kTokenMin:
      return {std::min(a.low, b.low), std::min(a.high, b.high)};
    case kTokenOr:
    case kTokenMax:
      return {std::max(a.low, b.low), std::max(a.high, b.high)};
    case kTokenNot:
      return {1 - a.high, 1 - a.low};
    case kTokenLess:
      return Condition(a.high < b.low, a.low < b.high);
    case kTokenGreater:
      return Condition(a.low > b.high, a.high > b.low);
    case kTokenLessEqual:
      return Condition(a.high <= b.low, a.low <= b.high);
    case kTokenGreaterEqual:
      return Condition(a.low >= b.high, a.high >= b.low);
    case kTokenEqual:
      return Condition(a.high <= b.low && a.low >= b.high, a.low <= b.high && a.high >= b.low);
    case kTokenNotEqual:
      return ResultRange(kTokenNot, 1, {ResultRange(kTokenEqual, 2, operands)});
    case kTokenIf:
      if (a.IsKnown()) return a.low == 1 ? b : c;
      return {std::min(b.low, c.low), std::max(b.high, c.high)};
    default:
      return Computed(type, count, operands);
  }
}
