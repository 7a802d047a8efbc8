#pragma once

#include <atomic>
#include <vector>

#include "driversupport/devices/common/model_device.h"

// Bits of Reset::which.
constexpr uint32_t kExtremesReset = 1;
constexpr uint32_t kDemandReset = 2;

// An instrument that works out a maximum demand, of each phase or of each tariff. What its file
// stores is the demand of the save period: the last one of a fixed window, the largest of a sliding
// one.
class QDDemandDevice : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDemandDevice, QDModelDevice)

  enum DemandWindow { kSliding = 1, kFixed = 2 };
  // Fixed whatever was chosen, where the instrument knows no other.
  int MaxDemandWindow() const { return can_slide_ ? window_.load() : kFixed; }
  void SetMaxDemandWindow(int window) { window_ = window; }

  // Forgets the demands of the save period too: they may be of another scale.
  bool ResetVariablesValue() override;
  // Demands are shown in the units of their quantity.
  void UpdateUserUnits(const XmlNode& node) override;

  // The variables of one demand.
  struct DemandNames {
    const wchar_t* present;
    const wchar_t* maximum;
  };

 protected:
  // What the demand is of: its storage code, and a variable that has its units.
  struct DemandQuantity {
    int code;
    const wchar_t* like;
  };
  static constexpr DemandQuantity kOfCurrent = {11, L"AI1"};
  static constexpr DemandQuantity kOfActivePower = {12, L"API1"};
  static constexpr DemandQuantity kOfApparentPower = {45, L"VAI1"};

  // The demands are known by their places in the list.
  QDDemandDevice(const ModelTables& tables, std::span<const DemandNames> demands);

  uint32_t ResetsOf(unsigned index) const override;
  void PrepareRecord() override;
  double StoredValue(int index, CVariable& variable) const override;
  void RecordStored() override;

  // The key "MDWindow" of the device's configuration.
  void LoadWindow(const XmlNode& node);
  void SaveWindow(XmlNode& node) const;
  void SetCanSlide(bool can) { can_slide_ = can; }
  bool Slides() const { return MaxDemandWindow() != kFixed; }

  // From now on the demand is of that quantity, or there is none.
  void SetDemandQuantity(const std::optional<DemandQuantity>& quantity);
  bool HasDemand() const { return has_demand_; }
  // The place of the demand that the variable belongs to, or -1.
  int DemandOfVariable(int index) const;
  // Readings of a demand; under the driver's mutex. Some models show that of a fixed window only
  // when it ends.
  void TakePresentDemand(int demand, double value, bool show_fixed);
  void TakeMaximumDemand(int demand, double value);
  void ForgetDemand(int demand) { demands_[demand].of_period = 0; }
  // Tells the file what the demand is of, if there is one.
  void AddDemandHeader(StdFileTemplate& header) const;

 private:
  struct Demand {
    int present;
    int maximum;
    std::optional<double> of_period = {};  // nothing until it was read; the polling thread's
  };

  void CopyDemandUnits();

  std::vector<Demand> demands_;
  std::atomic<int> window_{kFixed};
  std::atomic<bool> can_slide_{true};
  std::atomic<bool> has_demand_{false};
  DemandQuantity quantity_ = kOfActivePower;  // changed on the polling thread, under the mutex
};
