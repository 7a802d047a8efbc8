#include "driversupport/devices/meters/tamrik.h"

#include "driversupport/devices/common/cfg_block.h"
#include "driversupport/devices/meters/tamrik_tables.h"

namespace {

// The meter packs its configuration into coils; this byte holds two modes of the output.
constexpr int kPackedStart = 10000, kPackedCount = 56;
constexpr int kOutputModes = 0, kInputType = 1, kModelByte = 6;

// Whether one of the two modes lets the output be used.
bool HasOutput(uint8_t modes) {
  const auto used = [](int mode) { return mode >= 1 && mode <= 3; };
  return used(modes & 0x0F) || used(modes >> 4);
}

using Cfg = QDDriverDeviceTamrik::CDeviceCfg;
constexpr CfgField<Cfg> kAlarmFields[] = {
    CFG_REGISTER(Cfg, AlarmMax, 1150, kCfgPair),
    CFG_REGISTER(Cfg, AlarmMin, 1152, kCfgPair),
    CFG_REGISTER(Cfg, AlarmDelay, 1154, kCfgWord),
    CFG_REGISTER(Cfg, AlarmCode, 1155, kCfgHighByte),
};
constexpr CfgBlock<Cfg> kAlarm = {1150, 6, kAlarmFields};

}  // namespace

QDDriverDeviceTamrik::QDDriverDeviceTamrik() : QDModelDevice(TablesOf<kTamrikModel>()) {}

bool QDDriverDeviceTamrik::ReadVersion(QDDriverConnection& connection, bool probe) {
  ModbusStation station = Station(connection);
  if (!station.ReadIdentity(10000, 2)) return false;
  // Some meters tell one digit more behind their code.
  const uint32_t number = station.Pair(10000);
  const uint32_t divisor = number / 1'000'000 == kTamrikCode ? 1'000'000 : 10'000'000;
  TakeSerialNumber(number, divisor);
  if (probe) return true;
  if (number / divisor != kTamrikCode) return RefuseModel();
  if (!station.ReadToWriteBack(kPackedStart, kPackedCount, kReadCoils)) return false;
  if (station.Byte(kModelByte) != 1) return RefuseModel();
  const bool has_output = HasOutput(station.Byte(kOutputModes));
  EnableVariables(L"DO1", has_output);
  SetFlags(has_output ? Model().flags : Model().flags & ~kFlagForcible);
  return true;
}

bool QDDriverDeviceTamrik::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                     int baud) {
  return WriteLineSettings(connection, station, baud);
}

bool QDDriverDeviceTamrik::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 3, [&](auto& connection, QDProgress& progress) {
    ModbusStation station = Station(connection);
    if (!station.ReadToWriteBack(kPackedStart, kPackedCount, kReadCoils)) return false;

    progress.SetPos(1);
    cfg.SetModel(station.Byte(kModelByte));
    cfg.SetInputType(station.Byte(kInputType) & 0x0F);
    cfg.SetAlarm(HasOutput(station.Byte(kOutputModes)));
    int version = 0;
    if (!ReadFirmwareVersion(connection, kTamrikFirmwareBytes, version)) return false;
    cfg.SetVersion(version);
    cfg.SetNumSerie(kTamrikCode);

    progress.SetPos(2);
    return !cfg.IsAlarm() || ReadCfgBlock(station, kAlarm, cfg);
  });
}

bool QDDriverDeviceTamrik::SetDeviceCfg(CDeviceCfg& cfg) {
  return RequestWrite(2, [&](auto& connection, QDProgress& progress) {
    ModbusStation station = Station(connection);
    if (cfg.IsAlarm() &&
        !Attempt(request_tries_, [&] { return WriteCfgBlock(station, kAlarm, cfg); })) {
      return false;
    }
    progress.SetPos(1);
    if (!station.ApplySettings()) return false;
    progress.SetPos(2);
    return true;
  });
}

bool QDDriverDeviceTamrik::SendDeviceReset(int coil) {
  return RequestReset(coil, Tables().Counters());
}
