#include "driversupport/parking/bus_station.h"

#include "driversupport/connections/driver_connection.h"

bool BusStation::Send(int command, std::span<const BYTE> data) {
  const int length = static_cast<int>(data.size());
  if (width_ == kWide) {
    transaction_.BuildWideRequest(address_, command, data.data(), length);
  } else {
    transaction_.BuildRequest(address_, command, data.data(), length);
  }
  connection_.DoTransaction(transaction_, true);
  return transaction_.State() == QDDeviceTransaction::kComplete;
}

bool BusStation::Send(int command, int byte) {
  const BYTE data[] = {static_cast<BYTE>(byte)};
  return Send(command, data);
}

bool BusStation::SendBrightness(int brightness) {
  const BYTE data[] = {1, static_cast<BYTE>(brightness)};
  return Send(bus_command::kWriteBrightness, data);
}
