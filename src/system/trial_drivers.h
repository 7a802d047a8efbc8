#pragma once

#include <functional>
#include <memory>
#include <span>

#include "driversupport/connections/driver_connection.h"
#include "driversupport/device.h"
#include "tools/progress.h"

// Drivers that are made of a node to try a line, beside the driver tree and while that is stopped.
// Nobody polls them: their owner opens the line and asks, on any one thread.

struct DriverDeleter {
  void operator()(QDDriver* driver) const { QDDriver::DeleteDriver(driver); }
};
template <typename Driver>
using TrialDriver = std::unique_ptr<Driver, DriverDeleter>;

// The driver of a node at the top, or the device of one below, with that configuration. Null for an
// unknown type, and when the driver refuses the configuration.
TrialDriver<QDDriver> NewTrialParent(const XmlNode& node);
TrialDriver<QDDriverDevice> NewTrialDevice(const XmlNode& node);

// The line on which the devices below a parent are reached: the connection itself, or a device's
// own. Null for any other driver, and for none.
QDDriverConnection* LineBelow(QDDriver* parent);

// The speeds at which a device is looked for, in this order.
inline constexpr int kSearchRates[] = {19200, 9600, 4800, 2400, 1200, 38400, 57600, 115200};
inline constexpr int kSearchAttempts = 3;  // at each of them

// Those of the rates that make a difference: a converter keeps its own speed, so there it is one.
std::span<const int> RatesOf(const QDDriverConnection& line, std::span<const int> rates);

// Sets the open line to one speed after the other and asks so often at each, until `ask` answers
// true; the line stays at that speed, which it gives. 0 when there is none, and after a cancel.
int SearchAtRates(QDProgress& progress, QDDriverConnection& line, std::span<const int> rates,
                  const std::function<bool()>& ask);
