#pragma once

#include "driversupport/transactions/buffer_transaction.h"

// One Modbus request and its reply. A connection sends it as it is (RTU, with a CRC) or wraps it
// into Modbus/TCP frames; the values read from the reply are the same.
class QDModBusTransaction : public QDBufferTransaction<384> {
 public:
  // Forgets the exchange.
  void Reset();

  // Each of these begins a new exchange. One that exceeds the buffer leaves the transaction idle.
  void ReadRegisters(int station, int start, int count, int function);
  // `data` are 2 * count bytes, sent unchanged. Function 16 writes registers; with any other the
  // bytes follow the address directly.
  void WriteRegisters(int station, int start, int count, const BYTE* data, int function);
  void ReadCoils(int station, int start, int count);
  void WriteCoil(int station, int address, bool on, int function);
  void WriteSingleRegister(int station, int address, int value, int function);
  // Asks for `length` words of one record.
  void ReadFileRecord(int station, int file, int record, int length);

  // What a complete reply holds, by the addresses of the request: from its start to start + count
  // - 1.
  WORD RegisterValue(int address) const;
  // With the two bytes exchanged.
  WORD SwappedRegisterValue(int address) const;
  BYTE ByteValue(int index) const;
  // Bits counted from the highest of each byte, and coils from the lowest, as Modbus has them.
  bool BitValue(int bit) const;
  bool CoilValue(int bit) const;
  // n bits by BitValue, the first one highest.
  int BitsValue(int bit, int n) const;

  // The code of the exception with which the device has answered, also when the time was over while
  // it was busy; 0 for any other end.
  int ExceptionCode() const;

  // Whether what has come begins as the reply to the request does. No other completes.
  bool FitsRequest() const;

  // Whether the instrument says that it has no such function, address or value. Other exceptions
  // may pass, such as a gateway's that got no reply.
  bool IsRefused() const override;

  // In the order of the wire: the high byte of the result is sent first.
  static int ComputeCrc(const BYTE* bytes, int n);

  void Receive(const BYTE* bytes, int n) override;
  int ReceiveTCP(WORD transaction_id, const BYTE* bytes, int n) override;
  int SendDelay() const override { return 40; }
  int ReplyTimeout() const override { return 750; }
  int Protocol() const override { return kModbus; }
  // Station 0 is a broadcast, which nobody answers.
  int Station() const override { return station_ == 0 ? kRepliesDiffer : station_; }
  int PendingBytes() const override { return std::max(1, expected_length_ - received_); }
  std::string ReplyHead() const override { return reply_head_; }
  bool AskForMore(int registers) override;

 private:
  class Writer;

  void Expect(int start, int reply_length);
  void ExpectReading(int start, int count, int bytes);
  int FrameLength() const;
  int TakeTcpFrame(WORD transaction_id);

  int skipped_ = 0;  // bytes still to come of a Modbus/TCP frame that is not for us
  int station_ = 0;
  int function_ = 0;
  bool found_busy_ = false;  // by its last Modbus/TCP frame
  int start_ = 0;
  int count_ = 0;  // of what is wanted; 0 where it cannot ask for more
  std::string reply_head_;
};
