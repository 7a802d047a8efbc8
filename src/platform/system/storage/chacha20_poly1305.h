#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// Authenticated encryption after RFC 8439. A nonce must never be used twice with one key.
namespace chacha20_poly1305 {

using Key = std::array<uint8_t, 32>;
using Nonce = std::array<uint8_t, 12>;
constexpr size_t kTagSize = 16;

// The encrypted text and its tag. `associated` is protected against changes, but not contained.
std::string Seal(const Key& key, const Nonce& nonce, std::string_view associated,
                 std::string_view plain);
// False, and `plain` unchanged, when anything differs from what was sealed.
bool Open(const Key& key, const Nonce& nonce, std::string_view associated, std::string_view sealed,
          std::string& plain);

}  // namespace chacha20_poly1305
