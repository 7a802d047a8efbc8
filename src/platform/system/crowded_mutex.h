#pragma once

#include <array>

#include "platform/system/locks.h"

// A SharedMutex for what many threads look at all the time. With one lock they would wait for each
// other's caches, though not for each other: here each takes one of several, and whoever wants it
// alone takes all.
class CrowdedMutex {
 public:
  void lock() {
    for (Part& part : parts_) part.lock();
  }
  void unlock() {
    for (Part& part : parts_) part.unlock();
  }
  void lock_shared() { Mine().lock_shared(); }
  void unlock_shared() { Mine().unlock_shared(); }

 private:
  struct alignas(64) Part : SharedMutex {};  // a cache line each

  // A thread's number is the address of its stack, a whole number of pages from the next one's.
  Part& Mine() {
    constexpr size_t kPage = 4096;
    return parts_[pthread_self() / kPage % parts_.size()];
  }

  std::array<Part, 16> parts_;
};
