#include "tools/numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "platform/system/text/text.h"
#include "tools/format.h"
#include "tools/texts/locale_information.h"

namespace {

constexpr int kSignificantDigits = 12;

template <typename Ch>
const QDLocaleInformation<QDBasicString<Ch>>& Locale() {
  if constexpr (sizeof(Ch) == 1) {
    return localeInformation;
  } else {
    return localeInformationWide;
  }
}

// Long tables round some hundred thousand values.
double PowerOfTen(int exponent) {
  constexpr double kUsual[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6};
  const auto place = static_cast<unsigned>(exponent);
  return place < std::size(kUsual) ? kUsual[place] : std::pow(10.0, exponent);
}

// The scale at which a count of decimals rounds whole numbers.
double Scale(double x, int decimals) {
  const double power = PowerOfTen(std::abs(decimals));
  return decimals < 0 ? x / power : x * power;
}

// |x| rounded to so many decimals, an exact half toward zero.
double RoundMagnitude(double x, int decimals) {
  const double power = std::pow(10.0, decimals);
  const double scaled = std::fabs(x) * power;
  const double whole = std::floor(scaled);
  return (scaled - whole > 0.5 ? whole + 1 : whole) / power;
}

// A magnitude as 0.d1d2d3... times ten to the point.
struct Digits {
  char text[kSignificantDigits];
  int point = 0;
};

Digits Split(double magnitude) {
  char buffer[32];  // d.dddddddddddE+xx
  const char* end = std::to_chars(buffer, buffer + sizeof buffer, magnitude,
                                  std::chars_format::scientific, kSignificantDigits - 1)
                        .ptr;
  Digits digits;
  digits.text[0] = buffer[0];
  std::copy_n(buffer + 2, kSignificantDigits - 1, digits.text + 1);
  const char* exponent = buffer + kSignificantDigits + 2;
  std::from_chars(exponent + (*exponent == '+'), end, digits.point);
  digits.point = magnitude == 0 ? 0 : digits.point + 1;
  return digits;
}

template <typename Ch>
void AppendStars(QDBasicString<Ch>& out, int decimals) {
  out += static_cast<Ch>('*');
  if (decimals == 0) return;
  out += Locale<Ch>().decimalSeparator;
  for (int i = 0; i < decimals; ++i) out += static_cast<Ch>('*');
}

template <typename Ch>
void AppendWhole(QDBasicString<Ch>& out, const Digits& digits, bool thousands) {
  if (digits.point <= 0) out += static_cast<Ch>('0');
  for (int i = 0; i < digits.point; ++i) {
    if (thousands && i > 0 && (digits.point - i) % 3 == 0) out += Locale<Ch>().thousandSeparator;
    out += static_cast<Ch>(digits.text[i]);
  }
}

// `least` decimals are written even when they are zeros.
template <typename Ch>
void AppendDecimals(QDBasicString<Ch>& out, const Digits& digits, int decimals, int least) {
  const auto digit = [&](int i) {  // the i-th behind the point
    const int at = digits.point + i;
    return at >= 0 && at < kSignificantDigits ? digits.text[at] : '0';
  };
  while (decimals > least && digit(decimals - 1) == '0') --decimals;
  if (decimals > 0) out += Locale<Ch>().decimalSeparator;
  for (int i = 0; i < decimals; ++i) out += static_cast<Ch>(digit(i));
}

template <typename Ch>
int WriteNumber(QDBasicString<Ch>& out, double x, int decimals, bool thousands) {
  QDBasicString<Ch> text(kGrowBy255);
  // More than thirty decimals of twelve digits are zeros.
  const int most = decimals < 0 ? std::min(-std::max(decimals, -30), 30) : std::min(decimals, 10);
  const double magnitude = RoundMagnitude(x, most);
  if (x < 0 && magnitude != 0) text += static_cast<Ch>('-');
  const Digits digits = std::isfinite(magnitude) ? Split(magnitude) : Digits{{}, INT32_MAX};
  if (digits.point > kSignificantDigits) {
    AppendStars(text, most);
  } else {
    AppendWhole(text, digits, thousands);
    AppendDecimals(text, digits, most, decimals < 0 ? 0 : most);
  }
  out.Assign(text, text.GetLength());
  return out.GetLength();
}

template <typename Ch>
int IntegerText(QDBasicString<Ch>& out, int x, int digits) {
  if (digits < 0) return -1;
  char text[16];
  const char* end = std::to_chars(text, text + sizeof text, x).ptr;
  const int length = static_cast<int>(end - text);
  Ch* at = out.GetBuffer(std::max(length, digits));
  at = std::fill_n(at, std::max(digits - length, 0), static_cast<Ch>('0'));
  std::copy_n(text, length, at);
  return out.GetLength();
}

// Reads a number as the user writes it, unit by unit.
template <typename Ch>
class NumberCheck {
 public:
  explicit NumberCheck(const Ch* text) : text_(text) {}

  bool Good(int max_decimals) {
    for (size_t at = 0; at < text_.size();) {
      const size_t units = Step(text_.substr(at), at == 0);
      if (units == 0) return false;
      at += units;
    }
    return GroupComplete() && (max_decimals < 0 || decimals_ <= max_decimals);
  }

 private:
  // How many units the next part of the number takes; 0 when there is none.
  size_t Step(std::basic_string_view<Ch> rest, bool first) {
    const auto& locale = Locale<Ch>();
    if (IsDigitUnit(static_cast<int>(rest[0]))) {
      if (fraction_) {
        ++decimals_;
      } else if (grouped_) {
        if (++group_ > 3) return 0;
      } else if (!first_digit_) {
        first_digit_ = rest[0];
      }
      return 1;
    }
    if (rest[0] == '-') return first ? 1 : 0;
    if (Begins(rest, locale.thousandSeparator)) {
      if (fraction_ || !GroupComplete() || !first_digit_ || first_digit_ == '0') return 0;
      grouped_ = true;
      group_ = 0;
      return locale.thousandSeparator.View().size();
    }
    if (Begins(rest, locale.decimalSeparator)) {
      if (fraction_ || !GroupComplete()) return 0;
      fraction_ = true;
      return locale.decimalSeparator.View().size();
    }
    return 0;
  }
  static bool Begins(std::basic_string_view<Ch> text, const QDBasicString<Ch>& separator) {
    return !separator.IsEmpty() && text.starts_with(separator.View());
  }
  // The first group may have any length, but nobody writes 0,001 for 1.
  bool GroupComplete() const { return !grouped_ || group_ == 3; }

  std::basic_string_view<Ch> text_;
  Ch first_digit_ = 0;    // before all separators
  bool grouped_ = false;  // behind a thousands separator
  bool fraction_ = false;
  int group_ = 0;
  int decimals_ = 0;
};

// One half of "03.02": its count, or `other` when it has no one or two characters. Filling zeros
// are asked by a zero before the count.
int ParseHalf(std::wstring_view half, int other, int most, bool& padding) {
  padding = half.size() == 2 && half[0] == '0';
  const int count = half.size() == 1 || half.size() == 2 ? half.back() - '0' : other;
  if (count < 0) padding = false;
  return std::min(count, most);
}

}  // namespace

double RoundHalfToZero(double x) {
  const double whole = std::trunc(x);
  return std::fabs(x - whole) > 0.5 ? whole + std::copysign(1.0, x) : whole;
}

int roundi(double x) {
  return static_cast<int>(std::clamp<double>(RoundHalfToZero(x), INT32_MIN, INT32_MAX));
}

double FormatNumber(double x, int decimals) {
  return decimals == -1 ? x : Scale(RoundHalfToZero(Scale(x, decimals)), -decimals);
}

double DCeil(double x, int decimals) {
  const int places = decimals == -1 ? 0 : decimals;
  const double scaled = Scale(x, places);
  return Scale(x < 0 ? std::floor(scaled) : std::ceil(scaled), -places);
}

int FormatNumber(QDWString& out, double x, int decimals, bool thousands) {
  return WriteNumber(out, x, decimals, thousands);
}
int FormatNumber(QDString& out, double x, int decimals, bool thousands) {
  return WriteNumber(out, x, decimals, thousands);
}
QDWString NumberText(double x, int decimals, bool thousands) {
  QDWString text;
  FormatNumber(text, x, decimals, thousands);
  return text;
}
int FormatInteger(QDWString& out, int x, int digits) { return IntegerText(out, x, digits); }
int FormatInteger(QDString& out, int x, int digits) { return IntegerText(out, x, digits); }

bool IsValidNumber(const wchar_t* text, int max_decimals) {
  return NumberCheck<wchar_t>(text).Good(max_decimals);
}
bool IsValidNumber(const char* text, int max_decimals) {
  return NumberCheck<char>(text).Good(max_decimals);
}

QDWString& UnformatNumber(const wchar_t* text, QDWString& out) {
  QDWString bare(kGrowBy255);
  for (; *text; ++text) {
    if (localeInformationWide.thousandSeparator.Find(*text) < 0) bare += *text;
  }
  return out.Assign(bare, bare.GetLength());
}

double ReadUserNumber(const wchar_t* text) {
  const QDWString& sign = localeInformationWide.decimalSeparator;
  const UserDecimalSign users(sign.IsEmpty() ? L'.' : sign[0]);
  QDWString bare;
  return ReadDouble(UnformatNumber(text, bare));
}

void ParseFormat(const QDWString& format, int& integers, int& decimals, bool& left_padding,
                 bool& right_padding) {
  integers = -1;
  decimals = 3;
  left_padding = right_padding = false;
  const int point = format.Find(L'.');
  if (point < 0) return;
  integers = ParseHalf(format.View().substr(0, point), -1, 12, left_padding);
  const std::wstring_view behind = format.View().substr(point + 1);
  decimals = ParseHalf(behind, behind.empty() ? -1 : 3, 9, right_padding);
}

void FormatDouble(QDWString& out, double x, int integers, int decimals, bool thousands,
                  bool left_padding, bool right_padding) {
  if (!std::isfinite(x)) {
    out = L"#";
    return;
  }
  // The fraction keeps its separator, so that both halves join again as they are.
  const std::wstring separator(localeInformationWide.decimalSeparator.View());
  FormatNumber(out, x, decimals < 0 ? 5 : decimals, false);
  const std::wstring number(out.View());
  const size_t point =
      separator.empty() ? number.size() : std::min(number.find(separator), number.size());
  std::wstring whole = number.substr(0, point);
  std::wstring fraction = number.substr(point);

  if (integers > 0 && whole.size() > static_cast<size_t>(integers)) {
    out = std::wstring(integers, L'*').c_str();
    if (decimals > 0) out += (separator + std::wstring(decimals, L'*')).c_str();
    return;
  }
  if (whole.ends_with(L'*')) return;  // more digits than a number text has

  const size_t sign = whole.starts_with(L'-') ? 1 : 0;
  if (left_padding && whole.size() - sign < static_cast<size_t>(std::max(integers, 0))) {
    whole.insert(sign, integers - (whole.size() - sign), L'0');
  }
  if (!right_padding || decimals <= 0) {
    fraction.erase(fraction.find_last_not_of(L'0') + 1);
    if (fraction == separator) fraction.clear();
  }
  if (thousands) {
    for (size_t at = whole.size(); at > sign + 3;) {
      at -= 3;
      whole.insert(at, localeInformationWide.thousandSeparator);
    }
  }
  out = (whole + fraction).c_str();
}
