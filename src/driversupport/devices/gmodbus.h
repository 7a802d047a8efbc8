#pragma once

#include "driversupport/devices/common/user_variables_device.h"
#include "driversupport/devices/learned_map.h"

// Any Modbus instrument whose registers its user has described.
//
// Its map can be loaded anew while it runs: LoadCfg, Stop, Start, from the window thread.
class QDDriverDeviceGMODBUS : public QDUserVariablesDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceGMODBUS, QDUserVariablesDevice)

  // The variables as the device runs them, for dialogs.
  class CDeviceCfg {
   public:
    using tagSVariable = RegisterVariable;

    const wchar_t* Id() const { return id_; }
    bool IsValid() const { return valid_; }
    auto VariablesBegin() const { return variables_.begin(); }
    auto VariablesEnd() const { return variables_.end(); }
    int VariablesSize() const { return static_cast<int>(variables_.size()); }

   private:
    friend QDDriverDeviceGMODBUS;

    std::vector<tagSVariable> variables_;
    bool valid_ = false;
    QDWString id_ = L"?";
  };

  QDDriverDeviceGMODBUS();

  const wchar_t* Class() const override;
  bool LoadCfg(const XmlNode& node) override;
  bool Start() override;
  int Work(QDDriverConnection& connection) override;
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  void DoOneHzCall(const QDDateTime& now) override;
  // Also false for what the registers cannot hold, where it stands for their content.
  bool SetValue(unsigned index, const QDValue& value) override;

  // Finds out whether the instrument answers, and to which functions.
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  // There is nothing to set up in an unknown instrument.
  bool SetupDeviceCommunications(QDDriverConnection&, int, int) override { return true; }
  bool CanBaudRateCommunicate(int) override { return true; }
  bool CanSetBaudRate() const override { return true; }

  // Whether the variable is a number, not a coil. False for VDTTM and STATUS.
  bool isNumeric(unsigned index) const;

  bool GetDeviceCfg(CDeviceCfg& cfg, bool = true);
  // Changes nothing: the map comes from the configuration. The instrument is identified again.
  bool SetDeviceCfg(const CDeviceCfg& cfg);

 protected:
  const RegisterVariable* Definition(unsigned index) const override;
  CounterRange CounterOf(const UserVariable& variable) const override;
  std::wstring HowRead(const UserVariable& variable) const override;
  std::optional<double> RawNumber(unsigned index, double shown) const override;

 private:
  bool WriteForcedValues(QDDriverConnection& connection);
  bool Write(ModbusStation& station, const RegisterMap& map, const RegisterVariable& variable,
             double value);
  int ReadBlock(QDDriverConnection& connection);

  // Replaced under the driver's mutex; an old map lives as long as the driver.
  std::atomic<const RegisterMap*> map_;
  std::vector<std::unique_ptr<const RegisterMap>> maps_;
  // A start that the polling thread, which may be at work, has not taken over yet.
  std::atomic<bool> starting_{false};

  // The polling thread's.
  LearnedMap learned_;
  int passes_to_ask_ = 0;  // while silent, until it is told something again
  // Of this pass: how many registers had all bits set, and whether others came. If none did, a
  // gateway answers for it: it counts as silent.
  int says_nothing_ = 0;
  bool says_something_ = false;
  bool is_off_ = false;  // until others come
};
