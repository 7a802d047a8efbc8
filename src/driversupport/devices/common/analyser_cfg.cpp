#include "driversupport/devices/common/analyser_cfg.h"

#include "driversupport/devices/common/cfg_block.h"

namespace analyser {
namespace {

constexpr int kPassword = 1050, kDisplay = 1104;

constexpr CfgField<AnalyserCfg> kTransformerFields[] = {
    CFG_REGISTER(AnalyserCfg, PrimaryVoltage, 1100, kCfgPair),
    CFG_REGISTER(AnalyserCfg, SecondaryVoltage, 1102, kCfgWord),
    CFG_REGISTER(AnalyserCfg, PrimaryCurrent, 1103, kCfgWord),
    {1105, kCfgWord,
     [](const AnalyserCfg& cfg, int) -> int32_t { return TwoBytes(!cfg.DistortionAsTHD(), 0); },
     [](AnalyserCfg& cfg, int, int32_t word) { cfg.SetDistortion(word == 0); }},
};
constexpr CfgBlock<AnalyserCfg> kTransformers = {1100, 6, kTransformerFields};

constexpr CfgField<AnalyserCfg> kDemandFields[] = {
    CFG_REGISTER(AnalyserCfg, MaxDemandVar, 1250, kCfgWord),
    CFG_REGISTER(AnalyserCfg, MaxDemandPeriod, 1251, kCfgWord),
};
constexpr CfgBlock<AnalyserCfg> kDemand = {1250, 2, kDemandFields};

// An alarm with a delay before it switches off has the last five; it comes in front of the code.
// The others have the first four.
constexpr CfgField<AlarmAnalyserCfg> kAlarmFields[] = {
    CFG_REGISTER(AlarmAnalyserCfg, AlarmCode, 1155, kCfgHighByte),
    CFG_REGISTER(AlarmAnalyserCfg, AlarmMax, 1150, kCfgPair),
    CFG_REGISTER(AlarmAnalyserCfg, AlarmMin, 1152, kCfgPair),
    CFG_REGISTER(AlarmAnalyserCfg, AlarmDelay, 1154, kCfgWord),
    CFG_REGISTER(AlarmAnalyserCfg, AlarmDelayOff, 1155, kCfgWord),
    CFG_REGISTER(AlarmAnalyserCfg, AlarmCode, 1156, kCfgHighByte),
};
CfgBlock<AlarmAnalyserCfg> Alarms(const AlarmAnalyserCfg& cfg) {
  const std::span fields = kAlarmFields;
  return {.start = 1150,
          .count = cfg.HasDelayOff() ? 7 : 6,
          .fields = cfg.HasDelayOff() ? fields.last(5) : fields.first(4),
          .step = 50,
          .channels = AlarmsCfg::kAlarms,
          .has = [](const AlarmAnalyserCfg& record, int alarm) { return record.IsAlarm(alarm); }};
}

}  // namespace

uint8_t SpecialOptions(const ModbusStation& options) {
  return static_cast<uint8_t>(options.Option(10073) << 4 | options.Option(10004) << 3 |
                              options.Option(10077) << 2 | options.Option(10078));
}

bool ReadTransformers(ModbusStation& station, AnalyserCfg& cfg) {
  return ReadCfgBlock(station, kTransformers, cfg);
}

bool WriteTransformers(ModbusStation& station, const AnalyserCfg& cfg) {
  if (!station.ReadToWriteBack(kTransformers.start, kTransformers.count)) return false;
  std::vector<uint16_t> registers = CfgRegisters(kTransformers, cfg);
  registers[kDisplay - kTransformers.start] = station.Register(kDisplay);
  return station.WriteRegisters(kTransformers.start, registers);
}

bool ReadDemand(ModbusStation& station, AnalyserCfg& cfg) {
  return ReadCfgBlock(station, kDemand, cfg);
}

bool WriteDemand(ModbusStation& station, const AnalyserCfg& cfg) {
  return !cfg.HasMaxDemand() || WriteCfgBlock(station, kDemand, cfg);
}

bool ReadAlarms(ModbusStation& station, AlarmAnalyserCfg& cfg) {
  return ReadCfgChannels(station, Alarms(cfg), cfg);
}

bool WriteAlarms(ModbusStation& station, const AlarmAnalyserCfg& cfg) {
  return WriteCfgChannels(station, Alarms(cfg), cfg);
}

bool ReadPassword(ModbusStation& station, PasswordCfg& cfg) {
  if (!station.ReadToWriteBack(kPassword, 2)) return false;
  cfg.SetPassword(station.Register(kPassword), station.HighByte(kPassword + 1));
  return true;
}

bool WritePassword(ModbusStation& station, const PasswordCfg& cfg) {
  return station.WriteRegisters(kPassword,
                                {LowWord(cfg.Password()), TwoBytes(cfg.HasPassword(), 0)});
}

}  // namespace analyser
