#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>

// The logins with which something was changed, for as long as their nonces are good: who overhears
// one cannot send it again. Any thread may ask.
class SpentLogins {
 public:
  // Rather than remember more than `capacity`, it lets the oldest nonces expire early.
  explicit SpentLogins(size_t capacity) : capacity_(capacity) {}

  // Whether no other request than this one has used the login. `proof` is its Digest response,
  // which stands for nonce, count and client nonce; `nonce_time` is when its nonce was made, and
  // those before `oldest_time` are refused anyway.
  bool Spend(std::string_view proof, uint64_t request, int32_t nonce_time, int32_t oldest_time);

 private:
  using Requests = std::unordered_map<std::string, uint64_t>;  // by proof

  const size_t capacity_;
  std::mutex mutex_;  // guards all below
  // By the time of the nonce. None are left of one that has expired early.
  std::map<int32_t, Requests> spent_;
  size_t count_ = 0;
};
