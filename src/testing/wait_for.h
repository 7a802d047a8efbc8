#pragma once

#include <chrono>
#include <thread>

// Whether the condition comes true within a minute, which a busy machine may need. Where windows
// take part, ui::WaitFor handles their messages meanwhile.
template <typename Condition>
bool WaitFor(Condition condition) {
  const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (!condition()) {
    if (std::chrono::steady_clock::now() > limit) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return true;
}
