#pragma once

#include "driversupport/devices/common/model_tables.h"

// The two models differ in their type and the file's tag only.
const ModelTables& DunmarTables();
const ModelTables& BoskTables();

constexpr int kAnalyserTariffs = 3;
// Each tariff's energies and demands.
constexpr int kTariffRegistersAt = 202, kTariffRegisters = 18;
