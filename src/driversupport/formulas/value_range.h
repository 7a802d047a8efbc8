#pragma once

#include <array>
#include <limits>

// Between which numbers a value lies; both are the same when it is known. At first it can be
// anything. A condition lies between 0 and 1.
struct ValueRange {
  double low = -std::numeric_limits<double>::infinity();
  double high = std::numeric_limits<double>::infinity();

  bool IsKnown() const { return low == high; }
};

// What an operation, a QDTokenType, can give while its operands lie in their ranges. Those that it
// does not take play no part.
ValueRange ResultRange(int type, int count, const std::array<ValueRange, 3>& operands);
