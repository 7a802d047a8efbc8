#include "driversupport/variable.h"

#include <cmath>
#include <string>
#include <string_view>

#include "driversupport/descriptions.h"
#include "platform/system/text/text.h"

namespace {

const char* SharedTitle(const char* title) {
  if (std::string_view(title).starts_with("<text")) return SharedText(title);
  return SharedText(("<textStr>" + std::string(title) + "</textStr>").c_str());
}

uint32_t AllFlags(uint32_t flags, uint16_t std_type) {
  if (std_type != kNotStored) flags |= kFlagsLogged;
  return flags | kFlagEvent | kFlagScreen;
}

size_t NameHash(std::wstring_view name) { return std::hash<std::wstring_view>()(name); }

}  // namespace

QDDriver::CVariable::CVariable(const wchar_t* name, const char* title_xml, int sample_mode,
                               int measure_units, int units_factor, int decimals, uint16_t std_type,
                               uint16_t std_code, uint32_t flags)
    : description_(SharedDescription(
          {.name = SharedText(name),
           .title_xml = SharedTitle(title_xml ? title_xml : WideToUtf8(name).c_str()),
           .sample_mode = sample_mode,
           .measure_units = measure_units,
           .units_factor = units_factor,
           .decimals = decimals,
           .user_unit_factor = units_factor,
           .user_decimals = decimals,
           .flags = AllFlags(flags, std_type),
           .std_type = std_type,
           .std_code = std_code})) {}

void QDDriver::CVariable::SetValue(double sample) {
  // Extremes are kept twice: since the last reset for the viewers, and in this period for the file.
  const auto keep_extreme = [&](double folded, double shown, double stored, double sign) {
    if (restart_ || sign * folded > sign * shown) Show(sample);
    if (samples_ == 0 || sign * folded > sign * stored) period_ = sample;
    samples_ = 1;
  };
  switch (SampleMode()) {
    case kSampleMax:
      keep_extreme(sample, value_, period_, 1);
      break;
    case kSampleMin:
      keep_extreme(sample, value_, period_, -1);
      break;
    case kSamplePfMax:
      keep_extreme(FoldPowerFactor(sample), FoldPowerFactor(value_), FoldPowerFactor(period_), 1);
      break;
    case kSamplePfMin:
      keep_extreme(FoldPowerFactor(sample), FoldPowerFactor(value_), FoldPowerFactor(period_), -1);
      break;
    case kSampleAverage:
      Show(sample);
      period_ += sample;
      ++samples_;
      break;
    case kSamplePfAverage:
      Show(sample);
      period_ += FoldPowerFactor(sample);
      ++samples_;
      break;
    case kSampleLast:
    case kSampleDifferential:
    case kSampleFirst:
      Show(sample);
      samples_ = 1;
      break;
    default:
      break;
  }
  restart_ = false;
  ConfirmShown();
}

double QDDriver::CVariable::StdValue() const {
  if (samples_ == 0) return value_;
  switch (SampleMode()) {
    case kSampleMax:
    case kSampleMin:
    case kSamplePfMax:
    case kSamplePfMin:
      return period_;
    case kSampleAverage:
      return period_ / samples_;
    case kSamplePfAverage:
      return PowerFactorFromStd(period_ / samples_);
    case kSampleLast:
    case kSampleDifferential:
    case kSampleFirst:
      return value_;
    default:
      return 0;
  }
}

void QDDriver::CVariable::SetValueAnew(double sample) {
  restart_ = true;
  SetValue(sample);
}

bool QDDriver::CVariable::ReadLast(double& last) {
  const double present = present_.load(std::memory_order_acquire);
  const bool is_present = !std::isnan(present);
  last = is_present ? present : value_.load(std::memory_order_relaxed);
  return is_present;
}

bool QDDriver::CVariable::HasValue() {
  double last = 0;
  return ReadLast(last);
}

double QDDriver::CVariable::Value() {
  double last = 0;
  ReadLast(last);
  return last;
}

void QDDriver::CVariable::ResetValue() {
  restart_ = true;
  invalidateInstantaneousValue();
}

void QDDriver::CVariable::Reset() {
  Show(0);
  ResetValue();
  ResetStdValue();
}

void QDDriver::CVariable::ResetStdValue() {
  samples_ = 0;
  period_ = 0;
}

void QDDriver::CVariable::Info(tagSVariableInfo& info) const {
  const QDVariableDescription& description = Description();
  info.name = description.name;
  info.title_xml = description.title_xml;
  info.sample_mode = description.sample_mode;
  info.measure_units = description.measure_units;
  info.units_factor = description.units_factor;
  info.decimals = description.decimals;
  info.user_unit_factor = description.user_unit_factor;
  info.user_decimals = description.user_decimals;
  info.flags = description.flags;
}

template <typename Change>
void QDDriver::CVariable::Describe(Change change) {
  QDVariableDescription description = Description();
  change(description);
  description_ = SharedDescription(description);
}

void QDDriver::CVariable::SetTitleXml(const char* title) {
  Describe([title](QDVariableDescription& d) { d.title_xml = SharedTitle(title); });
}
void QDDriver::CVariable::SetStdCode(uint16_t code) {
  Describe([code](QDVariableDescription& d) { d.std_code = code; });
}
void QDDriver::CVariable::SetSampleMode(int mode) {
  Describe([mode](QDVariableDescription& d) { d.sample_mode = mode; });
}
void QDDriver::CVariable::SetMeasureUnits(int units) {
  Describe([units](QDVariableDescription& d) { d.measure_units = units; });
}
void QDDriver::CVariable::SetFlags(uint32_t flags) {
  Describe([flags](QDVariableDescription& d) { d.flags = flags; });
}
void QDDriver::CVariable::SetUserDecimals(int decimals) {
  Describe([decimals](QDVariableDescription& d) { d.user_decimals = decimals; });
}
void QDDriver::CVariable::SetUnits(int factor, int decimals) {
  Describe([factor, decimals](QDVariableDescription& d) {
    d.units_factor = factor;
    d.decimals = decimals;
  });
}
void QDDriver::CVariable::SetUserUnits(int factor, int decimals) {
  constexpr int kAsRead = 500;
  Describe([factor, decimals](QDVariableDescription& d) {
    d.user_unit_factor = factor == kAsRead ? d.units_factor : factor;
    d.user_decimals = factor == kAsRead ? d.decimals : decimals;
  });
}

QDDriver::COutputVariable::COutputVariable(const wchar_t* name, const char* title_xml,
                                           int sample_mode, int measure_units, int units_factor,
                                           int decimals, uint16_t std_type, uint16_t std_code,
                                           uint32_t flags)
    : CVariable(name, title_xml, sample_mode, measure_units, units_factor, decimals, std_type,
                std_code, flags | kFlagForcible) {}

void QDDriver::CMaxdemandVariable::SetValue(double sample) { TakeAsIs(sample); }

void QDDriver::CVariable::TakeAsIs(double sample) {
  Show(sample);
  period_ = sample;
  samples_ = 1;
  restart_ = false;
  ConfirmShown();
}

void QDDriver::CFlowVariable::SetFlowParameters(int period, double counter_maximum,
                                                double wrap_threshold, int minimum_interval) {
  flow_period_ = period;
  counter_maximum_ = counter_maximum;
  wrap_threshold_ = wrap_threshold;
  minimum_interval_ = minimum_interval;
  ResetValue();
}

void QDDriver::CFlowVariable::ResetValue() {
  CVariable::ResetValue();
  readings_.clear();
}

void QDDriver::CFlowVariable::SetValue(double reading) {
  AddReading(reading, QDDateTime::UTC().Seconds());
}

void QDDriver::CFlowVariable::AddReading(double reading, uint32_t seconds) {
  if (reading > counter_maximum_) return;
  if (!readings_.empty()) {
    const Reading& last = readings_.back();
    const bool was_reset = last.counter > reading && last.counter < wrap_threshold_;
    if (seconds == last.seconds && !was_reset) return;
    // A clock that was set back leaves no time between the readings: begin again.
    const bool clock_set_back = seconds < last.seconds;
    if (was_reset) Reset();
    if (clock_set_back) readings_.clear();
  }
  readings_.push_back({reading, seconds});
  const Reading oldest = readings_.front();
  const int elapsed = static_cast<int>(seconds - oldest.seconds);
  if (readings_.size() < 2 || elapsed < minimum_interval_) return;

  const double pulses = oldest.counter <= reading ? reading - oldest.counter
                                                  : counter_maximum_ - oldest.counter + 1 + reading;
  readings_.erase(readings_.begin());
  CVariable::SetValue(pulses / elapsed * flow_period_);
}

QDDriver::CVariableTable::CVariableTable(int size) : variables_(size) {
  size_t places = 4;
  while (places < variables_.size() * 3 / 2) places *= 2;
  places_.assign(places, -1);
}

QDDriver::CVariableTable::~CVariableTable() = default;

void QDDriver::CVariableTable::Set(int index, std::unique_ptr<CVariable> variable) {
  const size_t mask = places_.size() - 1;
  const std::wstring_view name = variable->Name();
  variables_[index] = std::move(variable);
  for (size_t place = NameHash(name) & mask;; place = (place + 1) & mask) {
    int& there = places_[place];
    if (there >= 0 && variables_[there]->Name() != name) continue;
    // Of two variables with one name the first in the table is found.
    if (there < 0 || index < there) there = index;
    return;
  }
}

int QDDriver::CVariableTable::Find(const wchar_t* name) const {
  const size_t mask = places_.size() - 1;
  const std::wstring_view wanted(name);
  for (size_t place = NameHash(wanted) & mask; places_[place] >= 0; place = (place + 1) & mask) {
    if (variables_[places_[place]]->Name() == wanted) return places_[place];
  }
  return -1;
}
