#pragma once

#include <string>

#include "platform/system/types.h"

// One request to a field device and its reply. The driver builds the request, the connection
// carries it without knowing the protocol, the transaction judges every byte that comes back.
// Used by one thread at a time.
class QDDeviceTransaction {
 public:
  enum States {
    kIdle = 0,   // nothing built: a connection does nothing with it
    kBusy = 1,   // a request is built and its reply is not complete
    kError = 2,  // not sent, another station's reply, or an unexpected one
    kTimeout = 3,
    kBadChecksum = 4,  // the reply has come, but damaged
    kException = 5,    // the device answered with an error
    kComplete = 6,
  };
  enum Protocols {
    kModbus = 0,
    kKorvex = 1,
    kZModem = 2,
    kParkingDevice = 3,
    kParkingConnection = 4,
    kIec8705102 = 5,
  };

  virtual ~QDDeviceTransaction() = default;

  virtual int State() const = 0;
  virtual int RequestLength() const = 0;
  // The bytes to send. The reply is received into the same buffer, from its start.
  virtual BYTE* Request() = 0;
  // Takes the next n bytes of the reply and judges what has come so far.
  virtual void Receive(const BYTE* bytes, int n) = 0;
  // Takes the next n bytes in Modbus/TCP frames. Answers the code of an exception that asks for
  // patience (5 acknowledge, 6 busy), else 0; -1 when the protocol knows no such frames.
  virtual int ReceiveTCP(WORD /*transaction_id*/, const BYTE* /*bytes*/, int /*n*/) { return -1; }
  // How many bytes the connection should read at most in its next read.
  virtual int PendingBytes() const = 0;
  // Milliseconds from the start of the exchange to the sending.
  virtual int SendDelay() const = 0;
  // Milliseconds to wait for the reply; the connection adds its own time.
  virtual int ReplyTimeout() const = 0;
  virtual void SetState(int state) = 0;
  virtual int Protocol() const = 0;
  // The station that is asked, where its late reply could be taken for that to a later request;
  // else kRepliesDiffer.
  virtual int Station() const { return kRepliesDiffer; }
  static constexpr int kRepliesDiffer = -1;
  // For those: how its reply begins, as far as the request tells. The replies to any two requests
  // with the same beginning could be taken for each other.
  virtual std::string ReplyHead() const { return {}; }
  // Begins anew, and asks for so many registers more than are wanted, which gives the reply another
  // beginning. False, and as it was, when it cannot.
  virtual bool AskForMore(int /*registers*/) { return false; }
  // The device has answered that it will not, or has not what was asked for.
  virtual bool IsRefused() const { return State() == kException; }
};
