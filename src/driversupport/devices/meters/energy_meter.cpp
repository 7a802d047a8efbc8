#include "driversupport/devices/meters/energy_meter.h"

#include <algorithm>
#include <cmath>

#include "driversupport/counters/counter_readings.h"
#include "driversupport/devices/meters/energy_meter_tables.h"
#include "driversupport/history/std_file.h"

namespace {

using Ulvane = QDDriverDeviceUlvane::CDeviceCfg;
using Sorvan = QDDriverDeviceSorvan::CDeviceCfg;

constexpr int kFirmwareBytes = 6;
constexpr int kTries = 3;                               // how often each setting is sent
constexpr int kPackedStart = 10000, kPackedCount = 96;  // coils that tell the meter's options
constexpr int kGuard = 11000, kApply = 12003;           // coils
constexpr int kQuadrantsAt = 1106, kShowPartialsAt = 1109, kPulseWeightsAt = 1110;
constexpr int kWorkingModeAt = 1117;
constexpr int kInputModeAt[] = {1118, 1122};

int Decimals(const ModbusStation& reply, int input) {
  constexpr int kMost = 10;  // a count has no more digits
  return std::min<int>(reply.Register(kMeterDecimalsAt[input]), kMost);
}

// A field that is never read, and always written with the same value.
template <int32_t kValue>
constexpr CfgField<Sorvan> Fixed(int address, CfgWidth width) {
  return {address, width, [](const Sorvan&, int) { return kValue; }, nullptr};
}

// A model's fields: the transformers' four, those that both have, and its own.
template <typename Cfg, typename... Own>
constexpr auto Fields(std::array<CfgField<Cfg>, 4> ratios, Own... own) {
  return std::array{ratios[0],
                    ratios[1],
                    ratios[2],
                    ratios[3],
                    CFG_REGISTER(Cfg, Quadrants, kQuadrantsAt, kCfgWord),
                    CFG_REGISTER(Cfg, BacklightTime, 1107, kCfgWord),
                    CFG_REGISTER(Cfg, HideReactive, 1108, kCfgWord).Inverted(),
                    CFG_REGISTER(Cfg, HidePartial, kShowPartialsAt, kCfgWord).Inverted(),
                    CFG_REGISTER(Cfg, ActiveOutPulses, kPulseWeightsAt, kCfgPair),
                    CFG_REGISTER(Cfg, ReactiveOutPulses, kPulseWeightsAt + 2, kCfgPair),
                    CFG_REGISTER(Cfg, ActiveOutFunction, 1114, kCfgWord),
                    CFG_REGISTER(Cfg, ReactiveOutFunction, 1115, kCfgWord),
                    own...};
}
constexpr auto kUlvaneFields = [] {
  using Cfg = Ulvane;
  return Fields<Cfg>({CFG_REGISTER(Cfg, PrimaryVoltage, 1100, kCfgPair),
                      CFG_REGISTER(Cfg, SecondaryVoltage, 1102, kCfgWord),
                      CFG_REGISTER(Cfg, PrimaryCurrent, 1103, kCfgPair),
                      CFG_REGISTER(Cfg, SecondaryCurrent, 1105, kCfgWord)});
}();
constexpr auto kSorvanFields = [] {
  using Cfg = Sorvan;
  return Fields<Cfg>({Fixed<1>(1100, kCfgPair), Fixed<1>(1102, kCfgWord), Fixed<1>(1103, kCfgPair),
                      Fixed<5>(1105, kCfgWord)},
                     CFG_REGISTER(Cfg, WorkingMode, kWorkingModeAt, kCfgWord),
                     CFG_REGISTER(Cfg, Input1Mode, kInputModeAt[0], kCfgWord).Inverted(),
                     CFG_REGISTER(Cfg, Input1Pulses, 1119, kCfgPair),
                     CFG_REGISTER(Cfg, Input1Decimals, kMeterDecimalsAt[0], kCfgWord),
                     CFG_REGISTER(Cfg, Input2Mode, kInputModeAt[1], kCfgWord).Inverted(),
                     CFG_REGISTER(Cfg, Input2Pulses, 1123, kCfgPair),
                     CFG_REGISTER(Cfg, Input2Decimals, kMeterDecimalsAt[1], kCfgWord),
                     CFG_REGISTER(Cfg, CurrentDirection, 1126, kCfgWord).Inverted());
}();

template <typename Cfg>
CfgBlock<Cfg> BlockOf(const CfgField<Cfg>& field) {
  return {field.address, field.width.bits == 32 ? 2 : 1, {&field, 1}};
}

// Reads each field that is not Fixed; the progress begins at `position`.
template <typename Cfg, size_t kCount>
bool ReadFields(ModbusStation& station, const std::array<CfgField<Cfg>, kCount>& fields, Cfg& cfg,
                QDProgress& progress, int position) {
  return std::ranges::all_of(fields, [&](const CfgField<Cfg>& field) {
    return !field.set ||
           (Reach(progress, position++) && ReadCfgBlock(station, BlockOf(field), cfg));
  });
}

}  // namespace

QDEnergyMeter::QDEnergyMeter(const ModelTables& tables, std::vector<int> guarded_resets)
    : QDModelDevice(tables), guarded_resets_(std::move(guarded_resets)) {}

bool QDEnergyMeter::ReadVersion(QDDriverConnection& connection, bool probe) {
  if (!QDModelDevice::ReadVersion(connection, probe)) return false;
  ModbusStation station = Station(connection);
  return probe || (ReadOutputs(station) && ReadQuadrants(station));
}

// An output that is fitted can be forced, unless it gives pulses.
bool QDEnergyMeter::ReadOutputs(ModbusStation& station) {
  constexpr int kFirstFitted = 0x10;
  if (!station.ReadToWriteBack(kPackedStart, kPackedCount, kReadCoils)) return false;
  const int fitted = station.Byte(0);
  bool any = false;
  for (int output = 0; output < 2; ++output) {
    const int weight_at = kPulseWeightsAt + 2 * output;
    bool forcible = (fitted & kFirstFitted << output) != 0;
    if (forcible) {
      if (!station.ReadToWriteBack(weight_at, 2)) return false;
      forcible = station.Pair(weight_at) == 0;
    }
    EnableVariable(Tables().Place(L"DO1") + output, forcible);
    any |= forcible;
  }
  SetFlags(any ? Model().flags : Model().flags & ~kFlagForcible);
  return true;
}

bool QDEnergyMeter::ReadQuadrants(ModbusStation& station) {
  if (!station.ReadToWriteBack(kShowPartialsAt, 1)) return false;
  const bool partials = station.Register(kShowPartialsAt) != 0;
  if (!station.ReadToWriteBack(kQuadrantsAt, 1)) return false;
  const bool generated = station.Register(kQuadrantsAt) != 0;
  EnableVariables(L"NAE NCE NIE", generated);
  EnableVariables(L"PAE PCE PIE", partials);
  EnableVariables(L"PNAE PNCE PNIE", partials && generated);
  return true;
}

bool QDEnergyMeter::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                              int baud) {
  constexpr int kStationAt = 1000, kRateAt = 1001, kFastest = 4;
  if (baud != 0 && RateCode(baud) < 0) return false;
  ModbusStation meter = Station(connection);
  if (!Attempt(kTries, [&] { return meter.ReadToWriteBack(kRateAt, 1); })) return false;
  const int present = meter.Register(kRateAt);
  const int code = baud == 0 ? present : RateCode(baud);
  if (station < 1 && code == present) return true;

  const auto write = [&](int address, int value) {
    return Attempt(kTries, [&] { return meter.WriteRegisters(address, {LowWord(value)}); });
  };
  return (station < 1 || station == StNum() || write(kStationAt, station)) &&
         write(kRateAt, std::min(code, kFastest)) && write(1002, 0) && write(1003, 1) &&
         write(1004, 0) && Attempt(kTries, [&] { return meter.WriteCoil(kApply); });
}

bool QDEnergyMeter::SendDeviceReset(int coil) {
  constexpr int kPulses = 2103;
  return Request([&](auto& connection, auto&) {
    ModbusStation station = Station(connection);
    if (std::ranges::count(guarded_resets_, coil) == 0) return station.WriteCoil(coil);
    if (!station.WriteCoil(kGuard)) return false;
    const bool done = station.WriteCoil(coil);
    if (done && coil == kPulses) CountersWereSet(Tables().Matching(L"C#"));
    Attempt(2, [&] { return station.WriteCoil(kGuard, false); });
    return done;
  });
}

bool QDEnergyMeter::ReadFirmware(QDDriverConnection& connection, CMeterCfg& cfg) {
  int version = 0;
  if (!ReadFirmwareVersion(connection, kFirmwareBytes, version)) return false;
  cfg.SetVersion(version);
  return true;
}

template <typename Cfg, size_t kCount>
bool QDEnergyMeter::RequestWriteFields(const std::array<CfgField<Cfg>, kCount>& fields,
                                       const Cfg& cfg) {
  return RequestWrite(kCount + 1, [&](auto& connection, QDProgress& progress) {
    ModbusStation station = Station(connection);
    // The meter is identified again even when only its answer gets lost, and what this pass has
    // read is dropped: the counters may have other decimals.
    version_pending_ = true;
    step_ = 0;
    // One that starts anew forgets what it has not taken over yet: when anything had to be sent
    // again, all is sent once more.
    bool is_applied = false;
    for (int round = 0; round < 2 && !is_applied; ++round) {
      bool is_complete = true;
      for (size_t i = 0; i < kCount; ++i) {
        const auto write = [&] { return WriteCfgBlock(station, BlockOf(fields[i]), cfg); };
        if (!write()) {
          is_complete = false;
          if (!Attempt(kTries - 1, write)) return false;
        }
        progress.SetPos(static_cast<int>(i) + 1);
      }
      const int tries = round > 0 ? kTries : is_complete ? 1 : 0;
      is_applied = Attempt(tries, [&] { return station.WriteCoil(kApply); });
    }
    if (!is_applied) return false;
    SetStatus(kStatusStarting);
    return true;
  });
}

QDDriverDeviceUlvane::QDDriverDeviceUlvane() : QDEnergyMeter(TablesOf<kUlvaneModel>(), {2101}) {}

bool QDDriverDeviceUlvane::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 14, [&](auto& connection, QDProgress& progress) {
    ModbusStation station = Station(connection);
    if (!ReadFirmware(connection, cfg) || !Reach(progress, 1) ||
        !station.ReadCoils(kPackedStart, kPackedCount))
      return false;
    cfg.SetVoltageInput(station.Byte(1) >> 4 & 7);
    return ReadFields(station, kUlvaneFields, cfg, progress, 2);
  });
}

bool QDDriverDeviceUlvane::SetDeviceCfg(CDeviceCfg& cfg) {
  return RequestWriteFields(kUlvaneFields, cfg);
}

QDDriverDeviceSorvan::QDDriverDeviceSorvan()
    : QDEnergyMeter(TablesOf<kSorvanModel>(), {2101, 2103}) {}

bool QDDriverDeviceSorvan::ReadVersion(QDDriverConnection& connection, bool probe) {
  if (!QDEnergyMeter::ReadVersion(connection, probe)) return false;
  if (probe) return true;
  ModbusStation station = Station(connection);
  if (!station.ReadToWriteBack(kWorkingModeAt, 1)) return false;
  const bool tariffs = station.Register(kWorkingModeAt) != 0;
  EnableVariables(L"AET# CET# IET# NAET# NCET# NIET# ACTTARIFF", tariffs);
  if (tariffs) EnableVariables(L"DI# C#", false);
  return tariffs || (ReadInput(station, 0) && ReadInput(station, 1));
}

bool QDDriverDeviceSorvan::ReadInput(ModbusStation& station, int input) {
  if (!station.ReadToWriteBack(kInputModeAt[input], 1)) return false;
  const bool counts = station.Register(kInputModeAt[input]) == 0;
  if (counts) {
    if (!station.ReadToWriteBack(kMeterDecimalsAt[input], 1)) return false;
    decimals_[input] = Decimals(station, input);
  }
  EnableVariable(Tables().Place(L"C1") + input, counts);
  EnableVariable(Tables().Place(L"DI1") + input, !counts);
  return true;
}

double QDDriverDeviceSorvan::FieldScale(int variable) const {
  return std::pow(10, -decimals_[variable - Tables().Place(L"C1")]);
}

void QDDriverDeviceSorvan::DecodeMore(int block, const ModbusStation& reply) {
  // The counts come next, and are read with the new decimals.
  for (const int input : {0, 1}) {
    if (reply.Has(kMeterDecimalsAt[input]) && Decimals(reply, input) != decimals_[input]) {
      CheckIdentity();
    }
  }
  if (Model().blocks[block].start != kMeterInputsAt) return;
  CVariable& tariff = *Variable(L"ACTTARIFF");
  if (tariff.Enabled())
    tariff.SetValue(2 * !reply.Coil(kMeterInputsAt) + !reply.Coil(kMeterInputsAt + 1));
}

std::optional<CounterRange> QDDriverDeviceSorvan::CounterOf(int index) const {
  const std::optional<CounterRange> counter = QDEnergyMeter::CounterOf(index);
  const bool counts_pulses = counter && index >= Tables().Place(L"C1");
  return counts_pulses ? std::optional(InSteps(*counter, FieldScale(index))) : counter;
}

void QDDriverDeviceSorvan::AddHeader(StdFileTemplate& header) const {
  header.AddHeaderVariable(kStdSigned8, 394, -decimals_[0]);
  header.AddHeaderVariable(kStdSigned8, 395, -decimals_[1]);
}

bool QDDriverDeviceSorvan::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 17, [&](auto& connection, QDProgress& progress) {
    ModbusStation station = Station(connection);
    return ReadFirmware(connection, cfg) && ReadFields(station, kSorvanFields, cfg, progress, 1);
  });
}

bool QDDriverDeviceSorvan::SetDeviceCfg(CDeviceCfg& cfg) {
  return RequestWriteFields(kSorvanFields, cfg);
}
