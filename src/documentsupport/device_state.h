#pragma once

#include <string>

class QDDriver;

// The present values of a device, as viewers get them: a "variable" each, with an "id" and a "text"
// or an "image". Of a device that starts, only that it does and since when its state is known.
void AppendDeviceState(std::string& out, QDDriver& driver);
