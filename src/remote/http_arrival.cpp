#include "remote/http_arrival.h"

#include "platform/system/threads.h"

namespace {

// Bytes a millisecond: a long body has so much more time than a head.
constexpr uint32_t kSlowestBody = 16;

}  // namespace

void HttpArrival::Clear() {
  head_.Clear();
  request_ = {};
  has_head_ = false;
  begin_ = GetTickCount();
  limit_ms_ = kRequestHeadLimitMs;
}

bool HttpArrival::IsLate() const { return GetTickCount() - begin_ >= limit_ms_; }

HttpHead::State HttpArrival::Receive(QDTcpSocket& socket) {
  const bool had_head = has_head_;
  if (!had_head) {
    const HttpHead::State state = head_.Receive(socket);
    if (state != HttpHead::kWhole) return state;
    const std::string& text = head_.Text();
    if (!request_.Parse(text.data(), static_cast<int>(text.size()))) return HttpHead::kEnded;
    has_head_ = true;
    begin_ = GetTickCount();
    limit_ms_ += request_.ContentLength() / kSlowestBody;
  }
  const size_t length = request_.ContentLength();
  std::string& body = request_.Body();
  if (length > QDHttpRequest::kLongestBody || body.size() == length) return HttpHead::kWhole;

  const int pending = PendingBytes(socket);
  if (pending <= 0 && !had_head) return HttpHead::kPartial;  // the body has not come yet
  const size_t held = body.size();
  body.resize(std::min<size_t>(length, held + std::max(pending, 1)));
  const int got = ReceiveBytes(socket, body.data() + held, static_cast<int>(body.size() - held));
  body.resize(held + std::max(got, 0));
  if (got <= 0) return HttpHead::kEnded;
  return body.size() == length ? HttpHead::kWhole : HttpHead::kPartial;
}
