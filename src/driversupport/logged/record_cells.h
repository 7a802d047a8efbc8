#pragma once

#include <bit>
#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <vector>

#include "support/value.h"

// The values of a group of records, packed by columns: a number takes 8 bytes, and a stretch of a
// column without values none. Indices are not checked.
class RecordCells {
 public:
  static constexpr uint32_t kStretch = 1024;  // rows that lie together

  explicit RecordCells(unsigned columns) : columns_(columns) {}

  bool IsValid(uint32_t row, unsigned column) const { return Bits(row, column) != kNothing; }
  // 0 when there is no number.
  double Number(uint32_t row, unsigned column) const {
    const uint64_t bits = Bits(row, column);
    if (bits == kNothing) return 0;
    return IsOther(bits) ? others_[static_cast<uint32_t>(bits)].Numeric()
                         : std::bit_cast<double>(bits);
  }
  // The number 0 when there is nothing.
  void Get(uint32_t row, unsigned column, QDValue& value) const;
  // Whether the cell holds something else than a number.
  const QDValue* Other(uint32_t row, unsigned column) const {
    const uint64_t bits = Bits(row, column);
    return IsOther(bits) ? &others_[static_cast<uint32_t>(bits)] : nullptr;
  }
  // The numbers of a column's rows, which follow each other within a stretch, where they lie: NaN
  // where there is nothing, and fewer if the last rows have nothing. Null when one of the rows
  // holds a value that is no number.
  std::optional<std::span<const double>> Numbers(uint32_t first_row, uint32_t rows,
                                                 unsigned column) const;

  void Clear(uint32_t row, unsigned column) {
    if (IsValid(row, column)) Cell(row, column) = std::bit_cast<double>(kNothing);
  }
  void Set(uint32_t row, unsigned column, double value);
  void Set(uint32_t row, unsigned column, const QDValue& value);

 private:
  // Two kinds of NaN that no number has here: nothing, and the place of another value in others_.
  static constexpr uint64_t kNothing = 0xFFFF'0000'0000'0000;
  static constexpr uint64_t kOther = 0xFFFE'0000'0000'0000;
  static bool IsOther(uint64_t bits) { return bits >> 32 == kOther >> 32; }

  uint64_t Bits(uint32_t row, unsigned column) const {
    const size_t stretch = size_t{row / kStretch} * columns_ + column;
    if (stretch >= stretches_.size()) return kNothing;
    const std::vector<double>& cells = stretches_[stretch];
    return row % kStretch < cells.size() ? std::bit_cast<uint64_t>(cells[row % kStretch])
                                         : kNothing;
  }
  double& Cell(uint32_t row, unsigned column);

  const unsigned columns_;
  std::vector<std::vector<double>> stretches_;  // a column's rows, one column after the other
  std::deque<QDValue> others_;
};
