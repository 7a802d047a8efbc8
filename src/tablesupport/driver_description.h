#pragma once

#include <string>

#include "driversupport/driver.h"

// Where and how a driver is connected, for people to read: a <text> element a line, as its type has
// them. `node` is its configuration, or null.
void AppendDriverDescription(std::string& out, const wchar_t* type, const XmlNode* node);
