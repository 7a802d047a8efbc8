#pragma once

#include <algorithm>

#include "driversupport/counter_sources.h"
#include "driversupport/devices/common/counter_history.h"
#include "driversupport/history/std_file.h"
#include "driversupport/history/virtual_file.h"

// The mark that a record gives to a counter which begins anew with it.

// Its column in files of columns, and its bit there.
constexpr uint16_t MarkColumnOf(int code) {
  return static_cast<uint16_t>(kStdCountersAnew + code / 32);
}
constexpr uint32_t MarkBitOf(int code) { return uint32_t{1} << code % 32; }
// One column for all of them, in files of earlier releases: a bit a counter, in the model's order.
constexpr uint16_t kStdSetCounters = 4091;
// The code that it has beside the counter's in files of codes.
constexpr uint32_t MarkCodeOf(int code) { return static_cast<uint32_t>(code) ^ 0x80000000; }

// Whether the current record has it.
inline bool IsMarked(const QDStdFile& file, int code) {
  const std::optional<double> bits = file.Number(file.StdCode2VarIndex(MarkColumnOf(code)));
  return bits && (static_cast<uint32_t>(*bits) & MarkBitOf(code)) != 0;
}
inline bool IsMarked(const QDVirtualFile& file, int code) {
  return file.VarValue(MarkCodeOf(code)) != QDVirtualFile::kNoValue;
}

// Gives a number where the file's current record has it; empty where no record does.
inline RecordColumn MarksOf(const QDStdFile& file, int code) {
  const int column = file.StdCode2VarIndex(MarkColumnOf(code));
  if (column < 0) return {};
  return [&file, code] { return IsMarked(file, code) ? std::optional(1.0) : std::nullopt; };
}
inline RecordColumn MarksOf(const QDVirtualFile& file, int code) {
  return [&file, code] { return IsMarked(file, code) ? std::optional(1.0) : std::nullopt; };
}

// Gives it to the record that was begun.
inline void Mark(QDStdFile& file, int code) {
  const int column = file.StdCode2VarIndex(MarkColumnOf(code));
  file.SetValue(column, static_cast<uint32_t>(file.VarValue(column)) | MarkBitOf(code));
}
inline void Mark(QDVirtualFile& file, int code) { file.SetValue(MarkCodeOf(code), 1); }

// Which counters begin anew with a record of that date in the file, when it has these readings.
template <typename File>
std::vector<int> BeginningAnew(const CounterSources& sources,
                               const CounterSources::Readings& readings, const QDDateTime& date,
                               File& file) {
  std::vector<int> codes = sources.BeginningAnew(readings);
  QDDateTime last;
  if (!sources.MayLack(date)) {
    // The clock was ahead when the latest were noted: the records that tell it lie behind this one.
    for (int i = file.NRecords(); file.GoRecord(--i) && file.RecordDate(last) && last > date;) {
      for (const auto& [code, source] : readings) {
        if (IsMarked(file, code) && std::ranges::count(codes, code) == 0) codes.push_back(code);
      }
    }
    return codes;
  }
  if (codes.empty() || !file.GoRecord(file.NRecords() - 1) || !file.RecordDate(last)) return codes;
  // The program was ended before it noted that they have begun anew already.
  if (sources.MayLack(last)) std::erase_if(codes, [&](int code) { return IsMarked(file, code); });
  return codes;
}
