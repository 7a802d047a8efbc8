// Loading a month's records: what is stored as it is, counters as increases, and what the file
// lacks from its parts.
#include "driversupport/counters/counter_history.h"
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/devices/common/model_device.h"
#include "support/value_complex.h"

namespace {

RecordColumn Scaled(RecordColumn column, double factor) {
  if (factor == 1) return column;
  return [column = std::move(column), factor] {
    const std::optional<double> value = column();
    return value ? std::optional(*value * factor) : std::nullopt;
  };
}

// The `way` of a CounterSource whose counts are worth so much.
std::wstring WayOf(double step) { return Format(L"*%.10f", step); }

// The orders of a spectrum that a file has, and their columns.
struct SpectrumColumns {
  int position;
  std::vector<std::pair<int, int>> orders;

  QDValue Read(const QDStdFile& file) const {
    QDValueComplexARM harmonics;
    for (const auto& [order, column] : orders) {
      if (!file.LacksValue(column)) harmonics.AddValue(file.VarValue(column), order);
    }
    QDValue value;
    if (harmonics.Size() > 0) value.SetComplex(harmonics);
    return value;
  }
};

}  // namespace

// One file's columns for the variables that are wanted.
class QDModelDevice::HistoryColumns {
 public:
  HistoryColumns(const QDModelDevice& device, QDStdFile& file)
      : device_(device),
        file_(file),
        counters_(
            file, CounterReadings::Zero::kMayBeNone,
            [this](const QDStdFile& month, int counter) {
              return NumbersOf(month, FindIn(month, counter));
            },
            MonthsOf<QDStdFile>(device),
            [this](const QDStdFile& month, int counter) {
              return MarksOf(month, device_.Variable(counter)->StdCode());
            }) {}

  // Empty when the file has nothing for the variable.
  RecordColumn Make(int variable) {
    if (RecordColumn own = device_.OwnColumn(file_, variable)) {
      return [this, own, column = Find(variable)] {
        return file_.LacksValue(column) ? std::nullopt : own();
      };
    }
    const ModelTables::HistoryRow& row = device_.tables_.History(variable);
    if (row.counter >= 0) return MakeCounter(row);
    const RecordColumn stored = NumbersOf(file_, Find(variable));
    if (row.rule < 0) return stored;
    const ModelTables::ComputedRow& computed = device_.tables_.ComputedAt(row.rule);
    if (!stored) return MakeComputed(computed);
    const bool has_parts =
        std::ranges::all_of(computed.parts, [this](int part) { return Find(part) >= 0; });
    if (!has_parts) return stored;
    // The instrument may have recorded it itself only in a part of the month.
    return [stored, rest = MakeComputed(computed)] {
      const std::optional<double> value = stored();
      return value ? value : rest();
    };
  }

  // Without orders when the variable is no spectrum, or the file has none of them.
  SpectrumColumns MakeSpectrum(const WantedVariable& variable) const {
    SpectrumColumns spectrum = {variable.position, {}};
    int order = 2;
    for (int harmonic : device_.tables_.History(variable.index).harmonics) {
      if (const int column = Find(harmonic); column >= 0)
        spectrum.orders.emplace_back(order, column);
      ++order;
    }
    return spectrum;
  }

  // The file's current record, which has that number, is the next row.
  void BeginRow(int record) { counters_.Next(record); }

 private:
  int Find(int variable) const { return FindIn(file_, variable); }
  int FindIn(const QDStdFile& file, int variable) const {
    return device_.Variable(variable)->Stored() ? device_.StoredColumn(file, variable) : -1;
  }

  RecordColumn MakeCounter(const ModelTables::HistoryRow& row) {
    const std::optional<CounterRange> range = device_.CounterOf(row.counter);
    const CounterReadings* counter = range ? counters_.Follow(row.counter, *range) : nullptr;
    if (!counter) return {};
    if (row.rate) return [counter] { return counter->Rate(); };
    return [counter, kind = row.end] { return ValueOf(*counter, kind); };
  }

  RecordColumn MakeComputed(const ModelTables::ComputedRow& computed) {
    std::array<int, 3> columns;
    for (size_t i = 0; i < columns.size(); ++i) columns[i] = Find(computed.parts[i]);
    const auto sum = [this, columns]() -> std::optional<double> {
      if (file_.LacksAny(columns)) return std::nullopt;
      double total = 0;
      for (int column : columns) total += file_.VarValue(column);
      return total;
    };
    switch (computed.rule) {
      case Rule::kSum:
        return sum;
      case Rule::kMean:
        return Scaled(sum, 1.0 / 3);
      case Rule::kApparent:
        return MakeApparent(columns, {Find(computed.reactive[0]), Find(computed.reactive[1])});
      case Rule::kLargest:
        return MakeLargest(computed);
      case Rule::kIncreases:
        return MakeSumOfCounters(computed, ValueKind::kInstant);
      case Rule::kSumBefore:
        return MakeSumOfCounters(computed, ValueKind::kBegin);
    }
    return {};
  }

  RecordColumn MakeApparent(const std::array<int, 3>& parts, const std::array<int, 2>& reactive) {
    return [this, parts, reactive]() -> std::optional<double> {
      if (file_.LacksAny(parts)) return std::nullopt;
      // Voltage and current are those of both directions: the idle one has no part in them.
      const auto is_idle = [this](int column) { return file_.VarValue(column) <= 0; };
      const bool idle =
          parts[2] >= 0 && is_idle(parts[2]) && std::ranges::all_of(reactive, is_idle);
      return idle ? 0 : StdProductOrValue(file_, parts[0], parts[1], parts[2]);
    };
  }

  RecordColumn MakeLargest(const ModelTables::ComputedRow& computed) const {
    std::vector<int> columns;
    for (int part : computed.parts) {
      if (device_.Variable(part)->Enabled()) columns.push_back(Find(part));
    }
    return [this, columns]() -> std::optional<double> {
      if (file_.LacksAny(columns)) return std::nullopt;
      double largest = 0;
      for (int column : columns) largest = std::max(largest, file_.VarValue(column));
      return largest;
    };
  }

  // A counter that was off has nothing to add, but one that began anew leaves the sum unknown.
  RecordColumn MakeSumOfCounters(const ModelTables::ComputedRow& computed, ValueKind kind) {
    std::vector<const CounterReadings*> counters;
    for (int part : computed.parts) {
      const std::optional<CounterRange> range = device_.CounterOf(part);
      if (const auto* counter = range ? counters_.Follow(part, *range) : nullptr) {
        counters.push_back(counter);
      }
    }
    return [counters, kind]() -> std::optional<double> {
      std::optional<double> sum;
      for (const CounterReadings* counter : counters) {
        if (kind == ValueKind::kInstant && counter->BeganAnew()) return std::nullopt;
        if (const auto& value = ValueOf(*counter, kind)) sum = sum.value_or(0) + *value;
      }
      return sum;
    };
  }

  const QDModelDevice& device_;
  QDStdFile& file_;
  CounterHistory<QDStdFile> counters_;
};

void QDModelDevice::CountersWereSet(const std::vector<int>& counters) {
  std::vector<int> codes;
  CSingleLock lock(&mutex_, TRUE);
  for (const int counter : counters) {
    CVariable& variable = *Variable(counter);
    if (!variable.Enabled()) continue;
    counted_.erase(counter);
    variable.ForgetReading();
    codes.push_back(variable.StdCode());
  }
  lock.Unlock();
  counter_sources_.WereSet(codes);
}

void QDModelDevice::NoteCounterSource() {
  PresentSource now = {serial_number_, StNum(), {}};
  for (const int counter : tables_.Counters()) {
    now.steps.push_back(CountsAs(counter, nullptr));
  }
  if (now == read_from_) return;
  for (const int counter : tables_.Counters()) {
    Variable(counter)->ForgetReading();
  }
  has_stored_ = false;
  counted_.clear();
  read_from_ = std::move(now);
}

CounterSources::ByCode QDModelDevice::SourcesOfReadings() {
  CounterSources::ByCode sources;
  CSingleLock lock(&mutex_, TRUE);
  auto step = read_from_.steps.begin();
  for (const int counter : tables_.Counters()) {
    if (step == read_from_.steps.end()) break;
    CVariable& variable = *Variable(counter);
    if (variable.Stored() && variable.Enabled() && variable.HasStdValue() &&
        !LacksReading(counter)) {
      sources[variable.StdCode()] = {read_from_.serial_number, read_from_.station, WayOf(*step)};
    }
    ++step;
  }
  return sources;
}

KeptRecordMarks QDModelDevice::MarksOfKept(const StdLayout& records) {
  CounterSources::ByCode sources;
  for (const int counter : tables_.Counters()) {
    const CVariable& variable = *Variable(counter);
    if (!variable.Stored() || records.RecordIndex(variable.StdCode()) < 0) continue;
    sources[variable.StdCode()] = {serial_number_, StNum(), WayOf(CountsAs(counter, &records))};
  }
  return {counter_sources_, std::move(sources)};
}

bool QDModelDevice::HoldsCaptures(const QDStdFile& file, unsigned index) const {
  const std::vector<int>& harmonics = tables_.History(static_cast<int>(index)).harmonics;
  return harmonics.empty() || std::ranges::any_of(harmonics, [&](int harmonic) {
           return Variable(harmonic)->Stored() && StoredColumn(file, harmonic) >= 0;
         });
}

bool QDModelDevice::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) {
  return Model().file_tag && QDDriverDevice::Load(data, from, to);
}

bool QDModelDevice::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                         const wchar_t* path) {
  QDStdFile file;
  if (!file.Open(path, true) || file.StdCode2VarIndex(kStdDate) < 0) return false;

  HistoryColumns columns(*this, file);
  PlacedColumns wanted;
  std::vector<SpectrumColumns> spectra;
  for (const WantedVariable& variable : WantedVariables(data.Info(), *this)) {
    if (RecordColumn column = columns.Make(variable.index)) {
      wanted.emplace_back(variable.position,
                          Scaled(std::move(column), HistoryFactor(variable.index)),
                          Variable(variable.index)->SampleMode() == kSampleDifferential);
    } else if (SpectrumColumns spectrum = columns.MakeSpectrum(variable);
               !spectrum.orders.empty()) {
      spectra.push_back(std::move(spectrum));
    }
  }

  const auto begin_row = [&](const QDDateTime& time, int record) {
    columns.BeginRow(record);
    for (const SpectrumColumns& spectrum : spectra) {
      if (const QDValue value = spectrum.Read(file); value.IsComplex()) {
        data.NewRecord(time).SetValue(spectrum.position, value);
      }
    }
  };
  AddRows(data, wanted, file, StoredPeriod(file, Period()), from, to, begin_row);
  return true;
}

RecordColumn QDModelDevice::OwnColumn(QDStdFile&, int) const { return {}; }
double QDModelDevice::HistoryFactor(int) { return 1; }
