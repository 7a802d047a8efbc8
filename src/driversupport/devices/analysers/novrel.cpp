#include "driversupport/devices/analysers/novrel.h"

#include "driversupport/devices/analysers/novrel_tables.h"

using namespace analyser;

QDDriverDeviceNovrel::QDDriverDeviceNovrel() : QDAnalyserDevice(NovrelTables()) {
  Variable(L"VDTTM")->SetValue(0);
  EnableVariables(L"AMN* VAMN APMN* CPMN* IPMN* DVMN* DAMN*", false);
}

bool QDDriverDeviceNovrel::TakeOptions(QDDriverConnection&, const ModbusStation& options) {
  constexpr int kVariant = 10095;
  return options.Option(kVariant);
}

// Its only apparent power is that of the three phases.
QDAnalyserDevice::DemandChoice QDDriverDeviceNovrel::DemandOf(int code) const {
  DemandChoice choice = QDAnalyserDevice::DemandOf(code);
  if (choice.quantity && choice.quantity->code == kOfApparentPower.code) {
    choice.quantity->like = L"VAI";
  }
  return choice;
}

bool QDDriverDeviceNovrel::SkipsBlock(int block) const {
  return Model().blocks[block].id == kNovrelSlidingDemands && !Slides();
}

bool QDDriverDeviceNovrel::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 5, [&](auto& connection, auto& progress) {
    return ReadDeviceCfg(connection, progress, cfg);
  });
}

bool QDDriverDeviceNovrel::ReadDeviceCfg(QDDriverConnection& connection, QDProgress& progress,
                                         CDeviceCfg& cfg) {
  ModbusStation station = Station(connection);
  if (!ReadIdentityCfg(connection, station, cfg)) return false;
  cfg.SetModel(station.Options(10094, 2));
  return Reach(progress, 2) && ReadTransformers(station, cfg) && Reach(progress, 3) &&
         ReadDemand(station, cfg) && Reach(progress, 4);
}

bool QDDriverDeviceNovrel::SetDeviceCfg(CDeviceCfg& cfg) {
  return WriteSetup(cfg, 3, [&](auto& connection, auto& progress) {
    ModbusStation station = Station(connection);
    return WriteTransformers(station, cfg) && Reach(progress, 1) && WriteDemand(station, cfg) &&
           Reach(progress, 2);
  });
}

bool QDDriverDeviceNovrel::SetupStnumFromSerialNumber(QDDriverConnection& connection, int station,
                                                      uint32_t serial_number, int baud) {
  constexpr int kEverybody = 0, kAssignment = 3000;
  ModbusStation(connection, kEverybody)
      .WriteRegisters(kAssignment, {HighWord(serial_number), LowWord(serial_number),
                                    TwoBytes(station, baud == 19200)});
  return true;
}
