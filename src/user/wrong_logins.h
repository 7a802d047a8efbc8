#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>

// Slows down who tries passwords: the wrong logins of one address are refused one after the other.
// Until one is refused, no other login with its name is answered there, right or wrong: who had no
// answer at once would know that his was wrong. Other users at that address, such as that of a
// proxy, wait for nothing. Any thread may ask.
class WrongLogins {
 public:
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::milliseconds kRefusal{200};
  // No refusal waits longer, however many there are. Who knows the password competes for a turn
  // with those who go on guessing it at his address.
  static constexpr std::chrono::seconds kLongestWait{20};

  struct Turn {
    bool has_come;         // else the login is to ask again at `at`
    Clock::time_point at;  // when it may be answered
  };
  Turn Take(uint32_t address, const std::wstring& name, bool is_right, Clock::time_point now);

 private:
  struct Address {
    Clock::time_point last;                           // when its last wrong login is refused
    std::map<std::wstring, Clock::time_point> names;  // the same of each name
  };

  std::mutex mutex_;  // guards all below
  std::map<uint32_t, Address> addresses_;
};
