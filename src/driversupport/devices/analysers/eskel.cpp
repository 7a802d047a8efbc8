#include "driversupport/devices/analysers/eskel.h"

#include "driversupport/devices/analysers/eskel_tables.h"

using namespace analyser;

namespace {

constexpr int kVestrinCode = 353;
// Option bits: the model's code tells which of the two it is, or it is an older Vestrin.
constexpr int kToldByCode = 10095, kOlderVestrin = 10092;

}  // namespace

QDDriverDeviceEskel::QDDriverDeviceEskel(int variant)
    : QDAnalyserDevice(EskelTables()), vestrin_(variant == kVestrin) {
  Variable(L"VDTTM")->SetValue(0);
}

const wchar_t* QDDriverDeviceEskel::Class() const {
  return vestrin_ ? driver_type::kVestrin : driver_type::kEskel;
}

bool QDDriverDeviceEskel::TakeOptions(QDDriverConnection&, const ModbusStation& options) {
  if (!options.Option(kToldByCode) && !options.Option(kOlderVestrin)) return false;
  const bool is_vestrin = !options.Option(kToldByCode) || model_code_ == kVestrinCode;
  if (is_vestrin != vestrin_) return RefuseModel();

  TakeHarmonics(vestrin_ ? 0 : flash_ ? 31 : version_ >= 600 ? 15 : 0);
  CountOutputs(options);
  TakeNeutralCurrent(version_ >= 512 || (flash_ && !vestrin_));
  return true;
}

QDAnalyserDevice::DemandChoice QDDriverDeviceEskel::DemandOf(int code) const {
  constexpr int kByPhase = 2;
  if (code == kByPhase && model_code_ == kVestrinCode && version_ <= 702) return {};
  return QDAnalyserDevice::DemandOf(code);
}

bool QDDriverDeviceEskel::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 6, [&](auto& connection, auto& progress) {
    return ReadDeviceCfg(connection, progress, cfg);
  });
}

bool QDDriverDeviceEskel::ReadDeviceCfg(QDDriverConnection& connection, QDProgress& progress,
                                        CDeviceCfg& cfg) {
  ModbusStation station = Station(connection);
  if (!ReadIdentityCfg(connection, station, cfg)) return false;
  cfg.SetModel(station.Options(10092, 4));
  cfg.SetSpecial(SpecialOptions(station));
  cfg.SetAlarm(0, station.Option(kFirstOutputOption));
  cfg.SetAlarm(1, station.Option(kSecondOutputOption));
  cfg.SetDelayOff(station.Option(10079));
  cfg.SetProgramVTransformation(station.Option(10084));
  return ReadUsualCfg(station, progress, cfg);
}

bool QDDriverDeviceEskel::SetDeviceCfg(CDeviceCfg& cfg) {
  return WriteSetup(cfg, 5, [&](auto& connection, auto& progress) {
    ModbusStation station = Station(connection);
    return WriteTransformers(station, cfg) && WriteUsualCfg(station, progress, cfg);
  });
}
