#include "testing/simulated_line.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>

struct SimulatedLine::Reply {
  Clock::time_point due;
  Bytes bytes;  // empty: close the link
  sockaddr_in peer;
};

struct SimulatedLine::Client {
  enum Kind { kStream, kDatagrams } kind;
  int descriptor;
  Bytes received;
  sockaddr_in peer{};  // of the last datagram
  std::vector<Reply> replies;
  bool closed = false;
  std::map<const SimulatedUnit*, Clock::time_point> busy_until{};  // each answers in turn
};

SimulatedLine::SimulatedLine(const SimulatedFraming& framing) : framing_(framing) {}

SimulatedLine::~SimulatedLine() { Close(); }

bool SimulatedLine::OpenTcp(int port) { return OpenSocket(SOCK_STREAM, port); }
bool SimulatedLine::OpenUdp(int port) { return OpenSocket(SOCK_DGRAM, port); }

bool SimulatedLine::OpenSocket(int type, int port) {
  const int descriptor = socket(AF_INET, type | SOCK_CLOEXEC, 0);
  // Sockets for datagrams that allow this can be given the same "free" port, and then one of them
  // gets all requests.
  const int reuse = type == SOCK_STREAM || port != 0;
  setsockopt(descriptor, SOL_SOCKET, SO_REUSEADDR, &reuse, sizeof reuse);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);  // no other machine is to reach it
  address.sin_port = htons(static_cast<uint16_t>(port));
  socklen_t size = sizeof address;
  auto* const own = reinterpret_cast<sockaddr*>(&address);
  if (bind(descriptor, own, size) != 0 || getsockname(descriptor, own, &size) != 0 ||
      (type == SOCK_STREAM && listen(descriptor, SOMAXCONN) != 0)) {
    close(descriptor);
    return false;
  }
  port_ = ntohs(address.sin_port);
  if (type == SOCK_STREAM) {
    listener_ = descriptor;
  } else {
    clients_.push_back({Client::kDatagrams, descriptor, {}, {}, {}});
  }
  return Start();
}

bool SimulatedLine::OpenTerminal(const std::string& link) {
  const int master = posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC);
  char name[64];
  if (master < 0 || grantpt(master) != 0 || unlockpt(master) != 0 ||
      ptsname_r(master, name, sizeof name) != 0) {
    if (master >= 0) close(master);
    return false;
  }
  terminal_end_ = open(name, O_RDWR | O_NOCTTY | O_CLOEXEC);
  termios raw{};
  tcgetattr(terminal_end_, &raw);
  cfmakeraw(&raw);
  tcsetattr(terminal_end_, TCSANOW, &raw);
  unlink(link.c_str());
  clients_.push_back({Client::kStream, master, {}, {}, {}});
  if (symlink(name, link.c_str()) != 0) {
    Close();
    return false;
  }
  link_ = link;
  return Start();
}

int SimulatedLine::Speed() const {
  termios settings{};
  tcgetattr(terminal_end_, &settings);
  switch (cfgetospeed(&settings)) {
    case B4800:
      return 4800;
    case B9600:
      return 9600;
    case B19200:
      return 19200;
    case B38400:
      return 38400;
    case B57600:
      return 57600;
    case B115200:
      return 115200;
    default:
      return 0;
  }
}

bool SimulatedLine::Start() {
  stop_ = eventfd(0, EFD_CLOEXEC);
  thread_ = std::thread([this] { Serve(); });
  return true;
}

void SimulatedLine::Close() {
  if (thread_.joinable()) {
    eventfd_write(stop_, 1);
    thread_.join();
    close(stop_);
  }
  if (!link_.empty()) unlink(link_.c_str());
  link_.clear();
  for (const Client& client : clients_) close(client.descriptor);
  clients_.clear();
  for (int* descriptor : {&listener_, &terminal_end_}) {
    if (*descriptor >= 0) close(*descriptor);
    *descriptor = -1;
  }
}

void SimulatedLine::Serve() {
  for (;;) {
    const int wait = SendWhatIsDue();
    std::vector<pollfd> watched{{stop_, POLLIN, 0}, {listener_, POLLIN, 0}};
    for (const Client& client : clients_) watched.push_back({client.descriptor, POLLIN, 0});
    if (poll(watched.data(), watched.size(), wait) < 0) continue;
    if (watched[0].revents != 0) return;

    size_t at = 2;
    for (Client& client : clients_) {
      if (watched[at++].revents != 0) ReadFrom(client);
    }
    if (watched[1].revents != 0) {
      const int descriptor = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
      if (descriptor < 0) continue;
      const int on = 1;
      setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
      clients_.push_back({Client::kStream, descriptor, {}, {}, {}});
      ++connections_;
    }
  }
}

void SimulatedLine::ReadFrom(Client& client) {
  uint8_t buffer[4096];
  socklen_t size = sizeof client.peer;
  const ssize_t n = client.kind == Client::kDatagrams
                        ? recvfrom(client.descriptor, buffer, sizeof buffer, 0,
                                   reinterpret_cast<sockaddr*>(&client.peer), &size)
                        : read(client.descriptor, buffer, sizeof buffer);
  if (n <= 0) {
    client.closed = client.kind == Client::kStream;
    return;
  }
  if (client.kind == Client::kDatagrams) client.received.clear();
  client.received.insert(client.received.end(), buffer, buffer + n);
  while (const auto request = framing_.Take(client.received)) {
    for (SimulatedUnit* unit : units_) {
      if (unit->Station() == request->station) Schedule(client, *request, *unit);
    }
  }
}

void SimulatedLine::Schedule(Client& client, const SimulatedFraming::Request& request,
                             SimulatedUnit& unit) {
  const SimulatedUnit::Behaviour behaviour = unit.NextRequest();
  auto& busy_until = client.busy_until[&unit];
  const auto due = std::max(Clock::now(), busy_until) + std::chrono::milliseconds(behaviour.delay);
  const auto later = due + std::chrono::milliseconds(behaviour.value);
  const auto send = [&](Clock::time_point when, Bytes bytes) {
    busy_until = when;
    client.replies.push_back({when, std::move(bytes), client.peer});
  };
  if (behaviour.fault == SimulatedUnit::kClosed) return send(due, {});

  int station = unit.Station();
  Bytes answer = unit.Answer(request.body);
  if (answer.empty() || behaviour.fault == SimulatedUnit::kSilent) return;
  if (behaviour.fault == SimulatedUnit::kForeign) station = behaviour.value;
  if (behaviour.fault == SimulatedUnit::kException) {
    answer = {static_cast<uint8_t>(request.body[0] | 0x80), static_cast<uint8_t>(behaviour.value)};
  }
  Bytes frame = framing_.Wrap(request, station, answer);
  switch (behaviour.fault) {
    case SimulatedUnit::kLate:
      return send(later, frame);
    case SimulatedUnit::kSplit: {
      const auto middle = frame.begin() + static_cast<ptrdiff_t>(frame.size() / 2);
      send(due, Bytes(frame.begin(), middle));
      return send(later, Bytes(middle, frame.end()));
    }
    case SimulatedUnit::kCutShort:
      frame.pop_back();
      break;
    case SimulatedUnit::kDamaged:
      frame[frame.size() - 1 - behaviour.value / 8 % frame.size()] ^= 1 << behaviour.value % 8;
      break;
    case SimulatedUnit::kTwice:
      frame.insert(frame.end(), frame.begin(), frame.end());
      break;
    case SimulatedUnit::kNoisy:
      for (int i = 0; i < behaviour.value; ++i) {
        frame.insert(frame.begin(), static_cast<uint8_t>(0x55 + 37 * i));
      }
      break;
    default:
      break;
  }
  send(due, frame);
}

// Answers how many milliseconds are left until the next reply is due; -1 without one.
int SimulatedLine::SendWhatIsDue() {
  const auto now = Clock::now();
  auto next = Clock::time_point::max();
  for (Client& client : clients_) {
    std::erase_if(client.replies, [&](const Reply& reply) {
      if (client.closed) return true;
      if (reply.due > now) {
        next = std::min(next, reply.due);
        return false;
      }
      ssize_t sent = 0;
      if (reply.bytes.empty()) {
        client.closed = true;
      } else if (client.kind == Client::kDatagrams) {
        sent = sendto(client.descriptor, reply.bytes.data(), reply.bytes.size(), 0,
                      reinterpret_cast<const sockaddr*>(&reply.peer), sizeof reply.peer);
      } else {
        sent = write(client.descriptor, reply.bytes.data(), reply.bytes.size());
      }
      if (sent < 0) client.closed = true;
      ++replies_;
      return true;
    });
  }
  std::erase_if(clients_, [](const Client& client) {
    if (client.closed) close(client.descriptor);
    return client.closed;
  });
  if (next == Clock::time_point::max()) return -1;
  return static_cast<int>(std::chrono::ceil<std::chrono::milliseconds>(next - now).count());
}
