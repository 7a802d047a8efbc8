#include "driversupport/devices/common/user_variables_device.h"

#include <cmath>

#include "platform/system/text/text.h"
#include "support/value.h"
#include "tools/xml/xml_nodes.h"

QDUserVariablesDevice::QDUserVariablesDevice() : QDDriverDevice(0) {
  ExchangeVariables(NewTable(0));
}

std::unique_ptr<QDDriver::CVariableTable> QDUserVariablesDevice::NewTable(size_t user_variables) {
  auto table = std::make_unique<CVariableTable>(static_cast<int>(kFirst + user_variables));
  const auto add = [&table](int index, const wchar_t* name, int units, int decimals, double value) {
    auto variable = std::make_unique<CVariable>(name, nullptr, kSampleLast, units, 0, decimals,
                                                kNotStored, 0, 0);
    variable->SetValue(value);
    table->Set(index, std::move(variable));
  };
  add(0, L"VDTTM", kUnitsDateTime, 6, QDDateTime::LTC().OleDateTime());
  add(1, L"STATUS", kUnitsNone, 0, kStatusStarting);
  return table;
}

void QDUserVariablesDevice::TakeTable(std::unique_ptr<CVariableTable> table) {
  uint32_t flags = 0;
  for (int i = kFirst; i < table->Size(); ++i) flags |= (*table)[i]->Flags();
  SetFlags(flags);
  ExchangeVariables(std::move(table));
}

void QDUserVariablesDevice::NoteForced(unsigned index) {
  CSingleLock lock(&mutex_, TRUE);
  const UserVariable* variable = Definition(index);
  if (!variable || !variable->incremental || !variable->saved) return;
  counter_sources_.WereSet({static_cast<int>(variable->history_code)});
  Variable(static_cast<int>(index))->ForgetReading();
}

CounterRange QDUserVariablesDevice::CounterOfBits(int bits, int decimals) {
  const double step = std::pow(10.0, -decimals);
  const double top = (std::ldexp(1.0, bits) - 1) * step;
  return {.variables = nullptr, .top = top, .wraps_above = 0.98 * top, .step = step};
}

bool QDUserVariablesDevice::isRead(unsigned index) const {
  const UserVariable* variable = Definition(index);
  return variable && variable->IsRead();
}

bool QDUserVariablesDevice::isWrite(unsigned index) const {
  const UserVariable* variable = Definition(index);
  return variable && variable->IsWritten();
}

bool QDUserVariablesDevice::isSaved(unsigned index) const {
  const UserVariable* variable = Definition(index);
  return variable && variable->saved;
}

bool QDUserVariablesDevice::LoadCfg(const XmlNode& node) {
  forced_as_shown_ = IsTrue(node, kForcedAsShown);
  return QDDriverDevice::LoadCfg(node);
}

std::optional<double> QDUserVariablesDevice::PresentAsForced(unsigned index) {
  const UserVariable* variable = Definition(index);
  QDValue value;
  if (!variable || !ReadValue(index, value)) return {};
  // These show what the output was, not what it is.
  const bool is_extreme =
      variable->sample_mode == kSampleMax || variable->sample_mode == kSampleMin;
  if (is_extreme && !variable->incremental) return {};
  return forced_as_shown_ ? value.Numeric() : RawNumber(index, value.Numeric());
}

void QDUserVariablesDevice::UpdateUserUnits(const XmlNode& node) {
  for (unsigned i = kFirst; CVariable* variable = Variable(static_cast<int>(i)); ++i) {
    const XmlNode* chosen = node.NodeV(L"Unit?Name=%s?/Decimals", variable->Name());
    variable->SetUserUnits(variable->UnitsFactor(),
                           chosen ? ReadInt(chosen->Value()) : Definition(i)->shown_decimals);
  }
}
