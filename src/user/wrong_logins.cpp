#include "user/wrong_logins.h"

#include <algorithm>

WrongLogins::Turn WrongLogins::Take(uint32_t address, const std::wstring& name, bool is_right,
                                    Clock::time_point now) {
  const std::lock_guard lock(mutex_);
  std::erase_if(addresses_, [now](const auto& entry) { return entry.second.last <= now; });
  const auto known = addresses_.find(address);
  if (known == addresses_.end() && is_right) return {true, now};

  Address& there = known == addresses_.end() ? addresses_[address] : known->second;
  std::erase_if(there.names, [now](const auto& entry) { return entry.second <= now; });
  if (const auto before = there.names.find(name); before != there.names.end()) {
    return {false, before->second};
  }
  if (is_right) return {true, now};
  there.last = std::min(std::max(there.last, now) + kRefusal, now + kLongestWait);
  there.names[name] = there.last;
  return {true, there.last};
}
