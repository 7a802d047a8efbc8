#include <limits>
#include <map>
#include <set>

#include "driversupport/logged/logger_data.h"
#include "driversupport/virtual/calculated_variable.h"
#include "driversupport/virtual/calculated_variables.h"
#include "support/value.h"

namespace {

const QDDateTimeSpan kMinute(0, 0, 1, 0, 0, 0);

// A value that belongs into every record, and its place there.
struct SteadyValue {
  int place;
  QDValue value;
  std::unique_ptr<QDDriverVariable> follows_time;  // set where each record has its own
};

// Adds a variable that a formula names. A steady one is not to be loaded: it comes without a
// driver.
void AddReference(const QDWString& name, QDLoggerInfo& info) {
  if (info.VariableIndex(name) >= 0) return;
  QDDriverVariable variable(name);
  variable.Lock();
  const auto* group = dynamic_cast<QDDriverVirtualCalculatedVariables*>(variable.Driver());
  tagSVariableInfo description;
  if (group && group->IsSteady(variable.Id()) && variable.Info(description)) {
    info.AddVariable(name, description);
  } else {
    info.AddVariable(name);
  }
}

// The variables that a formula names; none when it is wrong.
std::vector<QDToken> AddReferences(const wchar_t* formula, QDLoggerInfo& info) {
  std::vector<QDToken> references;
  QDEvaluator evaluator(formula);
  evaluator.SetFlags(kFlagReport);
  if (evaluator.AnalizeExpression() != 0) return references;
  evaluator.GetDeviceVariables(references);
  for (const QDToken& reference : references) AddReference(reference.GetValue(), info);
  return references;
}

void AddSteadyValue(const QDWString& name, int place, std::vector<SteadyValue>& values) {
  auto variable = std::make_unique<QDDriverVariable>(name);
  if (!variable->Lock()) return;
  const auto* group = dynamic_cast<QDDriverVirtualCalculatedVariables*>(variable->Driver());
  QDValue value;
  if (group && group->FollowsTime(variable->Id())) {
    values.push_back({place, value, std::move(variable)});
  } else if (variable->ReadValue(value)) {
    values.push_back({place, value, nullptr});
  }
}

// The present values of the variables that came without a driver.
std::vector<SteadyValue> SteadyValues(const QDLoggerInfo& info) {
  std::vector<SteadyValue> values;
  int place = 0;
  for (auto i = info.VarsBegin(); i != info.VarsEnd(); ++i, ++place) {
    if (dynamic_cast<const QDDriverVariable*>(i->get())) continue;
    AddSteadyValue((*i)->Name(), place, values);
  }
  return values;
}

tagSVariableInfo Described(const QDLoggerInfo& info, int place) {
  tagSVariableInfo described;
  return (*(info.VarsBegin() + place))->Info(described) ? described : tagSVariableInfo();
}

// How far apart most of a variable's records are, in seconds. A break is no step: one that is found
// only once tells nothing, as one beyond the longest save period.
int UsualStep(QDLoggerData& data, int place) {
  constexpr int kLongestPeriod = 3600;
  std::map<int, int> steps;
  QDDateTime previous;
  for (const QDLoggerData::CDataRecord& record : data.RecordGroup({})) {
    if (!record.IsValid(place)) continue;
    if (previous.Valid()) ++steps[(record.Time() - previous).TotalSeconds()];
    previous = record.Time();
  }
  steps.erase(steps.upper_bound(kLongestPeriod), steps.end());
  const auto usual = std::ranges::max_element(steps, {}, [](auto& s) { return s.second; });
  return usual != steps.end() && usual->second > 1 ? usual->first
                                                   : Described(data.Info(), place).period;
}

// How far apart the values of steady variables may be, when they are read in these steps.
QDDateTimeSpan StepOf(const std::vector<SteadyValue>& values, const QDLoggerInfo& info,
                      const QDDateTimeSpan& expected) {
  constexpr QDDateTimeSpan kQuarter(0, 0, 15, 0, 0, 0), kHour(0, 1, 0, 0, 0, 0);
  const auto is_same_in_any = [&](const SteadyValue& steady) {
    const int sample_mode = Described(info, steady.place).sample_mode;
    return sample_mode != kSampleDifferential && sample_mode != kSampleSamples;
  };
  if (expected <= kMinute || !std::ranges::all_of(values, is_same_in_any)) return kMinute;
  const auto follows_time = [](const SteadyValue& steady) {
    return steady.follows_time != nullptr;
  };
  if (std::ranges::none_of(values, follows_time)) return expected;
  return expected < kHour ? kMinute : kQuarter;
}

// Those that follow the time are read in the present Reading, which tells that of the record.
void SetValues(QDLoggerData::CDataRecord& record, const std::vector<SteadyValue>& values) {
  for (const SteadyValue& steady : values) {
    QDValue value;
    if (!steady.follows_time) {
      record.SetValue(steady.place, steady.value);
    } else if (steady.follows_time->ReadValue(value)) {
      record.SetValue(steady.place, value);
    }
  }
}

}  // namespace

bool QDDriverVirtualCalculatedVariables::Load(QDLoggerData& data, const QDDateTime& from,
                                              const QDDateTime& to, const wchar_t*) {
  return Load(data, from, to);
}

bool QDDriverVirtualCalculatedVariables::Load(QDLoggerData& data, const QDDateTime& from,
                                              const QDDateTime& to) {
  const Reading reading(from, to);
  std::vector<Request> steady, computed;
  int place = 0;
  for (auto i = data.Info().VarsBegin(); i != data.Info().VarsEnd(); ++i, ++place) {
    const auto* variable = dynamic_cast<const QDDriverVariable*>(i->get());
    if (!variable || variable->Driver() != this || variable->Flags() != 0) continue;
    const Request request{place, variable->Id()};
    const CCalculatedVariable* formula = Formula(request.index);
    if (IsSteady(request.index)) {
      steady.push_back(request);
    } else if (formula && formula->IsReady()) {
      computed.push_back(request);
    }
  }
  if (!computed.empty()) LoadComputed(computed, data, reading);
  if (!steady.empty()) LoadSteady(steady, data, from, to);
  return true;
}

// A formula that is asked for, and what it is computed of.
struct QDDriverVirtualCalculatedVariables::Needs {
  int place;
  CCalculatedVariable* formula;
  std::vector<int> counters = {}, others = {};  // the places of the devices' variables
  // A sum of counters goes on without those that say nothing: their next reading makes up for it.
  bool is_sum = false;
};

// The formulas by the steps in which they count, in seconds. Devices may store at different
// periods: a formula then has steps of the longest one of its variables, so that a value stands
// beside all that the others have stored in its time.
class QDDriverVirtualCalculatedVariables::Steps {
 public:
  // The source has all that they refer to.
  explicit Steps(QDLoggerData& source)
      : source_(source),
        steady_(SteadyValues(source.Info())),
        missing_are_zero_(source.Info()),
        shortest_(source.RecordGroup({}).Period().TotalSeconds()) {
    missing_are_zero_.EnableVariablesDefaultValue(true);
  }

  void Add(int place, CCalculatedVariable* formula, const std::vector<QDToken>& references) {
    Needs needs = {place, formula};
    needs.is_sum = formula->SampleMode() == kSampleDifferential;
    for (const QDToken& reference : references) {
      const int variable = source_.Info().VariableIndex(reference.GetValue());
      if (variable < 0 || std::ranges::count(steady_, variable, &SteadyValue::place) > 0) continue;
      const bool is_counter =
          Described(source_.Info(), variable).sample_mode == kSampleDifferential;
      (is_counter ? needs.counters : needs.others).push_back(variable);
    }
    // A total is the same in steps of any length, so the present save period of its devices serves,
    // without a guess at that of the records.
    const bool is_total = needs.is_sum && needs.others.empty();
    std::set<int> steps;
    for (const std::vector<int>& places : {needs.counters, needs.others}) {
      for (const int variable : places) {
        steps.insert(is_total ? Described(source_.Info(), variable).period
                              : UsualStep(source_, variable));
      }
    }
    formulas_[steps.size() > 1 ? *steps.rbegin() : shortest_].push_back(std::move(needs));
  }

  int Shortest() const { return formulas_.begin()->first; }

  void Compute(const Reading& reading, QDLoggerData& data) {
    const QDLoggerData::CRecordGroup& records = source_.RecordGroup({});
    for (const auto& [seconds, formulas] : formulas_) {
      const QDDateTimeSpan step(0, 0, 0, seconds, 0, 0);
      data.SetPeriod(step);
      if (seconds == shortest_) {
        Compute(records, formulas, reading, data);
      } else {
        // The last step ends behind the time that is asked for.
        source_.SelectData(reading.from, reading.to + step);
        Compute(QDLoggerData::CRecordGroup(records, step), formulas, reading, data);
      }
    }
  }

 private:
  void Compute(const QDLoggerData::CRecordGroup& steps, const std::vector<Needs>& formulas,
               const Reading& reading, QDLoggerData& data) const {
    for (QDLoggerData::CDataRecord record : steps.Between(reading.from, reading.to)) {
      const Reading of_record(reading.from, reading.to, record.Time());
      SetValues(record, steady_);
      QDLoggerData::CDataRecord computed = data.NewRecord(record.Time());
      for (const Needs& needs : formulas) {
        const auto is_there = [&record](int place) { return record.IsValid(place); };
        const bool counts_on = needs.is_sum && std::ranges::any_of(needs.counters, is_there) &&
                               std::ranges::all_of(needs.others, is_there);
        double value = 0;
        if (needs.formula->LoadValue(of_record, record,
                                     counts_on ? missing_are_zero_ : source_.Info(), value)) {
          computed.SetValue(needs.place, value);
        }
      }
    }
  }

  QDLoggerData& source_;
  const std::vector<SteadyValue> steady_;
  QDLoggerInfo missing_are_zero_;
  const int shortest_;
  std::map<int, std::vector<Needs>> formulas_;
};

void QDDriverVirtualCalculatedVariables::LoadComputed(const std::vector<Request>& requests,
                                                      QDLoggerData& data, const Reading& reading) {
  QDLoggerInfo info;
  info.EnableVariablesDefaultValue(data.Info().IsEnableVariablesDefaultValue());
  std::vector<std::vector<QDToken>> references;
  for (const Request& request : requests) {
    references.push_back(AddReferences(Formula(request.index)->Formule(), info));
  }
  QDLoggerData source;
  source.Setup(info);
  source.SelectData(reading.from, reading.to);
  if (source.WasTooMuch()) data.CheckRoom(std::numeric_limits<int32_t>::max());
  if (source.RecordGroup({}).NRecords() == 0) return;

  Steps steps(source);
  for (size_t i = 0; i < requests.size(); ++i) {
    steps.Add(requests[i].place, Formula(requests[i].index), references[i]);
  }
  period_ = steps.Shortest();
  steps.Compute(reading, data);
}

void QDDriverVirtualCalculatedVariables::LoadSteady(const std::vector<Request>& requests,
                                                    QDLoggerData& data, const QDDateTime& from,
                                                    const QDDateTime& to) {
  std::vector<SteadyValue> values;
  for (const Request& request : requests) {
    AddSteadyValue((*(data.Info().VarsBegin() + request.place))->Name(), request.place, values);
  }
  if (values.empty()) return;
  data.SetPeriod(kMinute);
  const QDDateTimeSpan step = StepOf(values, data.Info(), data.ExpectedSteps());
  const QDDateTime end = std::min(to, QDDateTime::UTC());
  if (from >= end) return;
  data.CheckRoom((end.Seconds() - from.Seconds()) / step.TotalSeconds());
  for (QDDateTime time = from; time < end;) {
    QDLoggerData::CDataRecord record = data.NewRecord(time);
    const Reading of_record(from, to, time);
    SetValues(record, values);
    if (step > kMinute) {
      time.AdjustToPeriod(step, &from);
      time = time.PeriodEnd(step);
    } else {
      time += kMinute;
    }
  }
}
