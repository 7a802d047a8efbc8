#pragma once

#include "driversupport/devices/common/device_model.h"

extern const DeviceModel kUlvaneModel;
extern const DeviceModel kSorvanModel;

// The coils of a Sorvan's inputs, off while the input is on.
constexpr int kMeterInputsAt = 20;
// The registers of their counters' decimals.
constexpr int kMeterDecimalsAt[] = {1121, 1125};
