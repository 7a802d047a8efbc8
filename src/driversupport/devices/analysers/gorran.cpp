#include "driversupport/devices/analysers/gorran.h"

#include "driversupport/devices/analysers/gorran_tables.h"
#include "driversupport/devices/common/name_pattern.h"

QDDriverDeviceGorran::QDDriverDeviceGorran() : QDAnalyserDevice(GorranTables()) {
  Variable(L"VDTTM")->SetValue(0);
}

bool QDDriverDeviceGorran::TakeOptions(QDDriverConnection&, const ModbusStation& options) {
  constexpr int kVariants = 10093;
  if (options.Options(kVariants, 2) == 0) return false;
  CountOutputs(options);
  return true;
}

QDAnalyserDevice::DemandChoice QDDriverDeviceGorran::DemandOf(int code) const {
  if (code == 3) return {kOfActivePower};
  if (code == 13) return {DemandQuantity{1009, L"VAI1"}};
  return {};
}

uint32_t QDDriverDeviceGorran::ResetsOf(unsigned index) const {
  const wchar_t* name = Variable(static_cast<int>(index))->Name();
  return NameMatchesAny(L"MD$1 DO# VDTTM", name) ? 0 : kExtremesReset;
}

bool QDDriverDeviceGorran::GetDeviceCfg(CDeviceCfg& cfg) {
  return ReadDeviceCfg(cfg, [&](const ModbusStation&) {
    cfg.SetProgramVTransformation(true);  // it has no option that locks the ratio
  });
}

bool QDDriverDeviceGorran::SetDeviceCfg(CDeviceCfg& cfg) { return WriteDeviceCfg(cfg); }
