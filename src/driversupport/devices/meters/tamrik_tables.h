#pragma once

#include "driversupport/devices/common/device_model.h"

extern const DeviceModel kTamrikModel;

constexpr Identity kTamrikIdentity = {4, 10000, 1'000'000, 326, 5};
