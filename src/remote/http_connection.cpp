#include "remote/http_connection.h"

#include "platform/system/threads.h"
#include "remote/http_request.h"
#include "remote/http_server.h"

namespace {

constexpr int kLongestHead = 8192;
// How long a connection may take from nothing to a whole head.
constexpr uint32_t kHeadLimitMs = 20000;
// The same while another connection waits for a worker.
constexpr uint32_t kHeadLimitInQueueMs = 2000;
// And how long one that always has another request keeps its worker meanwhile.
constexpr uint32_t kTurnInQueueMs = 2000;
constexpr int kLookEveryMs = 100;
// A body has the time of a head, and more if it is long: bytes a millisecond.
constexpr uint32_t kSlowestBody = 16;

}  // namespace

QDHttpConnection::QDHttpConnection(HttpQueue& queue) : queue_(queue), head_(kLongestHead) {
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

void QDHttpConnection::Start(QDTcpSocket& accepted) {
  active_ = true;
  untaken_ = 0;
  socket_.Attach(accepted);
  accepted.Detach();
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
  turn_begin_ = GetTickCount();
  for (bool has_answered = false; ReadHead(has_answered); has_answered = true) {
    QDHttpRequest request;
    const std::string& head = head_.Text();
    if (!request.Parse(head.data(), static_cast<int>(head.size()))) return;
    last_activity_ = QDDateTime::UTC().Seconds();
    socket_.LimitReceiving(kHeadLimitMs + request.ContentLength() / kSlowestBody);
    const bool can_go_on = QDHttpServer::ProcessHttpRequest(socket_, request);
    socket_.LimitReceiving(0);
    if (!can_go_on || request.IsLast()) return;
  }
}

bool QDHttpConnection::ReadHead(bool has_answered) {
  head_.Clear();
  const uint32_t begun = GetTickCount();
  for (;;) {
    const uint32_t waited = GetTickCount() - begun;
    if (waited >= kHeadLimitMs || MustYield(has_answered, waited)) return false;
    const int ready = WaitReadable(socket_, kLookEveryMs);
    if (ready < 0) return false;
    if (ready == 0) continue;
    const HttpHead::State state = head_.Receive(socket_);
    if (state != HttpHead::kPartial) return state == HttpHead::kWhole;
  }
}

// Whether this is the connection that is closed for one that waits.
bool QDHttpConnection::MustYield(bool has_answered, uint32_t waited_ms) {
  if (!queue_.waiting) return false;
  const bool is_between = has_answered && head_.Text().empty();
  const bool has_had_its_turn = GetTickCount() - turn_begin_ >= kTurnInQueueMs;
  const bool may_end = waited_ms >= kHeadLimitInQueueMs ||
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
