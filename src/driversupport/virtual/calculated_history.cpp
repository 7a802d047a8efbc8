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
  if (!computed.empty()) LoadComputed(computed, data, from, to);
  if (!steady.empty()) LoadSteady(steady, data, from, to);
  return true;
}

void QDDriverVirtualCalculatedVariables::LoadComputed(const std::vector<Request>& requests,
                                                      QDLoggerData& data, const QDDateTime& from,
                                                      const QDDateTime& to) {
  QDLoggerInfo info;
  info.EnableVariablesDefaultValue(data.Info().IsEnableVariablesDefaultValue());
  for (const Request& request : requests) {
    QDEvaluator formula(Formula(request.index)->Formule());
    formula.SetFlags(kFlagReport);
    if (formula.AnalizeExpression() != 0) continue;
    std::vector<QDToken> references;
    formula.GetDeviceVariables(references);
    for (const QDToken& reference : references) {
      AddReference(reference.GetValue(), info);
    }
  }
  QDLoggerData source;
  source.Setup(info);
  source.SelectData(from, to);
  const QDLoggerData::CRecordGroup& records = source.RecordGroup({});
  if (records.NRecords() == 0) return;
  period_ = records.Period().TotalSeconds();
  data.SetPeriod(records.Period());
  const std::vector<SteadyValue> steady = SteadyValues(source.Info());
  for (QDLoggerData::CDataRecord record : records) {
    SetValues(record, steady);
    QDLoggerData::CDataRecord computed = data.NewRecord(record.Time());
    for (const Request& request : requests) {
      double value = 0;
      if (Formula(request.index)->LoadValue(record, source.Info(), value)) {
        computed.SetValue(request.place, value);
      }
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
  const QDDateTime end = std::min(to, QDDateTime::UTC());
  for (QDDateTime time = from; time < end; time += kMinute) {
    QDLoggerData::CDataRecord record = data.NewRecord(time);
    SetValues(record, values);
  }
}
