#pragma once

#include "driversupport/connections/transaction_port.h"
#include "platform/system/serial.h"

// A serial line. It closes itself when its device has gone, so that it can be opened again.
class SerialTransactionPort : public TransactionPort {
 public:
  using TransactionPort::TransactionPort;

  // The port and speed of the next Open.
  void Configure(int number, int baud_rate);
  // Changes the open line at once, until it is opened again.
  void SetLine(const LineSettings& settings);

  bool Open() override;
  void Close() override { port_.Close(); }
  bool IsOpen() const override { return port_.IsOpen(); }

 protected:
  bool PrepareToSend() override;
  bool Send(const BYTE* bytes, int n) override;
  int Receive(BYTE* buffer, int size, Clock::time_point deadline) override;
  int ReadLimit(const QDDeviceTransaction& transaction) const override;

 private:
  int number_ = 0;
  int baud_rate_ = 19200;
  SerialPort port_;
};
