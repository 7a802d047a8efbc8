#include "driversupport/connections/transaction_port.h"

#include <algorithm>

using std::chrono::milliseconds;

namespace {

LateReplies::Request RequestOf(QDDeviceTransaction& transaction, bool for_more) {
  const auto* bytes = reinterpret_cast<const char*>(transaction.Request());
  return {std::string(bytes, transaction.RequestLength()), transaction.ReplyHead(), for_more};
}

}  // namespace

void TransactionPort::Exchange(QDDeviceTransaction& transaction, bool wait_reply, int time_out) {
  constexpr int kPause = 50;
  if (transaction.State() == QDDeviceTransaction::kIdle) return;
  const int station = LateStation(transaction);
  if (station == QDDeviceTransaction::kRepliesDiffer || transaction.RequestLength() == 0) {
    return Ask(transaction, wait_reply, time_out);
  }
  LateReplies& late = late_[station];
  for (bool ended = false; !ended;) {
    int more = 0;  // registers beyond those wanted; reading them does no harm in any model
    while (wait_reply && late.CanPassFor(RequestOf(transaction, more > 0), Clock::now())) {
      if (transaction.AskForMore(more + 1)) {
        ++more;
      } else if (!stop_.Sleep(kPause)) {
        return transaction.SetState(QDDeviceTransaction::kTimeout);
      }
    }
    const LateReplies::Request request = RequestOf(transaction, more > 0);
    late.NoteRequest(request, milliseconds(ReplyTime(transaction)), milliseconds(time_out),
                     Clock::now());
    Ask(transaction, wait_reply, time_out);

    const bool complete = transaction.State() == QDDeviceTransaction::kComplete;
    const bool refused = transaction.IsRefused();
    const bool own = !(complete || refused) || late.NoteReply(request, refused, Clock::now());
    const bool failed = transaction.State() == QDDeviceTransaction::kError || stop_.IsRaised();
    // Otherwise it is asked again for what is wanted alone: the device may not have more registers,
    // or the reply belonged to another request.
    ended = (own && (complete || more == 0)) || failed || !transaction.AskForMore(0);
  }
}

void TransactionPort::Ask(QDDeviceTransaction& transaction, bool wait_reply, int time_out) {
  if (transaction.RequestLength() > 0) {
    // The last word of a file transfer goes out even while the connection stops: the instrument
    // would go on waiting.
    const bool last_word = !wait_reply && transaction.Protocol() == QDDeviceTransaction::kZModem;
    if (!stop_.Sleep(transaction.SendDelay()) && !last_word) {
      return transaction.SetState(QDDeviceTransaction::kTimeout);
    }
    if (!PrepareToSend() || !SendRequest(transaction)) {
      return transaction.SetState(QDDeviceTransaction::kError);
    }
  }
  if (wait_reply) AwaitReply(transaction, time_out);
}

void TransactionPort::AwaitReply(QDDeviceTransaction& transaction, int time_out) {
  // The reply's time begins anew with each piece of it, as a long reply takes seconds on a slow
  // line. What is longer than this reply and a late one comes from others, who may go on for ever.
  const bool by_pieces = LateStation(transaction) != QDDeviceTransaction::kRepliesDiffer;
  constexpr int kLengthUnknown = 1;
  const int length = transaction.PendingBytes();
  int received = 0;
  auto begin = Clock::now();
  BYTE buffer[kBufferSize];
  while (transaction.State() == QDDeviceTransaction::kBusy) {
    const auto deadline = begin + milliseconds(ReplyTime(transaction)) + milliseconds(time_out);
    if (stop_.IsRaised() || Clock::now() >= deadline) {
      transaction.SetState(QDDeviceTransaction::kTimeout);
      return ReplyMissed(transaction);
    }
    const int n = Receive(buffer, ReadLimit(transaction), deadline);
    if (n < 0) {
      return transaction.SetState(stop_.IsRaised() ? QDDeviceTransaction::kTimeout
                                                   : QDDeviceTransaction::kError);
    }
    if (n == 0) continue;
    Judge(transaction, buffer, n);
    received += n;
    if (by_pieces && (length == kLengthUnknown || received < 2 * length)) begin = Clock::now();
  }
}
