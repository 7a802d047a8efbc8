#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// MD5 of RFC 1321, as HTTP Digest and the mail login use it.
struct MD5_CTX {
  uint32_t state[4];
  uint32_t count[2];  // bits so far, the low word first
  unsigned char buffer[64];
};

void MD5Init(MD5_CTX* context);
void MD5Update(MD5_CTX* context, const void* data, unsigned length);
// Clears the context, which may have held a password.
void MD5Final(unsigned char digest[16], MD5_CTX* context);

// HMAC-MD5 of RFC 2104, in lower-case hexadecimal digits: only who knows the key can make it.
std::string HmacMd5(std::string_view key, std::string_view text);
