#pragma once

#include <string_view>

#include "xmlsupport/driver_layout_metrics.h"

struct WebCall;

// Reads what a request tells of the viewer's screen: "?cxDpi=96?cyDpi=96?fontHeight=13". False when
// one of the three is missing.
bool ReadLayoutMetrics(const WebCall& call, QDDriverLayoutMetrics& metrics);
// Whether the parameter is one of them.
bool IsLayoutParameter(std::string_view parameter);
