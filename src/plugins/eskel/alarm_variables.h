#pragma once

#include "driversupport/devices/eskel.h"
#include "usrsupport/alarm_fields.h"

// Whether the instrument measures three phases; the others have shorter lists of everything.
inline bool IsThreePhase(const QDDriverDeviceEskel::CDeviceCfg& cfg) {
  return cfg.Model() == 1 || cfg.Model() == 8;
}

// What this instrument's alarms can watch, with its options and its firmware.
std::vector<AlarmVariable> AlarmVariablesOf(const QDDriverDeviceEskel::CDeviceCfg& cfg);
