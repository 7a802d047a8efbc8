#pragma once

#include "driversupport/driver.h"

// What the user has set of how a device is shown: its "ViewSetup" (the form of its screen, and a
// "Check" for each key of limits) and its "UnitSetup" (a "Unit" for each group of variables), in
// the main configuration. On the window thread; whoever changes them marks the configuration dirty.

// Null when he has set nothing.
XmlNode* FindViewSetup(const QDDriver& driver);
XmlNode* FindUnitSetup(const QDDriver& driver);

// These make what is missing.
XmlNode& ViewSetupOf(const QDDriver& driver);
XmlNode& UnitSetupOf(const QDDriver& driver);
XmlNode& CheckOf(XmlNode& view_setup, const wchar_t* key);
XmlNode& UnitOf(XmlNode& unit_setup, const wchar_t* name);
