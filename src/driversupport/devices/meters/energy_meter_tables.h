#pragma once

#include "driversupport/devices/common/device_model.h"

extern const DeviceModel kUlvaneModel;
extern const DeviceModel kSorvanModel;

// Where the blocks begin that are not always read, or say more than their fields.
constexpr int kMeterPulsesAt = 60;  // registers
constexpr int kMeterOutputsAt = 0;  // coils
constexpr int kMeterInputsAt = 20;  // coils, off while the input is on
