#include "remote/http_head.h"

#include <algorithm>

#include "platform/system/threads.h"

HttpHead::State HttpHead::Receive(QDTcpSocket& socket) {
  // Only what belongs to the text may be taken, so look before taking.
  char piece[8192];
  const size_t held = text_.size();
  const int seen =
      PeekBytes(socket, piece, static_cast<int>(std::min(sizeof piece, limit_ - held)));
  if (seen <= 0) return kEnded;

  text_.append(piece, seen);
  const size_t end = text_.find(end_, held < end_.size() ? 0 : held - end_.size() + 1);
  if (end != text_.npos) text_.resize(end + end_.size());
  const int mine = static_cast<int>(text_.size() - held);
  if (ReceiveBytes(socket, piece, mine) != mine) return kEnded;
  if (end != text_.npos) return kWhole;
  return text_.size() < limit_ ? kPartial : kTooLong;
}

HttpHead::State HttpHead::ReceiveAll(QDTcpSocket& socket) {
  constexpr uint32_t kLimitMs = 20000;
  Clear();
  const uint32_t begin = GetTickCount();
  for (;;) {
    const uint32_t passed = GetTickCount() - begin;
    if (passed >= kLimitMs) return kPartial;
    const int ready = WaitReadable(socket, static_cast<int>(kLimitMs - passed));
    if (ready <= 0) return ready == 0 ? kPartial : kEnded;
    const State state = Receive(socket);
    if (state != kPartial) return state;
  }
}
