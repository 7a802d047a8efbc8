#pragma once

#include <climits>

#include "driversupport/devices/common/cfg_fields.h"
#include "driversupport/devices/common/modbus_station.h"

// The set-up that all panel analysers have.
class AnalyserCfg : public TransformerCfg {
 public:
  CFG_VALUE(int, CurrentInput, 0)
  CFG_VALUE(int, VoltageInput, 0)
  // The driver's save period, in minutes.
  CFG_VALUE(int, DataPeriod, INT_MAX)
  // The variant, as its option bits tell it.
  CFG_VALUE(int, Model, 0)
  CFG_VALUE(int, Version, 0)
  CFG_VALUE(bool, FlashModel, false)
  // The code by which the model was identified.
  CFG_VALUE(int, NumSerie, 0)
  CFG_FIELD(bool, DistortionAsTHD, SetDistortion, false)
  // The instrument can work out a demand. Whether it does, and of what, MaxDemandVar tells: 2 the
  // current of each phase, 36 current, 16 active and 34 apparent power, 0 none.
  CFG_FIELD(bool, HasMaxDemand, SetMaxDemand, false)
  CFG_VALUE(int, MaxDemandVar, 0)
  CFG_VALUE(int, MaxDemandPeriod, 0)

 protected:
  // Flash models count their versions anew, and have all that the older ones came to have.
  bool IsFrom(int version) const { return FlashModel() || Version() >= version; }
};

// The set-up of panel analysers with outputs and keys.
class AlarmAnalyserCfg : public AnalyserCfg, public AlarmsCfg, public PasswordCfg {
 public:
  CFG_VALUE(bool, ProgramVTransformation, false)
  // Further option bits.
  CFG_VALUE(uint8_t, Special, 0)
  // The alarms also have a delay before they switch off.
  CFG_FIELD(bool, HasDelayOff, SetDelayOff, false)
  CFG_FIELDS(int, AlarmDelayOff, SetAlarmDelayOff, kAlarms)
};

// The parts of the set-up and their registers. Each is false when the instrument did not answer.
namespace analyser {

// Option bits.
constexpr int kOptions = 10000, kOptionCount = 96;
constexpr int kFirstOutputOption = 10003, kSecondOutputOption = 10002, kDemandOption = 10006;

// Of the option bits that were just read.
uint8_t SpecialOptions(const ModbusStation& options);

bool ReadTransformers(ModbusStation& station, AnalyserCfg& cfg);
// Leaves the display as the instrument has it.
bool WriteTransformers(ModbusStation& station, const AnalyserCfg& cfg);

bool ReadDemand(ModbusStation& station, AnalyserCfg& cfg);
// Writes nothing into an instrument without one.
bool WriteDemand(ModbusStation& station, const AnalyserCfg& cfg);
bool ReadAlarms(ModbusStation& station, AlarmAnalyserCfg& cfg);
bool WriteAlarms(ModbusStation& station, const AlarmAnalyserCfg& cfg);
bool ReadPassword(ModbusStation& station, PasswordCfg& cfg);
bool WritePassword(ModbusStation& station, const PasswordCfg& cfg);

}  // namespace analyser
