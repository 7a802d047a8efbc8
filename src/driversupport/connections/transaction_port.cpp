#include "driversupport/connections/transaction_port.h"

void TransactionPort::Exchange(QDDeviceTransaction& transaction, bool wait_reply, int time_out) {
  using std::chrono::milliseconds;
  if (transaction.State() == QDDeviceTransaction::kIdle) return;

  if (transaction.RequestLength() > 0) {
    // What ends a file transfer still goes out at a stop: the instrument would go on waiting.
    const bool last_word = !wait_reply && transaction.Protocol() == QDDeviceTransaction::kZModem;
    if (!stop_.Sleep(transaction.SendDelay()) && !last_word) {
      return transaction.SetState(QDDeviceTransaction::kTimeout);
    }
    if (!PrepareToSend() || !SendRequest(transaction)) {
      return transaction.SetState(QDDeviceTransaction::kError);
    }
  }
  if (!wait_reply) return;

  const auto sent = Clock::now();
  BYTE buffer[kBufferSize];
  while (transaction.State() == QDDeviceTransaction::kBusy) {
    const auto deadline = sent + milliseconds(ReplyTime(transaction)) + milliseconds(time_out);
    if (stop_.IsRaised() || Clock::now() >= deadline) {
      transaction.SetState(QDDeviceTransaction::kTimeout);
      return ReplyMissed();
    }
    const int n = Receive(buffer, ReadLimit(transaction), deadline);
    if (n < 0) {
      return transaction.SetState(stop_.IsRaised() ? QDDeviceTransaction::kTimeout
                                                   : QDDeviceTransaction::kError);
    }
    if (n > 0) Judge(transaction, buffer, n);
  }
}
