#pragma once

#include "driversupport/devices/common/device_model.h"

extern const DeviceModel kArvelModel;

// Bits of Reset::which.
constexpr uint32_t kArvelExtremes = 1;
constexpr uint32_t kArvelDemand = 2;

// Places in the polling cycle, whose order the tables give.
enum ArvelBlock {
  kArvelMaxima = 3,   // L1, L2, L3, network, powers, distortion, factors
  kArvelMinima = 10,  // the same
  kArvelDemands = 37,
  kArvelMaxDemands = 38,  // three tariffs each
  kArvelDigitalInputs = 41,
  kArvelAnalogInputs = 42,
};

constexpr int kArvelTariffs = 9;
constexpr int kArvelInputs = 24;

// Where the runs of variables begin that code addresses by number.
enum ArvelVariable {
  kArvelPst = 246,
  kArvelPlt = 249,
  kArvelVoltageHarmonics = 255,  // four channels an order, from order 1 on
  kArvelCurrentHarmonics = 455,
  kArvelHarmonicSeries = 655,  // currents, then voltages
  kArvelHalfCycleEvents = 663,
  kArvelDurationEvents = 666,
  kArvelEvents = 669,
  kArvelFirstDemand = 910,
  kArvelLastDemand = 1053,
  kArvelDigital = 1054,
  kArvelOutput = 1078,
  kArvelCounter = 1102,
  kArvelAnalog = 1174,
  kArvelTime = 1198,
};
