#include "platform/system/locks.h"

#include <chrono>

namespace {

// An address that differs from thread to thread.
const void* ThisThread() {
  static thread_local const char mark = 0;
  return &mark;
}

template <typename Condition>
bool WaitFor(std::condition_variable& wake, std::unique_lock<std::mutex>& state, DWORD milliseconds,
             Condition condition) {
  if (milliseconds == INFINITE) {
    wake.wait(state, condition);
    return true;
  }
  return wake.wait_for(state, std::chrono::milliseconds(milliseconds), condition);
}

}  // namespace

struct CMutex::Waiter {
  const void* thread;
  std::condition_variable wake;
  bool owns = false;
};

BOOL CMutex::Lock(DWORD milliseconds) {
  const void* self = ThisThread();
  std::unique_lock state(state_);
  if (owner_ == nullptr) owner_ = self;
  if (owner_ == self) {
    ++depth_;
    return TRUE;
  }
  if (milliseconds == 0) return FALSE;
  Waiter me{self, {}, false};
  const auto place = waiting_.insert(waiting_.end(), &me);
  if (WaitFor(me.wake, state, milliseconds, [&] { return me.owns; })) return TRUE;
  waiting_.erase(place);
  return FALSE;
}

BOOL CMutex::Unlock() {
  std::lock_guard state(state_);
  if (owner_ != ThisThread()) return FALSE;
  if (--depth_ > 0) return TRUE;
  if (waiting_.empty()) {
    owner_ = nullptr;
    return TRUE;
  }
  // Handed over, not freed: nobody can slip in before the one who waited longest.
  Waiter* next = waiting_.front();
  waiting_.pop_front();
  owner_ = next->thread;
  depth_ = 1;
  next->owns = true;
  next->wake.notify_one();
  return TRUE;
}

SharedMutex::SharedMutex() {
  pthread_rwlockattr_t attributes;
  pthread_rwlockattr_init(&attributes);
  pthread_rwlockattr_setkind_np(&attributes, PTHREAD_RWLOCK_PREFER_WRITER_NONRECURSIVE_NP);
  pthread_rwlock_init(&lock_, &attributes);
  pthread_rwlockattr_destroy(&attributes);
}

BOOL CSemaphore::Lock(DWORD milliseconds) {
  std::unique_lock state(state_);
  if (!WaitFor(freed_, state, milliseconds, [this] { return count_ > 0; })) return FALSE;
  --count_;
  return TRUE;
}

BOOL CSemaphore::Unlock(LONG count) {
  std::lock_guard state(state_);
  if (count <= 0 || count > maximum_ - count_) return FALSE;
  count_ += count;
  // Under the lock: whoever takes the last count may destroy the semaphore.
  count == 1 ? freed_.notify_one() : freed_.notify_all();
  return TRUE;
}
