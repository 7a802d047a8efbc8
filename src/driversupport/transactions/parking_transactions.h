#pragma once

#include <array>

#include "driversupport/transactions/buffer_transaction.h"

// One frame to a device on the bus of a car park: a space sensor, a display or a relay module.
class QDParkingDeviceTransaction : public QDBufferTransaction<384> {
 public:
  // Each begins a new exchange; sensors have wide frames, whose address takes two bytes. One that
  // exceeds the buffer leaves the transaction idle.
  void BuildRequest(int address, int command, const BYTE* data, int length);
  void BuildWideRequest(int address, int command, const BYTE* data, int length);
  bool IsWide() const { return wide_; }

  // Of the reply to a command, on the kind of frame that is being built.
  int ExpectedReplyLength(int command) const;
  static int Checksum(const BYTE* bytes, int n);
  // A reply ends in the complement of its sum, a request in the sum itself.
  static bool CheckReply(const BYTE* bytes, int n);

  void Receive(const BYTE* bytes, int n) override;
  int SendDelay() const override { return 10; }
  int ReplyTimeout() const override { return 250; }
  int Protocol() const override { return kParkingDevice; }

 private:
  void Build(int command, const BYTE* data, int length);
  int AddressSize() const { return wide_ ? 2 : 1; }

  std::array<BYTE, 2> address_{};  // as it is sent
  bool wide_ = false;
};

// One command to the controller of a car park, a datagram each way.
class QDParkingConnectionTransaction : public QDBufferTransaction<4096> {
 public:
  // Begins a new exchange. Only command 0x21 sends the sequence number. At most 255 bytes of data;
  // more leave the transaction idle.
  void BuildCommand(DWORD parking_id, DWORD sequence, int command, const BYTE* data, int length);

  void Receive(const BYTE* bytes, int n) override;
  int PendingBytes() const override { return 1; }
  int SendDelay() const override { return 100; }
  int ReplyTimeout() const override { return 2000; }
  int Protocol() const override { return kParkingConnection; }

 private:
  int command_ = 0;
  bool has_status_ = false;  // the reply's first data byte must be 0
};
