#include "platform/system/threads.h"

#include <pthread.h>
#include <sched.h>
#include <signal.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

// A crash report must be written even when the crash was a stack that ran out.
class AlternateSignalStack {
 public:
  AlternateSignalStack() : memory_(new char[kSize]) {
    stack_t mine{};
    mine.ss_sp = memory_.get();
    mine.ss_size = kSize;
    sigaltstack(&mine, &former_);
  }
  ~AlternateSignalStack() { sigaltstack(&former_, nullptr); }

 private:
  static constexpr size_t kSize = 64 * 1024;
  std::unique_ptr<char[]> memory_;
  stack_t former_{};
};

// Threads may end while the program's own statics are destroyed, so this one never is.
struct Running {
  std::mutex mutex;
  std::condition_variable ended;
  int count = 0;

  static Running& Get() {
    static Running* const running = new Running;
    return *running;
  }
  void Add(int change) {
    std::lock_guard lock(mutex);
    count += change;
    ended.notify_all();
  }
};

struct Start {
  void (*function)(void*);
  void* argument;
};

void* Run(void* data) {
  const std::unique_ptr<Start> start(static_cast<Start*>(data));
  {
    AlternateSignalStack stack;
    start->function(start->argument);
  }
  Running::Get().Add(-1);
  return nullptr;
}

std::atomic<DWORD> tick_offset{0};

DWORD SystemTicks() {
  const auto now = Clock::now().time_since_epoch();
  return static_cast<DWORD>(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
}

}  // namespace

intptr_t _beginthread(void (*function)(void*), unsigned, void* argument) {
  auto start = std::make_unique<Start>(Start{function, argument});
  pthread_attr_t detached;
  pthread_attr_init(&detached);
  pthread_attr_setdetachstate(&detached, PTHREAD_CREATE_DETACHED);
  Running::Get().Add(1);
  pthread_t thread{};
  const int error = pthread_create(&thread, &detached, &Run, start.get());
  pthread_attr_destroy(&detached);
  if (error != 0) {
    Running::Get().Add(-1);
    return -1;
  }
  static_cast<void>(start.release());  // the thread owns it now
  return static_cast<intptr_t>(thread);
}

bool WaitForThreads(DWORD milliseconds) {
  Running& running = Running::Get();
  std::unique_lock lock(running.mutex);
  return running.ended.wait_for(lock, std::chrono::milliseconds(milliseconds),
                                [&] { return running.count == 0; });
}

void Sleep(DWORD milliseconds) {
  constexpr auto kAtOnce = std::chrono::microseconds(100);
  constexpr int kPatience = 50;
  static thread_local Clock::time_point last_yield;
  static thread_local int idle_yields = 0;

  if (milliseconds > 0) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    return;
  }
  idle_yields = Clock::now() - last_yield < kAtOnce ? idle_yields + 1 : 0;
  if (idle_yields > kPatience) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  } else {
    sched_yield();
  }
  last_yield = Clock::now();
}

DWORD GetTickCount() { return SystemTicks() + tick_offset; }
void SetTickCountForTest(DWORD now) { tick_offset = now - SystemTicks(); }

int RandomNumber() {
  static std::atomic<DWORD> threads{0};
  // Threads that begin in the same millisecond still get different sequences.
  static thread_local DWORD state = GetTickCount() + 0x9E3779B9u * threads++;
  state = state * 214013u + 2531011u;
  return static_cast<int>(state >> 16) & 0x7FFF;
}
