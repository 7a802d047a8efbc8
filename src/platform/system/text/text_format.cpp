#include <algorithm>
#include <charconv>

#include "platform/system/text/text.h"

namespace {

// Wider fields and longer fractions than any text asks for: a slip in a translated format must not
// take the memory.
constexpr int kMostUnits = 512;

// "%08.3lf", taken apart.
struct Specifier {
  bool zeros = false;
  int width = 0;
  int precision = -1;
  int conversion = 0;
};

template <typename Ch>
int ReadCount(const Ch*& at) {
  int value = 0;
  for (; IsDigitUnit(*at); ++at) value = std::min(value * 10 + (*at - '0'), kMostUnits);
  return value;
}

// Begins behind the '%' and returns the place behind the conversion, or null at the text's end.
template <typename Ch>
const Ch* Parse(const Ch* at, Specifier& specifier) {
  while (*at == '0') {
    specifier.zeros = true;
    ++at;
  }
  specifier.width = ReadCount(at);
  if (*at == '.') specifier.precision = ReadCount(++at);
  while (*at == 'l') ++at;
  specifier.conversion = static_cast<int>(*at);
  return *at ? at + 1 : nullptr;
}

template <typename Ch>
class Formatter {
 public:
  explicit Formatter(std::basic_string<Ch>& out) : out_(out) {}

  // False when the value is not of the kind that the conversion takes; nothing is written then.
  bool Write(const Specifier& specifier, const FormatValue<Ch>& value) {
    using Value = FormatValue<Ch>;
    switch (specifier.conversion) {
      case 's':
        if (value.GetKind() != Value::kText) return false;
        Pad(specifier, value.Text().substr(0, static_cast<size_t>(specifier.precision)));
        return true;
      case 'c': {
        if (value.GetKind() != Value::kInteger) return false;
        const Ch unit = static_cast<Ch>(value.Unsigned() & (sizeof(Ch) == 1 ? 0xFF : 0xFFFF));
        Pad(specifier, {&unit, 1});
        return true;
      }
      case 'd':
        if (value.GetKind() != Value::kInteger) return false;
        Whole(specifier, value.Signed() < 0,
              value.Signed() < 0 ? 0 - static_cast<uint64_t>(value.Signed())
                                 : static_cast<uint64_t>(value.Signed()),
              10);
        return true;
      case 'u':
      case 'x':
      case 'X':
        if (value.GetKind() != Value::kInteger) return false;
        Whole(specifier, false, value.Unsigned(), specifier.conversion == 'u' ? 10 : 16);
        return true;
      case 'f':
        if (value.GetKind() != Value::kReal) return false;
        Real(specifier, value.Real());
        return true;
    }
    return false;
  }

 private:
  void Pad(const Specifier& specifier, std::basic_string_view<Ch> text) {
    Fill(specifier, text.size(), specifier.zeros ? '0' : ' ');
    out_.append(text);
  }
  void Fill(const Specifier& specifier, size_t length, char filler) {
    const auto width = static_cast<size_t>(specifier.width);
    if (length < width) out_.append(width - length, static_cast<Ch>(filler));
  }

  void Whole(const Specifier& specifier, bool negative, uint64_t value, int base) {
    char digits[24];
    char* end = std::to_chars(digits, digits + sizeof digits, value, base).ptr;
    if (specifier.conversion == 'X') {
      std::transform(digits, end, digits, [](char c) { return c >= 'a' ? c - 32 : c; });
    }
    std::string text(digits, end);
    const auto least = static_cast<size_t>(std::max(specifier.precision, 0));
    if (text.size() < least) text.insert(0, least - text.size(), '0');
    Number(specifier, negative, text);
  }

  void Real(const Specifier& specifier, double value) {
    // The longest double has 309 digits before the point.
    char digits[320 + kMostUnits];
    const int decimals = specifier.precision < 0 ? 6 : specifier.precision;
    const char* end =
        std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, decimals)
            .ptr;
    const bool negative = digits[0] == '-';
    Number(specifier, negative, {digits + negative, end});
  }

  // The sign stands before filling zeros and behind filling blanks.
  void Number(const Specifier& specifier, bool negative, std::string_view digits) {
    const size_t length = digits.size() + negative;
    if (!specifier.zeros) Fill(specifier, length, ' ');
    if (negative) out_ += static_cast<Ch>('-');
    if (specifier.zeros) Fill(specifier, length, '0');
    out_.append(digits.begin(), digits.end());
  }

  std::basic_string<Ch>& out_;
};

template <typename Ch>
void AppendAll(std::basic_string<Ch>& out, const Ch* format, const FormatValue<Ch>* values,
               size_t count) {
  Formatter<Ch> formatter(out);
  size_t next = 0;
  const Ch* at = format;
  while (*at) {
    const Ch* plain = at;
    while (*at && *at != '%') ++at;
    out.append(plain, static_cast<size_t>(at - plain));
    if (!*at) return;
    Specifier specifier;
    const Ch* behind = Parse(at + 1, specifier);
    if (behind && specifier.conversion == '%') {
      out += static_cast<Ch>('%');
    } else if (behind && IsLetterUnit(specifier.conversion)) {
      if (next >= count || !formatter.Write(specifier, values[next])) out.append(at, behind);
      ++next;
    } else {
      // No specifier at all, as in "100 % sure".
      out += *at;
      behind = at + 1;
    }
    at = behind;
  }
}

template <typename Ch>
int CopyAll(Ch* buffer, size_t units, const Ch* format, const FormatValue<Ch>* values,
            size_t count) {
  if (units == 0) return 0;
  // Kept from call to call, so that formatting into a buffer allocates nothing.
  static thread_local std::basic_string<Ch> text;
  text.clear();
  AppendAll(text, format, values, count);
  const size_t length = text.copy(buffer, units - 1);
  buffer[length] = 0;
  return static_cast<int>(length);
}

}  // namespace

void AppendFormatted(std::wstring& out, const wchar_t* format, const FormatValue<wchar_t>* values,
                     size_t count) {
  AppendAll(out, format, values, count);
}
void AppendFormatted(std::string& out, const char* format, const FormatValue<char>* values,
                     size_t count) {
  AppendAll(out, format, values, count);
}
int CopyFormatted(wchar_t* buffer, size_t units, const wchar_t* format,
                  const FormatValue<wchar_t>* values, size_t count) {
  return CopyAll(buffer, units, format, values, count);
}
int CopyFormatted(char* buffer, size_t units, const char* format, const FormatValue<char>* values,
                  size_t count) {
  return CopyAll(buffer, units, format, values, count);
}
