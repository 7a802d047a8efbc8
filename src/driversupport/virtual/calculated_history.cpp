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

// The present values of the variables that came without a driver.
std::vector<SteadyValue> SteadyValues(const QDLoggerInfo& info) {
  std::vector<SteadyValue> values;
  int place = 0;
  for (auto i = info.VarsBegin(); i != info.VarsEnd(); ++i, ++place) {
    if (dynamic_cast<const QDDriverVariable*>(i->get())) continue;
    QDDriverVariable variable((*i)->Name());
    QDValue value;
    if (variable.Lock() && variable.ReadValue(value)) values.push_back({place, value});
  }
  return values;
}

// How far apart most of a variable's records are, in seconds.
int UsualStep(const QDLoggerData& data, const QDLoggerData::CRecordGroup& records, int place) {
  std::map<int, int> steps;
  QDDateTime previous;
  for (const QDLoggerData::CDataRecord& record : records) {
    if (!record.IsValid(place)) continue;
    if (previous.Valid()) ++steps[(record.Time() - previous).TotalSeconds()];
    previous = record.Time();
  }
  if (!steps.empty())
    return std::ranges::max_element(steps, {}, [](auto& s) { return s.second; })->first;
  tagSVariableInfo described;
  return (*(data.Info().VarsBegin() + place))->Info(described) ? described.period : 0;
}

// Whether all that the data set wants changes only with what users force, so that it is the same in
// steps of any length.
bool WantsOnlySteady(const QDLoggerInfo& info) {
  return std::all_of(info.VarsBegin(), info.VarsEnd(), [](const auto& wanted) {
    const auto* variable = dynamic_cast<const QDDriverVariable*>(wanted.get());
    if (!variable || variable->Flags() != 0) return false;
    const auto* group = dynamic_cast<const QDDriverVirtualCalculatedVariables*>(variable->Driver());
    tagSVariableInfo described;
    return group && group->IsSteady(variable->Id()) && wanted->Info(described) &&
           described.sample_mode != kSampleDifferential && described.sample_mode != kSampleSamples;
  });
}

void SetValues(QDLoggerData::CDataRecord& record, const std::vector<SteadyValue>& values) {
  for (const SteadyValue& steady : values) record.SetValue(steady.place, steady.value);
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
  std::vector<int> places = {};  // of the devices' variables
  // A sum of counters goes on without those that say nothing: their next reading makes up for it.
  bool is_total = false;
};

void QDDriverVirtualCalculatedVariables::LoadComputed(const std::vector<Request>& requests,
                                                      QDLoggerData& data, const Reading& reading) {
  QDLoggerInfo info;
  info.EnableVariablesDefaultValue(data.Info().IsEnableVariablesDefaultValue());
  std::vector<std::vector<QDToken>> references(requests.size());
  for (size_t i = 0; i < requests.size(); ++i) {
    QDEvaluator formula(Formula(requests[i].index)->Formule());
    formula.SetFlags(kFlagReport);
    if (formula.AnalizeExpression() != 0) continue;
    formula.GetDeviceVariables(references[i]);
    for (const QDToken& reference : references[i]) AddReference(reference.GetValue(), info);
  }
  QDLoggerData source;
  source.Setup(info);
  source.SelectData(reading.from, reading.to);
  if (source.WasTooMuch()) data.CheckRoom(std::numeric_limits<int32_t>::max());
  const QDLoggerData::CRecordGroup& records = source.RecordGroup({});
  if (records.NRecords() == 0) return;

  const QDLoggerInfo& variables = source.Info();
  const std::vector<SteadyValue> steady = SteadyValues(variables);
  const int shortest = records.Period().TotalSeconds();
  std::map<int, std::vector<Needs>> by_step;
  for (size_t i = 0; i < requests.size(); ++i) {
    Needs needs = {requests[i].place, Formula(requests[i].index)};
    std::set<int> steps;
    for (const QDToken& reference : references[i]) {
      const int place = variables.VariableIndex(reference.GetValue());
      if (place < 0 || std::ranges::count(steady, place, &SteadyValue::place) > 0) continue;
      needs.places.push_back(place);
      steps.insert(UsualStep(source, records, place));
    }
    needs.is_total = needs.formula->SampleMode() == kSampleDifferential &&
                     std::ranges::all_of(needs.places, [&](int place) {
                       tagSVariableInfo described;
                       return (*(variables.VarsBegin() + place))->Info(described) &&
                              described.sample_mode == kSampleDifferential;
                     });
    by_step[steps.size() > 1 ? *steps.rbegin() : shortest].push_back(std::move(needs));
  }

  QDLoggerInfo missing_are_zero = variables;
  missing_are_zero.EnableVariablesDefaultValue(true);
  period_ = by_step.begin()->first;
  const auto compute = [&](const QDLoggerData::CRecordGroup& steps,
                           const std::vector<Needs>& formulas) {
    for (QDLoggerData::CDataRecord record : steps.Between(reading.from, reading.to)) {
      SetValues(record, steady);
      QDLoggerData::CDataRecord computed = data.NewRecord(record.Time());
      for (const Needs& needs : formulas) {
        double value = 0;
        const bool counts_on = needs.is_total && std::ranges::any_of(needs.places, [&](int place) {
                                 return record.IsValid(place);
                               });
        if (needs.formula->LoadValue(reading, record, counts_on ? missing_are_zero : variables,
                                     value)) {
          computed.SetValue(needs.place, value);
        }
      }
    }
  };
  // Devices may store at different periods. A formula then counts in steps of the longest one of
  // its variables, so that a value stands beside all that the others have stored in its time.
  for (const auto& [seconds, formulas] : by_step) {
    const QDDateTimeSpan step(0, 0, 0, seconds, 0, 0);
    data.SetPeriod(step);
    if (seconds == shortest) {
      compute(records, formulas);
    } else {
      // The last step ends behind the time that is asked for.
      source.SelectData(reading.from, reading.to + step);
      compute(QDLoggerData::CRecordGroup(records, step), formulas);
    }
  }
}

void QDDriverVirtualCalculatedVariables::LoadSteady(const std::vector<Request>& requests,
                                                    QDLoggerData& data, const QDDateTime& from,
                                                    const QDDateTime& to) {
  std::vector<SteadyValue> values;
  for (const Request& request : requests) {
    QDValue value;
    if (ReadValue(request.index, value)) values.push_back({request.place, value});
  }
  if (values.empty()) return;
  data.SetPeriod(kMinute);
  const bool is_coarse = data.ExpectedSteps() > kMinute && WantsOnlySteady(data.Info());
  const QDDateTimeSpan step = is_coarse ? data.ExpectedSteps() : kMinute;
  const QDDateTime end = std::min(to, QDDateTime::UTC());
  if (from >= end) return;
  data.CheckRoom((end.Seconds() - from.Seconds()) / step.TotalSeconds());
  for (QDDateTime time = from; time < end;) {
    QDLoggerData::CDataRecord record = data.NewRecord(time);
    SetValues(record, values);
    if (is_coarse) {
      time.AdjustToPeriod(step, &from);
      time = time.PeriodEnd(step);
    } else {
      time += kMinute;
    }
  }
}
