#include "user/wrong_logins.h"

#include <algorithm>

WrongLogins::Login::Login(WrongLogins& all, uint32_t address, std::wstring name, bool is_right,
                          std::function<void()> give_up)
    : all_(all),
      address_(address),
      name_(std::move(name)),
      is_right_(is_right),
      give_up_(std::move(give_up)) {
  if (is_right_) return;
  const std::lock_guard lock(all_.mutex_);
  auto& wrong = all_.wrong_;
  wrong.push_back(this);
  const auto is_here = [this](const Login* other) { return other->address_ == address_; };
  if (std::ranges::count_if(wrong, is_here) <= kMostWaiting) return;
  const auto oldest = std::ranges::find_if(wrong, is_here);
  (*oldest)->give_up_();
  wrong.erase(oldest);
}

WrongLogins::Login::~Login() {
  if (is_right_ && !waits_) return;
  const std::lock_guard lock(all_.mutex_);
  all_.waiting_.remove(this);
  all_.wrong_.remove(this);
}

WrongLogins::Turn WrongLogins::Login::Wait(Clock::time_point until) {
  if (!std::exchange(waits_, true)) all_.waiting_.push_back(this);
  return {false, until};
}

WrongLogins::Turn WrongLogins::Login::Ask(Clock::time_point now) {
  constexpr std::chrono::milliseconds kSoon(10);
  const std::lock_guard lock(all_.mutex_);
  auto& addresses = all_.addresses_;
  std::erase_if(addresses, [now](const auto& entry) { return entry.second.last <= now; });
  if (const auto known = addresses.find(address_); known != addresses.end()) {
    auto& names = known->second.names;
    std::erase_if(names, [now](const auto& entry) { return entry.second <= now; });
    if (const auto before = names.find(name_); before != names.end()) return Wait(before->second);
  }
  const auto first = std::ranges::find_if(all_.waiting_, [this](const Login* other) {
    return other->address_ == address_ && other->name_ == name_;
  });
  // An earlier login of that name is about to ask.
  if (first != all_.waiting_.end() && *first != this) return Wait(now + kSoon);
  if (std::exchange(waits_, false)) all_.waiting_.erase(first);
  if (is_right_) return {true, now};
  Address& there = addresses[address_];
  there.last = std::min(std::max(there.last, now) + kRefusal, now + kLongestWait);
  there.names[name_] = there.last;
  return {true, there.last};
}
