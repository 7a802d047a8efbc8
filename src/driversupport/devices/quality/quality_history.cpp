// Loading what a quality analyser has recorded. Measurements are dated at the start of their
// period; waveforms, spectra and events keep the date of their record.
#include <cmath>

#include "driversupport/counters/counter_history.h"
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/devices/quality/captures.h"
#include "driversupport/devices/quality/file_header.h"
#include "driversupport/devices/quality/long_term_flicker.h"
#include "driversupport/devices/quality/quality_analyser.h"
#include "driversupport/devices/quality/quality_tables.h"
#include "driversupport/history/monthly_files.h"
#include "driversupport/logged/month_files.h"

namespace {

// A record is dated at the end of its period, which may be in the next month.
constexpr QDDateTimeSpan kLongestPeriod = {7, 0, 0, 0, 0, 0};

// Of the six voltages, as they were before the transformers' ratio.
constexpr int kSecondaryVoltages[] = {56, 57, 58, 1006, 1007, 1008};
constexpr int kMarks = 366;

// A component of the negative or zero sequence, as a share of that of the positive one.
struct Unbalance {
  const wchar_t* variable;
  uint16_t part, whole;
};
constexpr Unbalance kUnbalances[] = {
    {L"KDV", 801, 800}, {L"KAV", 802, 800}, {L"KDA", 903, 902}, {L"KAA", 904, 902}};

bool OpenWithDates(QDStdFile& file, const wchar_t* path) {
  return file.Open(path, true) && file.StdCode2VarIndex(kStdDate) >= 0;
}

bool HasExactDates(Loader loader) {
  return loader != Loader::kWaveform && loader != Loader::kSpectrum;
}

}  // namespace

// One request's walk through the monthly files.
class QDQualityAnalyser::History {
 public:
  using Wanted = std::vector<WantedVariable>;

  History(const QDQualityAnalyser& device, QDLoggerData& data, const QDDateTime& from,
          const QDDateTime& to)
      : device_(device), tables_(device.Tables()), data_(data), from_(from), to_(to) {}

  // Variables of one loader and one kind of file. True when there was any such file.
  bool Load(Loader loader, int type, const Wanted& wanted);

 private:
  bool Open(QDStdFile& file, const QDDateTime& month, int type) const;
  bool OpenEnergies(QDStdFile& file, const QDDateTime& month) const;
  QDDateTimeSpan FilePeriod() const { return StoredPeriod(file_, device_.Period()); }
  int ColumnOf(const QDStdFile& file, int variable) const;
  // Its place among the variables that follow the one of that name.
  int After(const wchar_t* first, int variable) const { return variable - tables_.Find(first); }

  void LoadSTD(const Wanted& wanted);
  RecordColumn PlainColumn(int variable) const;
  RecordColumn Stored(int variable) const;
  int SecondaryColumn(int voltage) const;  // -1 when the file has none
  RecordColumn Voltage(int which) const;
  RecordColumn OfNominal(int phase) const;
  RecordColumn Apparent(bool generated) const;
  RecordColumn Share(const Unbalance& unbalance) const;

  void LoadEnergy(const Wanted& wanted);
  void LoadPLT(const Wanted& wanted);
  void LoadCaptures(Loader loader, const Wanted& wanted);
  bool LoadEvents(const QDDateTime& month, Loader loader, const Wanted& wanted);
  CaptureReader Capture(int variable) const;

  const QDQualityAnalyser& device_;
  const ModelTables& tables_;
  QDLoggerData& data_;
  const QDDateTime from_, to_;
  QDStdFile file_;
  std::map<int, LongTermFlicker> flicker_;  // by the place in the data set; it outlasts a month
};

bool QDQualityAnalyser::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) {
  data.SetPeriod(Period());
  // A configuration that is loaded again brings its own period back.
  if (Options().identified) data.SetPeriod({0, 0, 0, Timings().measurements, 0, 0});
  std::map<std::pair<Loader, int>, History::Wanted> families;
  for (const WantedVariable& variable : WantedVariables(data.Info(), *this)) {
    const HistoryRun& run = RunOf(variable.index);
    families[{run.loader, run.file == HistoryRun::kNoFile ? kFileStd : run.file}].push_back(
        variable);
  }
  History history(*this, data, from, to);
  bool loaded = false;
  for (const auto& [family, wanted] : families) {
    loaded = history.Load(family.first, family.second, wanted) || loaded;
  }
  return loaded;
}

bool QDQualityAnalyser::HoldsCaptures(const QDStdFile& file, unsigned index) const {
  const int variable = static_cast<int>(index);
  const HistoryRun& run = RunOf(variable);
  if (run.loader != Loader::kWaveform) return QDModelDevice::HoldsCaptures(file, index);
  const int channel = variable - Tables().Find(run.first);
  return file.StdSample2VarIndex(static_cast<uint16_t>(channel)) >= 0;
}

bool QDQualityAnalyser::History::Load(Loader loader, int type, const Wanted& wanted) {
  const QDDateTime first = loader == Loader::kFlicker ? from_ - LongTermFlicker::kWindow : from_;
  const QDDateTime last = std::max(to_, to_ + kLongestPeriod);
  return LoadMonths(std::min(first, from_), last, [&](const QDDateTime& month) {
    if (type == kFileEvq) return LoadEvents(month, loader, wanted);
    if (loader == Loader::kEnergy ? !OpenEnergies(file_, month) : !Open(file_, month, type)) {
      return false;
    }
    switch (loader) {
      case Loader::kPlain:
        LoadSTD(wanted);
        break;
      case Loader::kEnergy:
        LoadEnergy(wanted);
        break;
      case Loader::kFlicker:
        LoadPLT(wanted);
        break;
      default:
        LoadCaptures(loader, wanted);
    }
    return true;
  });
}

bool QDQualityAnalyser::History::Open(QDStdFile& file, const QDDateTime& month, int type) const {
  return OpenWithDates(file, device_.FilePath(month, type));
}

// Until the analyser has said where they are, the month's files tell.
bool QDQualityAnalyser::History::OpenEnergies(QDStdFile& file, const QDDateTime& month) const {
  const AnalyserOptions options = device_.Options();
  if (options.identified) return Open(file, month, options.energy_file ? kFileZab : kFileStd);
  return Open(file, month, kFileZab) || Open(file, month, kFileStd);
}

// -1 when the file lacks it. The waveforms' words end in the codes of the voltages.
int QDQualityAnalyser::History::ColumnOf(const QDStdFile& file, int variable) const {
  const CVariable& described = *device_.Variable(variable);
  const int column = described.Stored() ? file.StdCode2VarIndex(described.StdCode()) : -1;
  return column >= 0 && file.VarStdType(column) <= kStdThousandths ? column : -1;
}

void QDQualityAnalyser::History::LoadSTD(const Wanted& wanted) {
  PlacedColumns columns;
  for (const WantedVariable& variable : wanted) {
    if (RecordColumn column = PlainColumn(variable.index))
      columns.emplace_back(variable.position, column);
  }
  AddRows(data_, columns, file_, FilePeriod(), from_, to_);
}

// Empty when the file has nothing for the variable.
RecordColumn QDQualityAnalyser::History::PlainColumn(int variable) const {
  const std::wstring_view name = device_.Variable(variable)->Name();
  if (variable < std::ssize(kSecondaryVoltages)) return Voltage(variable);
  if (name.starts_with(L"VPNOMI")) return OfNominal(After(L"VPNOMI1", variable));
  if (name == L"VAI" || name == L"NVAI") return Apparent(name == L"NVAI");
  for (const Unbalance& unbalance : kUnbalances) {
    if (name == unbalance.variable) return Share(unbalance);
  }
  return Stored(variable);
}

RecordColumn QDQualityAnalyser::History::Stored(int variable) const {
  const int column = ColumnOf(file_, variable);
  if (column < 0) return {};
  return NumbersOf(file_, column);
}

int QDQualityAnalyser::History::SecondaryColumn(int voltage) const {
  return file_.StdCode2VarIndex(static_cast<uint16_t>(kSecondaryVoltages[voltage]));
}

// The voltages are the first variables: those of the phases, then those between them.
RecordColumn QDQualityAnalyser::History::Voltage(int which) const {
  const int column = SecondaryColumn(which);
  const RecordColumn primary = Stored(which);
  if (column < 0) return primary;
  return [this, column, primary, ratio = VoltageRatio(file_)]() -> std::optional<double> {
    if (!file_.LacksValue(column)) return file_.VarValue(column) * ratio;
    return primary ? primary() : std::nullopt;
  };
}

RecordColumn QDQualityAnalyser::History::OfNominal(int phase) const {
  const int line = phase + 3;
  const auto serves = [this](int voltage, int other) {
    return device_.Variable(voltage)->Enabled() &&
           (!device_.Variable(other)->Enabled() || ColumnOf(file_, voltage) >= 0);
  };
  const int which = serves(phase, line) ? phase : serves(line, phase) ? line : -1;
  if (which < 0) return {};
  const RecordColumn voltage = Voltage(which);
  const double nominal = SecondaryNominalVoltage(file_) * VoltageRatio(file_);
  if (!voltage || nominal == 0) return {};
  return [this, voltage, nominal, column = SecondaryColumn(which)]() -> std::optional<double> {
    // The header tells the nominal voltage behind the present transformers alone.
    if (file_.LacksValue(column)) return {};
    const std::optional<double> volts = voltage();
    return volts ? std::optional(*volts * 100 / nominal) : std::nullopt;
  };
}

// The analyser records it once, for both directions; that of the first phase tells whose it is.
RecordColumn QDQualityAnalyser::History::Apparent(bool generated) const {
  const RecordColumn own = Stored(tables_.Find(generated ? L"NVAI" : L"VAI"));
  const RecordColumn both = Stored(tables_.Find(L"VAI")),
                     generating = Stored(tables_.Find(L"NAPI1"));
  if ((generated && own) || !both || !generating) return own;
  return [=] { return (generating().value_or(0) > 0) == generated ? both() : 0; };
}

RecordColumn QDQualityAnalyser::History::Share(const Unbalance& unbalance) const {
  const int part = file_.StdCode2VarIndex(unbalance.part);
  const int whole = file_.StdCode2VarIndex(unbalance.whole);
  if (part < 0 || whole < 0) return {};
  return [this, part, whole]() -> std::optional<double> {
    if (file_.VarValue(whole) == 0 || file_.LacksValue(part)) return {};
    return std::min(std::abs(file_.VarValue(part) / file_.VarValue(whole)) * 100, 100.0);
  };
}

void QDQualityAnalyser::History::LoadEnergy(const Wanted& wanted) {
  CounterHistory<QDStdFile> counters(
      file_, CounterReadings::Zero::kIsAReading,
      [this](const QDStdFile& file, int counter) {
        return NumbersOf(file, ColumnOf(file, counter));
      },
      [this](QDStdFile& file, const QDDateTime& month) { return OpenEnergies(file, month); },
      [this](const QDStdFile& file, int counter) {
        return MarksOf(file, device_.Variable(counter)->StdCode());
      });
  // Without a scale the file counts watt-hours.
  const double step = std::pow(10, HeaderValue(file_, 322).value_or(0)) / 1000;
  PlacedColumns columns;
  for (const auto& [position, index] : wanted) {
    const ModelTables::HistoryRow& row = tables_.History(index);
    const CounterRange range = InSteps(*tables_.CounterOf(row.counter), step);
    if (const CounterReadings* counter = counters.Follow(row.counter, range)) {
      columns.emplace_back(
          position, [counter, kind = row.end] { return ValueOf(*counter, kind); },
          row.end == ValueKind::kInstant);
    }
  }
  AddRows(data_, columns, file_, FilePeriod(), from_, to_,
          [&](const QDDateTime&, int record) { counters.Next(record); });
}

void QDQualityAnalyser::History::LoadPLT(const Wanted& wanted) {
  std::vector<std::pair<int, int>> columns;  // by the place in the data set
  for (const WantedVariable& variable : wanted) {
    const int column = ColumnOf(file_, tables_.Find(L"PST1") + After(L"PLT1", variable.index));
    if (column >= 0) columns.emplace_back(variable.position, column);
  }
  const int marks = file_.StdCode2VarIndex(kMarks);
  const QDDateTime first = std::min(from_, from_ - LongTermFlicker::kWindow);
  WalkRecords(file_, FilePeriod(), first, to_, [&](const QDDateTime& time, int) {
    for (const auto& [position, column] : columns) {
      if (file_.LacksValue(column)) continue;
      LongTermFlicker& flicker = flicker_[position];
      flicker.Add(time, file_.VarValue(column),
                  static_cast<uint16_t>(Whole(file_.VarValue(marks))));
      if (time < from_) continue;
      QDValue value;
      value.SetComplex(flicker.Value(FilePeriod()));
      data_.NewRecord(time).SetValue(position, value);
    }
  });
}

void QDQualityAnalyser::History::LoadCaptures(Loader loader, const Wanted& wanted) {
  std::vector<std::pair<int, CaptureReader>> readers;
  for (const WantedVariable& variable : wanted) {
    readers.emplace_back(variable.position, Capture(variable.index));
  }
  for (int i = file_.SearchByTime(from_, kSearchBefore); i >= 0 && i < file_.NRecords(); ++i) {
    QDDateTime time;
    if (!file_.GoRecord(i) || !file_.RecordDate(time)) continue;
    if (!HasExactDates(loader)) time = RowTime(file_, {});
    if (time >= to_) break;
    if (time < from_) continue;
    for (const auto& [position, read] : readers) {
      if (const QDValue value = read(); value.IsComplex()) {
        data_.NewRecord(time).SetValue(position, value);
      }
    }
  }
}

bool QDQualityAnalyser::History::LoadEvents(const QDDateTime& month, Loader loader,
                                            const Wanted& wanted) {
  bool loaded = false;
  for (const QDWString& path : EventFilesOf(device_.FilePath(month, kFileEvq))) {
    if (!OpenWithDates(file_, path)) continue;
    LoadCaptures(loader, wanted);
    loaded = true;
  }
  return loaded;
}

CaptureReader QDQualityAnalyser::History::Capture(int variable) const {
  const HistoryRun& run = device_.RunOf(variable);
  const int place = After(run.first, variable);
  switch (run.loader) {
    case Loader::kWaveform:
      return WaveformReader(file_, place + 1);
    case Loader::kEvent:
      return EventReader(file_, place % 3 + 1);
    case Loader::kEventVoltages:
      return EventReader(file_, place + 1, std::max(5000 / device_.Timings().frequency, 1));
    case Loader::kEventWaveform:
      return EventWaveformReader(file_, place + 1);
    case Loader::kExtendedEvent:
      return ExtendedEventReader(file_);
    default:
      std::vector<int> columns;
      for (const int order : tables_.History(variable).harmonics) {
        columns.push_back(ColumnOf(file_, order));
      }
      return SpectrumReader(file_, std::move(columns));
  }
}
