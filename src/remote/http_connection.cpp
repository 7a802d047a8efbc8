#include "remote/http_connection.h"

#include "platform/system/threads.h"
#include "remote/http_request.h"
#include "remote/http_server.h"

namespace {

constexpr int kLookEveryMs = 100;
// A body has the time of a head, and more if it is long: bytes a millisecond.
constexpr uint32_t kSlowestBody = 16;

}  // namespace

QDHttpConnection::QDHttpConnection(HttpQueue& queue) : queue_(queue) {
  const auto work = [](void* self) { static_cast<QDHttpConnection*>(self)->Work(); };
  if (_beginthread(work, 0, this) == -1) {
    // Nobody would serve a connection: it never becomes free.
    active_ = true;
    state_ = kStopped;
  }
  while (state_ == kStarting) Sleep(0);
}

QDHttpConnection::~QDHttpConnection() {
  Leave();
  while (state_ != kStopped) Sleep(0);
}

void QDHttpConnection::Leave() {
  int running = kRunning;
  if (!state_.compare_exchange_strong(running, kStopping)) return;
  socket_.Close();
  wake_.Unlock();
}

void QDHttpConnection::Start(HttpLobby& lobby) {
  active_ = true;
  untaken_ = 0;
  lobby.TakeRequest(socket_, first_head_);
  last_activity_ = QDDateTime::UTC().Seconds();
  wake_.Unlock();
}

int QDHttpConnection::IdleSecondsSince(const QDDateTime& now) const {
  return (now - QDDateTime::FromSeconds(last_activity_)).TotalSeconds();
}

bool QDHttpConnection::IsStuck(uint32_t milliseconds) {
  const int untaken = UntakenBytes(socket_);
  const uint32_t now = GetTickCount();
  if (untaken <= 0 || untaken != untaken_) {
    untaken_ = untaken;
    untaken_since_ = now;
  }
  return now - untaken_since_ >= milliseconds;
}

void QDHttpConnection::Work() {
  state_ = kRunning;
  for (;;) {
    active_ = false;
    queue_.freed.Unlock();
    wake_.Lock();
    if (state_ == kStopping) break;
    Serve();
    SayFarewell();
  }
  // The last touch: the object may be gone from here on.
  state_ = kStopped;
}

void QDHttpConnection::Serve() {
  LimitSilence(socket_, kLookEveryMs);
  turn_begin_ = GetTickCount();
  bool goes_on = Answer(first_head_);
  while (goes_on) goes_on = ReadNextHead() && Answer(head_.Text());
}

// Whether the connection can carry another request.
bool QDHttpConnection::Answer(const std::string& head) {
  QDHttpRequest request;
  if (!request.Parse(head.data(), static_cast<int>(head.size()))) return false;
  last_activity_ = QDDateTime::UTC().Seconds();
  socket_.LimitReceiving(kRequestHeadLimitMs + request.ContentLength() / kSlowestBody);
  return QDHttpServer::ProcessHttpRequest(socket_, request) && !request.IsLast();
}

bool QDHttpConnection::ReadNextHead() {
  head_.Clear();
  const uint32_t begun = GetTickCount();
  for (;;) {
    const uint32_t waited = GetTickCount() - begun;
    if (waited >= kRequestHeadLimitMs || MustYield(waited)) return false;
    const HttpHead::State state = head_.Receive(socket_);
    if (state != HttpHead::kPartial) return state == HttpHead::kWhole;
  }
}

// Whether this is the connection that is closed for one that waits.
bool QDHttpConnection::MustYield(uint32_t waited_ms) {
  if (!queue_.waiting) return false;
  const bool is_between = head_.Text().empty();
  const bool has_had_its_turn = GetTickCount() - turn_begin_ >= kPatienceInQueueMs;
  const bool may_end = waited_ms >= kPatienceInQueueMs ||
                       (is_between && (has_had_its_turn || PendingBytes(socket_) == 0));
  return may_end && queue_.waiting.exchange(false);
}

// Closes the connection so that the peer can read its answer to the end: input that nobody has
// received would make the system break the connection instead.
void QDHttpConnection::SayFarewell() {
  constexpr int kWaitForMoreMs = 200;
  constexpr uint32_t kFarewellLimitMs = 2000;
  char dropped[16384];
  if (ShutdownSending(socket_)) {
    const uint32_t begun = GetTickCount();
    int patience = 5;
    while (GetTickCount() - begun < kFarewellLimitMs && WaitReadable(socket_, patience) == 1 &&
           ReceiveBytes(socket_, dropped, sizeof dropped) > 0) {
      patience = kWaitForMoreMs;
    }
  }
  closesocket(socket_);
  socket_.Detach();
}
