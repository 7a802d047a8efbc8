#pragma once

#include "driversupport/devices/common/device_model.h"

extern const DeviceModel kTamrikModel;

constexpr int kTamrikCode = 326, kTamrikFirmwareBytes = 5;
