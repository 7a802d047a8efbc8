#pragma once

#include <atomic>
#include <chrono>
#include <mutex>

#include "platform/system/network/sockets.h"
#include "platform/system/types.h"

// Ends the waits of one thread from another, whatever that thread waits for. Once raised, every
// wait ends at once until the signal is cleared.
class WakeSignal {
 public:
  using Clock = std::chrono::steady_clock;
  enum Result { kReady, kTimeout, kRaised };

  WakeSignal();
  WakeSignal(const WakeSignal&) = delete;
  WakeSignal& operator=(const WakeSignal&) = delete;
  ~WakeSignal();

  void Raise();
  void Clear();
  bool IsRaised() const { return raised_; }

  // False when the signal was raised before the time was over.
  bool SleepUntil(Clock::time_point deadline) const;
  bool Sleep(DWORD milliseconds) const;
  // Ready when a read from the descriptor would not block: data, an end of the stream or an error.
  Result WaitReadable(int descriptor, Clock::time_point deadline) const;

  // While this lives, raising the signal closes the socket, which ends every call that waits on it.
  // One at a time.
  class SocketScope {
   public:
    SocketScope(WakeSignal& signal, SOCKET socket);
    SocketScope(const SocketScope&) = delete;
    SocketScope& operator=(const SocketScope&) = delete;
    ~SocketScope();

   private:
    WakeSignal& signal_;
  };

 private:
  Result Wait(int descriptor, short events, Clock::time_point deadline) const;

  std::mutex mutex_;  // guards socket_, and raised_ against a scope that begins
  SOCKET socket_ = INVALID_SOCKET;
  std::atomic<bool> raised_{false};
  const int event_;
};
