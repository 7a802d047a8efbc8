#pragma once

#include "driversupport/devices/analysers/tariff_analyser.h"
#include "usrsupport/alarm_fields.h"

// What an instrument has beyond its record, and where the twins' lists differ.
struct TariffOptions {
  bool dunmar, energy, three_tariffs;
};

// What its alarms can watch, and what its analog outputs can follow.
std::vector<AlarmVariable> TariffAlarmVariables(const TariffAnalyserCfg& cfg,
                                                const TariffOptions& options);
std::vector<AlarmVariable> TariffOutputVariables(const TariffAnalyserCfg& cfg,
                                                 const TariffOptions& options);
