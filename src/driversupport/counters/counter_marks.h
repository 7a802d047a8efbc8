#pragma once

#include <algorithm>

#include "driversupport/counters/counter_sources.h"
#include "driversupport/history/std_file.h"
#include "driversupport/history/virtual_file.h"

// The mark that a record gives to a counter which begins anew with it.

// Its column in files of columns, and its bit there.
constexpr uint16_t MarkColumnOf(int code) {
  return static_cast<uint16_t>(kStdCountersAnew + code / 32);
}
constexpr uint32_t MarkBitOf(int code) { return uint32_t{1} << code % 32; }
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

// Gives it to the record that was begun.
inline void Mark(QDStdFile& file, int code) {
  const int column = file.StdCode2VarIndex(MarkColumnOf(code));
  file.SetValue(column, static_cast<uint32_t>(file.VarValue(column)) | MarkBitOf(code));
}
inline void Mark(QDVirtualFile& file, int code) { file.SetValue(MarkCodeOf(code), 1); }

// Gives the open file the columns for the marks of these counters, the first one in a record of
// that date; false when it cannot be written anew.
bool MakeRoomForMarks(QDStdFile& file, const wchar_t* path, const std::vector<int>& codes,
                      const QDDateTime& date);
// These files take any codes.
inline bool MakeRoomForMarks(QDVirtualFile&, const wchar_t*, const std::vector<int>&,
                             const QDDateTime&) {
  return true;
}

// Which counters begin anew with a record of that date in the file, when its readings are of these
// sources.
template <typename File>
std::vector<int> BeginningAnew(const CounterSources& noted, const CounterSources::ByCode& sources,
                               const QDDateTime& date, File& file) {
  std::vector<int> codes = noted.BeginningAnew(sources);
  QDDateTime last;
  if (!noted.MayLack(date)) {
    // The clock was ahead when the sources were last noted: the records whose marks tell that a
    // counter began anew lie behind this one.
    for (int i = file.NRecords(); file.GoRecord(--i) && file.RecordDate(last) && last > date;) {
      for (const auto& [code, source] : sources) {
        if (IsMarked(file, code) && std::ranges::count(codes, code) == 0) codes.push_back(code);
      }
    }
    return codes;
  }
  if (codes.empty() || !file.GoRecord(file.NRecords() - 1) || !file.RecordDate(last)) return codes;
  // The program was ended before it noted that they have begun anew already.
  if (noted.MayLack(last)) std::erase_if(codes, [&](int code) { return IsMarked(file, code); });
  return codes;
}

// Marks the records that an instrument has kept itself, on their way into monthly files. All of one
// object are of the same instrument and scale.
class KeptRecordMarks {
 public:
  // Without counters, there is nothing to mark.
  KeptRecordMarks() = default;
  // What is noted outlives it; the readings of the records are of these sources.
  KeptRecordMarks(CounterSources& noted, CounterSources::ByCode sources)
      : noted_(&noted), sources_(std::move(sources)) {}

  // After a month's file was opened for records of that date and later ones.
  bool MakeRoom(QDStdFile& file, const wchar_t* path, const QDDateTime& date) const;
  // Before a record of that date is begun in the file.
  void Look(QDStdFile& file, const QDDateTime& date);
  // Stores that record, once it is filled.
  bool Store(QDStdFile& file);

 private:
  CounterSources* noted_ = nullptr;
  CounterSources::ByCode sources_;  // those of which no record has told yet what they are of
  // Of the present record.
  QDDateTime date_;
  CounterSources::ByCode told_;
  std::vector<int> anew_;
};
