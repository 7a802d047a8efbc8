#include "platform/system/text/text.h"

#include <algorithm>
#include <iterator>

#include "platform/system/text/unicode_tables.h"

namespace {

// Code page 1252 differs from Latin-1 in these 32 bytes only.
constexpr uint16_t kAnsi80[32] = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                  0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                  0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                  0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

bool IsHighSurrogate(wchar_t unit) { return unit >= 0xD800 && unit < 0xDC00; }
bool IsLowSurrogate(wchar_t unit) { return unit >= 0xDC00 && unit < 0xE000; }

// Returns the place behind the one to four bytes written.
char* WriteUtf8(char* out, uint32_t c) {
  if (c < 0x80) {
    *out++ = static_cast<char>(c);
    return out;
  }
  const int more = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
  constexpr uint8_t kLeads[] = {0, 0xC0, 0xE0, 0xF0};
  *out++ = static_cast<char>(kLeads[more] | (c >> (6 * more)));
  for (int left = more - 1; left >= 0; --left) {
    *out++ = static_cast<char>(0x80 | ((c >> (6 * left)) & 0x3F));
  }
  return out;
}

// How many continuation bytes a lead byte asks for; -1 when it is no lead.
int ContinuationBytes(uint8_t lead) {
  if (lead < 0x80) return 0;
  if (lead < 0xC0) return -1;
  if (lead < 0xE0) return 1;
  if (lead < 0xF0) return 2;
  return lead < 0xF8 ? 3 : -1;
}

// The row or range that holds the unit, or null.
template <typename Row, size_t kCount>
const Row* FindRow(const Row (&rows)[kCount], uint16_t unit) {
  const Row* row = std::lower_bound(std::begin(rows), std::end(rows), unit,
                                    [](const Row& r, uint16_t u) { return r.last < u; });
  return row != std::end(rows) && row->first <= unit ? row : nullptr;
}

template <size_t kCount>
uint16_t Partner(const CaseRow (&rows)[kCount], uint16_t unit) {
  const CaseRow* row = FindRow(rows, unit);
  const bool paired = row && (unit - row->first) % row->step == 0;
  return paired ? static_cast<uint16_t>(unit + row->delta) : unit;
}

template <typename Ch, typename Fold>
int CompareFolded(const Ch* a, const Ch* b, size_t n, Fold fold) {
  for (; n > 0; --n, ++a, ++b) {
    if (*a != *b) {
      const int x = fold(*a);
      const int y = fold(*b);
      if (x != y) return x < y ? -1 : 1;
    }
    if (!*a) return 0;
  }
  return 0;
}

}  // namespace

std::wstring Utf8ToWide(std::string_view text) {
  std::wstring out(text.size(), L'\0');  // never more units than bytes
  wchar_t* at = out.data();
  for (size_t i = 0; i < text.size();) {
    const auto lead = static_cast<uint8_t>(text[i++]);
    if (lead < 0x80) {
      *at++ = lead;
      continue;
    }
    const int more = ContinuationBytes(lead);
    uint32_t c = more > 0 ? lead & (0x3F >> more) : 0;
    int seen = 0;
    while (seen < more && i < text.size() && (text[i] & 0xC0) == 0x80) {
      c = (c << 6) | (text[i++] & 0x3F);
      ++seen;
    }
    // A stray continuation, an impossible lead or a sequence that breaks off says nothing; reading
    // goes on at the byte that broke it. Nor does a sequence longer than its character needs: it
    // would bring a point or slash past whoever looked for one in the bytes.
    constexpr uint32_t kSmallest[] = {0, 0x80, 0x800, 0x10000};
    if (seen != more || c < kSmallest[more] || c > 0x10FFFF) continue;
    if (c >= 0x10000) {
      *at++ = static_cast<wchar_t>(0xD800 + (((c - 0x10000) >> 10) & 0x3FF));
      c = 0xDC00 + ((c - 0x10000) & 0x3FF);
    }
    *at++ = static_cast<wchar_t>(c);
  }
  out.resize(static_cast<size_t>(at - out.data()));
  return out;
}

std::string WideToUtf8(std::wstring_view text) {
  std::string out(text.size() * 3, '\0');  // a pair takes four bytes
  char* at = out.data();
  for (size_t i = 0; i < text.size(); ++i) {
    const auto unit = static_cast<uint16_t>(text[i]);
    if (IsHighSurrogate(unit) && i + 1 < text.size() && IsLowSurrogate(text[i + 1])) {
      at = WriteUtf8(at, 0x10000 + ((unit - 0xD800u) << 10) + (text[++i] - 0xDC00u));
    } else if (!IsHighSurrogate(unit) && !IsLowSurrogate(unit)) {
      at = WriteUtf8(at, unit);
    }
  }
  out.resize(static_cast<size_t>(at - out.data()));
  return out;
}

bool HasUtf8Form(std::wstring_view text) {
  for (size_t i = 0; i < text.size(); ++i) {
    if (IsLowSurrogate(text[i])) return false;
    if (IsHighSurrogate(text[i]) && (++i == text.size() || !IsLowSurrogate(text[i]))) return false;
  }
  return true;
}

std::wstring AnsiToWide(std::string_view text) {
  std::wstring out;
  out.reserve(text.size());
  for (const char ch : text) {
    const auto byte = static_cast<uint8_t>(ch);
    out += static_cast<wchar_t>(byte >= 0x80 && byte < 0xA0 ? kAnsi80[byte - 0x80] : byte);
  }
  return out;
}

std::string WideToAnsi(std::wstring_view text) {
  std::string out;
  out.reserve(text.size());
  for (const wchar_t unit : text) {
    const auto* special = std::find(std::begin(kAnsi80), std::end(kAnsi80), unit);
    if (special != std::end(kAnsi80)) {
      out += static_cast<char>(0x80 + (special - kAnsi80));
    } else {
      out += unit < 0x80 || (unit >= 0xA0 && unit < 0x100) ? static_cast<char>(unit) : '?';
    }
  }
  return out;
}

bool IsSpaceUnit(int unit) {
  const auto u = static_cast<uint16_t>(unit);
  if (u < 0x80) return (u >= 0x09 && u <= 0x0D) || u == 0x20;
  return u == 0x85 || u == 0xA0 || u == 0x1680 || (u >= 0x2000 && u <= 0x200A) || u == 0x2028 ||
         u == 0x2029 || u == 0x202F || u == 0x205F || u == 0x3000;
}

bool IsLetterUnit(int unit) {
  const auto u = static_cast<uint16_t>(unit);
  if (u < 0x80) return (u >= 'A' && u <= 'Z') || (u >= 'a' && u <= 'z');
  return FindRow(kLetters, u) != nullptr;
}

uint16_t ToUpperUnit(int unit) {
  const auto u = static_cast<uint16_t>(unit);
  if (u < 0x80) return static_cast<uint16_t>(u >= 'a' && u <= 'z' ? u - 32 : u);
  return Partner(kToUpper, u);
}

uint16_t ToLowerUnit(int unit) {
  const auto u = static_cast<uint16_t>(unit);
  if (u < 0x80) return static_cast<uint16_t>(u >= 'A' && u <= 'Z' ? u + 32 : u);
  return Partner(kToLower, u);
}

int CompareNoCase(const wchar_t* a, const wchar_t* b, size_t n) {
  return CompareFolded(a, b, n, &ToLowerUnit);
}

int CompareNoCase(const char* a, const char* b, size_t n) {
  return CompareFolded(a, b, n, [](char ch) -> int {
    const auto byte = static_cast<uint8_t>(ch);
    return byte >= 'A' && byte <= 'Z' ? byte + 32 : byte;
  });
}
