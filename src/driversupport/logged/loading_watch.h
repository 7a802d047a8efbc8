#pragma once

#include <functional>
#include <stdexcept>

// Ends a loading whose result nobody waits for any more. While one is alive, what its thread loads
// asks it now and then.
class LoadingWatch {
 public:
  explicit LoadingWatch(std::function<bool()> is_wanted);
  ~LoadingWatch();
  LoadingWatch(const LoadingWatch&) = delete;
  LoadingWatch& operator=(const LoadingWatch&) = delete;

  // Of this thread; true without a watch.
  static bool IsWanted();

 private:
  const std::function<bool()> is_wanted_;
  LoadingWatch* const outer_;
};

// Thrown by a data set that takes no more records; whoever loads into it lets it pass.
struct LoadingEnded : std::runtime_error {
  using std::runtime_error::runtime_error;
};
