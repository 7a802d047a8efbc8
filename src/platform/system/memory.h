#pragma once

#include <malloc.h>

#include <atomic>
#include <cstdint>
#include <mutex>

// Gives what has been freed back to the system. Else it stays with the thread that allocated it,
// and a large job that another thread repeats takes as much again. Some milliseconds.
inline void ReleaseFreedMemory() {
  // Sanitizers allocate from a heap of their own. The system's is then set up by the first call,
  // and another one at that moment crashes.
  static std::mutex one_at_a_time;
  const std::lock_guard lock(one_at_a_time);
  malloc_trim(0);
}

// Gives it back after a job that has freed about so many bytes, once those of all jobs are worth
// it.
inline void ReleaseFreedMemory(int64_t bytes) {
  constexpr int64_t kWorthIt = 10 << 20;
  static std::atomic<int64_t> freed = 0;
  freed += bytes;
  if (freed < kWorthIt) return;
  freed = 0;
  ReleaseFreedMemory();
}

// Lets all threads allocate from two heaps. By itself the system makes dozens, each of which keeps
// megabytes of whatever large job has once run in it. Before the first thread starts.
inline void ShareHeapsAmongThreads() { mallopt(M_ARENA_MAX, 2); }
