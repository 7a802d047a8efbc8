#pragma once

#include <chrono>
#include <thread>

// Whether the condition comes true within ten seconds. Where windows take part, ui::WaitFor handles
// their messages meanwhile.
template <typename Condition>
bool WaitFor(Condition condition) {
  const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(10);
  while (!condition()) {
    if (std::chrono::steady_clock::now() > limit) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return true;
}
