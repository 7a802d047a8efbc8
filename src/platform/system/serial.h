#pragma once

#include "platform/system/network/wake_signal.h"
#include "platform/system/types.h"

// How a serial line is set.
struct LineSettings {
  enum Parity { kNoParity = 0, kOdd = 1, kEven = 2, kMark = 3, kSpace = 4 };
  enum StopBits { kOneStopBit = 0, kOneAndAHalf = 1, kTwoStopBits = 2 };

  int baud_rate = 19200;
  int byte_size = 8;
  int parity = kNoParity;
  int stop_bits = kOneStopBit;

  bool operator==(const LineSettings&) const = default;
};

// A serial port, raw and without flow control. COM3 is what serial/COM3 below the root folder
// links to, else the machine's third port.
// Used by one thread at a time; raising a signal ends its wait.
class SerialPort {
 public:
  SerialPort() = default;
  SerialPort(const SerialPort&) = delete;
  SerialPort& operator=(const SerialPort&) = delete;
  ~SerialPort() { Close(); }

  // Opens it for this object alone, sets the line and drops old input. False, and closed, when the
  // port is missing or in use. An open port stays as it is.
  bool Open(int number, const LineSettings& settings = {});
  void Close();
  bool IsOpen() const { return descriptor_ >= 0; }

  // What was asked for last, whatever the device made of it.
  const LineSettings& Settings() const { return settings_; }
  // False when the device refuses; what it cannot do it ignores.
  bool SetSettings(const LineSettings& settings);

  // Waits until all bytes are out on the line. False when fewer went. When the device has gone, as
  // an adapter that was pulled, this and the calls below close the port.
  bool Write(const BYTE* bytes, int n);
  // Waits for input and takes what is there: the bytes read; 0 when the time was over or the signal
  // raised; -1 when the port is closed. Size 0 only waits.
  int Read(BYTE* buffer, int size, WakeSignal::Clock::time_point deadline,
           const WakeSignal& signal);
  void DiscardInput();

 private:
  int descriptor_ = -1;
  LineSettings settings_;
};
