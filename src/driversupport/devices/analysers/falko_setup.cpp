// Reading and writing a Falko's set-up, with that of its card.
#include "driversupport/descriptions.h"
#include "driversupport/devices/analysers/falko.h"
#include "driversupport/devices/common/cfg_block.h"

using namespace analyser;

namespace {

using Falko = QDDriverDeviceFalko;
using Cfg = Falko::CDeviceCfg;

constexpr CfgField<Cfg> kOutputFields[] = {
    CFG_REGISTER(Cfg, AnalogOutCode, 1160, kCfgHighByte),
    CFG_REGISTER(Cfg, AnalogOutType, 1160, kCfgLowByte),
    CFG_REGISTER(Cfg, AnalogOutZero, 1161, kCfgPair),
    CFG_REGISTER(Cfg, AnalogOutFullScale, 1163, kCfgPair),
};
bool HasOutput(const Cfg& cfg, int output) { return cfg.IsAnalogOut(output); }
constexpr CfgBlock<Cfg> kOutputs = {1160, 5, kOutputFields, 10, Falko::kAnalogOutputs, &HasOutput};

constexpr int kInputsAt = FalkoInputRegisters(0);
constexpr CfgField<Cfg> kInputFields[] = {
    CFG_REGISTER(Cfg, AnalogInZero, kInputsAt, kCfgWord),
    CFG_REGISTER(Cfg, AnalogInFullScale, kInputsAt + 1, kCfgWord),
    CFG_REGISTER(Cfg, AnalogInDecimalPoint, kInputsAt + 2, kCfgHighByte),
    CFG_REGISTER(Cfg, AnalogInType, kInputsAt + 2, kCfgLowByte),
};
bool HasInput(const Cfg& cfg, int input) { return cfg.IsAnalogIn(input); }
constexpr CfgBlock<Cfg> kInputs = {
    kInputsAt, 3, kInputFields, FalkoInputRegisters(1) - kInputsAt, Falko::kAnalogInputs,
    &HasInput};

constexpr CfgField<Cfg> kLeakageFields[] = {
    CFG_REGISTER(Cfg, NeutralCurrentTransformation, 1110, kCfgWord),
    CFG_REGISTER(Cfg, EarthLeakage, 1111, kCfgWord),
};
constexpr CfgBlock<Cfg> kLeakage = {1110, 2, kLeakageFields};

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

}  // namespace

bool QDDriverDeviceFalko::GetDeviceCfg(CDeviceCfg& cfg, bool with_dialog) {
  const auto attempt = [&](QDDriverConnection& connection, QDProgress& progress) {
    return ReadDeviceCfg(connection, progress, cfg);
  };
  const auto attempts = [&](QDDriverConnection& connection, QDProgress& progress) {
    cfg.SetStNum(StNum());
    cfg.SetId(Name());
    return Attempt(request_tries_, [&] { return attempt(connection, progress); });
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
         Reach(progress, 6) && ReadCfgChannels(station, kOutputs, cfg) && Reach(progress, 7) &&
         (cfg.CardType() != kLeakageCard || ReadCfgBlock(station, kLeakage, cfg)) &&
         Reach(progress, 8);
}

// Their names are the driver's, and so are their scales unless the instrument has them.
bool QDDriverDeviceFalko::ReadAnalogInputs(ModbusStation& station, CDeviceCfg& cfg) const {
  const bool scales = HasAnalogInputVisualized(cfg.Version(), cfg.IsFlash());
  for (int input = 0; input < kAnalogInputs; ++input) {
    cfg.SetAnalogInVar(input, AnalogInputVar(input));
    cfg.SetAnalogInUnit(input, AnalogInputUnit(input));
    if (scales) continue;
    cfg.SetAnalogInZero(input, AnalogInputZero(input));
    cfg.SetAnalogInFullScale(input, AnalogInputFullScale(input));
    cfg.SetAnalogInType(input, AnalogInputType(input));
  }
  return !scales || ReadCfgChannels(station, kInputs, cfg);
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
         WriteCfgChannels(station, kOutputs, cfg) && Reach(progress, 4) &&
         (!scales || WriteCfgChannels(station, kInputs, cfg)) && Reach(progress, 5) &&
         (cfg.CardType() != kLeakageCard || WriteCfgBlock(station, kLeakage, cfg)) &&
         Reach(progress, 6) && WritePassword(station, cfg) && Reach(progress, 7);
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
