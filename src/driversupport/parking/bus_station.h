#pragma once

#include <span>

#include "driversupport/parking/bus_commands.h"
#include "driversupport/transactions/parking_transactions.h"

class QDDriverConnection;

// One address on the bus of a car park, and its last reply. On the polling thread.
class BusStation {
 public:
  // Sensors have addresses of two bytes, all others of one.
  enum Width { kNarrow = 1, kWide = 2 };

  BusStation(QDDriverConnection& connection, int address, Width width)
      : connection_(connection), address_(address), width_(width) {}

  // One attempt; true once the whole reply is there.
  bool Send(int command, std::span<const BYTE> data = {});
  bool Send(int command, int byte);
  bool SendBrightness(int brightness);

  // The bytes of the reply that follow its address.
  const BYTE* Reply() { return transaction_.Request() + width_; }

 private:
  QDDriverConnection& connection_;
  const int address_;
  const Width width_;
  QDParkingDeviceTransaction transaction_;
};
