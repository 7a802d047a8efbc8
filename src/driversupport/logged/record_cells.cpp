#include "driversupport/logged/record_cells.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

void RecordCells::Get(uint32_t row, unsigned column, QDValue& value) const {
  if (const QDValue* other = Other(row, column)) {
    value = *other;
  } else {
    value.SetNumeric(Number(row, column));
  }
}

bool RecordCells::GetNumbers(uint32_t first_row, unsigned column, std::span<double> numbers) const {
  for (size_t row = first_row; !numbers.empty();) {
    const size_t stretch = row / kStretch * columns_ + column, begin = row % kStretch;
    const std::span<double> piece = numbers.first(std::min(numbers.size(), kStretch - begin));
    std::span<const uint64_t> cells;
    if (stretch < stretches_.size() && begin < stretches_[stretch].size()) {
      cells = std::span(stretches_[stretch]).subspan(begin);
      cells = cells.first(std::min(cells.size(), piece.size()));
      if (!others_.empty() && std::ranges::any_of(cells, IsOther)) return false;
      std::memcpy(piece.data(), cells.data(), cells.size_bytes());
    }
    std::ranges::fill(piece.subspan(cells.size()), std::bit_cast<double>(kNothing));
    row += piece.size();
    numbers = numbers.subspan(piece.size());
  }
  return true;
}

uint64_t& RecordCells::Cell(uint32_t row, unsigned column) {
  const size_t stretch = size_t{row / kStretch} * columns_ + column;
  if (stretch >= stretches_.size()) stretches_.resize((row / kStretch + 1) * size_t{columns_});
  std::vector<uint64_t>& cells = stretches_[stretch];
  const size_t place = row % kStretch;
  if (place >= cells.size()) {
    // Small sets stay small; from the second stretch on there are many records.
    cells.resize(row < kStretch ? std::bit_ceil(place + 1) : kStretch, kNothing);
  }
  return cells[place];
}

void RecordCells::Set(uint32_t row, unsigned column, double value) {
  // Files may hold any NaN, also one that means something here.
  const double number = std::isnan(value) ? std::numeric_limits<double>::quiet_NaN() : value;
  Cell(row, column) = std::bit_cast<uint64_t>(number);
}

void RecordCells::Set(uint32_t row, unsigned column, const QDValue& value) {
  if (value.IsNumeric()) {
    Set(row, column, value.Numeric());
    return;
  }
  uint64_t& cell = Cell(row, column);
  if (IsOther(cell)) {
    others_[static_cast<uint32_t>(cell)] = value;
  } else {
    others_.push_back(value);
    cell = kOther | (others_.size() - 1);
  }
}
