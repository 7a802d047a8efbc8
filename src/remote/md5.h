#pragma once

#include <cstdint>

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
