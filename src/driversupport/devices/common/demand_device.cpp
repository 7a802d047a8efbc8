#include "driversupport/devices/common/demand_device.h"

#include "driversupport/history/std_file.h"

QDDemandDevice::QDDemandDevice(const ModelTables& tables, std::span<const DemandNames> demands)
    : QDModelDevice(tables) {
  demands_.reserve(demands.size());
  for (const DemandNames& names : demands) {
    demands_.push_back({tables.Find(names.present), tables.Find(names.maximum)});
  }
}

void QDDemandDevice::LoadWindow(const XmlNode& node) {
  window_ = node.Value(L"MDWindow", L"Fixed") == L"Fixed" ? kFixed : kSliding;
}

void QDDemandDevice::SaveWindow(XmlNode& node) const {
  node.SetValue(L"MDWindow", Slides() ? L"Slicing" : L"Fixed");
}

void QDDemandDevice::UpdateUserUnits(const XmlNode& node) {
  CSingleLock lock(&mutex_, TRUE);
  QDModelDevice::UpdateUserUnits(node);
  if (has_demand_) CopyDemandUnits();
}

void QDDemandDevice::SetDemandQuantity(const std::optional<DemandQuantity>& quantity) {
  CSingleLock lock(&mutex_, TRUE);
  has_demand_ = quantity.has_value();
  if (!quantity) return;
  // Demands of another quantity cannot be compared with the new ones.
  if (quantity->code != quantity_.code) {
    for (Demand& demand : demands_) {
      demand.of_period.reset();
      Variable(demand.maximum)->ResetValue();
    }
  }
  quantity_ = *quantity;
  CopyDemandUnits();
}

void QDDemandDevice::CopyDemandUnits() {
  const CVariable& source = *Variable(quantity_.like);
  for (int index : Tables().Matching(L"MD$* NMD$* MD$T#")) {
    CVariable& demand = *Variable(index);
    demand.SetUnits(source.UnitsFactor(), source.Decimals());
    demand.SetUserUnits(source.UserUnitFactor(), source.UserDecimals());
    demand.SetMeasureUnits(source.MeasureUnits());
  }
}

int QDDemandDevice::DemandOfVariable(int index) const {
  for (size_t i = 0; i < demands_.size(); ++i) {
    if (demands_[i].present == index || demands_[i].maximum == index) return static_cast<int>(i);
  }
  return -1;
}

bool QDDemandDevice::ResetVariablesValue() {
  for (Demand& demand : demands_) demand.of_period.reset();
  return QDModelDevice::ResetVariablesValue();
}

uint32_t QDDemandDevice::ResetsOf(unsigned index) const {
  if (DemandOfVariable(static_cast<int>(index)) < 0) return kExtremesReset;
  return has_demand_ ? kDemandReset : 0;
}

void QDDemandDevice::TakePresentDemand(int demand, double value, bool show_fixed) {
  if (!Slides()) demands_[demand].of_period = value;
  if (Slides() || show_fixed) Variable(demands_[demand].present)->SetValue(value);
}

void QDDemandDevice::TakeMaximumDemand(int demand, double value) {
  if (!Slides()) return;
  Variable(demands_[demand].maximum)->SetValue(value);
  demands_[demand].of_period = std::max(demands_[demand].of_period.value_or(0), value);
}

// A fixed window ends with the save period: only then its demand is known.
void QDDemandDevice::PrepareRecord() {
  if (!has_demand_ || Slides()) return;
  CSingleLock lock(&mutex_, TRUE);
  for (const Demand& demand : demands_) {
    if (!demand.of_period) continue;
    Variable(demand.present)->SetValue(*demand.of_period);
    Variable(demand.maximum)->SetValue(*demand.of_period);
  }
}

double QDDemandDevice::StoredValue(int index, CVariable& variable) const {
  const int demand = DemandOfVariable(index);
  return demand < 0 ? variable.StdValue() : demands_[demand].of_period.value_or(0);
}

// The instrument's extremes begin anew with each record.
void QDDemandDevice::RecordStored() {
  if (has_demand_ && Slides()) {
    AskResets(kDemandReset);
    for (Demand& demand : demands_) demand.of_period = 0;
  }
  AskResets(kExtremesReset);
}

void QDDemandDevice::AddDemandHeader(StdFileTemplate& header) const {
  constexpr uint16_t kDemandQuantity = 391;
  if (!has_demand_) return;
  header.AddHeaderVariable(kStdUnsigned16, kDemandQuantity, static_cast<double>(quantity_.code));
}
