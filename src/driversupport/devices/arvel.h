#pragma once

#include <array>
#include <atomic>
#include <optional>
#include <vector>

#include "driversupport/container.h"
#include "driversupport/devices/arvel_tables.h"
#include "driversupport/devices/common/model_device.h"
#include "support/driver_types.h"

struct WantedVariable;

// The largest analyser: 1200 variables, extremes, nine tariffs, harmonics, and three slots for
// cards with inputs, outputs or a memory.
class QDDriverDeviceArvel : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceArvel, QDModelDevice)

  QDDriverDeviceArvel();

  using QDModelDevice::Load;
  // Also the harmonic series, the quality events and the long-term flicker.
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;
  bool DatesCapturesAsStored() const override { return true; }
  bool VariableInfo(unsigned index, tagSVariableInfo& info) override;
  uint16_t VariableFileInfo(unsigned index) override;
  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  bool Start() override;
  void UpdateUserUnits(const XmlNode& node) override;
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;

  // Over which time the instrument works out its demand.
  enum DemandWindow { kSliding = 0, kFixed = 1 };
  int MaxDemandWindow() const { return demand_window_; }
  void SetMaxDemandWindow(int window) { demand_window_ = window; }

  // The kinds of cards in the slots 0 to 2.
  enum Card { kNoCard, kDigitalCard, kAnalogCard, kMemoryCard, kMixedCard };
  bool HasSlot(int slot) const { return SlotCode(slot) != kNoCard; }
  int SlotCode(int slot) const { return IsSlot(slot) ? slots_[slot].code.load() : kNoCard; }
  int SlotOptions(int slot) const { return HasSlot(slot) ? slots_[slot].options.load() : 0; }

  // Storage codes and variables. Both answer -1 for what no file stores.
  int StdCode2VarIndex(int code) const;
  int VarIndex2StdCode(int index) const;
  // Offers history of those variables only that a memory card stores, given as the words of its
  // list, and of what follows from them. Without a list: of none.
  void UpdateStdVariablesFlag(const std::vector<uint16_t>* stored);

  // The variables of the instrument's tariffs, and of no others.
  void EnableTariffVariables(int tariffs);

 protected:
  FileType EventFile() const override { return kFileEva; }
  bool SkipsBlock(int block) const override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  uint32_t ResetsOf(unsigned index) const override;
  void PrepareRecord() override;
  double StoredValue(int index, CVariable& variable) const override;
  void RecordStored() override;
  void AddHeader(StdFileTemplate& header) const override;
  std::optional<Counter> CounterOf(int index) const override;
  ColumnReader OwnColumn(QDStdFile& file, int index) const override;

 private:
  struct Slot {
    std::atomic<int> code{kNoCard};
    std::atomic<int> options{0};
  };
  // An extreme of a power, with the signs apart.
  struct PowerExtreme {
    double imported = 0;
    double exported = 0;
  };

  static constexpr int kSlots = 3, kSlotChannels = 8;
  static constexpr int kPowers = 4, kPhases = 4;  // L1, L2, L3 and the three together
  static constexpr int kDemandFamilies = 8;

  static bool IsSlot(int slot) { return slot >= 0 && slot < kSlots; }
  bool LoadHarmonics(QDLoggerData& data, const std::vector<WantedVariable>& wanted,
                     const QDDateTime& from, const QDDateTime& to, const wchar_t* path) const;
  bool LoadQualityEvents(QDLoggerData& data, const std::vector<WantedVariable>& wanted,
                         const QDDateTime& from, const QDDateTime& to, const wchar_t* path) const;
  void LoadFlicker(QDLoggerData& data, const std::vector<WantedVariable>& wanted,
                   const QDDateTime& from, const QDDateTime& to) const;
  bool ReadSlotTable(QDDriverConnection& connection);
  void DisableSlotVariables(int slot);
  bool CheckClock(QDDriverConnection& connection);
  bool ReadTemperatureUnit(QDDriverConnection& connection);
  void CopyDemandUnits();
  void TakePowerExtremes(const ModbusStation& reply, int start, bool minima, int phase);
  void UpdatePowerValues();
  void TrackDemands(const ModbusStation& reply, int start, int tariff, int registers_each,
                    bool keep_larger);
  bool IsDemand(int index) const;

  std::atomic<int> demand_window_{kFixed};
  bool distortion_is_thd_ = true;
  std::array<Slot, kSlots> slots_;
  bool digital_card_ = false;
  bool analog_card_ = false;
  // Decimals of each input's readings. The history reads them too.
  std::array<std::atomic<int>, kArvelInputs> counter_decimals_{};
  std::array<std::atomic<int>, kArvelInputs> analog_decimals_{};

  // The polling thread's.
  PowerExtreme power_extremes_[kPowers][2][kPhases] = {};  // by maxima and minima
  double demands_[kDemandFamilies][kArvelTariffs] = {};    // of the present save period
};

MODEL_CONTAINER(QDDriverContainerArvelTCP, driver_type::kArvelTCP, QDDriverDeviceArvel)
