#include "driversupport/virtual/calculated_variable.h"

#include "driversupport/formulas/references.h"
#include "driversupport/variable_names.h"

QDDriverVirtualCalculatedVariables::CCalculatedVariable::CCalculatedVariable(
    const QDDriver& owner, const wchar_t* name, const char* title_xml, int sample_mode,
    int measure_units, const wchar_t* formula)
    : CVariable(name, title_xml, sample_mode, measure_units, 0, 6, kNotStored, 0, 0),
      owner_(owner),
      evaluator_(formula) {
  evaluator_.EnableDiscriminators(false);
  SetFlags(0);
}

thread_local QDDriverVirtualCalculatedVariables::Reading*
    QDDriverVirtualCalculatedVariables::Reading::current_ = nullptr;

QDDriverVirtualCalculatedVariables::Reading::Reading(const QDDateTime& from, const QDDateTime& to,
                                                     const QDDateTime& time)
    : from(from), to(to), time(time), outer_(current_) {
  current_ = this;
}

bool QDDriverVirtualCalculatedVariables::CCalculatedVariable::ReadLast(double& last) {
  if (!Reading::Current()) {
    const Reading reading;
    return ReadLast(last);
  }
  Reading& reading = *Reading::Current();
  const auto [known, is_new] = reading.values.try_emplace(this);
  std::optional<double>& found = known->second;  // stays where it is while others are added
  if (is_new && (ready_ || PrepareFormule())) {
    CSingleLock lock(&evaluating_, TRUE);
    found = Evaluate(reading);
  }
  last = found.value_or(0);
  return found.has_value();
}

std::optional<double> QDDriverVirtualCalculatedVariables::CCalculatedVariable::Evaluate(
    const Reading& reading) {
  evaluator_.SetPeriod(reading.from, reading.to);
  evaluator_.SetTime(reading.time);
  double value = 0;
  int type = 0;
  if (!ready_ || evaluator_.Evaluate(value, type) != 0) return std::nullopt;
  return value;
}

bool QDDriverVirtualCalculatedVariables::CCalculatedVariable::LoadValue(
    const Reading& reading, const QDLoggerData::CDataRecord& record, const QDLoggerInfo& info,
    double& value) {
  if (!Enabled() || !(Flags() & kFlagsLogged)) return false;
  CSingleLock lock(&evaluating_, TRUE);
  evaluator_.SetRecordData(&record, &info);
  const std::optional<double> found = Evaluate(reading);
  evaluator_.SetRecordData(nullptr, nullptr);
  if (found) value = *found;
  return found.has_value();
}

bool QDDriverVirtualCalculatedVariables::CCalculatedVariable::PrepareFormule() {
  FormulaReferences reached;
  reached.path.push_back(JoinDriverVariable(owner_.Name(), Name()));
  CSingleLock lock(&evaluating_, TRUE);
  const bool sound = evaluator_.AnalizeExpression() == 0 &&
                     reached.Follow(evaluator_.Translation()) &&
                     (reached.flags & kCalculatedVariableUses);
  if (sound && SampleMode() == kSampleDifferential) reached.flags |= kFlagDiscriminable;
  evaluator_.SetFlags(static_cast<int>(reached.flags));
  SetFlags(sound ? reached.flags & kCalculatedVariableUses : 0);
  steady_ = !reached.devices;
  follows_time_ = reached.time;
  ready_ = sound;
  return sound;
}
