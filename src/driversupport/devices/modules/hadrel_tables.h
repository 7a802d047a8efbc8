#pragma once

#include "driversupport/devices/common/model_tables.h"

const ModelTables& HadrelTables();

constexpr int kHadrelAnalogInputs = 8, kHadrelAnalogOutputs = 2, kHadrelDigitals = 18;

// Where the runs of variables begin.
enum HadrelVariable {
  kHadrelAnalogInput = 0,
  kHadrelDigitalInput = 8,
  kHadrelDigitalOutput = 26,
  kHadrelAnalogOutput = 44,
};
