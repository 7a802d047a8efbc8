#pragma once

#include "driversupport/devices/common/analyser_tables.h"

const AnalyserTables& NovrelTables();

// The block of the maxima of the phases' demands, which only a sliding window has.
constexpr int kNovrelSlidingDemands = 1;
