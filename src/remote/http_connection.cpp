#include "remote/http_connection.h"

#include "platform/system/memory.h"
#include "platform/system/threads.h"
#include "remote/http_request.h"
#include "remote/http_server.h"

namespace {

// How long a worker waits for a connection's next request.
constexpr uint32_t kLingerMs = 20;
// How long a connection that never pauses keeps its worker while others wait for one.
constexpr uint32_t kTurnMs = 100;
// So many bytes are needed to read one of a body.
constexpr int64_t kParsed = 10;

}  // namespace

QDHttpConnection::QDHttpConnection(HttpLobby& lobby) : lobby_(lobby) {
  const auto work = [](void* self) { static_cast<QDHttpConnection*>(self)->Work(); };
  if (_beginthread(work, 0, this) == -1) state_ = kStopped;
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

void QDHttpConnection::Start(std::unique_ptr<HttpVisitor> visitor) {
  active_ = true;
  is_leaving_ = false;
  address_ = visitor->address;
  untaken_ = 0;
  visitor_ = std::move(visitor);
  socket_.Attach(visitor_->socket);
  visitor_->socket.Detach();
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
    wake_.Lock();
    if (state_ == kStopping) break;
    Serve();
    active_ = false;
    lobby_.Wake();
  }
  // Nothing may follow this: the object may be deleted from here on.
  state_ = kStopped;
}

void QDHttpConnection::Serve() {
  turn_begin_ = GetTickCount();
  HttpHead::State next = HttpHead::kWhole;
  while (next == HttpHead::kWhole) next = Answer() ? ReceiveNext() : HttpHead::kEnded;
  if (next != HttpHead::kPartial) {
    is_leaving_ = true;
    SayFarewell();
    visitor_.reset();
    return;
  }
  visitor_->socket.Attach(socket_);
  socket_.Detach();
  lobby_.TakeBack(std::move(visitor_));
}

// Whether the connection can carry another request.
bool QDHttpConnection::Answer() {
  QDHttpRequest& request = visitor_->arrival.Request();
  last_activity_ = QDDateTime::UTC().Seconds();
  socket_.LimitReceiving(0);  // counts the waiting for the peer from here
  // Unread bytes of the body would be taken for the next request.
  const size_t length = request.Body().size();
  const bool is_taken = length == request.ContentLength();
  const bool may_go_on = QDHttpServer::ProcessHttpRequest(socket_, request);
  request.DropBody();
  ReleaseFreedMemory(length * kParsed);
  return may_go_on && is_taken && !request.IsLast();
}

// kPartial: the lobby is to wait for the rest of the request.
HttpHead::State QDHttpConnection::ReceiveNext() {
  visitor_->arrival.Clear();
  const uint32_t begin = GetTickCount();
  if (lobby_.is_crowded && begin - turn_begin_ >= kTurnMs) return HttpHead::kPartial;
  HttpHead::State state = HttpHead::kPartial;
  for (uint32_t waited = 0; state == HttpHead::kPartial && waited < kLingerMs;
       waited = GetTickCount() - begin) {
    const uint32_t patience = lobby_.is_crowded ? 1 : kLingerMs - waited;
    if (WaitReadable(socket_, static_cast<int>(patience)) != 1) break;
    state = visitor_->arrival.Receive(socket_);
  }
  return state;
}

// Closes the connection so that the peer can read its answer to the end: input that nobody has
// received would make the system break the connection instead.
void QDHttpConnection::SayFarewell() {
  constexpr uint32_t kFarewellLimitMs = 2000;
  char dropped[16384];
  if (ShutdownSending(socket_)) {
    socket_.LimitReceiving(kFarewellLimitMs);
    while (socket_.Receive(dropped, sizeof dropped) > 0) continue;
  }
  closesocket(socket_);
  socket_.Detach();
}
