// The billing meter's records of each save period, and loading its three kinds of files.
#include <cmath>

#include "driversupport/counters/counter_history.h"
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/devices/morvath/morvath.h"
#include "driversupport/devices/morvath/morvath_files.h"
#include "driversupport/history/kvt_file.h"
#include "driversupport/logged/month_files.h"
#include "support/value_complex.h"

using namespace morvath;

namespace {

// Where a variable's history comes from.
enum class Source { kValues, kCurve, kClosures, kClosureValue, kContractedPower };

Source SourceOf(int index) {
  if (IsEnergyTotal(index) || index == At().demand) return Source::kCurve;
  if (index < At().curve_details || index >= At().after_excesses) return Source::kValues;
  if (index < At().closure_families) return Source::kCurve;
  if (index < At().closure_value) return Source::kClosures;
  if (index == At().closure_value) return Source::kClosureValue;
  return index < At().excesses ? Source::kContractedPower : Source::kCurve;
}

// Whether the record of a save period in that kind of file takes the variable, if it is stored.
bool GoesTo(QDDriverDevice::FileType type, int index) {
  return index < At().curve_details && IsEnergyTotal(index) == (type == QDDriverDevice::kFileZab);
}

double ValueOf(const StdRecord& file, int code) {
  return file.VarValue(file.StdCode2VarIndex(static_cast<uint16_t>(code)));
}

// What the current closure says of a family.
std::optional<double> ClosureValue(const QDKvtFile& file, int family) {
  const auto absolute = [&](int energy) {
    return ValueOf(file, kCodeClosureEnergies + 2 * energy);
  };
  const auto increase = [&](int energy) {
    return ValueOf(file, kCodeClosureEnergies + 2 * energy + 1);
  };
  if (family < kActiveBegin) return ValueOf(file, kCodeClosureEnergies + family);
  if (family < kActiveEnd) {
    const double begin = absolute(family - kActiveBegin) - increase(family - kActiveBegin);
    return begin < 0 ? begin + kEnergyRange.top + kEnergyRange.step : begin;  // it has wrapped
  }
  if (family < kMaximumDemand) return absolute(family - kActiveEnd);
  if (family == kMaximumDemand) return ValueOf(file, kCodeDemand);
  if (family == kExcess) return ValueOf(file, kCodeExcess);
  const double apparent = std::hypot(increase(0), increase(1));
  if (family == kPowerFactor && apparent != 0) return increase(0) / apparent;
  return std::nullopt;
}

QDValueComplexKVT::CClosure ClosureOf(const QDKvtFile& file) {
  const auto number = [&](int code) {
    return static_cast<int32_t>(static_cast<int64_t>(ValueOf(file, code)));
  };
  QDValueComplexKVT::CClosure closure;
  int code = kCodeContract;
  for (int32_t* field :
       {&closure.Contract, &closure.Tariff, &closure.AEABS, &closure.AEINC, &closure.IEABS,
        &closure.IEINC, &closure.CEABS, &closure.CEINC, &closure.MD, &closure.EXC}) {
    *field = number(code++);
  }
  code = kCodeClosureReserves;
  for (int32_t& amount : closure.Amounts) amount = number(code++);
  closure.MDDate = COleDateTime(ValueOf(file, kCodeDemandTime));
  closure.EndDate = COleDateTime(ValueOf(file, kCodeClosureEnd));
  return closure;
}

template <typename File>
bool OpenToRead(File& file, const wchar_t* path) {
  return file.Open(path, true) && file.StdCode2VarIndex(kStdDate) >= 0;
}

}  // namespace

void QDDriverDeviceMorvath::DoOneHzCall(const QDDateTime& now) {
  const bool with_totals = !Iec().download;
  const auto end = save_clock_.Due(now, Period(), [&](const SaveClock::Times& stored) {
    RemoveRecords<QDStdFile>(MonthPathOf(*this, kFileStd), Period(), stored);
    if (with_totals) RemoveRecords<QDStdFile>(MonthPathOf(*this, kFileZab), Period(), stored);
  });
  // Its files cannot tell that the first record lacks a reading.
  if (!end || !fresh_values_ || LacksFirstReading()) return;
  PeriodRecord<QDStdFile> values(mutex_), totals(mutex_);
  bool stored =
      BeginRecord(values, kFileStd, *end) && (!with_totals || BeginRecord(totals, kFileZab, *end));
  if (stored) {
    stored = FinishRecord(values, kFileStd);
    if (with_totals && !FinishRecord(totals, kFileZab)) stored = false;
  }
  if (stored) NoteStored();
  SaveDone(stored);
}

bool QDDriverDeviceMorvath::CreateStd(const wchar_t* path) const {
  StdFileTemplate header(Model().file_tag, "Alpha", 1);
  AddModelHeader(header);
  for (int i = 0; i < At().curve_details; ++i) {
    const CVariable& variable = *Variable(i);
    if (variable.Stored() && GoesTo(kFileStd, i)) {
      header.AddRecordVariable(variable.StdType(), variable.StdCode());
    }
  }
  return QDStdFile::Create(path, header);
}

bool QDDriverDeviceMorvath::BeginRecord(PeriodRecord<QDStdFile>& record, FileType type,
                                        const QDDateTime& end) {
  const QDWString path = FilePath(end, type);
  const auto create = [&] {
    return type == kFileZab ? CreateZab(path, Period()) : CreateStd(path);
  };
  if (!OpenToAdd(record.Month(), path, create)) return false;
  CounterSources::ByCode sources = SourcesOfReadings();
  std::erase_if(sources, [type](const auto& source) {
    const bool is_total = source.first < kCodeEnergies + kEnergyQuantities;
    return is_total != (type == kFileZab);
  });
  return record.Begin(path, end, Period(), &counter_sources_, std::move(sources));
}

bool QDDriverDeviceMorvath::FinishRecord(PeriodRecord<QDStdFile>& record, FileType type) {
  QDStdFile& file = record.Month();
  std::vector<CVariable*> written;
  CSingleLock lock(&mutex_, TRUE);
  for (int i = 0; i < At().curve_details; ++i) {
    CVariable& variable = *Variable(i);
    const int column = file.StdCode2VarIndex(variable.StdCode());
    if (!variable.Stored() || !GoesTo(type, i) || column < 0) continue;
    // A 0 behind another reading is taken for none.
    file.SetValue(column, LacksReading(i) ? 0 : variable.StdValue());
    written.push_back(&variable);
  }
  lock.Unlock();
  // A failed record leaves the period's samples for the next one.
  if (!record.Store()) return false;
  lock.Lock();
  for (CVariable* variable : written) variable->ResetStdValue();
  return true;
}

// The files of earlier releases have the energy totals too, but those come from the curve.
int QDDriverDeviceMorvath::StoredColumn(const QDStdFile& file, int index) const {
  return GoesTo(kFileStd, index) ? QDModelDevice::StoredColumn(file, index) : -1;
}

RecordColumn QDDriverDeviceMorvath::OwnColumn(QDStdFile&, int index) const {
  if (SourceOf(index) != Source::kContractedPower) return {};
  return [watts = contracted_powers_[index - At().contracted_powers].load()] { return watts; };
}

// What one data set wants of the curve and the closures. Loaders answer whether they read the file.
class QDDriverDeviceMorvath::HistoryRequest {
 public:
  HistoryRequest(const QDDriverDeviceMorvath& device, QDLoggerData& data, const QDDateTime& from,
                 const QDDateTime& to)
      : device_(device), data_(data), from_(from), to_(to) {
    for (const WantedVariable& variable : WantedVariables(data.Info(), device)) {
      wanted_[static_cast<int>(SourceOf(variable.index))].push_back(variable);
    }
  }

  const std::vector<WantedVariable>& Wanted(Source source) const {
    return wanted_[static_cast<int>(source)];
  }

  bool LoadCurve(const wchar_t* path) {
    QDStdFile file;
    if (!OpenToRead(file, path)) return false;
    const auto total = [](const QDStdFile& month, int quantity) {
      const auto code = static_cast<uint16_t>(kCodeEnergies + quantity);
      return NumbersOf(month, month.StdCode2VarIndex(code));
    };
    CounterHistory<QDStdFile> totals(file, CounterReadings::Zero::kMayBeNone, total,
                                     MonthsOf<QDStdFile>(device_, kFileZab),
                                     [](const QDStdFile& month, int quantity) {
                                       return MarksOf(month, kCodeEnergies + quantity);
                                     });
    PlacedColumns columns;
    for (const auto& [position, index] : Wanted(Source::kCurve)) {
      if (index >= At().curve_details && index < At().closure_families) {
        const int column = file.StdCode2VarIndex(device_.Variable(index)->StdCode());
        if (column < 0) continue;
        columns.emplace_back(position, [&file, column] { return file.VarValue(column); });
        continue;
      }
      const int family = index < At().demand ? (index - At().energies) / kPhaseRun : 0;
      if (const auto* readings = totals.Follow(family % kEnergyQuantities, kEnergyRange)) {
        columns.emplace_back(position, CurveColumn(*readings, index),
                             device_.Variable(index)->SampleMode() == kSampleDifferential);
      }
    }
    const QDDateTimeSpan period = StoredPeriod(file, device_.Period());
    AddRows(data_, columns, file, period, from_, to_, [&](const QDDateTime& time, int record) {
      totals.Next(record);
      AddContractedPowers(time);
    });
    return true;
  }

  bool LoadCloses(const wchar_t* path) {
    return WalkClosures(path, [&](const QDKvtFile& file, const QDDateTime& time) {
      AddContractedPowers(time);
      for (const auto& [position, index] : Wanted(Source::kClosures)) {
        const int place = (index - At().closure_families) % kFamilyRun;
        if (index >= At().closure_begins || file.RecordContract() != place / kContractRun + 1 ||
            file.RecordTariff() != (place + 1) % kContractRun) {
          continue;
        }
        QDLoggerData::CDataRecord row = data_.NewRecord(time);
        if (const auto value = ClosureValue(file, (index - At().closure_families) / kFamilyRun)) {
          row.SetValue(position, *value);
        }
      }
    });
  }

  // All closures of one date make one value.
  bool LoadKvt(const wchar_t* path) {
    QDValueComplexKVT closures;
    QDDateTime date;
    return WalkClosures(path, [&](const QDKvtFile& file, const QDDateTime& time) {
      if (std::exchange(date, time) != time) closures.Reset();
      closures.Closures.push_back(ClosureOf(file));
      QDValue value;
      value.SetComplex(closures);
      for (const WantedVariable& variable : Wanted(Source::kClosureValue)) {
        data_.NewRecord(time).SetValue(variable.position, value);
      }
    });
  }

 private:
  RecordColumn CurveColumn(const CounterReadings& total, int index) const {
    if (index < At().demand) {
      constexpr ValueKind kKinds[] = {ValueKind::kInstant, ValueKind::kBegin, ValueKind::kEnd};
      const ValueKind kind = kKinds[(index - At().energies) / kPhaseRun / kEnergyQuantities];
      return [&total, kind] { return ValueOf(total, kind); };
    }
    // In kW, over the time between the two records: a gap makes it longer, and a month may hold
    // both our records and the meter's own.
    constexpr int kHour = 3600;
    const RecordColumn demand = [&total] {
      const std::optional<double> rate = total.Rate();
      return rate ? std::optional(kHour * *rate) : rate;
    };
    if (index == At().demand) return demand;
    return [demand, contracted = device_.contracted_powers_[index - At().excesses].load()] {
      const std::optional<double> power = demand();
      if (!power) return power;
      const double above = std::max(*power - contracted / 1000.0, 0.0);
      return std::optional(above * above);
    };
  }

  void AddContractedPowers(const QDDateTime& time) {
    for (const auto& [position, index] : Wanted(Source::kContractedPower)) {
      data_.NewRecord(time).SetValue(
          position, device_.contracted_powers_[index - At().contracted_powers].load());
    }
  }

  // Closures keep their date.
  template <typename Use>
  bool WalkClosures(const wchar_t* path, Use use) {
    QDKvtFile file;
    if (!OpenToRead(file, path)) return false;
    WalkRecords(file, {}, from_, to_, [&](const QDDateTime& time, int) { use(file, time); });
    return true;
  }

  const QDDriverDeviceMorvath& device_;
  QDLoggerData& data_;
  const QDDateTime from_, to_;
  std::vector<WantedVariable> wanted_[5];  // by Source
};

bool QDDriverDeviceMorvath::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) {
  // An interval is stored at its end, and the meter's may be longer than our save period.
  constexpr QDDateTimeSpan kLongestInterval(0, 0, 255, 0, 0, 0);
  data.SetPeriod(Period());
  HistoryRequest request(*this, data, from, to);
  // Contracted powers are in the rows of the others; alone, in those of the values.
  const bool has_rows =
      std::ranges::any_of(std::array{Source::kCurve, Source::kClosures, Source::kClosureValue},
                          [&](Source source) { return !request.Wanted(source).empty(); });
  const bool wants_values = !request.Wanted(Source::kValues).empty() ||
                            (!has_rows && !request.Wanted(Source::kContractedPower).empty());
  bool loaded = wants_values && QDModelDevice::Load(data, from, to);
  const auto load = [&](Source source, FileType type,
                        bool (HistoryRequest::*loader)(const wchar_t*)) {
    if (request.Wanted(source).empty()) return;
    loaded |= LoadMonths(from, to + kLongestInterval, [&](const QDDateTime& month) {
      return (request.*loader)(FilePath(month, type));
    });
  };
  load(Source::kCurve, kFileZab, &HistoryRequest::LoadCurve);
  load(Source::kClosures, kFileVop, &HistoryRequest::LoadCloses);
  load(Source::kClosureValue, kFileVop, &HistoryRequest::LoadKvt);
  return loaded;
}
