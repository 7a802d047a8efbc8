#include "user/spent_logins.h"

bool SpentLogins::Spend(std::string_view proof, uint64_t request, int32_t nonce_time,
                        int32_t oldest_time) {
  const std::lock_guard lock(mutex_);
  while (!spent_.empty() && spent_.begin()->first < oldest_time) {
    count_ -= spent_.begin()->second.size();
    spent_.erase(spent_.begin());
  }
  const auto [nonce, is_new_nonce] = spent_.try_emplace(nonce_time);
  if (!is_new_nonce && nonce->second.empty()) return false;
  const auto [login, is_new] = nonce->second.try_emplace(std::string(proof), request);
  if (!is_new) return login->second == request;

  ++count_;
  for (auto oldest = spent_.begin(); count_ > capacity_; ++oldest) {
    count_ -= oldest->second.size();
    oldest->second = Requests();
  }
  return true;
}
