#pragma once

#include <pthread.h>

#include <condition_variable>
#include <list>
#include <mutex>

#include "platform/system/types.h"

// What a CSingleLock can hold.
class CSyncObject {
 public:
  CSyncObject() = default;
  CSyncObject(const CSyncObject&) = delete;
  CSyncObject& operator=(const CSyncObject&) = delete;
  virtual ~CSyncObject() = default;

  // True once taken; false after `milliseconds` without.
  virtual BOOL Lock(DWORD milliseconds = INFINITE) = 0;
  virtual BOOL Unlock() = 0;
};

// A lock that its owner may take again, and that goes to the thread that has waited longest.
// A thread that frees it and takes it at once stands behind those that wait.
class CMutex final : public CSyncObject {
 public:
  BOOL Lock(DWORD milliseconds = INFINITE) override;
  // Once for each Lock. False, and nothing changed, when the caller does not own it.
  BOOL Unlock() override;

 private:
  struct Waiter;

  std::mutex state_;  // guards all below, for some instructions at a time
  const void* owner_ = nullptr;
  int depth_ = 0;
  std::list<Waiter*> waiting_;  // in order of arrival
};

// A lock that those who only look share, for std::shared_lock and std::lock_guard. Whoever wants it
// alone comes before those that look later: however many look all the time, he has not to wait for
// a moment without them. Its owner must not take it again.
class SharedMutex {
 public:
  SharedMutex();
  SharedMutex(const SharedMutex&) = delete;
  SharedMutex& operator=(const SharedMutex&) = delete;
  ~SharedMutex() { pthread_rwlock_destroy(&lock_); }

  void lock() { pthread_rwlock_wrlock(&lock_); }
  void unlock() { pthread_rwlock_unlock(&lock_); }
  void lock_shared() { pthread_rwlock_rdlock(&lock_); }
  void unlock_shared() { pthread_rwlock_unlock(&lock_); }

 private:
  pthread_rwlock_t lock_;
};

// Counts from 0 to a maximum. Each Lock takes one, any thread may give it back.
class CSemaphore final : public CSyncObject {
 public:
  explicit CSemaphore(LONG initial = 1, LONG maximum = 1) : count_(initial), maximum_(maximum) {}

  BOOL Lock(DWORD milliseconds = INFINITE) override;
  BOOL Unlock() override { return Unlock(1); }
  // False, and nothing changed, when the count would pass the maximum.
  BOOL Unlock(LONG count);

 private:
  std::mutex state_;
  std::condition_variable freed_;
  LONG count_;
  const LONG maximum_;
};

// Holds a lock for a scope. Takes nothing at construction unless asked.
class CSingleLock {
 public:
  explicit CSingleLock(CSyncObject* object, BOOL initial_lock = FALSE) : object_(object) {
    if (initial_lock) Lock();
  }
  CSingleLock(const CSingleLock&) = delete;
  CSingleLock& operator=(const CSingleLock&) = delete;
  ~CSingleLock() { Unlock(); }

  // Answers at once when this very object holds the lock already.
  BOOL Lock(DWORD milliseconds = INFINITE) {
    if (!held_) held_ = object_->Lock(milliseconds);
    return held_;
  }
  // False when it holds nothing. It may lock again afterwards.
  BOOL Unlock() {
    if (!held_) return FALSE;
    held_ = FALSE;
    return object_->Unlock();
  }
  BOOL IsLocked() const { return held_; }

 private:
  CSyncObject* const object_;
  BOOL held_ = FALSE;
};
