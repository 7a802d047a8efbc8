#include "tools/string.h"

namespace {

int Sign(int difference) { return (difference > 0) - (difference < 0); }

// Walks both texts in step; the first unit that differs, or the end of one, decides.
template <typename Unit, typename Ch>
int CompareUnits(const Ch* a, const Ch* b, int n) {
  for (; n != 0; ++a, ++b, --n) {
    const int left = static_cast<Unit>(*a);
    const int right = static_cast<Unit>(*b);
    if (left != right) return Sign(left - right);
    if (left == 0) break;
  }
  return 0;
}

constexpr int kWhole = -1;

}  // namespace

int QDWideChar::Length(const wchar_t* text) {
  return static_cast<int>(std::char_traits<wchar_t>::length(text));
}
int QDWideChar::Compare(const wchar_t* a, const wchar_t* b) { return Compare(a, b, kWhole); }
int QDWideChar::Compare(const wchar_t* a, const wchar_t* b, int n) {
  return CompareUnits<uint16_t>(a, b, n);
}

int QDChar::Length(const char* text) {
  return static_cast<int>(std::char_traits<char>::length(text));
}
int QDChar::Compare(const char* a, const char* b) { return Compare(a, b, kWhole); }
int QDChar::Compare(const char* a, const char* b, int n) { return CompareUnits<uint8_t>(a, b, n); }
