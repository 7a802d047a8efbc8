#pragma once

#include <map>

#include "driversupport/connections/late_replies.h"
#include "driversupport/transactions/device_transaction.h"
#include "platform/system/network/wake_signal.h"

// The port of a connection, and the one way in which transactions go over it. What kinds of ports
// differ in, they say in the operations below.
//
// Instruments are slow, and most protocols cannot tell which request a reply belongs to. Where the
// late reply to another request could be taken for that to this one (late_replies.h), it asks for a
// register more, whose reply begins otherwise, and what is too much is not looked at; where it
// cannot, it waits until no other reply can come.
//
// Used by one thread at a time. Raising the signal ends every wait: the transaction that is under
// way then ends as if its time were up.
class TransactionPort {
 public:
  explicit TransactionPort(WakeSignal& stop) : stop_(stop) {}
  TransactionPort(const TransactionPort&) = delete;
  TransactionPort& operator=(const TransactionPort&) = delete;
  virtual ~TransactionPort() = default;

  // True also when it is open already.
  virtual bool Open() = 0;
  virtual void Close() = 0;
  virtual bool IsOpen() const = 0;

  // Sends the request and, if wanted, feeds the reply to the transaction until its state is no
  // longer busy. `time_out` milliseconds are added to the reply's own time, which begins anew with
  // each piece of it. A request without bytes only listens: what has come in meanwhile is its
  // reply.
  void Exchange(QDDeviceTransaction& transaction, bool wait_reply, int time_out);

 protected:
  using Clock = WakeSignal::Clock;

  WakeSignal& Stop() { return stop_; }

  // Drops old input and makes sure that there is somebody to send to.
  virtual bool PrepareToSend() = 0;
  // False unless everything went out.
  virtual bool Send(const BYTE* bytes, int n) = 0;
  // Waits for input: the bytes read, 0 when none came (ask again until the deadline), -1 when none
  // can come any more.
  virtual int Receive(BYTE* buffer, int size, Clock::time_point deadline) = 0;
  // How many bytes of the reply one read may take.
  virtual int ReadLimit(const QDDeviceTransaction& /*transaction*/) const { return kBufferSize; }
  // The reply's time is over.
  virtual void ReplyMissed(const QDDeviceTransaction& /*transaction*/) {}

  // What goes out for the request, how its reply is judged, and how long that may take.
  virtual bool SendRequest(QDDeviceTransaction& transaction) {
    return Send(transaction.Request(), transaction.RequestLength());
  }
  virtual void Judge(QDDeviceTransaction& transaction, const BYTE* bytes, int n) {
    transaction.Receive(bytes, n);
  }
  virtual int ReplyTime(const QDDeviceTransaction& transaction) const {
    return transaction.ReplyTimeout();
  }
  // The station whose late reply could be taken for another, or kRepliesDiffer.
  virtual int LateStation(const QDDeviceTransaction& transaction) const {
    return transaction.Station();
  }

  static constexpr int kBufferSize = 2048;

 private:
  // One request and its reply.
  void Ask(QDDeviceTransaction& transaction, bool wait_reply, int time_out);
  void AwaitReply(QDDeviceTransaction& transaction, int time_out);

  WakeSignal& stop_;
  std::map<int, LateReplies> late_;  // by station
};
