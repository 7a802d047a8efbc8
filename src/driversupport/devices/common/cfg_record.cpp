#include "driversupport/devices/common/cfg_record.h"

#include "driversupport/devices/common/modbus_station.h"

bool QDVersionRecord::ReadVersionText(ModbusStation& station, int function) {
  constexpr int kLength = 6;
  if (!station.ReadRegisters(1400, kLength / 2, function)) return false;
  wchar_t text[kLength + 1] = {};
  for (int i = 0; i < kLength; ++i) text[i] = station.Byte(i);
  SetVersion(text);
  return true;
}
