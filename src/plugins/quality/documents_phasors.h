#pragma once

#include "driversupport/driver.h"
#include "xmlsupport/driver_layout.h"

// The analysers measure angles between voltages, and from each voltage to its current. The diagram
// draws V1 at 0 degrees, and takes the other directions from values that are worked out here.

// `xml` becomes a "variable" for each direction that the device's angles give. Always true.
bool CreateSupportValues(QDDriver* driver, QDString& xml);

// The voltages and currents of the three phases; none for a device without angles.
screen::Piece CreatePhasorGraph(QDDriver& driver);
