#include "driversupport/logged/logger_data_discriminator.h"

#include <limits>

#include "driversupport/variable_names.h"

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
  data.SetPeriod(plain.Period());
  for (const QDLoggerData::CDataRecord& record : plain.RecordGroup(plain.Period())) {
    const QDDateTime local_time = record.Time().UTC2LTC();
    QDLoggerData::CDataRecord filled = data.NewRecord(record.Time());
    for (const Target& target : targets) {
      if (!record.IsValid(target.plain_index)) continue;  // another variable's record
      QDValue value;
      if (target.filter->Matches(local_time)) {
        record.Value(target.plain_index, value);
      } else {
        value.SetNumeric(0);
      }
      filled.SetValue(target.index, value);
    }
  }
  return true;
}
