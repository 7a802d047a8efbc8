// Reading and writing a Falko's set-up, with that of its card.
#include "driversupport/descriptions.h"
#include "driversupport/devices/analysers/falko.h"

using namespace analyser;

namespace {

using Falko = QDDriverDeviceFalko;
using Cfg = Falko::CDeviceCfg;

constexpr int kLeakageRegisters = 1110;
int OutputRegisters(int output) { return 1160 + 10 * output; }

void MarkChannels(Cfg& cfg, int inputs, int outputs) {
  for (int i = 0; i < std::min(inputs, Falko::kAnalogInputs); ++i) cfg.SetAnalogIn(i, true);
  for (int i = 0; i < std::min(outputs, Falko::kAnalogOutputs); ++i) cfg.SetAnalogOut(i, true);
}

void TakeCardOptions(const ModbusStation& options, Cfg& cfg) {
  if (!Falko::CheckNewCardReadMode(cfg.Version(), cfg.IsFlash())) {
    cfg.SetCardType(0);
    MarkChannels(cfg, options.Options(10029, 3), std::min(options.Options(10026, 3), 2));
    cfg.SetHasCurrentInAnalogIn(true);
    cfg.SetHasCurrentInAnalogOut(true);
    return;
  }
  cfg.SetCardType(options.Options(10027, 5));
  if (cfg.CardType() == Falko::kOutputsCard) MarkChannels(cfg, 0, options.Options(10034, 3));
  if (cfg.CardType() == Falko::kAnalogCard && options.Option(10036)) {
    cfg.SetHasCurrentInAnalogIn(!options.Option(10034));
    cfg.SetHasCurrentInAnalogOut(!options.Option(10033));
    // Its fourth channel is an output or an input.
    options.Option(10035) ? MarkChannels(cfg, 2, 2) : MarkChannels(cfg, 3, 1);
  }
}

bool ReadAnalogOutputs(ModbusStation& station, Cfg& cfg) {
  for (int output = 0; output < Falko::kAnalogOutputs; ++output) {
    if (!cfg.IsAnalogOut(output)) continue;
    const int at = OutputRegisters(output);
    if (!station.ReadRegisters(at, 5)) return false;
    cfg.SetAnalogOutCode(output, station.HighByte(at));
    cfg.SetAnalogOutType(output, station.LowByte(at));
    cfg.SetAnalogOutZero(output, station.SignedPair(at + 1));
    cfg.SetAnalogOutFullScale(output, station.SignedPair(at + 3));
  }
  return true;
}

bool WriteAnalogOutputs(ModbusStation& station, const Cfg& cfg) {
  for (int output = 0; output < Falko::kAnalogOutputs; ++output) {
    const LONG zero = cfg.AnalogOutZero(output), top = cfg.AnalogOutFullScale(output);
    const uint16_t registers[] = {TwoBytes(cfg.AnalogOutCode(output), cfg.AnalogOutType(output)),
                                  HighWord(zero), LowWord(zero), HighWord(top), LowWord(top)};
    if (cfg.IsAnalogOut(output) && !station.WriteRegisters(OutputRegisters(output), registers)) {
      return false;
    }
  }
  return true;
}

bool WriteAnalogInputs(ModbusStation& station, const Cfg& cfg) {
  for (int input = 0; input < Falko::kAnalogInputs; ++input) {
    const uint16_t registers[] = {
        LowWord(cfg.AnalogInZero(input)), LowWord(cfg.AnalogInFullScale(input)),
        TwoBytes(cfg.AnalogInDecimalPoint(input), cfg.AnalogInType(input))};
    if (cfg.IsAnalogIn(input) && !station.WriteRegisters(FalkoInputRegisters(input), registers)) {
      return false;
    }
  }
  return true;
}

bool ReadLeakage(ModbusStation& station, Cfg& cfg) {
  if (cfg.CardType() != Falko::kLeakageCard) return true;
  if (!station.ReadRegisters(kLeakageRegisters, 2)) return false;
  cfg.SetNeutralCurrentTransformation(station.Register(kLeakageRegisters));
  cfg.SetEarthLeakage(station.Register(kLeakageRegisters + 1));
  return true;
}

bool WriteLeakage(ModbusStation& station, const Cfg& cfg) {
  return cfg.CardType() != Falko::kLeakageCard ||
         station.WriteRegisters(kLeakageRegisters, {LowWord(cfg.NeutralCurrentTransformation()),
                                                    LowWord(cfg.EarthLeakage())});
}

}  // namespace

bool QDDriverDeviceFalko::GetDeviceCfg(CDeviceCfg& cfg, bool with_dialog) {
  const auto attempt = [&](QDDriverConnection& connection, QDProgress& progress) {
    return ReadDeviceCfg(connection, progress, cfg);
  };
  const auto attempts = [&](QDDriverConnection& connection, QDProgress& progress) {
    cfg.SetStNum(StNum());
    cfg.SetId(Name());
    return Attempt(retry_limit_, [&] { return attempt(connection, progress); });
  };
  cfg.SetValid(with_dialog ? RequestRecord(cfg, 9, attempt) : Request(attempts));
  return cfg.IsValid();
}

bool QDDriverDeviceFalko::ReadDeviceCfg(QDDriverConnection& connection, QDProgress& progress,
                                        CDeviceCfg& cfg) {
  ModbusStation station = Station(connection);
  if (!ReadIdentityCfg(connection, station, cfg)) return false;
  cfg.SetModel(station.Options(10090, 2));
  cfg.SetProgramVTransformation(station.Option(10084));
  cfg.SetAlarm(0, station.Option(kFirstOutputOption));
  cfg.SetAlarm(1, station.Option(kSecondOutputOption));
  TakeCardOptions(station, cfg);
  return ReadUsualCfg(station, progress, cfg) && ReadAnalogInputs(station, cfg) &&
         Reach(progress, 6) && ReadAnalogOutputs(station, cfg) && Reach(progress, 7) &&
         ReadLeakage(station, cfg) && Reach(progress, 8);
}

// Their names are the driver's, and so are their scales unless the instrument has them.
bool QDDriverDeviceFalko::ReadAnalogInputs(ModbusStation& station, CDeviceCfg& cfg) const {
  for (int input = 0; input < kAnalogInputs; ++input) {
    cfg.SetAnalogInVar(input, AnalogInputVar(input));
    cfg.SetAnalogInUnit(input, AnalogInputUnit(input));
    if (!HasAnalogInputVisualized(cfg.Version(), cfg.IsFlash())) {
      cfg.SetAnalogInZero(input, AnalogInputZero(input));
      cfg.SetAnalogInFullScale(input, AnalogInputFullScale(input));
      cfg.SetAnalogInType(input, AnalogInputType(input));
    } else if (cfg.IsAnalogIn(input)) {
      const int at = FalkoInputRegisters(input);
      if (!station.ReadRegisters(at, 3)) return false;
      cfg.SetAnalogInZero(input, station.Register(at));
      cfg.SetAnalogInFullScale(input, station.Register(at + 1));
      cfg.SetAnalogInDecimalPoint(input, station.HighByte(at + 2));
      cfg.SetAnalogInType(input, station.LowByte(at + 2));
    }
  }
  return true;
}

bool QDDriverDeviceFalko::SetDeviceCfg(CDeviceCfg& cfg) {
  const bool written = WriteSetup(cfg, 8, [&](auto& connection, auto& progress) {
    return WriteDeviceCfg(connection, progress, cfg);
  });
  if (written) FollowAnalogInputs(cfg);
  return written;
}

bool QDDriverDeviceFalko::WriteDeviceCfg(QDDriverConnection& connection, QDProgress& progress,
                                         const CDeviceCfg& cfg) {
  ModbusStation station = Station(connection);
  const bool scales = HasAnalogInputVisualized(version_, flash_);
  return WriteTransformers(station, cfg) && Reach(progress, 1) && WriteDemand(station, cfg) &&
         Reach(progress, 2) && WriteAlarms(station, cfg) && Reach(progress, 3) &&
         WriteAnalogOutputs(station, cfg) && Reach(progress, 4) &&
         (!scales || WriteAnalogInputs(station, cfg)) && Reach(progress, 5) &&
         WriteLeakage(station, cfg) && Reach(progress, 6) && WritePassword(station, cfg) &&
         Reach(progress, 7);
}

void QDDriverDeviceFalko::FollowAnalogInputs(const CDeviceCfg& cfg) {
  for (int i = 0; i < kAnalogInputs; ++i) {
    AnalogInput& input = inputs_[i];
    input.type = cfg.AnalogInType(i);
    input.zero = cfg.AnalogInZero(i);
    input.full_scale = cfg.AnalogInFullScale(i);
    input.decimals = cfg.AnalogInDecimalPoint(i);
    input.name = SharedText(cfg.AnalogInVar(i));
    input.unit = SharedText(cfg.AnalogInUnit(i));
    if (input.present) ShowInputUnit(i);
  }
}

bool QDDriverDeviceFalko::ServiceWriteCfg(CDeviceCfg&) {
  return Request([this](auto&, auto&) {
    InvalidateDriverGUID();
    return true;
  });
}
