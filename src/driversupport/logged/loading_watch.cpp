#include "driversupport/logged/loading_watch.h"

namespace {

thread_local LoadingWatch* current_watch = nullptr;

}  // namespace

LoadingWatch::LoadingWatch(std::function<bool()> is_wanted)
    : is_wanted_(std::move(is_wanted)), outer_(current_watch) {
  current_watch = this;
}

LoadingWatch::~LoadingWatch() { current_watch = outer_; }

bool LoadingWatch::IsWanted() { return !current_watch || current_watch->is_wanted_(); }
