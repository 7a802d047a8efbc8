#pragma once

#include "driversupport/devices/common/analyser_tables.h"

const AnalyserTables& IstrelTables();
const AnalyserTables& MorquelTables();

constexpr int kIstrelCode = 398, kMorquelCode = 409;
// Where in a set a Morquel tells the apparent power of each phase.
constexpr int kIstrelPhasePowersAt = 74;
