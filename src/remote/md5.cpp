#include "remote/md5.h"

#include <bit>
#include <cstring>

#include "tools/format.h"

namespace {

constexpr int kRotations[4][4] = {
    {7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

// The whole part of 2^32 * |sin(i + 1)|.
constexpr uint32_t kSines[64] = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};

uint32_t Mix(int round, uint32_t b, uint32_t c, uint32_t d) {
  switch (round) {
    case 0:
      return (b & c) | (~b & d);
    case 1:
      return (b & d) | (c & ~d);
    case 2:
      return b ^ c ^ d;
    default:
      return c ^ (b | ~d);
  }
}

// Which of the 16 words step i takes.
int WordOf(int i) {
  constexpr int kFactor[] = {1, 5, 3, 7};
  constexpr int kOffset[] = {0, 1, 5, 0};
  return (kFactor[i / 16] * i + kOffset[i / 16]) % 16;
}

void Transform(uint32_t state[4], const unsigned char block[64]) {
  uint32_t words[16];
  std::memcpy(words, block, sizeof words);
  uint32_t a = state[0], b = state[1], c = state[2], d = state[3];
  for (int i = 0; i < 64; ++i) {
    const uint32_t sum = a + Mix(i / 16, b, c, d) + words[WordOf(i)] + kSines[i];
    a = d;
    d = c;
    c = b;
    b += std::rotl(sum, kRotations[i / 16][i % 4]);
  }
  state[0] += a;
  state[1] += b;
  state[2] += c;
  state[3] += d;
}

}  // namespace

// Words are stored low byte first, as on the machines we run on.
static_assert(std::endian::native == std::endian::little);

void MD5Init(MD5_CTX* context) {
  *context = {{0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476}, {0, 0}, {}};
}

void MD5Update(MD5_CTX* context, const void* data, unsigned length) {
  const auto* bytes = static_cast<const unsigned char*>(data);
  unsigned held = context->count[0] / 8 % 64;
  const uint64_t bits =
      (uint64_t{context->count[1]} << 32 | context->count[0]) + uint64_t{length} * 8;
  context->count[0] = static_cast<uint32_t>(bits);
  context->count[1] = static_cast<uint32_t>(bits >> 32);
  while (length > 0) {
    const unsigned taken = length < 64 - held ? length : 64 - held;
    std::memcpy(context->buffer + held, bytes, taken);
    bytes += taken;
    length -= taken;
    held += taken;
    if (held == 64) {
      Transform(context->state, context->buffer);
      held = 0;
    }
  }
}

void MD5Final(unsigned char digest[16], MD5_CTX* context) {
  static constexpr unsigned char kPadding[64] = {0x80};
  const uint32_t bits[2] = {context->count[0], context->count[1]};
  const unsigned held = bits[0] / 8 % 64;
  MD5Update(context, kPadding, held < 56 ? 56 - held : 120 - held);
  MD5Update(context, bits, sizeof bits);
  std::memcpy(digest, context->state, 16);
  explicit_bzero(context, sizeof *context);
}

static std::string Md5(std::string_view bytes) {
  MD5_CTX context;
  unsigned char digest[16];
  MD5Init(&context);
  MD5Update(&context, bytes.data(), static_cast<unsigned>(bytes.size()));
  MD5Final(digest, &context);
  return {std::begin(digest), std::end(digest)};
}

std::string HmacMd5(std::string_view key, std::string_view text) {
  constexpr size_t kBlock = 64;
  const auto padded_key = [&](char pad) {
    std::string padded = key.size() > kBlock ? Md5(key) : std::string(key);
    padded.resize(kBlock);
    for (char& byte : padded) byte ^= pad;
    return padded;
  };
  std::string digits;
  for (const unsigned char byte : Md5(padded_key(0x5C) + Md5(padded_key(0x36).append(text)))) {
    AppendFormat(digits, "%02x", byte);
  }
  return digits;
}
