#include "driversupport/connections/serial_transaction_port.h"

#include <algorithm>

void SerialTransactionPort::Configure(int number, int baud_rate) {
  number_ = number;
  baud_rate_ = baud_rate;
}

void SerialTransactionPort::SetLine(const LineSettings& settings) {
  if (settings != port_.Settings()) port_.SetSettings(settings);
}

bool SerialTransactionPort::Open() {
  LineSettings settings;
  settings.baud_rate = baud_rate_;
  return port_.IsOpen() || port_.Open(number_, settings);
}

bool SerialTransactionPort::PrepareToSend() {
  port_.DiscardInput();
  return port_.IsOpen();
}

bool SerialTransactionPort::Send(const BYTE* bytes, int n) { return port_.Write(bytes, n); }

int SerialTransactionPort::Receive(BYTE* buffer, int size, Clock::time_point deadline) {
  return port_.Read(buffer, size, deadline, Stop());
}

int SerialTransactionPort::ReadLimit(const QDDeviceTransaction& transaction) const {
  // Only the bytes of this reply: what follows on the line belongs to another one.
  return std::min(512, transaction.PendingBytes());
}
