#pragma once

#include "driversupport/variable.h"

// The process's one copy of each description and of each text in it. Their number is bounded by
// the models and configurations, not by the drivers. Safe from every thread.

const wchar_t* SharedText(const wchar_t* text);
const char* SharedText(const char* text);
// The texts of the description must be shared ones.
const QDVariableDescription* SharedDescription(const QDVariableDescription& description);
