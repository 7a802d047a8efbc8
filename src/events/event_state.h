#pragma once

#include <algorithm>
#include <mutex>

#include "tools/dates/date_time.h"

// What an event shows of itself as variables. The event and the driver of its variables share it,
// as either may end first. Any thread: it has a lock of its own, inside which none is taken.
class QDEventState {
 public:
  // Since the events were loaded.
  struct Figures {
    bool is_active = false;
    QDDateTime activated;  // UTC, of the last activation
    int activations = 0;
    int deactivations = 0;
    int acknowledgements = 0;
    double ended_seconds = 0;  // of the activations that have ended

    int ActiveSeconds() const {
      return is_active ? std::max((QDDateTime::UTC() - activated).TotalSeconds(), 0) : 0;
    }
  };

  Figures Read() const {
    const std::lock_guard lock(mutex_);
    return figures_;
  }
  void Activate(const QDDateTime& utc) {
    const std::lock_guard lock(mutex_);
    figures_.is_active = true;
    figures_.activated = utc;
    ++figures_.activations;
  }
  // It has been active since then, from before the events were loaded.
  void TakeUp(const QDDateTime& utc) {
    const std::lock_guard lock(mutex_);
    figures_.is_active = true;
    figures_.activated = utc;
  }
  void Deactivate() {
    const std::lock_guard lock(mutex_);
    figures_.ended_seconds += figures_.ActiveSeconds();
    figures_.is_active = false;
    ++figures_.deactivations;
  }
  void Acknowledge() {
    const std::lock_guard lock(mutex_);
    ++figures_.acknowledgements;
  }
  // The event is gone, without having ended.
  void Abandon() {
    const std::lock_guard lock(mutex_);
    figures_.is_active = false;
  }

 private:
  mutable std::mutex mutex_;
  Figures figures_;
};
