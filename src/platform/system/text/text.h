#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

// Text as the engine is designed for: one UTF-16 code unit a wchar_t, on every machine and whatever
// its locale. The C library's wide functions take a wchar_t for a whole character: use these.

// Conversions

// Damaged sequences and lone surrogates are left out.
std::wstring Utf8ToWide(std::string_view text);
std::string WideToUtf8(std::wstring_view text);
// False when a surrogate stands alone: such a text has no UTF-8 form.
bool HasUtf8Form(std::wstring_view text);

// Code page 1252. Bytes and units without a partner become the control character of the same
// number and '?'.
std::wstring AnsiToWide(std::string_view text);
std::string WideToAnsi(std::wstring_view text);

// Characters

// Classes and cases of single units, the same in every locale. A result is a 16-bit unit: a byte
// widened by its sign stays the unit it was (0xFFE9).
bool IsSpaceUnit(int unit);
bool IsLetterUnit(int unit);
inline bool IsDigitUnit(int unit) { return unit >= '0' && unit <= '9'; }
uint16_t ToUpperUnit(int unit);
uint16_t ToLowerUnit(int unit);

// -1, 0 or 1, unit by unit without regard to case; of at most n units when n is given. Narrow text
// folds only ASCII.
int CompareNoCase(const wchar_t* a, const wchar_t* b, size_t n = SIZE_MAX);
int CompareNoCase(const char* a, const char* b, size_t n = SIZE_MAX);

// Reading numbers

// The number at the beginning of the text, after blanks; 0 when there is none. "2.7.2a" is 2.7.
// Neither hexadecimal nor "inf" and "nan" are numbers. `end`, when given, receives the place behind
// the number (the text itself when there is none). The decimal sign is the point, unless a
// UserDecimalSign says otherwise.
double ReadDouble(const wchar_t* text, const wchar_t** end = nullptr);
double ReadDouble(const char* text, const char** end = nullptr);
// Whole decimal numbers. What is too large wraps, so that an id or a colour written without a sign
// comes back as the same 32 bits.
int32_t ReadInt(const wchar_t* text, const wchar_t** end = nullptr);
int32_t ReadInt(const char* text, const char** end = nullptr);
int64_t ReadInt64(const wchar_t* text, const wchar_t** end = nullptr);
int64_t ReadInt64(const char* text, const char** end = nullptr);

// While it lives, ReadDouble takes this decimal sign on this thread; other threads keep theirs.
// Formatting always writes a point.
class UserDecimalSign {
 public:
  explicit UserDecimalSign(wchar_t sign);
  ~UserDecimalSign();
  UserDecimalSign(const UserDecimalSign&) = delete;
  UserDecimalSign& operator=(const UserDecimalSign&) = delete;

 private:
  wchar_t previous_;
};

// Formatting

// One value of a format, with its type. Text is of the format's own width: wide in wide formats.
template <typename Ch>
class FormatValue {
 public:
  enum Kind : uint8_t { kNone, kInteger, kReal, kText };

  FormatValue() = default;
  template <typename T>
  requires(std::integral<T> || (std::is_enum_v<T> && std::convertible_to<T, int>))
      FormatValue(T value)
      : kind_(kInteger), wide_(sizeof(T) > 4), integer_(static_cast<int64_t>(value)) {}
  template <std::floating_point T>
  FormatValue(T value) : kind_(kReal), real_(static_cast<double>(value)) {}
  FormatValue(const Ch* text)
      : kind_(kText), text_(text ? std::basic_string_view<Ch>(text) : Null()) {}
  FormatValue(const std::basic_string<Ch>& text) : kind_(kText), text_(text) {}
  FormatValue(std::basic_string_view<Ch> text) : kind_(kText), text_(text) {}

  Kind GetKind() const { return kind_; }
  // As "%d" and as "%u" see it: values of up to 32 bits wrap at 32 bits.
  int64_t Signed() const { return wide_ ? integer_ : static_cast<int32_t>(integer_); }
  uint64_t Unsigned() const {
    return wide_ ? static_cast<uint64_t>(integer_) : static_cast<uint32_t>(integer_);
  }
  double Real() const { return real_; }
  std::basic_string_view<Ch> Text() const { return text_; }

 private:
  static std::basic_string_view<Ch> Null() {
    static constexpr Ch kNull[] = {'(', 'n', 'u', 'l', 'l', ')'};
    return {kNull, 6};
  }

  Kind kind_ = kNone;
  bool wide_ = false;
  int64_t integer_ = 0;
  double real_ = 0;
  std::basic_string_view<Ch> text_;
};

void AppendFormatted(std::wstring& out, const wchar_t* format, const FormatValue<wchar_t>* values,
                     size_t count);
void AppendFormatted(std::string& out, const char* format, const FormatValue<char>* values,
                     size_t count);
int CopyFormatted(wchar_t* buffer, size_t units, const wchar_t* format,
                  const FormatValue<wchar_t>* values, size_t count);
int CopyFormatted(char* buffer, size_t units, const char* format, const FormatValue<char>* values,
                  size_t count);

// Formats know %s %c %d %u %x %X %f and %%, with zero fill, width, precision and an l that changes
// nothing. A specifier takes the next value; when that is missing or of another kind, the specifier
// stands as it is written, so a slip in a translated text shows and does no harm.
template <typename... Values>
void AppendFormat(std::wstring& out, const wchar_t* format, const Values&... values) {
  const FormatValue<wchar_t> list[] = {FormatValue<wchar_t>(values)..., {}};
  AppendFormatted(out, format, list, sizeof...(values));
}
template <typename... Values>
void AppendFormat(std::string& out, const char* format, const Values&... values) {
  const FormatValue<char> list[] = {FormatValue<char>(values)..., {}};
  AppendFormatted(out, format, list, sizeof...(values));
}

template <typename... Values>
std::wstring Format(const wchar_t* format, const Values&... values) {
  std::wstring out;
  AppendFormat(out, format, values...);
  return out;
}
template <typename... Values>
std::string Format(const char* format, const Values&... values) {
  std::string out;
  AppendFormat(out, format, values...);
  return out;
}

// Into room for `units` units: cut at its end and always terminated. Returns the length written.
template <typename... Values>
int FormatInto(wchar_t* buffer, size_t units, const wchar_t* format, const Values&... values) {
  const FormatValue<wchar_t> list[] = {FormatValue<wchar_t>(values)..., {}};
  return CopyFormatted(buffer, units, format, list, sizeof...(values));
}
template <typename... Values>
int FormatInto(char* buffer, size_t units, const char* format, const Values&... values) {
  const FormatValue<char> list[] = {FormatValue<char>(values)..., {}};
  return CopyFormatted(buffer, units, format, list, sizeof...(values));
}
