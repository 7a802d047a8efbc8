#include "remote/http_lobby.h"

#include "platform/system/threads.h"

namespace {

// So few that a connection is heard before those behind it can push it out.
constexpr int kAdmittedAtOnce = 32;
// What the system takes off a worker's hands of an answer to a slow peer.
constexpr int kSendBuffer = 256 << 10;

}  // namespace

HttpLobby::Visitor::~Visitor() {
  if (socket.Valid()) closesocket(socket);
  socket.Detach();
}

void HttpLobby::Attend(QDTcpSocket& listener, int milliseconds) {
  std::vector<SOCKET> sockets;
  for (const Visitor& visitor : speaking_) sockets.push_back(visitor.socket);
  sockets.push_back(listener);
  const std::vector<bool> readable = WaitAnyReadable(sockets, milliseconds);

  const uint32_t now = GetTickCount();
  auto has_spoken = readable.begin();
  for (auto next = speaking_.begin(); next != speaking_.end(); ++has_spoken) {
    const auto visitor = next++;
    const HttpHead::State state =
        *has_spoken ? visitor->head.Receive(visitor->socket) : HttpHead::kPartial;
    if (state == HttpHead::kWhole) {
      ready_.splice(ready_.end(), speaking_, visitor);
    } else if (state != HttpHead::kPartial || now - visitor->arrival >= kRequestHeadLimitMs) {
      speaking_.erase(visitor);
    }
  }
  if (readable.back()) Admit(listener);
}

void HttpLobby::Admit(QDTcpSocket& listener) {
  for (int i = 0; i < kAdmittedAtOnce && WaitReadable(listener, 0) == 1; ++i) {
    // Among requests alone nobody makes room: the others wait in the system's queue.
    if (ready_.size() + kAdmittedAtOnce > kPlaces) return;
    Visitor& visitor = speaking_.emplace_back();
    if (!visitor.socket.AcceptFrom(listener, 0)) {
      // The process has no descriptor left, and the connection goes on waiting.
      speaking_.pop_back();
      Sleep(100);
      return;
    }
    visitor.arrival = GetTickCount();
    if (speaking_.size() + ready_.size() > kPlaces) speaking_.pop_front();
  }
}

void HttpLobby::TakeRequest(QDTcpSocket& socket, std::string& head) {
  Visitor& visitor = ready_.front();
  SetSendBuffer(visitor.socket, kSendBuffer);
  socket.Attach(visitor.socket);
  visitor.socket.Detach();
  head = visitor.head.Text();
  ready_.pop_front();
}
