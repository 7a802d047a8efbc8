// What the analyser's history has beyond stored columns, counters and sums: harmonic series,
// quality events, long-term flicker, and voltages that older files keep in another form.
#include <cmath>
#include <deque>

#include "driversupport/devices/arvel/arvel.h"
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/history/continued_file.h"
#include "driversupport/logged/month_files.h"
#include "support/value_complex.h"

namespace {

using Variables = std::vector<WantedVariable>;

constexpr int kLastHarmonic = 50;

constexpr uint32_t kHistory = kFlagReport | kFlagStandard;
// The runs of variables that have a history, and how far from each the two lie that are worked out
// of it.
constexpr struct {
  int first, last;
  int companions[2];
} kRuns[] = {{0, 245, {}},   {kArvelPst, 248, {3}},  {249, 654, {}},  {670, 749, {80, 160}},
             {750, 981, {}}, {1102, 1125, {24, 48}}, {1126, 1173, {}}};

// The wanted variables from `first` on and before `last`.
Variables Among(const Variables& wanted, int first, int last) {
  Variables chosen;
  for (const WantedVariable& variable : wanted) {
    if (variable.index >= first && variable.index < last) chosen.push_back(variable);
  }
  return chosen;
}

bool OpenWithDates(QDStdFile& file, const wchar_t* path) {
  return file.Open(path, true) && file.StdCode2VarIndex(kStdDate) >= 0;
}

// A header value, or nothing.
std::optional<double> HeaderNumber(const QDStdFile& file, uint16_t code) {
  const int place = file.HdrStdCode2HdrIndex(code);
  if (place < 0) return std::nullopt;
  QDValue value;
  file.HdrVarValue(place, value);
  return value.Numeric();
}

double OneIfZero(double value) { return value == 0 ? 1 : value; }

// Of the voltage transformers, when the file has voltages before them.
double VoltageRatio(const QDStdFile& file) {
  const std::optional<double> primary = HeaderNumber(file, 316);
  if (!primary) return 1;
  const std::optional<double> tenths = HeaderNumber(file, 377);
  const double secondary = tenths ? *tenths / 10 : HeaderNumber(file, 317).value_or(1);
  return OneIfZero(*primary) / OneIfZero(secondary);
}

}  // namespace

RecordColumn QDDriverDeviceArvel::OwnColumn(QDStdFile& file, int index) const {
  constexpr struct {
    int variable;
    uint16_t code;
  } kBeforeTransformer[] = {{0, 56}, {1, 57}, {2, 58}, {4, 1006}, {5, 1007}, {6, 1008}};
  constexpr int kApparentL1 = 12, kExportedL1 = 40;

  const int stored = file.StdCode2VarIndex(Variable(index)->StdCode());
  if (!Variable(index)->Stored() || stored < 0) return {};
  for (const auto& row : kBeforeTransformer) {
    const int column = row.variable == index ? file.StdCode2VarIndex(row.code) : -1;
    if (column < 0) continue;
    return [&file, column, stored, ratio = VoltageRatio(file)] {
      return file.LacksValue(column) ? file.Number(stored) : file.VarValue(column) * ratio;
    };
  }
  if (index == kApparentL1) {
    const int exported = file.StdCode2VarIndex(Variable(kExportedL1)->StdCode());
    return [&file, stored, exported] {
      return exported >= 0 && file.VarValue(exported) > 0 ? 0 : file.Number(stored);
    };
  }
  return {};
}

int QDDriverDeviceArvel::StdCode2VarIndex(int code) const {
  for (int i = 0; i < NVars(); ++i) {
    if (VarIndex2StdCode(i) == code) return i;
  }
  return -1;
}

int QDDriverDeviceArvel::VarIndex2StdCode(int index) const {
  const CVariable* variable = Variable(index);
  return variable && variable->Stored() ? variable->StdCode() : -1;
}

void QDDriverDeviceArvel::OfferStdVariables(bool offer) {
  for (const auto& run : kRuns) {
    for (int i = run.first; i <= run.last; ++i) {
      const uint32_t flags = Variable(i)->Flags();
      const uint32_t stored = Tables().MakeVariable(i)->Flags() & kHistory;
      Variable(i)->SetFlags(offer ? flags | stored : flags & ~kHistory);
    }
  }
}

void QDDriverDeviceArvel::UpdateStdVariablesFlag(const std::vector<uint16_t>* stored) {
  OfferStdVariables(false);
  if (!stored) return;
  for (uint16_t word : *stored) {
    const int index = StdCode2VarIndex(word & kStdCodeMask);
    if (word == kStdDate || (word & kStdTypeMask) == kNotStored || index < 0) continue;
    const auto offer = [&](int i) { Variable(i)->SetFlags(Variable(i)->Flags() | kHistory); };
    offer(index);
    for (const auto& run : kRuns) {
      if (index < run.first || index > run.last) continue;
      for (int distance : run.companions) {
        if (distance != 0) offer(index + distance);
      }
    }
  }
}

bool QDDriverDeviceArvel::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) {
  const Variables wanted = WantedVariables(data.Info(), *this);
  const Variables flicker = Among(wanted, kArvelPlt, kArvelPlt + 3);
  const Variables series = Among(wanted, kArvelHarmonicSeries, kArvelHalfCycleEvents);
  const Variables events = Among(wanted, kArvelHalfCycleEvents, kArvelEvents);
  // What has rows of its own needs none of the periodic records.
  const bool has_others = wanted.size() > flicker.size() + series.size() + events.size();
  data.SetPeriod(Period());
  bool loaded = has_others && QDModelDevice::Load(data, from, to);
  if (!flicker.empty()) {
    LoadFlicker(data, flicker, from, to);
    loaded = true;
  }
  ForEachMonth(from, to + Period(), [&](const QDDateTime& month) {
    if (!series.empty() && LoadHarmonics(data, series, from, to, FilePath(month, kFileStd))) {
      loaded = true;
    }
    if (events.empty()) return;
    for (const QDWString& file : EventFilesOf(FilePath(month, kFileEvq))) {
      if (LoadQualityEvents(data, events, from, to, file)) loaded = true;
    }
  });
  return loaded;
}

// The orders that a file has of a series, and their columns.
std::vector<std::pair<int, int>> QDDriverDeviceArvel::SeriesColumns(const QDStdFile& file,
                                                                    int index) const {
  constexpr int kChannels = 4;
  const int place = index - kArvelHarmonicSeries;
  const int first = place < kChannels ? kArvelCurrentHarmonics : kArvelVoltageHarmonics;
  std::vector<std::pair<int, int>> orders;
  for (int order = 2; order <= kLastHarmonic; ++order) {
    const CVariable& harmonic = *Variable(first + kChannels * (order - 1) + place % kChannels);
    const int column = file.StdCode2VarIndex(harmonic.StdCode());
    if (column >= 0) orders.emplace_back(order, column);
  }
  return orders;
}

bool QDDriverDeviceArvel::HoldsCaptures(const QDStdFile& file, unsigned index) const {
  const int variable = static_cast<int>(index);
  const bool is_series = variable >= kArvelHarmonicSeries && variable < kArvelHalfCycleEvents;
  return !is_series || !SeriesColumns(file, variable).empty();
}

bool QDDriverDeviceArvel::LoadHarmonics(QDLoggerData& data, const Variables& wanted,
                                        const QDDateTime& from, const QDDateTime& to,
                                        const wchar_t* path) const {
  QDStdFile file;
  if (!OpenWithDates(file, path)) return false;

  struct Series {
    int position;
    std::vector<std::pair<int, int>> orders;  // and their columns
  };
  std::vector<Series> all;
  for (const auto& [position, index] : wanted) {
    all.push_back({position, SeriesColumns(file, index)});
  }
  WalkRecords(file, {}, from, to, [&](const QDDateTime& time, int) {
    QDLoggerData::CDataRecord row = data.NewRecord(time);
    for (const Series& series : all) {
      if (series.orders.empty()) continue;
      QDValueComplexARM harmonics;
      for (const auto& [order, column] : series.orders) {
        if (!file.LacksValue(column)) harmonics.AddValue(file.VarValue(column), order);
      }
      if (harmonics.Size() == 0) continue;
      QDValue value;
      value.SetComplex(harmonics);
      row.SetValue(series.position, value);
    }
  });
  return true;
}

namespace {

// How a file keeps the voltages of its events: some as squares, all as shares of the nominal one.
class EventColumns {
 public:
  explicit EventColumns(const QDStdFile& file)
      : file_(file),
        short_extreme_(Choose(346, 383)),
        long_extreme_(Choose(345, 382)),
        average_(Choose(347, 384)),
        previous_(Choose(348, 385)) {
    for (int phase = 0; phase < 3; ++phase) {
      const std::optional<double> squared = HeaderNumber(file, static_cast<uint16_t>(363 + phase));
      if (squared) squares_ = true;
      nominal_[phase] = OneIfZero(
          squared ? *squared : HeaderNumber(file, static_cast<uint16_t>(386 + phase)).value_or(0));
    }
  }

  double Extreme(int type, int phase) const {
    return Percent(type <= 1 ? short_extreme_ : long_extreme_, phase);
  }
  double Average(int phase) const { return Percent(average_, phase); }
  double Previous(int phase) const { return Percent(previous_, phase); }

 private:
  int Choose(uint16_t squared, uint16_t plain) {
    const int column = file_.StdCode2VarIndex(squared);
    if (column < 0) return file_.StdCode2VarIndex(plain);
    squares_ = true;
    return column;
  }
  double Percent(int column, int phase) const {
    if (column < 0) return 0;
    const double share = file_.VarValue(column) / nominal_[phase];
    if (!(share >= 0)) return 0;
    return (squares_ ? std::sqrt(share) : share) * 100;
  }

  const QDStdFile& file_;
  bool squares_ = false;
  int short_extreme_, long_extreme_, average_, previous_;
  double nominal_[3];
};

}  // namespace

bool QDDriverDeviceArvel::LoadQualityEvents(QDLoggerData& data, const Variables& wanted,
                                            const QDDateTime& from, const QDDateTime& to,
                                            const wchar_t* path) const {
  QDStdFile file;
  if (!OpenWithDates(file, path)) return false;
  const int event_column = file.StdCode2VarIndex(kStdEvent);
  if (event_column < 0) return true;
  const EventColumns columns(file);
  const int frequency = file.StdCode2VarIndex(343), half_cycles = file.StdCode2VarIndex(344);

  for (int i = std::max(file.SearchByTime(from, 1), 0); i < file.NRecords(); ++i) {
    QDDateTime time;
    if (!file.GoRecord(i) || !file.RecordDate(time) || time < from) continue;
    if (time >= to) break;
    const auto event = static_cast<uint32_t>(file.VarValue(event_column));
    const int type = event & 0x0F, phase = event >> 12 & 0x0F;
    if (phase > 2) continue;

    QDValueComplexEVQ quality;
    quality.SetEventType(type);
    quality.SetPhase(phase + 1);
    quality.SetEndForced((event & 0x0800) != 0);
    quality.SetValue(columns.Extreme(type, phase));
    quality.SetAverageValue(columns.Average(phase));
    quality.SetPreviousValue(columns.Previous(phase));
    const double rate = frequency < 0 || half_cycles < 0 ? 0 : file.VarValue(frequency);
    quality.SetDuration(rate == 0 ? 0 : file.VarValue(half_cycles) / (rate / 5) * 1000);

    QDLoggerData::CDataRecord row = data.NewRecord(time);
    QDValue value;
    value.SetComplex(quality);
    for (const WantedVariable& variable : wanted) {
      if ((variable.index - kArvelHalfCycleEvents) % 3 == phase) {
        row.SetValue(variable.position, value);
      }
    }
  }
  return true;
}

namespace {

// The short-term flicker of one phase over two hours.
class FlickerWindow {
 public:
  static constexpr QDDateTimeSpan kLength{0, 2, 0, 0, 0, 0};

  void Add(const QDDateTime& time, double short_term, uint32_t flags) {
    entries_.push_back({time, short_term, flags});
    while (time - entries_.front().time >= kLength) entries_.pop_front();
  }

  bool IsEmpty() const { return entries_.empty(); }
  // The long-term flicker: the cube root of the mean of the cubes. Its flags tell what it lacks.
  QDValueComplex LongTerm(const QDDateTimeSpan& period) const {
    constexpr uint32_t kTooFew = 1, kTooMany = 2, kUneven = 4;
    // From the bits of the stored flags to ours.
    constexpr uint32_t kMarks[] = {0x40, 0x08, 0x10, 0x20};
    const size_t expected = kLength.TotalSeconds() / period.TotalSeconds();
    double cubes = 0;
    uint32_t flags = entries_.size() < expected ? kTooFew : 0;
    if (entries_.size() > expected) flags |= kTooMany;
    for (size_t i = 0; i < entries_.size(); ++i) {
      const Entry& entry = entries_[i];
      cubes += entry.short_term * entry.short_term * entry.short_term;
      if (i > 0 && entry.time - entries_[i - 1].time != period) flags |= kUneven;
      for (int bit = 0; bit < 4; ++bit) {
        if (entry.flags >> bit & 1) flags |= kMarks[bit];
      }
    }
    QDValueComplex value;
    value.SetValue(std::cbrt(cubes / static_cast<double>(entries_.size())));
    value.SetFlags(flags);
    return value;
  }

 private:
  struct Entry {
    QDDateTime time;
    double short_term;
    uint32_t flags;
  };
  std::deque<Entry> entries_;
};

}  // namespace

void QDDriverDeviceArvel::LoadFlicker(QDLoggerData& data, const Variables& wanted,
                                      const QDDateTime& from, const QDDateTime& to) const {
  constexpr uint16_t kFlags = 366;
  if (Period().TotalSeconds() <= 0) return;
  // The first row already needs the two hours in front of it.
  const QDDateTime first = from - FlickerWindow::kLength + QDDateTimeSpan(0, 0, 0, 1, 0, 0);
  FlickerWindow windows[3];
  ForEachMonth(first, to + Period(), [&](const QDDateTime& month) {
    QDStdFile file;
    if (!OpenWithDates(file, FilePath(month, kFileStd))) return;
    const int flags_column = file.StdCode2VarIndex(kFlags);
    int columns[3];
    for (int i = 0; i < 3; ++i)
      columns[i] = file.StdCode2VarIndex(Variable(kArvelPst + i)->StdCode());

    WalkRecords(file, StoredPeriod(file, Period()), first, to, [&](const QDDateTime& time, int) {
      if (file.LacksAny(columns)) return;
      const auto flags = static_cast<uint32_t>(file.VarValue(flags_column));
      for (int i = 0; i < 3; ++i) {
        if (const auto pst = file.Number(columns[i])) windows[i].Add(time, *pst, flags);
      }
      if (time < from) return;
      QDLoggerData::CDataRecord row = data.NewRecord(time);
      for (const WantedVariable& variable : wanted) {
        if (windows[variable.index - kArvelPlt].IsEmpty()) continue;
        QDValue value;
        value.SetComplex(windows[variable.index - kArvelPlt].LongTerm(Period()));
        row.SetValue(variable.position, value);
      }
    });
  });
}
