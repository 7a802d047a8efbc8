#pragma once

#include "driversupport/container.h"
#include "driversupport/counters/period_record.h"
#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/model_device.h"
#include "driversupport/devices/morvath/morvath_downloads.h"
#include "driversupport/devices/morvath/morvath_tables.h"
#include "support/driver_types.h"

// A billing meter with up to three contracts of nine tariffs. It is polled in Modbus, and hands
// over its load curve and its closures in IEC 60870-5-102 on the same line.
class QDDriverDeviceMorvath : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceMorvath, QDModelDevice)

  // Who the meter is, and the ratios of its transformers.
  class CDeviceCfg : public QDCfgRecord {
    CFG_VALUE(int, Version, 0)
    CFG_VALUE(LONG, NumSerie, 0)
    CFG_VALUE(double, PrimaryVoltage, -1)
    CFG_VALUE(double, PrimaryCurrent, -1)
    CFG_VALUE(double, SecondaryVoltage, -1)
    CFG_VALUE(double, SecondaryCurrent, -1)
  };

  // Watts; contracts and periods count from 0.
  class CDeviceContractedPowersCfg {
   public:
    virtual ~CDeviceContractedPowersCfg() = default;
    int ContractedPower(int contract, int period) const { return watts_[contract][period]; }
    void SetContractedPower(int contract, int period, int watts) {
      watts_[contract][period] = watts;
    }

   private:
    int watts_[morvath::kContracts][morvath::kTariffs] = {};
  };

  QDDriverDeviceMorvath();

  // The element of the device's node that holds a contracted power; both count from 0.
  static QDWString ContractedPowerKey(int contract, int period);

  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  bool Start() override;
  bool VariableInfo(unsigned index, tagSVariableInfo& info) override;
  // The meter has no register that sets its outputs.
  bool SetValue(unsigned, const QDValue&) override { return false; }
  // Stores a record of the values, and one of the energy totals unless the curve is downloaded.
  void DoOneHzCall(const QDDateTime& now) override;
  using QDModelDevice::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;

  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool CanSetBaudRate() const override { return false; }
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;
  enum AddressChange {
    kAddressChanged = 0,
    kAddressFailed = 1,
    kAddressUnconfirmed = 2,  // an older meter has not answered the last step
  };
  AddressChange SpecialSetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                 int baud);

  // Contracts, from any thread.

  // Of contract 1, 2 or 3: whether the user has it shown and polled.
  bool HasContract(int contract) const;
  // A bit a contract, the first one lowest.
  void SetHasContract(uint32_t mask);
  // 0 without that contract.
  int ActualTariff(int contract) const;
  int ActiveQuadrant() const;
  // Both count from 0. It is ours alone: the meter is not told.
  void SetContractedPower(int contract, int period, int watts);

  // From any thread but the polling one: they wait behind a progress dialog. False when the meter
  // did not answer, or the user gave up.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  // The device takes these powers too. Those that the meter does not tell stay as they are.
  bool GetDeviceContractedPowersCfg(CDeviceContractedPowersCfg& cfg);

 protected:
  bool SkipsBlock(int block) const override;
  double FieldScale(int variable) const override;
  double CountsAs(int counter, const StdLayout* kept) const override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  bool EndCycle(QDDriverConnection& connection, int& status) override;
  int StoredColumn(const QDStdFile& file, int index) const override;
  RecordColumn OwnColumn(QDStdFile& file, int index) const override;

 private:
  struct IecSettings {
    bool download = false;
    MorvathLink link;
    REG_TZI_FORMAT zone;
  };
  // What the registers are multiplied by.
  struct Scales {
    double current = 1, power = 1, energy = 1;
  };
  class HistoryRequest;

  IecSettings Iec() const;
  bool PrepareDownloads(QDDriverConnection& connection);
  bool ReadScales(ModbusStation& station, uint32_t serial_number);
  void DecodeMainBlock(const ModbusStation& reply);
  // Its registers begin at the address.
  void DecodeContract(int contract, const ModbusStation& reply, int address);
  void SetMean(int first_phase);
  void ChooseNextContract();
  void ShowContractedPowers();
  bool ReadDeviceCfg(QDDriverConnection& connection, QDProgress& progress, CDeviceCfg& cfg);
  bool ReadDeviceContractedPowersCfg(QDDriverConnection& connection, QDProgress& progress,
                                     CDeviceContractedPowersCfg& cfg);

  bool CreateStd(const wchar_t* path) const;
  // A save period ends with two records: of values, and of energies in the file "zab".
  bool BeginRecord(PeriodRecord<QDStdFile>& record, FileType type, const QDDateTime& end);
  bool FinishRecord(PeriodRecord<QDStdFile>& record, FileType type);

  std::atomic<uint32_t> contract_mask_{0};
  // Contract by contract. The variables only show them, and lose them with all other values.
  std::array<std::atomic<int>, morvath::kContracts* morvath::kTariffs> contracted_powers_ = {};
  mutable std::mutex iec_mutex_;  // guards the settings
  IecSettings iec_;

  // The polling thread's own.
  int polled_contract_ = -1;  // from 0; -1: none
  Scales scales_;
  MorvathDownloads downloads_{*this};
  bool can_download_ = false;  // the meter has told what downloads need
  bool refusal_told_ = false;
};

MODEL_CONTAINER(QDDriverContainerMorvathRS, QDDriverDeviceMorvath, driver_type::kMorvathRS)
MODEL_CONTAINER(QDDriverContainerMorvathTCP, QDDriverDeviceMorvath, driver_type::kMorvathTCP)
