#include "driversupport/devices/common/analyser_cfg.h"

#include <vector>

namespace analyser {
namespace {

constexpr int kPassword = 1050, kTransformers = 1100, kDisplay = 1104, kDistortion = 1105;
constexpr int kDemand = 1250;

int AlarmAt(int alarm) { return 1150 + 50 * alarm; }

}  // namespace

uint8_t SpecialOptions(const ModbusStation& options) {
  return static_cast<uint8_t>(options.Option(10073) << 4 | options.Option(10004) << 3 |
                              options.Option(10077) << 2 | options.Option(10078));
}

bool ReadTransformers(ModbusStation& station, AnalyserCfg& cfg) {
  if (!station.ReadRegisters(kTransformers, 6)) return false;
  cfg.SetPrimaryVoltage(station.SignedPair(kTransformers));
  cfg.SetSecondaryVoltage(station.Register(kTransformers + 2));
  cfg.SetPrimaryCurrent(station.Register(kTransformers + 3));
  cfg.SetDistortion(station.Register(kDistortion) == 0);
  return true;
}

bool WriteTransformers(ModbusStation& station, const AnalyserCfg& cfg, uint16_t display,
                       uint16_t distortion) {
  return station.WriteRegisters(
      kTransformers,
      {HighWord(cfg.PrimaryVoltage()), LowWord(cfg.PrimaryVoltage()),
       LowWord(cfg.SecondaryVoltage()), LowWord(cfg.PrimaryCurrent()), display, distortion});
}

bool WriteTransformers(ModbusStation& station, const AnalyserCfg& cfg) {
  return station.ReadRegisters(kTransformers, 6) &&
         WriteTransformers(station, cfg, station.Register(kDisplay),
                           TwoBytes(!cfg.DistortionAsTHD(), 0));
}

bool ReadDemand(ModbusStation& station, AnalyserCfg& cfg) {
  if (!station.ReadRegisters(kDemand, 2)) return false;
  cfg.SetMaxDemandVar(station.Register(kDemand));
  cfg.SetMaxDemandPeriod(station.Register(kDemand + 1));
  return true;
}

bool WriteDemand(ModbusStation& station, const AnalyserCfg& cfg) {
  return station.WriteRegisters(kDemand,
                                {LowWord(cfg.MaxDemandVar()), LowWord(cfg.MaxDemandPeriod())});
}

// Maximum, minimum, one or two delays, and the code in a high byte.
bool ReadAlarms(ModbusStation& station, AlarmAnalyserCfg& cfg) {
  const int count = cfg.HasDelayOff() ? 7 : 6;
  for (int alarm = 0; alarm < AlarmsCfg::kAlarms; ++alarm) {
    if (!cfg.IsAlarm(alarm)) continue;
    const int at = AlarmAt(alarm);
    if (!station.ReadRegisters(at, count)) return false;
    cfg.SetAlarmMax(alarm, station.SignedPair(at));
    cfg.SetAlarmMin(alarm, station.SignedPair(at + 2));
    cfg.SetAlarmDelay(alarm, station.Register(at + 4));
    if (cfg.HasDelayOff()) cfg.SetAlarmDelayOff(alarm, station.Register(at + 5));
    cfg.SetAlarmCode(alarm, station.HighByte(at + count - 1));
  }
  return true;
}

bool WriteAlarms(ModbusStation& station, const AlarmAnalyserCfg& cfg) {
  for (int alarm = 0; alarm < AlarmsCfg::kAlarms; ++alarm) {
    if (!cfg.IsAlarm(alarm)) continue;
    std::vector<uint16_t> registers = {HighWord(cfg.AlarmMax(alarm)), LowWord(cfg.AlarmMax(alarm)),
                                       HighWord(cfg.AlarmMin(alarm)), LowWord(cfg.AlarmMin(alarm)),
                                       LowWord(cfg.AlarmDelay(alarm))};
    if (cfg.HasDelayOff()) registers.push_back(LowWord(cfg.AlarmDelayOff(alarm)));
    registers.push_back(TwoBytes(cfg.AlarmCode(alarm), 0));
    if (!station.WriteRegisters(AlarmAt(alarm), registers)) return false;
  }
  return true;
}

bool ReadPassword(ModbusStation& station, PasswordCfg& cfg) {
  if (!station.ReadRegisters(kPassword, 2)) return false;
  cfg.SetPassword(station.Register(kPassword), station.HighByte(kPassword + 1));
  return true;
}

bool WritePassword(ModbusStation& station, const PasswordCfg& cfg) {
  return station.WriteRegisters(kPassword,
                                {LowWord(cfg.Password()), TwoBytes(cfg.HasPassword(), 0)});
}

}  // namespace analyser
