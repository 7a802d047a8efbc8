#pragma once

#include "driversupport/devices/common/model_tables.h"

const ModelTables& LomantTables();

constexpr uint32_t kLomantExtremes = 1;  // as Reset::which

// Nine alarms watch a measured value; that of leakage and that of a lost current watch each step.
constexpr int kLomantMeasuredAlarms = 9, kLomantAlarms = 11, kLomantSteps = 16;

// Where the runs of variables begin that code addresses by number.
enum LomantVariable {
  kLomantAlarmValue = 458,  // with its state and its relay, alarm by alarm
  kLomantStepAlarm = 485,   // the steps' states, whether they are shut, and the relay; twice
  kLomantAlarmDate = 552,
  kLomantStep = 561,
};

// Places in the polling cycle, whose order the tables give.
enum LomantBlock {
  kLomantAlarmBlocks = 18,
  kLomantDateBlocks = 32,
};
