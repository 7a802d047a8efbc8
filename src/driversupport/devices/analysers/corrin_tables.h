#pragma once

#include "driversupport/devices/common/model_tables.h"

const ModelTables& CorrinTables();
