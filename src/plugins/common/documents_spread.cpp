#include "plugins/common/documents_spread.h"

using namespace screen;

Vertical Spread(std::span<const Piece> lines, int height, int shares) {
  const int gaps = static_cast<int>(lines.size()) + 1;
  const int between = shares / gaps, rest = shares % gaps;
  Vertical column;
  column.AddRemainder(rest / 2);
  for (const Piece& line : lines) column.Add({between, {height, line}});
  column.Add({between}).AddRemainder(rest - rest / 2);
  return column;
}

Horizontal Beside(Piece left, int share, Piece right) {
  return {kGap, {share, std::move(left)}, kGap, {100 - share, std::move(right)}, kGap};
}
