#include "platform/system/network/wake_signal.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

WakeSignal::WakeSignal() : event_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
  if (event_ < 0) throw std::system_error(errno, std::generic_category(), "eventfd");
}

WakeSignal::~WakeSignal() { close(event_); }

void WakeSignal::Raise() {
  std::lock_guard lock(mutex_);
  if (raised_.exchange(true)) return;
  eventfd_write(event_, 1);
  if (socket_ != INVALID_SOCKET) closesocket(socket_);
}

void WakeSignal::Clear() {
  std::lock_guard lock(mutex_);
  eventfd_t count = 0;
  eventfd_read(event_, &count);
  raised_ = false;
}

WakeSignal::SocketScope::SocketScope(WakeSignal& signal, SOCKET socket) : signal_(signal) {
  std::lock_guard lock(signal_.mutex_);
  signal_.socket_ = socket;
  if (signal_.raised_) closesocket(socket);
}

WakeSignal::SocketScope::~SocketScope() {
  std::lock_guard lock(signal_.mutex_);
  signal_.socket_ = INVALID_SOCKET;
}

bool WakeSignal::SleepUntil(Clock::time_point deadline) const {
  return Wait(-1, 0, deadline) == kTimeout;
}

bool WakeSignal::Sleep(DWORD milliseconds) const {
  return SleepUntil(Clock::now() + std::chrono::milliseconds(milliseconds));
}

WakeSignal::Result WakeSignal::WaitReadable(int descriptor, Clock::time_point deadline) const {
  return Wait(descriptor, POLLIN, deadline);
}

WakeSignal::Result WakeSignal::Wait(int descriptor, short events,
                                    Clock::time_point deadline) const {
  pollfd watched[] = {{event_, POLLIN, 0}, {descriptor, events, 0}};
  for (;;) {
    const auto left = std::max(deadline - Clock::now(), Clock::duration::zero());
    const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(left);
    const timespec limit{seconds.count(), (left - seconds).count()};
    const int ready = ppoll(watched, descriptor < 0 ? 1 : 2, &limit, nullptr);
    if (ready == 0) return kTimeout;
    if (ready < 0 && errno != EINTR) return kReady;  // the read that follows reports the error
    if (ready > 0) return watched[0].revents != 0 ? kRaised : kReady;
  }
}
