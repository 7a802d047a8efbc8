#pragma once

#include "driversupport/devices/common/analyser_tables.h"

const AnalyserTables& FalkoTables();

// Where in a set the analog inputs, the earth leakage and the phases' demands begin.
constexpr int kFalkoCardAt = 74;
