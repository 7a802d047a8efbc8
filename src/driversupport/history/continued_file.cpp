#include "driversupport/history/continued_file.h"

#include <cmath>
#include <set>

#include "driversupport/value_equality.h"
#include "platform/system/storage/files.h"
#include "tools/log_file.h"

namespace {

bool IsNumber(uint16_t word) { return (word & kStdTypeMask) <= kStdThousandths; }

uint16_t CodeOf(const StdRecordVariable& column) { return column.word & kStdCodeMask; }

// The column with the same values as one of that word, or -1. The codes of texts and waveforms
// include their size.
int Find(const StdLayout& layout, uint16_t word) {
  if (IsNumber(word)) return layout.RecordIndex(word & kStdCodeMask);
  const auto& columns = layout.Record();
  const auto found = std::ranges::find(columns, word, &StdRecordVariable::word);
  return found == columns.end() ? -1 : static_cast<int>(found - columns.begin());
}

bool MeansTheSame(uint16_t word, const StdLayout& a, const StdLayout& b) {
  return std::ranges::all_of(StdMeaningOf(word, a), [&](uint16_t header) {
    return a.HeaderNumber(header, 0) == b.HeaderNumber(header, 0);
  });
}

// Whether every value of `from` keeps its meaning in `to`; with `waveforms_alone`, every waveform.
bool KeepsAll(const StdLayout& from, const StdLayout& to, bool waveforms_alone = false) {
  return std::ranges::all_of(from.Record(), [&](const StdRecordVariable& column) {
    return (waveforms_alone && (column.word & kStdTypeMask) != kStdSamples) ||
           MeansTheSame(column.word, from, to);
  });
}

// Records without events or extra blocks. Those need the whole header as it was.
bool HasPlainRecords(const StdLayout& layout) {
  return layout.RecordIndex(kStdDate) >= 0 && layout.RecordIndex(kStdEvent) < 0 &&
         layout.HeaderNumber(kStdExtraKind, 0) == 0;
}

double Exponent(const StdLayout& layout, uint16_t header) {
  return layout.HeaderNumber(header, UsualStdExponent(header));
}

class Merger {
 public:
  // `later`: the records to come are later than those of the month.
  Merger(const StdLayout& month, const StdLayout& wanted, bool later)
      : month_(month), wanted_(wanted), later_(later) {}

  StdFileTemplate Merge() const {
    StdFileTemplate merged(month_.Tag(), month_.FormatName(), -1);
    for (const StdHeaderVariable& variable : month_.Header()) {
      merged.AddHeaderVariable(0, variable.word, HeaderValue(variable));
    }
    for (const StdHeaderVariable& variable : wanted_.Header()) {
      if (month_.HeaderIndex(variable.word & kStdCodeMask) < 0) {
        merged.AddHeaderVariable(0, variable.word, HeaderValue(variable));
      }
    }
    AddColumns(merged);
    return merged;
  }

 private:
  static bool Scales(const StdLayout& layout, uint16_t header) {
    return std::ranges::any_of(layout.Record(), [&](const StdRecordVariable& column) {
      return StdExponentOf(CodeOf(column), layout) == header;
    });
  }

  // The coarser of both scales, which has room for the numbers of both.
  double CommonExponent(uint16_t header) const {
    const double ours = Exponent(month_, header), theirs = Exponent(wanted_, header);
    if (!Scales(wanted_, header)) return ours;
    return Scales(month_, header) ? std::max(ours, theirs) : theirs;
  }

  // The column's word in the common scale. Where that is coarser than the column's own, the column
  // becomes a double, which keeps all digits.
  uint16_t Word(const StdRecordVariable& column, const StdLayout& layout) const {
    const uint16_t header = StdExponentOf(CodeOf(column), layout);
    const bool loses_digits =
        IsNumber(column.word) && header != 0 && CommonExponent(header) > Exponent(layout, header);
    return loses_digits ? CodeOf(column) | kStdDouble : column.word;
  }

  // The value of a header variable that at least one of both has.
  QDValue HeaderValue(const StdHeaderVariable& variable) const {
    const uint16_t code = variable.word & kStdCodeMask;
    if (Scales(month_, code) || Scales(wanted_, code)) {
      QDValue exponent;
      exponent.SetNumeric(CommonExponent(code));
      return exponent;
    }
    const int ours = month_.HeaderIndex(code), theirs = wanted_.HeaderIndex(code);
    const bool stays = code == kStdPeriod || code == kStdBaseYear || !later_;
    return theirs < 0 || (stays && ours >= 0) ? month_.Header()[ours].value
                                              : wanted_.Header()[theirs].value;
  }

  void AddColumns(StdFileTemplate& merged) const {
    bool all_have_all = true;
    int count = 0;
    const auto add = [&](uint16_t word) {
      merged.AddRecordVariable(0, word);
      ++count;
    };
    for (const StdRecordVariable& column : month_.Record()) {
      if (CodeOf(column) == kStdLacking) {
        all_have_all = false;
        break;
      }
      const int theirs = Find(wanted_, column.word);
      const uint16_t ours = Word(column, month_);
      const uint16_t word = theirs < 0 ? ours : Word(wanted_.Record()[theirs], wanted_);
      const bool is_wider = StdValueSize(word, 0) > StdValueSize(ours, 0);
      add(is_wider ? word : ours);
      all_have_all &= theirs >= 0 && MeansTheSame(column.word, month_, wanted_);
    }
    for (const StdRecordVariable& column : wanted_.Record()) {
      if (Find(month_, column.word) >= 0) continue;
      all_have_all = false;
      if (CodeOf(column) != kStdLacking) add(Word(column, wanted_));
    }
    if (all_have_all) return;
    for (int i = 0; i < count; i += 32) merged.AddRecordVariable(kStdUnsigned32, kStdLacking);
  }

  const StdLayout& month_;
  const StdLayout& wanted_;
  const bool later_;
};

// Holds one record after the other in a layout, without a file.
class RecordWriter : public QDStdFile {
 public:
  explicit RecordWriter(const StdLayout& layout) {
    layout_ = layout;
    TakeLayout();
  }
  bool Append(const StdRecordCopy& copy, std::string& piece) {
    std::vector<uint8_t> bytes;
    ClearRecord();
    copy.Copy();
    if (!RecordBytes(bytes)) return false;
    piece.append(bytes.begin(), bytes.end());
    return true;
  }
  using QDStdFile::SwapFile;
};

bool KeepFormer(const wchar_t* path) {
  const QDWString aside = AsideName(path);
  if (!CopyFileW(path, aside)) return false;
  LogLine(
      L"Some values of \"%s\" are of something else from now on: the former ones stay in "
      L"\"%s\"\n",
      path, aside);
  return true;
}

bool WriteAnew(const wchar_t* path, const StdFileTemplate& header, const StdLayout& layout,
               QDStdFile& month) {
  const int64_t length = int64_t{month.NRecords()} * layout.RecordLength() + layout.HeaderLength();
  const bool keeps_all = KeepsAll(month.Layout(), layout);
  if (!HasRoomFor(path, keeps_all ? length : 2 * length)) return false;
  if (!keeps_all && !KeepFormer(path)) return false;
  return RecordWriter::SwapFile(path, [&](int file) {
    RecordWriter writer(layout);
    const StdRecordCopy copy(month, writer);
    std::string piece;
    if (!header.Create(file)) return false;
    for (int i = 0; i < month.NRecords(); ++i) {
      if (month.GoRecord(i) && !writer.Append(copy, piece)) return false;
      if (piece.size() < kPieceOfFile) continue;
      if (!WriteWhole(file, piece)) return false;
      piece.clear();
    }
    return WriteWhole(file, piece);
  });
}

// Whether the month's file can take the wanted records without a change: none of their values gets
// another meaning or is too long, and none that they lack is stored as 0. Columns may be lost, but
// not the marks of counters that begin anew: without a mark the difference of the readings would
// count as consumption.
bool CanTake(const StdLayout& month, const StdLayout& wanted) {
  const bool tells_lacking = month.RecordIndex(kStdLacking) >= 0;
  const auto takes = [&](const StdRecordVariable& column) {
    if (CodeOf(column) >= kStdCountersAnew) return true;  // without a mark, nothing begins anew
    const int theirs = Find(wanted, column.word);
    if (theirs < 0) return tells_lacking;
    const uint16_t word = wanted.Record()[theirs].word;
    return MeansTheSame(word, month, wanted) &&
           StdValueSize(word, 0) <= StdValueSize(column.word, 0) &&
           Exponent(month, StdExponentOf(CodeOf(column), month)) >=
               Exponent(wanted, StdExponentOf(CodeOf(column), wanted));
  };
  const auto is_lost_mark = [&](const StdRecordVariable& column) {
    const uint16_t code = CodeOf(column);
    return code >= kStdCountersAnew && code != kStdLacking && Find(month, column.word) < 0;
  };
  return std::ranges::all_of(month.Record(), takes) &&
         std::ranges::none_of(wanted.Record(), is_lost_mark);
}

// Logs once for each file that it goes on without columns.
void TellOfOldColumns(const wchar_t* path) {
  static std::set<std::string> told;  // guarded by the lock of OpenToContinue
  if (!told.insert(NativePath(path)).second) return;
  LogLine(L"\"%s\" cannot be written anew: it goes on without the columns that it lacks\n", path);
}

// Whether the record is later than all in the file. A record of another save period is stored there
// with the date at which a period of the file's own length would end.
bool IsLater(const QDDateTime& date, const StdLayout& wanted, const QDStdFile& file) {
  const int theirs = static_cast<int>(wanted.HeaderNumber(kStdPeriod, 0));
  const int ours = static_cast<int>(file.Period().TotalSeconds());
  const int shift = theirs > 0 && ours > 0 ? std::max(ours - theirs, 0) : 0;
  return !file.EndTime().Valid() || date + QDDateTimeSpan(0, 0, 0, shift, 0, 0) > file.EndTime();
}

// The layout with which the month's file could go on to take records of the wanted one.
struct Continuation {
  Continuation(const QDStdFile& file, const StdLayout& wanted, const QDDateTime& date)
      : is_later(IsLater(date, wanted, file)),
        header(Merger(file.Layout(), wanted, is_later).Merge()),
        is_possible(HasPlainRecords(file.Layout()) && HasPlainRecords(wanted) &&
                    layout.Take(header) &&
                    // All waveforms of a file share one scale.
                    (!is_later || KeepsAll(wanted, layout, true))) {}
  bool IsOf(const QDStdFile& file) const { return is_possible && IsSame(file.Layout(), layout); }

  const bool is_later;
  const StdFileTemplate header;
  StdLayout layout;
  const bool is_possible;
};

bool HoldsEvents(const wchar_t* path) {
  DataFile file;
  StdLayout layout;
  return file.Open(path, true) && layout.Read(file, 1, true) && layout.RecordIndex(kStdEvent) >= 0;
}

}  // namespace

bool IsSame(const StdLayout& a, const StdLayout& b) {
  const auto same_column = [](const StdRecordVariable& left, const StdRecordVariable& right) {
    return left.word == right.word;
  };
  const auto same_value = [](const StdHeaderVariable& left, const StdHeaderVariable& right) {
    return left.word == right.word && EqualValues(left.value, right.value);
  };
  return std::ranges::equal(a.Record(), b.Record(), same_column) &&
         std::ranges::equal(a.Header(), b.Header(), same_value);
}

std::vector<QDWString> EventFilesOf(const wchar_t* path) {
  std::vector<QDWString> files = FilesAside(path);
  std::erase_if(files, [](const QDWString& file) { return !HoldsEvents(file); });
  files.emplace_back(path);
  std::ranges::reverse(files);
  return files;
}

bool OpenToContinue(QDStdFile& file, const wchar_t* path, const StdLayout& wanted,
                    const QDDateTime& date) {
  const auto create = [&] { return QDStdFile::Create(path, StdFileTemplate(wanted)); };
  if (!OpenToAdd(file, path, create)) return false;
  if (IsSame(file.Layout(), wanted) || Continuation(file, wanted, date).IsOf(file)) return true;

  // One file at a time is written anew: after an upgrade all devices want it in the same second,
  // and the disk may have room for one of them.
  static std::mutex one_at_a_time;
  const std::lock_guard alone(one_at_a_time);
  // Keeps others from adding records to the file while it is replaced.
  const std::shared_ptr<SharedDataFile> shared = ShareDataFile(path);
  const std::lock_guard lock(shared->mutex);
  if (!file.Open(path, false)) return false;
  const Continuation next(file, wanted, date);
  if (next.IsOf(file)) return true;
  if (next.is_possible) {
    if (WriteAnew(path, next.header, next.layout, file)) {
      // A new device's has none yet when its counters get their marks.
      if (file.NRecords() > 0) LogLine(L"\"%s\" goes on with other columns\n", path);
    } else if (CanTake(file.Layout(), wanted)) {
      TellOfOldColumns(path);
    } else {
      return false;
    }
    return file.Open(path, false);
  }
  file.Close();
  if (!next.is_later) return true;
  LogLine(L"\"%s\" cannot go on with other columns: it is set aside\n", path);
  return create() && file.Open(path, false);
}

StdRecordCopy::StdRecordCopy(const StdRecord& from, StdRecord& to)
    : is_same_(IsSame(from.Layout(), to.Layout())), from_(from), to_(to) {
  for (int i = 0; i < to.NVars(); ++i) {
    const uint16_t word = to.RecordVariable(i).word;
    const int source = Find(from.Layout(), word);
    if (source < 0 || to.VarStdCode(i) == kStdLacking ||
        !MeansTheSame(word, from.Layout(), to.Layout())) {
      continue;
    }
    columns_.push_back({source, i, to.StoresAlike(i, from, source)});
  }
}

void StdRecordCopy::Copy() const {
  if (is_same_) return to_.SetValues(from_);
  for (const Column& column : columns_) {
    if (from_.LacksValue(column.from)) continue;
    if (column.as_stored) {
      to_.SetStoredValue(column.to, from_, column.from);
    } else {
      QDValue value;
      from_.VarValue(column.from, value);
      to_.SetValue(column.to, value);
    }
  }
}
