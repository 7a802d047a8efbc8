// Loading a month's records: what is stored as it is, counters as increases, and what the file
// lacks from its parts.
#include <map>

#include "driversupport/devices/common/history_walk.h"
#include "driversupport/devices/common/model_device.h"
#include "support/value_complex.h"

namespace {

// A counter's readings, record by record.
struct CounterReadings {
  int column;
  Counter range;
  std::optional<double> previous;
  double current = 0;

  std::optional<double> Increase() const {
    return previous ? CounterIncrease(range, *previous, current) : std::nullopt;
  }
};

// Gives a value of the current record, or none.
using Column = std::function<std::optional<double>()>;

Column Scaled(Column column, double factor) {
  if (factor == 1) return column;
  return [column = std::move(column), factor] {
    const std::optional<double> value = column();
    return value ? std::optional(*value * factor) : std::nullopt;
  };
}

// The orders of a spectrum that a file has, and their columns.
struct SpectrumColumns {
  int position;
  std::vector<std::pair<int, int>> orders;

  QDValue Read(const QDStdFile& file) const {
    QDValueComplexARM harmonics;
    for (const auto& [order, column] : orders) harmonics.AddValue(file.VarValue(column), order);
    QDValue value;
    value.SetComplex(harmonics);
    return value;
  }
};

}  // namespace

// One file's columns for the variables that are wanted.
class QDModelDevice::HistoryColumns {
 public:
  HistoryColumns(const QDModelDevice& device, QDStdFile& file) : device_(device), file_(file) {}

  // Empty when the file has nothing for the variable.
  Column Make(int variable) {
    if (Column own = device_.OwnColumn(file_, variable)) return own;
    const ModelTables::HistoryRow& row = device_.tables_.History(variable);
    if (row.counter >= 0) return MakeCounter(row);
    if (const int column = Find(variable); column >= 0) {
      return [this, column] { return std::optional(file_.VarValue(column)); };
    }
    return row.rule >= 0 ? MakeComputed(device_.tables_.ComputedAt(row.rule)) : Column();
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

  // The readings in front of the first row: of the record before it, or of the month before.
  void TakePrevious(QDStdFile& file) {
    for (auto& [variable, counter] : counters_) {
      const int column = device_.StoredColumn(file, variable);
      if (column >= 0) counter.previous = file.VarValue(column);
    }
    if (has_rates_) previous_time_ = RowTime(file, {}).Seconds();
  }
  bool HasCounters() const { return !counters_.empty(); }
  void BeginRow() {
    for (auto& [variable, counter] : counters_) counter.current = file_.VarValue(counter.column);
    if (has_rates_) time_ = RowTime(file_, {}).Seconds();
  }
  void EndRow() {
    for (auto& [variable, counter] : counters_) counter.previous = counter.current;
    previous_time_ = time_;
  }

 private:
  int Find(int variable) const {
    return device_.Variable(variable)->Stored() ? device_.StoredColumn(file_, variable) : -1;
  }

  Column MakeCounter(const ModelTables::HistoryRow& row) {
    const int column = Find(row.counter);
    const std::optional<Counter> range = device_.CounterOf(row.counter);
    if (column < 0 || !range) return {};
    const CounterReadings& counter =
        counters_.try_emplace(row.counter, CounterReadings{column, *range, {}}).first->second;
    if (row.rate) return MakeRate(counter);
    switch (row.end) {
      case ValueKind::kBegin:
        return [&counter] { return counter.previous; };
      case ValueKind::kEnd:
        return [&counter] { return std::optional(counter.current); };
      default:
        return [&counter] { return counter.Increase(); };
    }
  }

  // Over the time between the two records, which a gap or another save period makes longer.
  Column MakeRate(const CounterReadings& counter) {
    has_rates_ = true;
    return [this, &counter]() -> std::optional<double> {
      const std::optional<double> increase = counter.Increase();
      if (!increase || time_ <= previous_time_) return std::nullopt;
      return *increase / static_cast<double>(time_ - previous_time_);
    };
  }

  Column MakeComputed(const ModelTables::ComputedRow& computed) {
    std::array<int, 3> columns;
    for (size_t i = 0; i < columns.size(); ++i) columns[i] = Find(computed.parts[i]);
    const auto sum = [this, columns] {
      double total = 0;
      for (int column : columns) total += file_.VarValue(column);
      return total;
    };
    switch (computed.rule) {
      case Rule::kSum:
        return sum;
      case Rule::kMean:
        return [sum] { return sum() / 3; };
      case Rule::kApparent:
        return [this, columns] {
          return StdProductOrValue(file_, columns[0], columns[1], columns[2]);
        };
      case Rule::kLargest:
        return MakeLargest(computed);
      case Rule::kIncreases:
        return MakeSumOfCounters(computed, ValueKind::kInstant);
      case Rule::kSumBefore:
        return MakeSumOfCounters(computed, ValueKind::kBegin);
    }
    return {};
  }

  Column MakeLargest(const ModelTables::ComputedRow& computed) const {
    std::vector<int> columns;
    for (int part : computed.parts) {
      if (device_.Variable(part)->Enabled()) columns.push_back(Find(part));
    }
    return [this, columns] {
      double largest = 0;
      for (int column : columns) largest = std::max(largest, file_.VarValue(column));
      return largest;
    };
  }

  Column MakeSumOfCounters(const ModelTables::ComputedRow& computed, ValueKind end) {
    std::vector<Column> counters;
    for (int part : computed.parts) {
      Column counter = MakeCounter({.end = end, .counter = part});
      if (counter) counters.push_back(std::move(counter));
    }
    return [counters]() -> std::optional<double> {
      double sum = 0;
      for (const Column& counter : counters) {
        const std::optional<double> value = counter();
        if (!value) return std::nullopt;
        sum += *value;
      }
      return sum;
    };
  }

  const QDModelDevice& device_;
  QDStdFile& file_;
  std::map<int, CounterReadings> counters_;  // columns keep references to them
  bool has_rates_ = false;
  int64_t previous_time_ = 0, time_ = 0;  // of the records, in seconds; only with rates
};

bool QDModelDevice::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) {
  return Model().file_tag && QDDriverDevice::Load(data, from, to);
}

bool QDModelDevice::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                         const wchar_t* path) {
  QDStdFile file;
  if (!file.Open(path, true) || file.StdCode2VarIndex(kStdDate) < 0) return false;

  HistoryColumns columns(*this, file);
  std::vector<std::pair<int, Column>> wanted;
  std::vector<SpectrumColumns> spectra;
  for (const WantedVariable& variable : WantedVariables(data.Info(), *this)) {
    if (Column column = columns.Make(variable.index)) {
      wanted.emplace_back(variable.position,
                          Scaled(std::move(column), HistoryFactor(variable.index)));
    } else if (SpectrumColumns spectrum = columns.MakeSpectrum(variable);
               !spectrum.orders.empty()) {
      spectra.push_back(std::move(spectrum));
    }
  }

  bool first_row = true;
  const auto before = [&] {
    columns.TakePrevious(file);
    first_row = false;
  };
  WalkRecords(file, StoredPeriod(file, Period()), from, to, before,
              [&](QDDateTime time, int record) {
                if (std::exchange(first_row, false) && record == 0 && columns.HasCounters()) {
                  QDStdFile last_month;
                  if (OpenMonthBefore(*this, file, last_month)) columns.TakePrevious(last_month);
                }
                columns.BeginRow();
                QDLoggerData::CDataRecord row = data.NewRecord(time);
                for (const auto& [position, column] : wanted) {
                  if (const std::optional<double> value = column()) row.SetValue(position, *value);
                }
                for (const SpectrumColumns& spectrum : spectra) {
                  row.SetValue(spectrum.position, spectrum.Read(file));
                }
                columns.EndRow();
              });
  return true;
}

QDModelDevice::ColumnReader QDModelDevice::OwnColumn(QDStdFile&, int) const { return {}; }
double QDModelDevice::HistoryFactor(int) { return 1; }
