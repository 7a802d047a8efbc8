#include "remote/http_head.h"

HttpHead::State HttpHead::Receive(QDTcpSocket& socket) {
  // Only what belongs to the text may be taken, so look before taking.
  const size_t held = text_.size();
  text_.resize(limit_);
  const int seen = PeekBytes(socket, text_.data() + held, static_cast<int>(limit_ - held));
  text_.resize(held + (seen > 0 ? seen : 0));
  if (seen <= 0) return kEnded;

  const size_t end = text_.find(end_, held < end_.size() ? 0 : held - end_.size() + 1);
  if (end != text_.npos) text_.resize(end + end_.size());
  const int mine = static_cast<int>(text_.size() - held);
  if (ReceiveBytes(socket, text_.data() + held, mine) != mine) return kEnded;
  if (end != text_.npos) return kWhole;
  return text_.size() < limit_ ? kPartial : kTooLong;
}

HttpHead::State HttpHead::ReceiveAll(QDTcpSocket& socket) {
  constexpr int kSilenceLimitMs = 20000;
  Clear();
  for (;;) {
    const int ready = WaitReadable(socket, kSilenceLimitMs);
    if (ready <= 0) return ready == 0 ? kPartial : kEnded;
    const State state = Receive(socket);
    if (state != kPartial) return state;
  }
}
