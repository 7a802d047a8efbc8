// Formats, reads and converts with our functions and with those of the C library in turn, and
// prints how long ours take in terms of the others.
#include <iconv.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cwchar>
#include <functional>
#include <string>

#include "measure.h"
#include "platform/system/text/text.h"
#include "tools/numbers.h"

namespace {

constexpr int kCalls = 200000;
constexpr int kRounds = 7;

// Keeps the compiler from leaving out a call whose result nobody reads.
volatile double sink;

double BestNanoseconds(const std::function<void(int)>& call) {
  double best = 1e300;
  for (int round = 0; round < kRounds; ++round) {
    const double time = Milliseconds([&] {
      for (int i = 0; i < kCalls; ++i) call(i);
    });
    best = std::min(best, time * 1e6 / kCalls);
  }
  return best;
}

void Compare(const char* what, const char* peer, const std::function<void(int)>& ours,
             const std::function<void(int)>& theirs) {
  const double a = BestNanoseconds(ours);
  const double b = BestNanoseconds(theirs);
  std::printf("%-24s %6.0f ns   %-10s %6.0f ns   ratio %.2f\n", what, a, peer, b, a / b);
}

}  // namespace

int main() {
  wchar_t wide[64];
  char narrow[256];
  Compare(
      "a code with a number", "swprintf", [&](int i) { FormatInto(wide, 64, L"ARM%dV%02d", i, 3); },
      [&](int i) { std::swprintf(wide, 64, L"ARM%dV%02d", i, 3); });
  Compare(
      "a number with decimals", "snprintf", [&](int i) { FormatInto(narrow, 64, "%.3f", i / 7.0); },
      [&](int i) { std::snprintf(narrow, 64, "%.3f", i / 7.0); });
  QDWString shown;
  Compare(
      "a number for the user", "swprintf", [&](int i) { FormatNumber(shown, i / 7.0, 2, true); },
      [&](int i) { std::swprintf(wide, 64, L"%'.2f", i / 7.0); });
  Compare(
      "reading a number", "wcstod", [](int) { sink = ReadDouble(L"-12345.678"); },
      [](int) { sink = std::wcstod(L"-12345.678", nullptr); });

  std::string text;
  while (text.size() < 200) text += "Tensi\xC3\xB3n de la l\xC3\xADnea 3 ";
  const iconv_t converter = iconv_open("WCHAR_T", "UTF-8");
  wchar_t units[256];
  Compare(
      "200 bytes of UTF-8", "iconv", [&](int) { sink = Utf8ToWide(text).size(); },
      [&](int) {
        char* from = text.data();
        size_t left = text.size();
        char* to = reinterpret_cast<char*>(units);
        size_t room = sizeof units;
        iconv(converter, &from, &left, &to, &room);
      });
  iconv_close(converter);
}
