#pragma once

#include <optional>

#include "driversupport/devices/common/device_model.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_document.h"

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

inline constexpr struct SensorKind {
  bool conventional;
  const wchar_t* id;
  int title, adjective;
} kSensorKinds[] = {{false, L"ANALOG", 34615_text, 34656_text},
                    {true, L"CONVENTIONAL", 34616_text, 34657_text}};

constexpr int kModes = 4;
inline constexpr int kModeTexts[kModes] = {34620_text, 34621_text, 34623_text, 34622_text};

// What users set, in the order of its registers.
enum Setting { kSetAlarm, kSetExt2, kSetExt1, kSetMode, kSettingCount };
constexpr int kLowestLevel = 1, kHighestLevel = 300;
inline constexpr struct SettingRow {
  const wchar_t* element;  // of a set-up's document
  const wchar_t* code;     // of the variable that shows it
  int title;
  int lowest, highest;

  bool Allows(double value) const { return value >= lowest && value <= highest; }
  // Without its decimals; nothing unless the text is a number that it allows.
  std::optional<int> Read(const wchar_t* text) const;
} kSettings[kSettingCount] = {
    {L"levelAlarm", L"LEVELALARMCO", 34577_text, kLowestLevel, kHighestLevel},
    {L"levelExt2", L"LEVELEXT2CO", 34631_text, kLowestLevel, kHighestLevel},
    {L"levelExt1", L"LEVELEXT1CO", 34630_text, kLowestLevel, kHighestLevel},
    {L"mode", L"MODECO", 34578_text, 0, kModes - 1},
};
using SettingValues = std::array<int, kSettingCount>;
// Whether one level lies below the other, or both are as the controller has them.
constexpr bool Rises(Setting lower, Setting higher, const SettingValues& wanted,
                     const SettingValues& present) {
  return wanted[lower] < wanted[higher] ||
         (wanted[lower] == present[lower] && wanted[higher] == present[higher]);
}
// Into the root of a set-up that is to be written.
void PutSettings(const SettingValues& values, XmlNode& root);

}  // namespace co
