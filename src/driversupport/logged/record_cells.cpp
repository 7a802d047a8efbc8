#include "driversupport/logged/record_cells.h"

#include <algorithm>
#include <cmath>
#include <limits>

void RecordCells::Get(uint32_t row, unsigned column, QDValue& value) const {
  if (const QDValue* other = Other(row, column)) {
    value = *other;
  } else {
    value.SetNumeric(Number(row, column));
  }
}

std::optional<std::span<const double>> RecordCells::Numbers(uint32_t first_row, uint32_t rows,
                                                            unsigned column) const {
  const size_t stretch = size_t{first_row / kStretch} * columns_ + column;
  if (stretch >= stretches_.size()) return std::span<const double>();
  std::span<const double> numbers = stretches_[stretch];
  numbers = numbers.subspan(std::min<size_t>(first_row % kStretch, numbers.size()));
  numbers = numbers.first(std::min<size_t>(rows, numbers.size()));
  const auto is_other = [](double cell) { return IsOther(std::bit_cast<uint64_t>(cell)); };
  if (!others_.empty() && std::ranges::any_of(numbers, is_other)) return std::nullopt;
  return numbers;
}

double& RecordCells::Cell(uint32_t row, unsigned column) {
  const size_t stretch = size_t{row / kStretch} * columns_ + column;
  if (stretch >= stretches_.size()) stretches_.resize((row / kStretch + 1) * size_t{columns_});
  std::vector<double>& cells = stretches_[stretch];
  const size_t place = row % kStretch;
  if (place >= cells.size()) {
    // Small sets stay small; from the second stretch on there are many records.
    cells.resize(row < kStretch ? std::bit_ceil(place + 1) : kStretch,
                 std::bit_cast<double>(kNothing));
  }
  return cells[place];
}

void RecordCells::Set(uint32_t row, unsigned column, double value) {
  // Files may hold any NaN, also one that means something here.
  Cell(row, column) = std::isnan(value) ? std::numeric_limits<double>::quiet_NaN() : value;
}

void RecordCells::Set(uint32_t row, unsigned column, const QDValue& value) {
  if (value.IsNumeric()) {
    Set(row, column, value.Numeric());
    return;
  }
  double& cell = Cell(row, column);
  if (const auto bits = std::bit_cast<uint64_t>(cell); IsOther(bits)) {
    others_[static_cast<uint32_t>(bits)] = value;
  } else {
    others_.push_back(value);
    cell = std::bit_cast<double>(kOther | (others_.size() - 1));
  }
}
