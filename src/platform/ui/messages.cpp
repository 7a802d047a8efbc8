#include <QtCore/QCoreApplication>
#include <mutex>
#include <semaphore>
#include <thread>
#include <unordered_map>

#include "platform/ui/dispatcher.h"
#include "platform/ui/native.h"

namespace {

struct WindowTable {
  std::mutex lock;
  std::unordered_map<uintptr_t, CWnd*> windows;
  uintptr_t last = 0;
};

WindowTable& Table() {
  static auto* table = new WindowTable;  // outlives every static window
  return *table;
}

// Work for the GUI thread. Whoever waits for it goes on when it is done, or dropped.
class Task : public QEvent {
 public:
  static constexpr auto kType = static_cast<QEvent::Type>(QEvent::User + 1);
  Task(std::function<void()> work, std::binary_semaphore* done)
      : QEvent(kType), work_(std::move(work)), done_(done) {}
  ~Task() override { Finish(); }
  void Run() {
    work_();
    Finish();
  }

 private:
  void Finish() {
    if (done_) std::exchange(done_, nullptr)->release();
  }
  std::function<void()> work_;
  std::binary_semaphore* done_;
};

// Receives all posts, so that they stay in order whatever window they are for.
class Dispatcher : public QObject {
 public:
  bool event(QEvent* event) override {
    if (event->type() != Task::kType) return QObject::event(event);
    static_cast<Task*>(event)->Run();
    return true;
  }
};

std::mutex dispatcher_lock;
Dispatcher* dispatcher = nullptr;  // guarded by dispatcher_lock
std::atomic<std::thread::id> window_thread;

bool PostTask(std::function<void()> work, std::binary_semaphore* done = nullptr) {
  const std::lock_guard guard(dispatcher_lock);
  if (!dispatcher) return false;
  QCoreApplication::postEvent(dispatcher, new Task(std::move(work), done));
  return true;
}

}  // namespace

namespace ui {

uintptr_t RegisterWindow(CWnd* window) {
  WindowTable& table = Table();
  const std::lock_guard guard(table.lock);
  table.windows[++table.last] = window;
  return table.last;
}

void ForgetWindow(uintptr_t number) {
  WindowTable& table = Table();
  const std::lock_guard guard(table.lock);
  table.windows.erase(number);
}

void StartDispatcher() {
  window_thread = std::this_thread::get_id();
  const std::lock_guard guard(dispatcher_lock);
  dispatcher = new Dispatcher;
}

void StopDispatcher() {
  Dispatcher* last = nullptr;
  {
    const std::lock_guard guard(dispatcher_lock);
    std::swap(last, dispatcher);
  }
  delete last;  // and with it what was posted, which sets free whoever waits
}

bool IsWindowThread() {
  const std::thread::id thread = window_thread;
  return thread == std::thread::id() || thread == std::this_thread::get_id();
}

void Call(const std::function<void()>& function) {
  if (IsWindowThread()) return function();
  std::binary_semaphore done(0);
  if (PostTask(function, &done)) done.acquire();
}

void Post(HWND window, std::function<void()> function) {
  PostTask([window, function = std::move(function)] {
    if (IsWindow(window)) function();
  });
}

}  // namespace ui

CWnd* CWnd::FromHandle(HWND window) {
  WindowTable& table = Table();
  const std::lock_guard guard(table.lock);
  const auto found = table.windows.find(window.number);
  return found == table.windows.end() ? nullptr : found->second;
}

bool IsWindow(HWND window) { return CWnd::FromHandle(window) != nullptr; }

LRESULT SendMessage(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  LRESULT answer = 0;
  ui::Call([&] {
    if (CWnd* target = CWnd::FromHandle(window)) {
      answer = target->WindowProc(message, wparam, lparam);
    }
  });
  return answer;
}

void PostMessage(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  PostTask([=] { SendMessage(window, message, wparam, lparam); });
}

void PostMessage(HWND window, UINT message, std::shared_ptr<void> data, LPARAM lparam) {
  PostTask([=, data = std::move(data)] {
    SendMessage(window, message, reinterpret_cast<WPARAM>(data.get()), lparam);
  });
}
