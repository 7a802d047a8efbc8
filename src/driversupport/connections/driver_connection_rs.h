#pragma once

#include "driversupport/connections/port_connection.h"
#include "driversupport/connections/serial_transaction_port.h"

// Devices on a serial line of this computer.
class QDDriverConnectionRS : public QDPortConnection {
  RUNTIME_CLASS_OF(QDDriverConnectionRS, QDDriverConnection)

  QDDriverConnectionRS();
  ~QDDriverConnectionRS() override { StopAndWait(); }

  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  bool CanSetOutput() const override { return true; }
  // Holds until the line is opened again.
  void SetOutput(int baud_rate, int byte_size, int parity, int stop_bits) override;
  void RestoreOutput() override { port_.SetLine({.baud_rate = baud_rate_}); }

 private:
  SerialTransactionPort& port_;
  int com_port_ = 0;
  int baud_rate_ = 19200;
  QDWString baud_rate_text_;  // as configured: a speed, or a word for one that is searched
};
