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
  return ReadDeviceCfg(cfg, [&](const ModbusStation& options) {
    cfg.SetAlarm(1, options.Option(kSecondOutputOption));
    cfg.SetDelayOff(options.Option(10079));
    cfg.SetProgramVTransformation(options.Option(10084));
  });
}

bool QDDriverDeviceEskel::SetDeviceCfg(CDeviceCfg& cfg) { return WriteDeviceCfg(cfg); }
