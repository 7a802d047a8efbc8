#pragma once

#include <array>
#include <atomic>
#include <optional>
#include <vector>

#include "driversupport/container.h"
#include "driversupport/devices/arvel/arvel_tables.h"
#include "driversupport/devices/common/instrument_file.h"
#include "driversupport/devices/common/model_device.h"
#include "driversupport/devices/common/once_per_period.h"
#include "support/driver_types.h"

struct WantedVariable;

// The largest analyser: 1200 variables, extremes, nine tariffs, harmonics, and three slots for
// cards with inputs, outputs or a memory.
class QDDriverDeviceArvel : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceArvel, QDModelDevice)

  // The instrument's set-up; arvel_cfg.cpp tells its elements.
  class CDeviceCfg : public QDDeviceCfg {
   public:
    CDeviceCfg();
    // Only the empty groups.
    void Create();
  };
  // That of the card in one slot; arvel_slot_cfg.cpp tells its elements.
  class CDeviceSlotCfg : public QDDeviceCfg {
   public:
    void Reset() { Create(); }
    void SetSlot(int slot) { slot_ = slot; }
    int Slot() const { return slot_; }

   private:
    int slot_ = -1;
  };

  QDDriverDeviceArvel();

  using QDModelDevice::Load;
  // Also the harmonic series, the quality events and the long-term flicker.
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;
  bool DatesCapturesAsStored() const override { return true; }
  bool HoldsCaptures(const QDStdFile& file, unsigned index) const override;
  bool VariableInfo(unsigned index, tagSVariableInfo& info) override;
  uint16_t VariableFileInfo(unsigned index) override;
  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  bool Start() override;
  // Forgets the demands of the save period too.
  bool ResetVariablesValue() override;
  // Ends a download after its present request, and waits for that.
  void Stop() override;
  void StopWork() override;
  bool Stopped() override { return download_state_ == kIdle; }
  // With a memory card, the one in which the card records.
  QDDateTimeSpan Period() const override;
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

  bool HasMemoryCard() const;
  // What a card is called on buttons and in captions.
  static QDWString& SlotText(int kind, int options, QDWString& out, bool line_break);

  // Requests of users, behind a progress dialog. False when the instrument did not answer, or the
  // user cancelled; a read then leaves a part of the record filled.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);
  bool GetDeviceSlotCfg(CDeviceSlotCfg& cfg);
  // When "stdChanged" is "T", it first offers to move the month's history aside.
  bool SetDeviceSlotCfg(CDeviceSlotCfg& cfg);
  // Commands, for which the caller waits: not for the thread of the windows.
  bool SendDeviceClock();
  bool SendDeviceReset(int coil);
  bool SendDeviceFormatMemory();

  // Storage codes and variables. Both answer -1 for what no file stores.
  int StdCode2VarIndex(int code) const;
  int VarIndex2StdCode(int index) const;
  // Offers history of those variables only that a memory card stores, given as the words of its
  // list, and of what follows from them. Without a list: of none.
  void UpdateStdVariablesFlag(const std::vector<uint16_t>* stored);

  // The variables of the instrument's tariffs, and of no others.
  void EnableTariffVariables(int tariffs);
  // The highest tariff of which the file has anything.
  int StoredTariffs(const QDStdFile& file) const;

 protected:
  struct tagSDownloadSchedule {
    OncePerPeriod rounds{{0, 2, 0, 0, 0, 0}};
    QDDateTime last_day = {};  // of the records: the day that is being copied
    int64_t words_done = 0;
    int64_t words = 0;           // of the file, when it was last looked at
    FetchedBlocks fetched = {};  // of the file that is on its way
    int idle_turns = 0;          // in a row that have brought nothing
    bool is_empty = false;       // the card has no day yet

    // The instrument has begun its file anew.
    void Restart() { *this = {rounds, last_day}; }
  };
  enum Schedule { kRecords, kQualityEvents, kSchedules = 3 };  // the third turn is free

  // The polling thread's.
  std::array<tagSDownloadSchedule, kSchedules> schedules_;
  OncePerPeriod clock_checks_{{0, 2, 0, 0, 0, 0}};  // until it has to be set

  bool PreparePolling(QDDriverConnection& connection) override;
  bool EndCycle(QDDriverConnection& connection, int& status) override;
  FileType EventFile() const override { return kFileEva; }
  bool SkipsBlock(int block) const override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  uint32_t ResetsOf(unsigned index) const override;
  void PrepareRecord() override;
  double StoredValue(int index, CVariable& variable) const override;
  void RecordStored() override;
  void AddHeader(StdFileTemplate& header) const override;
  std::optional<CounterRange> CounterOf(int index) const override;
  double CountsAs(int counter, const StdLayout* kept) const override;
  uint16_t StoredType(int index) const override;
  RecordColumn OwnColumn(QDStdFile& file, int index) const override;

 private:
  struct Slot {
    std::atomic<int> code{kNoCard};
    std::atomic<int> options{0};
    bool read_pending = false;  // the polling thread's
  };
  enum DownloadState { kDownloading = 2, kStopAsked = 3, kIdle = 4 };
  // Given up: it was asked to stop, or the records cannot be stored.
  enum class Copied { kAll, kInterrupted, kGivenUp };
  // An extreme of a power, with the signs apart.
  struct PowerExtreme {
    double imported = 0;
    double exported = 0;
  };

  static constexpr int kSlots = 3, kSlotChannels = 8;
  static constexpr int kPowers = 4, kPhases = 4;  // L1, L2, L3 and the three together
  static constexpr int kDemandFamilies = 8;

  static bool IsSlot(int slot) { return slot >= 0 && slot < kSlots; }
  std::vector<std::pair<int, int>> SeriesColumns(const QDStdFile& file, int index) const;
  bool LoadHarmonics(QDLoggerData& data, const std::vector<WantedVariable>& wanted,
                     const QDDateTime& from, const QDDateTime& to, const wchar_t* path) const;
  bool LoadQualityEvents(QDLoggerData& data, const std::vector<WantedVariable>& wanted,
                         const QDDateTime& from, const QDDateTime& to, const wchar_t* path) const;
  void LoadFlicker(QDLoggerData& data, const std::vector<WantedVariable>& wanted,
                   const QDDateTime& from, const QDDateTime& to) const;
  void OfferStdVariables(bool offer);

  bool ReadSlotTable(QDDriverConnection& connection);
  bool ReadSlot(int slot, QDDriverConnection& connection);
  bool ReadSlotDigital(int slot, ModbusStation& station);
  bool ReadSlotAnalog(int slot, ModbusStation& station);
  bool ReadSlotMemory(ModbusStation& station);
  void KeepChannels(int slot, int inputs, int outputs, int analog_inputs);
  void DescribeInput(int channel, const XmlNode& input);
  void DescribeAnalogInput(int channel, const XmlNode& input);

  bool ReadDeviceCfg(QDDriverConnection& connection, XmlNode& root, QDProgress& progress);
  bool WriteDeviceCfg(QDDriverConnection& connection, const XmlNode& root, QDProgress& progress);
  bool ReadDeviceSlotCfg(QDDriverConnection& connection, CDeviceSlotCfg& cfg, QDProgress& progress);
  bool WriteDeviceSlotCfg(QDDriverConnection& connection, CDeviceSlotCfg& cfg,
                          QDProgress& progress);
  bool ReadDeviceSlotMemoryCfg(ModbusStation& station, XmlNode& root, QDProgress& progress);
  std::vector<uint16_t> RecordedCodes(const XmlNode& variables);

  void StartDownloads();
  void AskDownloadToStop();
  void StopDownload();
  // True: it has brought a part of a file, and goes on after the next cycle.
  bool TakeDownloadTurn(ModbusStation& station);
  // The first day of which the card may have records that are not stored.
  QDDateTime DayToGoOnFrom() const;
  // True: up to date, or there is no use in trying before the interval is over.
  bool DownLoadStdFile(ModbusStation& station);
  bool DownLoadEvqFile(ModbusStation& station);
  Copied CopyNewRecords(ModbusStation& station, const InstrumentFile& file, FileType type,
                        tagSDownloadSchedule& schedule, const QDDateTime& since);

  // Its files do not come: what is polled is stored in their place.
  bool IsCardStuck() const;
  // Whether the card's records are the history: not while it is stuck, or new and without any.
  bool IsHistoryOnCard() const;

  void ShowDecimals(int channel);
  bool CheckClock(ModbusStation& station);
  bool SetClock(ModbusStation& station);
  void SetTemperatureUnit(int code);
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
  // Those that the user chose to see; -1: none.
  std::array<std::atomic<int>, kArvelInputs> chosen_counter_decimals_;
  std::array<std::atomic<int>, kArvelInputs> chosen_analog_decimals_;

  std::atomic<int> card_minutes_{0};  // between the records of the memory card; 0 without one

  std::atomic<int> download_state_{kIdle};
  std::atomic<int> download_turn_{-1};  // the schedule; -1 until the first cycle has ended

  // The polling thread's.
  PowerExtreme power_extremes_[kPowers][2][kPhases] = {};  // by maxima and minima
  double demands_[kDemandFamilies][kArvelTariffs] = {};    // of the present save period
};

MODEL_CONTAINER(QDDriverContainerArvelTCP, QDDriverDeviceArvel, driver_type::kArvelTCP)
