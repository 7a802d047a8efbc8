#include "driversupport/connections/socket_transaction_port.h"

#include <algorithm>
#include <climits>
#include <utility>

namespace {

constexpr int kBusyPause = 100;
constexpr int kReconnectPause = 100;
constexpr int kCrcSize = 2;
constexpr int kLongestRequest = 380;

BYTE High(int value) { return static_cast<BYTE>(value >> 8); }
BYTE Low(int value) { return static_cast<BYTE>(value); }

}  // namespace

void SocketTransactionPort::SetPeer(std::string host, WORD port) {
  host_ = std::move(host);
  port_ = port;
}

bool SocketTransactionPort::Open() {
  if (IsOpen()) return true;
  if (!FindPeer()) return false;
  socket_ = OpenSocket(peer_);
  return IsOpen();
}

bool SocketTransactionPort::FindPeer() {
  if (host_.empty() || !ResolveHost(host_.c_str(), peer_.address)) return false;
  peer_.port = port_;
  return true;
}

void SocketTransactionPort::Close() {
  if (IsOpen()) closesocket(std::exchange(socket_, INVALID_SOCKET));
}

// Ends after some reads, as a peer may send faster than this reads.
void SocketTransactionPort::DiscardInput() {
  constexpr int kAtMost = 1024;
  BYTE dropped[kBufferSize];
  for (int i = 0; i < kAtMost && PendingBytes(socket_) > 0; ++i) {
    if (ReadSocket(dropped, sizeof dropped) < 0) return;
  }
}

int SocketTransactionPort::Receive(BYTE* buffer, int size, Clock::time_point deadline) {
  const WakeSignal::SocketScope ended_by_stop(Stop(), socket_);
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()).count();
  const int readable =
      WaitReadable(socket_, static_cast<int>(std::clamp<int64_t>(left, 0, INT_MAX)));
  return readable <= 0 ? readable : ReadSocket(buffer, size);
}

SOCKET TcpTransactionPort::OpenSocket(const SocketAddress& peer) {
  first_miss_.reset();
  const SOCKET socket = OpenTcpSocket();
  const WakeSignal::SocketScope ended_by_stop(Stop(), socket);
  if (ConnectSocket(socket, peer, connect_limit_)) return socket;
  closesocket(socket);
  return INVALID_SOCKET;
}

// A host that is away for longer leaves the port closed, so that its line hears of it: another one
// may answer there later.
bool TcpTransactionPort::Reconnect() {
  constexpr int kShort = 8000;  // some hosts need several seconds
  // Others refuse for a moment after they have closed a connection.
  const auto refused_until = Clock::now() + std::chrono::seconds(2);
  Close();
  if (Stop().IsRaised()) return false;
  const int usual = std::exchange(connect_limit_, kShort);
  while (!Open() && Clock::now() < refused_until && Stop().Sleep(kReconnectPause)) continue;
  connect_limit_ = usual;
  return IsOpen();
}

bool TcpTransactionPort::PrepareToSend() {
  if (IsOpen() && WaitReadable(Socket(), 0) == 0) return true;  // nothing to read, no end
  if (IsOpen()) DiscardInput();
  return IsOpen() && !PeerHasEnded(Socket()) ? true : Reconnect();
}

bool TcpTransactionPort::Send(const BYTE* bytes, int n) {
  const int sent = [&] {
    const WakeSignal::SocketScope ended_by_stop(Stop(), Socket());
    return SendBytes(Socket(), bytes, n);
  }();
  if (sent < 0) Reconnect();
  return sent == n;
}

int TcpTransactionPort::ReadSocket(BYTE* buffer, int size) {
  const int n = ReceiveBytes(Socket(), buffer, size);
  first_miss_.reset();
  return n > 0 ? n : -1;
}

int TcpTransactionPort::Receive(BYTE* buffer, int size, Clock::time_point deadline) {
  const int n = SocketTransactionPort::Receive(buffer, size, deadline);
  if (n >= 0) return n;
  // The peer has hung up. A converter may still deliver the reply, to whoever is connected by then.
  Close();
  return Stop().Sleep(kReconnectPause) && Reconnect() ? 0 : -1;
}

void TcpTransactionPort::ReplyMissed(const QDDeviceTransaction& transaction) {
  const Miss miss{Clock::now(), transaction.Station()};
  if (!first_miss_) first_miss_ = miss;
  const bool all_missed =
      miss.station == first_miss_->station && miss.time - first_miss_->time > patience_;
  // Bytes that not even the peer's system has taken mean that the way there is cut. This connection
  // would need minutes to notice that it has been mended.
  if (UntakenBytes(Socket()) > 0) return Close();
  // The line stays open for its instruments: they may be silent themselves.
  if (all_missed) Reconnect();
}

bool ModbusTcpTransactionPort::Open() {
  if (!IsOpen()) transaction_id_ = 0;
  return TcpTransactionPort::Open();
}

int ModbusTcpTransactionPort::ReplyTime(const QDDeviceTransaction&) const { return 5000; }

bool ModbusTcpTransactionPort::SendRequest(QDDeviceTransaction& transaction) {
  const int length = transaction.RequestLength() - kCrcSize;
  if (length <= 0 || length > kLongestRequest - kCrcSize) return false;
  frame_.assign({0, 0, 0, 0, High(length), Low(length)});
  frame_.insert(frame_.end(), transaction.Request(), transaction.Request() + length);
  return SendFrame();
}

bool ModbusTcpTransactionPort::SendFrame() {
  ++transaction_id_;
  frame_[0] = High(transaction_id_);
  frame_[1] = Low(transaction_id_);
  return Send(frame_.data(), static_cast<int>(frame_.size()));
}

void ModbusTcpTransactionPort::Judge(QDDeviceTransaction& transaction, const BYTE* bytes, int n) {
  constexpr int kDeviceBusy = 6;
  if (transaction.ReceiveTCP(transaction_id_, bytes, n) != kDeviceBusy) return;
  if (Stop().Sleep(kBusyPause) && !SendFrame()) transaction.SetState(QDDeviceTransaction::kError);
}

SOCKET UdpTransactionPort::OpenSocket(const SocketAddress&) {
  const SOCKET socket = OpenUdpSocket();
  if (BindSocket(socket, {})) return socket;
  closesocket(socket);
  return INVALID_SOCKET;
}

bool UdpTransactionPort::PrepareToSend() {
  if (IsOpen()) DiscardInput();
  return IsOpen();
}

bool UdpTransactionPort::Send(const BYTE* bytes, int n) {
  return SendDatagram(Socket(), bytes, n, Peer()) == n;
}

int UdpTransactionPort::ReadSocket(BYTE* buffer, int size) {
  SocketAddress sender;
  const int n = ReceiveDatagram(Socket(), buffer, size, &sender);
  if (n > 0 && sender.address != Peer().address) return 0;
  missed_in_a_row_ = 0;
  return n;
}

void UdpTransactionPort::ReplyMissed(const QDDeviceTransaction&) {
  // Looks the name up again only after several misses in a row: a lookup may take long, and a
  // single silent instrument is no reason for it.
  constexpr int kAllAreSilent = 3;
  if (++missed_in_a_row_ % kAllAreSilent == 0) FindPeer();
}
