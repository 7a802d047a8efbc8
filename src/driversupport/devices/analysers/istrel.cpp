#include "driversupport/devices/analysers/istrel.h"

#include "driversupport/devices/analysers/istrel_tables.h"
#include "driversupport/devices/common/cfg_block.h"
#include "driversupport/history/std_file.h"

using namespace analyser;

namespace {

constexpr int kModelByte = 10088, kHarmonicsOption = 10087;

using Cfg = QDDriverDeviceIstrel::CDeviceCfg;
constexpr CfgField<Cfg> kTransformerFields[] = {
    CFG_REGISTER(Cfg, PrimaryVoltage, 1100, kCfgPair),
    CFG_REGISTER(Cfg, SecondaryVoltage, 1102, kCfgWord),
    CFG_REGISTER(Cfg, PrimaryCurrent, 1103, kCfgWord),
    CFG_REGISTER(Cfg, PhasePhaseVoltage, 1104, kCfgHighByte),
    CFG_REGISTER(Cfg, DefaultPage, 1104, kCfgLowByte),
    MakeCfgField<&Cfg::DistortionAsTHD, &Cfg::SetDistortion, Cfg>(1105, kCfgHighByte).Inverted(),
    CFG_REGISTER(Cfg, BacklightTime, 1105, kCfgLowByte),
};
constexpr CfgBlock<Cfg> kTransformers = {1100, 6, kTransformerFields};

}  // namespace

QDDriverDeviceIstrel::QDDriverDeviceIstrel(int variant)
    : QDAnalyserDevice(variant == kMorquel ? MorquelTables() : IstrelTables()),
      morquel_(variant == kMorquel) {
  const int degrees = RegisterUnitsText(L"\u00B0C");
  for (const wchar_t* name : {L"AII1", L"AIMX1", L"AIMN1"}) {
    Variable(name)->SetMeasureUnits(degrees);
    if (!morquel_) Variable(name)->Disable();
  }
}

bool QDDriverDeviceIstrel::TakeOptions(QDDriverConnection&, const ModbusStation& options) {
  if (model_code_ != (morquel_ ? kMorquelCode : kIstrelCode)) return RefuseModel();
  if (!morquel_ && options.Options(kModelByte, 8) != 2) return RefuseModel();

  // Each option bit stands for one certain output. An output or the harmonics may have been added
  // since the last identification.
  outputs_ = options.Option(kFirstOutputOption) + options.Option(kSecondOutputOption);
  EnableVariables(L"DO1", options.Option(kFirstOutputOption));
  EnableVariables(L"DO2", options.Option(kSecondOutputOption));
  EnableVariables(L"ARM#V* ARMV*", options.Option(kHarmonicsOption));
  TakeHarmonics(options.Option(kHarmonicsOption) ? 15 : 0);
  return true;
}

void QDDriverDeviceIstrel::DecodeMore(int block, const ModbusStation& reply) {
  QDAnalyserDevice::DecodeMore(block, reply);
  const int start = Model().blocks[block].start;
  if (!morquel_ || start >= 3 * kSetSize || start % kSetSize != kIstrelPhasePowersAt) return;
  if (reply.SaysNothing()) return;
  for (int phase = 0; phase < 3; ++phase) {
    const double power = reply.SignedPair(start + 2 * phase) * 0.001;
    for (bool generated : {false, true}) {
      Put(AnalyserTables::kApparent, generated, kKinds[start / kSetSize], phase,
          generated == (power < 0) ? std::abs(power) : 0);
    }
  }
}

void QDDriverDeviceIstrel::AddHeader(StdFileTemplate& header) const {
  QDAnalyserDevice::AddHeader(header);
  if (morquel_) header.AddHeaderVariable(kStdSigned8, 418, -1.0);
  header.AddHeaderVariable(kStdSigned8, 495, -2.0);
}

bool QDDriverDeviceIstrel::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 6, [&](auto& connection, auto& progress) {
    return ReadDeviceCfg(connection, progress, cfg);
  });
}

bool QDDriverDeviceIstrel::ReadDeviceCfg(QDDriverConnection& connection, QDProgress& progress,
                                         CDeviceCfg& cfg) {
  ModbusStation station = Station(connection);
  if (!ReadIdentityCfg(connection, station, cfg)) return false;
  cfg.SetModel(station.Options(kModelByte, 8));
  cfg.SetAlarm(0, station.Option(kFirstOutputOption));
  cfg.SetAlarm(1, station.Option(kSecondOutputOption));
  return Reach(progress, 2) && ReadPassword(station, cfg) &&
         ReadCfgBlock(station, kTransformers, cfg) && Reach(progress, 3) &&
         ReadAlarms(station, cfg) && Reach(progress, 4) && ReadDemand(station, cfg) &&
         Reach(progress, 5);
}

bool QDDriverDeviceIstrel::SetDeviceCfg(CDeviceCfg& cfg) {
  return WriteSetup(cfg, 5, [&](auto& connection, auto& progress) {
    ModbusStation station = Station(connection);
    return WriteCfgBlock(station, kTransformers, cfg) && WriteUsualCfg(station, progress, cfg);
  });
}
