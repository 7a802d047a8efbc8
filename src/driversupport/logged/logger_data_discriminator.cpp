#include "driversupport/logged/logger_data_discriminator.h"

#include <limits>

#include "driversupport/variable_names.h"

namespace {

// A record may be missing: most are at most an hour apart.
constexpr QDDateTimeSpan kShortBreak(0, 2, 0, 0, 0, 0);
// No instrument records less often by itself: what lies further apart are outages.
constexpr QDDateTimeSpan kLongestPeriod(0, 0, 255, 0, 0, 0);

// When the variable had its last four values before that time, within a year; fewer where there
// are no more.
std::vector<QDDateTime> LastValuesBefore(const QDDateTime& time, const QDWString& variable) {
  constexpr size_t kEnough = 4;
  QDLoggerInfo info;
  info.AddVariable(variable);
  QDLoggerData data;
  data.Setup(info);
  constexpr QDDateTimeSpan kHours(0, 4, 0, 0, 0, 0), kMonth(31, 0, 0, 0, 0, 0),
      kYear(366, 0, 0, 0, 0, 0);
  std::vector<QDDateTime> found;
  for (const QDDateTimeSpan& span : {kHours, kMonth, kYear}) {
    data.SelectData(time - span, time);
    const QDLoggerData::CRecordGroup& records = data.RecordGroup({});
    found.clear();
    for (auto record = records.End(); record != records.Begin();) {
      if (!(--record)->IsValid(0)) continue;
      found.insert(found.begin(), record->Time());
      if (found.size() == kEnough) return found;
    }
  }
  return found;
}

// Finds the breaks in a variable's records, if it is a counter.
class Breaks {
 public:
  explicit Breaks(QDVariable& variable) : name_(variable.Name()) {
    tagSVariableInfo info;
    is_counter_ = variable.Info(info) && info.sample_mode == kSampleDifferential;
    period_ = QDDateTimeSpan(0, 0, 0, info.period, 0, 0);
  }
  // The variable's next value.
  void Next(const QDDateTime& time, double value) {
    // Of a 0 nothing is shared: the first value above it asks for those before.
    if (!is_counter_ || (!last_.Valid() && value == 0)) return;
    if (!last_.Valid()) {
      for (const QDDateTime& earlier : LastValuesBefore(time, name_)) Take(earlier);
    }
    Take(time);
  }
  // Of the break that ends with this value; invalid without one.
  const QDDateTime& Begin() const { return begin_; }
  // How long a record stands for, where none is missing.
  const QDDateTimeSpan& Period() const { return period_; }

 private:
  void Take(const QDDateTime& time) {
    const QDDateTimeSpan step = last_.Valid() ? time - last_ : QDDateTimeSpan();
    // The records tell it better than the device, whose period may have been another one then.
    if (usual_ > QDDateTimeSpan() && usual_ <= kLongestPeriod) period_ = usual_;
    begin_ = step > std::max(kShortBreak, period_) ? last_ : QDDateTime();
    // Some instruments record every few hours: then two steps in a row are that long.
    usual_ = step_ > QDDateTimeSpan() ? std::min(step, step_) : step;
    step_ = step;
    last_ = time;
  }

  const QDWString name_;
  bool is_counter_;
  QDDateTime last_, begin_;
  QDDateTimeSpan step_, usual_;  // between the last two values, and the shorter of the last two
  QDDateTimeSpan period_;
};

}  // namespace

bool QDLoggerDataDiscriminator::AddVariable(const wchar_t* name) {
  QDWString file, hour_type, device, variable;
  SplitFilterDriverVariable(name, file, hour_type, device, variable);
  if (file.IsEmpty() || hour_type.IsEmpty() || device.IsEmpty() || variable.IsEmpty()) return false;
  const QDWString plain = JoinDriverVariable(device, variable);
  int index = plain_.VariableIndex(plain);
  if (index < 0) {
    index = static_cast<int>(plain_.NVars());
    plain_.AddVariable(plain);
  }
  variables_.push_back({name, index, FilterOf(file, hour_type)});
  return true;
}

const TariffDiscriminator* QDLoggerDataDiscriminator::Discriminator(const wchar_t* file_name) {
  for (const auto& discriminator : discriminators_) {
    if (discriminator->FileName() == file_name) return discriminator.get();
  }
  discriminators_.push_back(std::make_unique<TariffDiscriminator>(file_name));
  return discriminators_.back().get();
}

int QDLoggerDataDiscriminator::FilterOf(const wchar_t* file_name, const wchar_t* hour_type) {
  const TariffDiscriminator* discriminator = Discriminator(file_name);
  const auto known = std::find_if(filters_.begin(), filters_.end(), [&](const Filter& filter) {
    return filter.discriminator == discriminator && filter.hour_type == hour_type;
  });
  if (known != filters_.end()) return static_cast<int>(known - filters_.begin());
  filters_.push_back({discriminator, hour_type, {}, {}});
  return static_cast<int>(filters_.size()) - 1;
}

bool QDLoggerDataDiscriminator::Filter::Matches(const QDDateTime& local_time) {
  if (local_time < from || local_time >= to) {
    const TariffDiscriminator::Hours hours = discriminator->At(local_time);
    from = hours.from;
    to = hours.to;
    matches = hours.type == hour_type;
  }
  return matches;
}

bool QDLoggerDataDiscriminator::Load(QDLoggerData& data, const QDDateTime& from,
                                     const QDDateTime& to) {
  if (variables_.empty()) return true;
  // Places in the plain set, which drops variables that no driver has, and in the caller's.
  QDLoggerData plain;
  plain.Setup(plain_);
  struct Target {
    int plain_index;
    int index;
    Filter* filter;
  };
  std::vector<Target> targets;
  for (const Variable& variable : variables_) {
    const QDWString& plain_name = (*(plain_.VarsBegin() + variable.plain_index))->Name();
    const Target target{plain.Info().VariableIndex(plain_name),
                        data.Info().VariableIndex(variable.name), &filters_[variable.filter]};
    if (target.plain_index >= 0 && target.index >= 0) targets.push_back(target);
  }
  plain.SelectData(from, to);
  if (plain.WasTooMuch()) data.CheckRoom(std::numeric_limits<int32_t>::max());
  std::vector<Breaks> breaks;  // by places in the plain set
  for (auto i = plain.Info().VarsBegin(); i != plain.Info().VarsEnd(); ++i) {
    breaks.emplace_back(**i);
  }
  data.SetPeriod(plain.Period());
  for (const QDLoggerData::CDataRecord& record : plain.RecordGroup(plain.Period())) {
    const QDDateTime local_time = record.Time().UTC2LTC();
    QDLoggerData::CDataRecord filled = data.NewRecord(record.Time());
    for (size_t i = 0; i < breaks.size(); ++i) {
      if (record.IsValid(i)) breaks[i].Next(record.Time(), record.Value(i));
    }
    for (const Target& target : targets) {
      if (!record.IsValid(target.plain_index)) continue;  // another variable's record
      QDValue value;
      const Breaks& counter = breaks[target.plain_index];
      if (const QDDateTime& begin = counter.Begin(); begin.Valid()) {
        // Records have the time at which their period begins.
        value.SetNumeric(record.Value(target.plain_index) *
                         target.filter->Share((begin + counter.Period()).UTC2LTC(),
                                              (record.Time() + counter.Period()).UTC2LTC()));
      } else if (target.filter->Matches(local_time)) {
        record.Value(target.plain_index, value);
      } else {
        value.SetNumeric(0);
      }
      filled.SetValue(target.index, value);
    }
  }
  return true;
}
