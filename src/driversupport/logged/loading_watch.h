#pragma once

#include <cstdint>
#include <functional>
#include <stdexcept>

// Ends a loading whose result nobody waits for any more, or for which there is no room. While one
// is alive, what its thread loads asks it now and then.
class LoadingWatch {
 public:
  // `take_room` is told how many values more, or fewer, the thread's large data sets hold. What it
  // throws ends whatever the thread does, unless it is a std::exception, which ends one loading.
  explicit LoadingWatch(std::function<bool()> is_wanted,
                        std::function<void(int64_t values)> take_room = {});
  ~LoadingWatch();
  LoadingWatch(const LoadingWatch&) = delete;
  LoadingWatch& operator=(const LoadingWatch&) = delete;

  // Of this thread; true without a watch.
  static bool IsWanted();

  // What a data set holds of the room.
  class Share {
   public:
    Share() = default;
    Share(const Share&) = delete;
    Share& operator=(const Share&) = delete;
    ~Share() { Hold(0); }
    // From now on the data set holds so many values in all.
    void Hold(int64_t values);

   private:
    int64_t values_ = 0;
  };

 private:
  const std::function<bool()> is_wanted_;
  const std::function<void(int64_t values)> take_room_;
  LoadingWatch* const outer_;
};

// Thrown by a data set that takes no more records; whoever loads into it lets it pass.
struct LoadingEnded : std::runtime_error {
  using std::runtime_error::runtime_error;
};
