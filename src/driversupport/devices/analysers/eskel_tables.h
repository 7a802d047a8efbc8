#pragma once

#include "driversupport/devices/common/analyser_tables.h"

const AnalyserTables& EskelTables();
