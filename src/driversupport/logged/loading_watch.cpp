#include "driversupport/logged/loading_watch.h"

namespace {

thread_local LoadingWatch* current_watch = nullptr;

}  // namespace

LoadingWatch::LoadingWatch(std::function<bool()> is_wanted,
                           std::function<void(int64_t values)> take_room)
    : is_wanted_(std::move(is_wanted)), take_room_(std::move(take_room)), outer_(current_watch) {
  current_watch = this;
}

LoadingWatch::~LoadingWatch() { current_watch = outer_; }

bool LoadingWatch::IsWanted() { return !current_watch || current_watch->is_wanted_(); }

void LoadingWatch::Share::Hold(int64_t values) {
  constexpr int64_t kSmall = 100'000;
  if (values < kSmall) values = 0;
  if (values == values_) return;
  if (current_watch && current_watch->take_room_) current_watch->take_room_(values - values_);
  values_ = values;
}
