#include "tools/base64.h"

#include <array>
#include <cstdint>
#include <cstring>

namespace {

constexpr char kAlphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr uint8_t kInvalid = 0xFF;
constexpr std::array<uint8_t, 256> kValues = [] {
  std::array<uint8_t, 256> values{};
  values.fill(kInvalid);
  for (uint8_t i = 0; i < 64; ++i) values[static_cast<uint8_t>(kAlphabet[i])] = i;
  return values;
}();

// The next group of up to four characters, the first of them highest in 24 bits.
struct Group {
  uint32_t bits = 0;
  int characters = 0;
  bool valid = true;
};

template <typename Ch>
Group ReadGroup(const Ch*& text) {
  Group group;
  for (; group.characters < 4 && *text && *text != '='; ++text, ++group.characters) {
    const uint8_t value = kValues[static_cast<uint8_t>(*text)];
    if (value == kInvalid) {
      group.valid = false;
      break;
    }
    group.bits = (group.bits << 6) | value;
  }
  group.bits <<= 6 * (4 - group.characters);
  return group;
}

void WriteBytes(char* out, uint32_t bits, int count) {
  for (int i = 0; i < count; ++i) out[i] = static_cast<char>(bits >> (16 - 8 * i));
}

template <typename Ch>
void Encode(QDBasicString<Ch>& out, const void* data, int n) {
  const auto* bytes = static_cast<const uint8_t*>(data);
  Ch* text = out.GetBuffer((n + 2) / 3 * 4);
  for (int i = 0; i < n; i += 3, text += 4) {
    const int left = n - i;
    const uint32_t bits = static_cast<uint32_t>(bytes[i] << 16) |
                          static_cast<uint32_t>(left > 1 ? bytes[i + 1] << 8 : 0) |
                          (left > 2 ? bytes[i + 2] : 0u);
    for (int c = 0; c < 4; ++c) {
      text[c] = static_cast<Ch>(c <= left ? kAlphabet[(bits >> (18 - 6 * c)) & 0x3F] : '=');
    }
  }
}

template <typename Ch>
int DecodedSize(const Ch* text, int length) {
  if (length < 0) length = static_cast<int>(std::char_traits<Ch>::length(text));
  while (length > 1 && text[length - 1] == '=') --length;
  return static_cast<int>(length * int64_t{3} / 4);
}

template <typename Ch>
bool Decode(void* out, const Ch* text) {
  for (char* at = static_cast<char*>(out);;) {
    const Group group = ReadGroup(text);
    const int bytes = group.characters * 3 / 4;
    WriteBytes(at, group.bits, bytes);
    at += bytes;
    if (group.characters < 4) return group.valid;
  }
}

template <typename Ch>
bool DecodeString(char* out, const Ch* text, int room) {
  bool good = true;
  while (*text && *text != '=') {
    good = room >= 4;
    if (!good) break;
    const Group group = ReadGroup(text);
    good = group.valid;
    if (!good) break;
    WriteBytes(out, group.bits, 3);
    out += 3;
    room -= 3;
  }
  if (room > 0) *out = 0;
  return good;
}

}  // namespace

void EncodeBase64(QDString& out, const void* data, int n) { Encode(out, data, n); }
void EncodeBase64(QDWString& out, const void* data, int n) { Encode(out, data, n); }
int DecodedBase64Size(const char* text, int length) { return DecodedSize(text, length); }
int DecodedBase64Size(const wchar_t* text, int length) { return DecodedSize(text, length); }
bool DecodeBase64(void* out, const char* text) { return Decode(out, text); }
bool DecodeBase64(void* out, const wchar_t* text) { return Decode(out, text); }
bool DecodeBase64String(char* out, const char* text, int room) {
  return DecodeString(out, text, room);
}
bool DecodeBase64String(char* out, const wchar_t* text, int room) {
  return DecodeString(out, text, room);
}
