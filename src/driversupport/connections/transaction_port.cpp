#include "driversupport/connections/transaction_port.h"

#include <algorithm>
#include <utility>

using std::chrono::milliseconds;

void TransactionPort::Exchange(QDDeviceTransaction& transaction, bool wait_reply, int time_out) {
  if (transaction.State() == QDDeviceTransaction::kIdle) return;

  if (transaction.RequestLength() > 0) {
    // What ends a file transfer still goes out at a stop: the instrument would go on waiting.
    const bool last_word = !wait_reply && transaction.Protocol() == QDDeviceTransaction::kZModem;
    request_.assign(transaction.Request(), transaction.Request() + transaction.RequestLength());
    if (!AwaitLateReplies(transaction) || (!stop_.Sleep(transaction.SendDelay()) && !last_word)) {
      return transaction.SetState(QDDeviceTransaction::kTimeout);
    }
    if (!PrepareToSend() || !SendRequest(transaction)) {
      return transaction.SetState(QDDeviceTransaction::kError);
    }
  }
  if (!wait_reply) return;
  const auto sent = Clock::now();
  AwaitReply(transaction, time_out);
  reply_took_ = Clock::now() - sent;
  NoteLateReplies(transaction, time_out);
}

void TransactionPort::AwaitReply(QDDeviceTransaction& transaction, int time_out) {
  // A long reply takes seconds on a slow line.
  const bool by_pieces = LateStation(transaction) != QDDeviceTransaction::kRepliesDiffer;
  auto begin = Clock::now();
  BYTE buffer[kBufferSize];
  while (transaction.State() == QDDeviceTransaction::kBusy) {
    const auto deadline = begin + milliseconds(ReplyTime(transaction)) + milliseconds(time_out);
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
    if (n > 0 && by_pieces) begin = Clock::now();
  }
}

// False when the request cannot be sent: the line cannot be opened, or stops.
bool TransactionPort::AwaitLateReplies(const QDDeviceTransaction& transaction) {
  const int station = LateStation(transaction);
  if (station != std::exchange(asked_station_, station)) settled_ = Clock::now();
  const auto found = missed_.find(station);
  if (found == missed_.end()) return Settle();
  if (found->second.protocol != transaction.Protocol()) return true;
  Missed& missed = found->second;
  if (!missed.repeated && missed.request == request_) return true;

  // A converter may deliver it to whoever is connected when it comes.
  if (!IsOpen() && !Open()) return false;
  if (!AwaitQuiet(missed.last_sign, missed.quiet)) return false;
  missed_.erase(found);
  return true;
}

// Drops what comes. A line that is never quiet has noise on it, not replies: there it goes on.
// False at a stop.
bool TransactionPort::AwaitQuiet(Clock::time_point& last_sign, Clock::duration quiet) {
  constexpr int kAtMost = 5;  // times the quiet
  constexpr int kShortestReply = 5;
  int come = 0;
  BYTE dropped[kBufferSize];
  const auto limit = Clock::now() + kAtMost * quiet;
  while (Clock::now() < std::min(last_sign + quiet, limit)) {
    if (stop_.IsRaised()) return false;
    const int n = Receive(dropped, kBufferSize, last_sign + quiet);
    if (n < 0) break;  // and none can come any more
    if (n > 0) last_sign = Clock::now();
    come += n;  // slow lines bring a reply by pieces
    if (come >= kShortestReply) late_ = last_sign;
  }
  return true;
}

// A reply that comes seconds late, or a second time, is seen by nobody. Where others have their
// turns too, the replies get in step again by themselves; a station that has the line to itself is
// left alone for a moment now and then.
bool TransactionPort::Settle() {
  constexpr std::chrono::seconds kPause(5);
  constexpr int kPauses = 20;  // times the quiet, at least
  constexpr milliseconds kSpare(100);
  auto now = Clock::now();
  const Clock::duration quiet = 2 * reply_took_ + kSpare;
  if (asked_station_ == QDDeviceTransaction::kRepliesDiffer || !IsOpen() ||
      now < settled_ + std::max<Clock::duration>(kPause, kPauses * quiet)) {
    return true;
  }
  settled_ = now;
  return AwaitQuiet(now, quiet);
}

void TransactionPort::NoteLateReplies(const QDDeviceTransaction& transaction, int time_out) {
  const int station = LateStation(transaction);
  if (station == QDDeviceTransaction::kRepliesDiffer) return;
  const bool answered = transaction.State() != QDDeviceTransaction::kError &&
                        transaction.State() != QDDeviceTransaction::kTimeout;
  const auto found = missed_.find(station);
  const auto now = Clock::now();
  // Longer than from one repetition to the next, as their replies may come at the same pace.
  constexpr Clock::duration kLonger = milliseconds(250);
  // One late reply seldom comes alone.
  constexpr std::chrono::minutes kRecently(5);
  const bool late_line = now < late_ + kRecently;
  if (!answered) {
    const milliseconds reply_time(std::max(0, ReplyTime(transaction) + time_out));
    // What has ended the wait for this one may have been the late reply of another.
    const bool cut_short =
        late_line && std::ranges::any_of(missed_, [&](const auto& other) {
          return other.first != station && now < other.second.last_sign + other.second.quiet;
        });
    const auto due = cut_short ? std::max(now, now - reply_took_ + reply_time) : now;
    missed_[station] = {transaction.Protocol(), request_, reply_time + kLonger, due, false};
  } else if (found != missed_.end()) {
    Missed& missed = found->second;
    // An instrument answers in turn, and one that was silent for long was not just late.
    constexpr int kForgotten = 4;
    const bool settled = missed.protocol != transaction.Protocol() ||
                         now > missed.last_sign + kForgotten * missed.quiet;
    if (settled) {
      missed_.erase(found);
    } else {
      missed.repeated = true;
      // The later this one has come, the more may the next one differ from it.
      missed.quiet += late_line ? kLonger : std::min(reply_took_, kLonger);
      missed.last_sign = std::max(missed.last_sign, now);
    }
  }
}
