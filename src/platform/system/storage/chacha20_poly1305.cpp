#include "platform/system/storage/chacha20_poly1305.h"

#include <bit>
#include <cstring>

namespace chacha20_poly1305 {

namespace {

static_assert(std::endian::native == std::endian::little, "words are copied as they lie");

uint32_t Word(const uint8_t* bytes) {
  uint32_t word;
  memcpy(&word, bytes, 4);
  return word;
}

void QuarterRound(uint32_t& a, uint32_t& b, uint32_t& c, uint32_t& d) {
  a += b, d = std::rotl(d ^ a, 16);
  c += d, b = std::rotl(b ^ c, 12);
  a += b, d = std::rotl(d ^ a, 8);
  c += d, b = std::rotl(b ^ c, 7);
}

std::array<uint8_t, 64> Block(const Key& key, const Nonce& nonce, uint32_t counter) {
  std::array<uint32_t, 16> start = {0x61707865, 0x3320646e, 0x79622d32, 0x6b206574};
  for (int i = 0; i < 8; ++i) start[4 + i] = Word(&key[4 * i]);
  start[12] = counter;
  for (int i = 0; i < 3; ++i) start[13 + i] = Word(&nonce[4 * i]);

  std::array<uint32_t, 16> s = start;
  for (int round = 0; round < 10; ++round) {
    for (int i = 0; i < 4; ++i) QuarterRound(s[i], s[4 + i], s[8 + i], s[12 + i]);
    for (int i = 0; i < 4; ++i) {
      QuarterRound(s[i], s[4 + (i + 1) % 4], s[8 + (i + 2) % 4], s[12 + (i + 3) % 4]);
    }
  }
  for (int i = 0; i < 16; ++i) s[i] += start[i];
  std::array<uint8_t, 64> block;
  memcpy(block.data(), s.data(), block.size());
  return block;
}

// The same call encrypts and decrypts.
std::string Crypt(const Key& key, const Nonce& nonce, std::string_view text) {
  std::string result(text);
  for (size_t i = 0; i < result.size(); i += 64) {
    const std::array<uint8_t, 64> block = Block(key, nonce, static_cast<uint32_t>(1 + i / 64));
    for (size_t j = i; j < std::min(i + 64, result.size()); ++j) result[j] ^= block[j - i];
  }
  return result;
}

// Evaluates the message as a polynomial modulo 2^130 - 5, in five digits of 26 bits.
class Poly1305 {
 public:
  explicit Poly1305(const uint8_t* key)
      : r_{Word(key) & 0x3ffffff, Word(key + 3) >> 2 & 0x3ffff03, Word(key + 6) >> 4 & 0x3ffc0ff,
           Word(key + 9) >> 6 & 0x3f03fff, Word(key + 12) >> 8 & 0x00fffff} {
    memcpy(pad_, key + 16, sizeof(pad_));
  }

  // Each part is filled up with zeros to whole blocks.
  void Add(std::string_view part) {
    for (size_t i = 0; i < part.size(); i += 16) {
      uint8_t block[16] = {};
      memcpy(block, &part[i], std::min<size_t>(16, part.size() - i));
      AddBlock(block);
    }
  }

  std::array<uint8_t, kTagSize> Tag() {
    Carry();
    Carry();
    // The sum is below 2^130; subtract the modulus when that leaves something.
    uint32_t reduced[5];
    uint32_t carry = 5;
    for (int i = 0; i < 5; ++i) {
      reduced[i] = h_[i] + carry;
      carry = reduced[i] >> 26;
      reduced[i] &= 0x3ffffff;
    }
    const uint32_t take = 0 - carry;
    for (int i = 0; i < 5; ++i) h_[i] = (h_[i] & ~take) | (reduced[i] & take);

    const uint32_t words[4] = {h_[0] | h_[1] << 26, h_[1] >> 6 | h_[2] << 20,
                               h_[2] >> 12 | h_[3] << 14, h_[3] >> 18 | h_[4] << 8};
    std::array<uint8_t, kTagSize> tag;
    uint64_t sum = 0;
    for (int i = 0; i < 4; ++i) {
      sum = (sum >> 32) + words[i] + pad_[i];
      const auto word = static_cast<uint32_t>(sum);
      memcpy(&tag[4 * i], &word, 4);
    }
    return tag;
  }

 private:
  void AddBlock(const uint8_t* block) {
    h_[0] += Word(block) & 0x3ffffff;
    h_[1] += Word(block + 3) >> 2 & 0x3ffffff;
    h_[2] += Word(block + 6) >> 4 & 0x3ffffff;
    h_[3] += Word(block + 9) >> 6;
    h_[4] += Word(block + 12) >> 8 | 1 << 24;

    uint64_t product[5] = {};
    for (int i = 0; i < 5; ++i) {
      for (int j = 0; j < 5; ++j) {
        // A digit that passes 2^130 comes back at the bottom, five times.
        product[(i + j) % 5] += static_cast<uint64_t>(h_[i]) * r_[j] * (i + j >= 5 ? 5 : 1);
      }
    }
    uint64_t carry = 0;
    for (int i = 0; i < 5; ++i) {
      product[i] += carry;
      carry = product[i] >> 26;
      h_[i] = product[i] & 0x3ffffff;
    }
    carry = h_[0] + carry * 5;
    h_[0] = carry & 0x3ffffff;
    h_[1] += static_cast<uint32_t>(carry >> 26);
  }

  void Carry() {
    uint32_t carry = 0;
    for (uint32_t& digit : h_) {
      digit += carry;
      carry = digit >> 26;
      digit &= 0x3ffffff;
    }
    h_[0] += carry * 5;
  }

  const uint32_t r_[5];
  uint32_t pad_[4];
  uint32_t h_[5] = {};
};

std::array<uint8_t, kTagSize> Tag(const Key& key, const Nonce& nonce, std::string_view associated,
                                  std::string_view encrypted) {
  Poly1305 poly(Block(key, nonce, 0).data());
  poly.Add(associated);
  poly.Add(encrypted);
  const uint64_t lengths[2] = {associated.size(), encrypted.size()};
  poly.Add({reinterpret_cast<const char*>(lengths), sizeof(lengths)});
  return poly.Tag();
}

}  // namespace

std::string Seal(const Key& key, const Nonce& nonce, std::string_view associated,
                 std::string_view plain) {
  std::string sealed = Crypt(key, nonce, plain);
  const auto tag = Tag(key, nonce, associated, sealed);
  return sealed.append(reinterpret_cast<const char*>(tag.data()), tag.size());
}

bool Open(const Key& key, const Nonce& nonce, std::string_view associated, std::string_view sealed,
          std::string& plain) {
  if (sealed.size() < kTagSize) return false;
  const std::string_view encrypted = sealed.substr(0, sealed.size() - kTagSize);
  const auto tag = Tag(key, nonce, associated, encrypted);
  // In the same time wherever they differ, so that nobody finds a tag byte by byte.
  uint8_t difference = 0;
  for (size_t i = 0; i < kTagSize; ++i) {
    difference |= tag[i] ^ static_cast<uint8_t>(sealed[encrypted.size() + i]);
  }
  if (difference != 0) return false;
  plain = Crypt(key, nonce, encrypted);
  return true;
}

}  // namespace chacha20_poly1305
