#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <mutex>
#include <string>

// Slows down who tries passwords: the wrong logins of one address are refused one after the other.
// Those with the same name are answered in the order in which they came, right or wrong: who had no
// answer at once would know that his was wrong. Other users at that address, such as that of a
// proxy, wait for nothing. Any thread may ask.
class WrongLogins {
 public:
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::milliseconds kRefusal{200};
  // No refusal waits longer once it has its turn, however many names are tried.
  static constexpr std::chrono::seconds kLongestWait{20};
  // So many wrong logins of one address wait at most: each takes something that others there need.
  static constexpr int kMostWaiting = 64;

  struct Turn {
    bool has_come;         // else the login is to ask again at `at`
    Clock::time_point at;  // when it may be answered
  };
  // A login that is to be answered. It has its place in the order from its first Ask on, until it
  // is destroyed. When too many wrong ones of its address are alive, the oldest is told to
  // `give_up` by the thread of the newest; it must not touch any login then.
  class Login {
   public:
    Login(
        WrongLogins& all, uint32_t address, std::wstring name, bool is_right,
        std::function<void()> give_up = [] {});
    ~Login();
    Login(const Login&) = delete;
    Login& operator=(const Login&) = delete;
    Turn Ask(Clock::time_point now);

   private:
    Turn Wait(Clock::time_point until);

    WrongLogins& all_;
    const uint32_t address_;
    const std::wstring name_;
    const bool is_right_;
    const std::function<void()> give_up_;
    bool waits_ = false;
  };

 private:
  struct Address {
    Clock::time_point last;                           // when its last wrong login is refused
    std::map<std::wstring, Clock::time_point> names;  // the same of each name
  };

  std::mutex mutex_;                 // guards all below
  std::list<const Login*> waiting_;  // behind another of their name
  std::list<const Login*> wrong_;    // but those that were to give up
  std::map<uint32_t, Address> addresses_;
};
