#pragma once

#include "driversupport/devices/common/device_model.h"

// The CO controller's tables, and the places of its variables.
namespace co {

extern const DeviceModel kModel;

constexpr int kSensors = 256;
// The sensors' table has three registers an entry, and is read in blocks.
constexpr int kSensorTable = 4117, kEntrySize = 3, kBlockEntries = 32;
constexpr int kStatusWord = 19;

enum Index : int {
  kTemperature = 0,
  kMaxTemperature,
  kMinTemperature,
  kGas,
  kMaxGas,
  kMinGas,
  kFan,
  kAlarmLevel = 8,
  kExt1Level,
  kExt2Level,
  kMode,
  kTest,
  kFirstCounter = 14,
  kLastCounterEnd = 25,
  kResetCounters = 30,
  kFirstOfSensors = 44,
};

// Each has a variable for every sensor.
enum Family : int {
  kSensorStatus,
  kSensorTemperature,
  kSensorGas,
  kSensorType,  // 0 analogue, 1 conventional
  kSensorSilent,
  kSensorFault,
  kSensorAtRest,
  kSensorAlarm,
  kSensorExt2,
  kSensorExt1,
  kFamilies,
};
// Sensors count from 1.
constexpr int IndexOf(int family, int sensor) {
  return kFirstOfSensors + family * kSensors + sensor - 1;
}
// The sensor whose variable of that family it is, or 0.
constexpr int SensorOf(int family, int index) {
  const int sensor = index - IndexOf(family, 0);
  return sensor >= 1 && sensor <= kSensors ? sensor : 0;
}
constexpr bool IsTemperature(int index) {
  return (index >= 0 && index <= kMinTemperature) || SensorOf(kSensorTemperature, index) != 0;
}

// The values of a sensor's status, which are also the bits that the controller tells.
enum SensorStatus : int {
  kAtRest = 0,
  kSilent = 8,
  kFault = 16,
  kExt1 = 32,
  kExt2 = 64,
  kAlarm = 96
};

}  // namespace co
