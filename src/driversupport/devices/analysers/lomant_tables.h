#pragma once

#include "driversupport/devices/common/model_tables.h"

const ModelTables& LomantTables();

constexpr uint32_t kLomantExtremes = 1;  // as Reset::which

// Nine alarms watch a measured value; that of leakage and that of a lost current watch each step.
constexpr int kLomantMeasuredAlarms = 9, kLomantAlarms = 11, kLomantSteps = 16;

// The blocks of the first alarm, as Block::id; those of the others follow.
constexpr int kLomantAlarmBlock = 1, kLomantDateBlock = kLomantAlarmBlock + kLomantAlarms;
