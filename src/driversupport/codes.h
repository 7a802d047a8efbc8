#pragma once

#include <cstdint>

// Numbers that stored files, configurations and other installations know: they never change.

// How the samples of a save period become the one stored value.
enum QDSampleMode : int {
  kSampleNone = 0,
  kSampleMax = 1,
  kSampleMin = 2,
  kSampleAverage = 3,
  kSampleLast = 7,
  kSampleDifferential = 8,  // a counter: readers take differences
  kSampleSamples = 9,
  kSampleDiscrete = 10,
  kSampleFirst = 11,
  // Power factors, folded so that inductive and capacitive ones lie on one scale.
  kSamplePfAverage = 132,
  kSamplePfMax = 133,
  kSamplePfMin = 134,
};

enum QDMeasureUnits : int {
  kUnitsNone = 0,
  kUnitsVolt = 1,
  kUnitsAmpere = 2,
  kUnitsVoltAmpere = 3,
  kUnitsWatt = 4,
  kUnitsVarInductive = 5,
  kUnitsVarCapacitive = 6,
  kUnitsPowerFactor = 7,
  kUnitsHertz = 8,
  kUnitsPercent = 9,
  kUnitsWattHour = 10,
  kUnitsVarHourInductive = 11,
  kUnitsVarHourCapacitive = 12,
  kUnitsDateTime = 13,
  kUnitsMonetary = 14,
  kUnitsVoltAmpereHour = 15,
  kUnitsSecond = 16,
  kUnitsWattYear = 17,
  kUnitsRegistered = 500,  // this and above: texts given to QDDriver::RegisterUnitsText
};

// What a driver or a variable can be used for; the masks of web services and plug-ins.
enum QDDriverFlags : uint32_t {
  kFlagMaxMin = 0x1,
  kFlagDiscriminable = 0x2,  // can be split by tariff
  kFlagEvent = 0x4,
  kFlagForcible = 0x8,
  kFlagScreen = 0x10,
  kFlagReport = 0x20,
  kFlagStandard = 0x40,  // logged every save period
  kFlagHarmonics = 0x80,
  kFlagWaveform = 0x100,
  kFlagHalfCycleEvents = 0x200,
  kFlagDurationEvents = 0x400,
  kFlagVoltageEvents = 0x800,
  kFlagDeviceEvents = 0x1000,
  kFlagMovements = 0x2000,
  kFlagClosures = 0x4000,
  kFlagExtendedWaveform = 0x8000,
  kFlagExtendedEvents = 0x10000,
  kFlagsLogged = 0x1FFE0,  // all kinds of history and reports
};

// Values of the variable STATUS.
enum QDDriverStatus : int {
  kStatusCommunicating = 1,
  kStatusUnknown = 2,
  kStatusStarting = 4,
  kStatusNotOpen = 18,
  kStatusNoCommunication = 34,
  kStatusWrongModel = 66,
  kStatusDownloading = 129,
  kStatusBadPhase = 130,    // communicates, but the power of a phase is negative
  kStatusBadVersion = 258,  // its firmware is too old to be polled
  kStatusMemoryCardError = 514,
};

// Storage type of a variable that no history file keeps.
constexpr uint16_t kNotStored = 0xC000;
