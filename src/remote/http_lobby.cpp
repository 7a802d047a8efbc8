#include "remote/http_lobby.h"

#include <algorithm>
#include <map>
#include <ranges>

#include "platform/system/threads.h"

namespace {

// So few that a connection is heard before those behind it can push it out.
constexpr int kAdmittedAtOnce = 32;
// How many bytes of an answer the system takes at once, so that a slow peer holds no worker for
// them.
constexpr int kSendBuffer = 256 << 10;

size_t Place(const HttpVisitor&) { return 1; }
size_t BodySize(const HttpVisitor& visitor) { return visitor.arrival.BodySize(); }

// Closes the first visitor that takes some of what runs out, of the addresses that take most of it.
using Visitors = std::list<std::unique_ptr<HttpVisitor>>;
void CloseGreediest(std::initializer_list<Visitors*> lists, size_t (*taken)(const HttpVisitor&)) {
  std::map<uint32_t, size_t> sums;
  for (const Visitors* visitors : lists) {
    for (const auto& visitor : *visitors) sums[visitor->address] += taken(*visitor);
  }
  const size_t most = std::ranges::max(std::views::values(sums));
  for (Visitors* visitors : lists) {
    const auto found = std::ranges::find_if(*visitors, [&](const auto& visitor) {
      return sums[visitor->address] == most && taken(*visitor) > 0;
    });
    if (found == visitors->end()) continue;
    visitors->erase(found);
    return;
  }
}

}  // namespace

HttpVisitor::~HttpVisitor() {
  if (socket.Valid()) closesocket(socket);
  socket.Detach();
}

bool HttpLobby::Open() {
  SOCKET ends[2];
  if (bell_.Valid()) return true;
  if (!OpenSocketPair(ends)) return false;
  bell_rope_.Attach(ends[0]);
  bell_.Attach(ends[1]);
  has_rung_ = false;
  return true;
}

void HttpLobby::Close() {
  speaking_.clear();
  ready_.clear();
  returned_.clear();
  bell_rope_.Close();
  bell_.Close();
}

void HttpLobby::Attend(QDTcpSocket& listener, int milliseconds) {
  std::vector<SOCKET> sockets{bell_};
  for (const auto& visitor : speaking_) sockets.push_back(visitor->socket);
  sockets.push_back(listener);
  const std::vector<bool> readable = WaitAnyReadable(sockets, milliseconds);

  auto has_spoken = readable.begin() + 1;
  for (auto next = speaking_.begin(); next != speaking_.end(); ++has_spoken) {
    const auto visitor = next++;
    HttpArrival& arrival = (*visitor)->arrival;
    const HttpHead::State state =
        *has_spoken ? arrival.Receive((*visitor)->socket) : HttpHead::kPartial;
    if (state == HttpHead::kWhole) {
      ready_.splice(ready_.end(), speaking_, visitor);
    } else if (state != HttpHead::kPartial || arrival.IsLate()) {
      speaking_.erase(visitor);
    }
  }
  if (readable.front()) {
    char ring;
    ReceiveBytes(bell_, &ring, 1);
    has_rung_ = false;
  }
  {
    const std::lock_guard lock(mutex_);
    speaking_.splice(speaking_.end(), returned_);
  }
  if (readable.back()) Admit(listener);
  MakeRoom();
}

void HttpLobby::Admit(QDTcpSocket& listener) {
  for (int i = 0; i < kAdmittedAtOnce && WaitReadable(listener, 0) == 1; ++i) {
    auto visitor = std::make_unique<HttpVisitor>();
    if (!visitor->socket.AcceptFrom(listener, 0)) {
      // The process has no descriptor left, and the connection goes on waiting.
      Sleep(100);
      return;
    }
    SocketAddress peer;
    if (GetPeerAddress(visitor->socket, peer)) visitor->address = peer.address;
    SetSendBuffer(visitor->socket, kSendBuffer);
    visitor->arrival.Clear();
    speaking_.push_back(std::move(visitor));
  }
}

void HttpLobby::MakeRoom() {
  while (speaking_.size() + ready_.size() > kPlaces) {
    CloseGreediest({&speaking_, &ready_}, &Place);
  }
  const auto bodies = [this] {
    size_t sum = 0;
    for (const auto& visitor : speaking_) sum += BodySize(*visitor);
    for (const auto& visitor : ready_) sum += BodySize(*visitor);
    return sum;
  };
  while (bodies() > kRoomForBodies) CloseGreediest({&speaking_, &ready_}, &BodySize);
}

std::unique_ptr<HttpVisitor> HttpLobby::TakeRequest(std::span<const uint32_t> served) {
  const auto next = std::ranges::min_element(ready_, {}, [&](const auto& visitor) {
    return std::ranges::count(served, visitor->address);
  });
  std::unique_ptr<HttpVisitor> visitor = std::move(*next);
  ready_.erase(next);
  return visitor;
}

void HttpLobby::TakeBack(std::unique_ptr<HttpVisitor> visitor) {
  const std::lock_guard lock(mutex_);
  returned_.push_back(std::move(visitor));
}

void HttpLobby::Wake() {
  if (!has_rung_.exchange(true)) SendBytes(bell_rope_, "", 1);
}
