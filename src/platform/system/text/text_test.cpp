#include "platform/system/text/text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <thread>

#include "platform/system/text/locale.h"

TEST(Text, ConvertsBetweenUtf8AndUnits) {
  EXPECT_EQ(Utf8ToWide("\xF0\x9F\x98\x80"), std::wstring({0xD83D, 0xDE00}));
  EXPECT_EQ(WideToUtf8(std::wstring({0xD83D, 0xDE00})), "\xF0\x9F\x98\x80");
  EXPECT_EQ(Utf8ToWide("\xC3\xA9"), L"\xE9");
  EXPECT_EQ(WideToUtf8(std::wstring({0xFFFF})), "\xEF\xBF\xBF");

  const struct {
    const char* what;
    const char* bytes;
    const wchar_t* units;
  } damaged[] = {
      {"broken by a letter",
       "\xC3"
       "Ab",
       L"Ab"},
      {"broken by another sequence", "\xE2\x82\xC3\xA9", L"\xE9"},
      {"breaks off at the end", "a\xC3", L"a"},
      {"continuation without a lead", "\x80\x80x", L"x"},
      {"no lead at all", "\xF8\x80\x80y", L"y"},
      {"a point in two bytes", "\xC0\xAEz", L"z"},
      {"a slash in three", "\xE0\x80\xAFz", L"z"},
      {"a backslash in four", "\xF0\x80\x81\x9Cz", L"z"},
      {"beyond the last character", "\xF4\x90\x80\x80z", L"z"},
  };
  for (const auto& c : damaged) EXPECT_EQ(Utf8ToWide(c.bytes), c.units) << c.what;
  EXPECT_EQ(WideToUtf8(std::wstring({'a', 0xDC00, 0xD800, 'b', 0xD800})), "ab");
  EXPECT_FALSE(HasUtf8Form(std::wstring({'a', 0xD800, 'b'})));
  EXPECT_TRUE(HasUtf8Form(std::wstring({0xD83D, 0xDE00, 'b'})));
}

TEST(Text, ConvertsTheAnsiCodePage) {
  EXPECT_EQ(AnsiToWide("\x80 \xE9 \x9F"), std::wstring({0x20AC, ' ', 0xE9, ' ', 0x178}));
  EXPECT_EQ(WideToAnsi(std::wstring({0x20AC, 0xE9, 0x4E2D, 0x95})), "\x80\xE9??");
}

TEST(Text, ReadsWhatWindowsWroteInTheLanguageOfTheSystem) {
  const char* const found = std::getenv("LC_ALL");
  const std::string usual = found ? found : "";
  const std::pair<const char*, std::wstring> cases[] = {{"pl_PL.UTF-8", L"a\u0111\x81"},
                                                        {"ru_RU", L"a\u0440\u0403"},
                                                        {"el", L"a\u03C0\x81"},
                                                        {"tr_TR.UTF-8", L"a\u011F\x81"},
                                                        {"lv", L"a\u0161\x81"},
                                                        {"es_ES", L"a\u00F0\x81"},
                                                        {"C", L"a\u00F0\x81"}};
  for (const auto& [language, expected] : cases) {
    setenv("LC_ALL", language, 1);
    EXPECT_EQ(SystemAnsiToWide("a\xF0\x81"), expected) << language;
  }
  setenv("LC_ALL", usual.c_str(), 1);
}

TEST(Text, KnowsLettersAndCasesBeyondAscii) {
  const struct {
    int lower, upper;
  } pairs[] = {{'a', 'A'},       {0xE9, 0xC9},     {0xFF, 0x178},    {0x101, 0x100},
               {0x17E, 0x17D},   {0x3B1, 0x391},   {0x44F, 0x42F},   {0x450, 0x400},
               {0x1F80, 0x1F88}, {0xFF41, 0xFF21}, {0x24D0, 0x24B6}, {0x561, 0x531}};
  for (const auto& c : pairs) {
    EXPECT_EQ(ToUpperUnit(c.lower), c.upper) << c.lower;
    EXPECT_EQ(ToLowerUnit(c.upper), c.lower) << c.lower;
    EXPECT_EQ(ToUpperUnit(c.upper), c.upper) << c.lower;
  }
  for (const int alone : {0xB5, 0xDF, 0x131}) EXPECT_EQ(ToUpperUnit(alone), alone);
  EXPECT_EQ(ToUpperUnit(static_cast<signed char>(0xE9)), 0xFFE9);
  EXPECT_TRUE(IsLetterUnit(0xF1) && IsLetterUnit(0x4E2D) && IsLetterUnit(0x5D0));
  EXPECT_FALSE(IsLetterUnit(0xD7) || IsLetterUnit('5') || IsLetterUnit(0xD83D));
  EXPECT_TRUE(IsSpaceUnit(0xA0) && IsSpaceUnit(0x3000) && !IsSpaceUnit(0xFFA0));
  EXPECT_EQ(CompareNoCase(L"\xC9T\xC9", L"\xE9t\xE9"), 0);
  EXPECT_EQ(CompareNoCase(L"abc", L"ABD"), -1);
  EXPECT_EQ(CompareNoCase(L"abc", L"ABD", 2), 0);
  EXPECT_EQ(CompareNoCase("Ab", "a"), 1);
}

TEST(Text, ReadsTheLeadingNumber) {
  const struct {
    const wchar_t* text;
    double value;
    int read;
  } cases[] = {{L"2.7.2a", 2.7, 3},
               {L" \t-12", -12, 5},
               {L"+.5", 0.5, 3},
               {L"5.", 5, 2},
               {L"1e3x", 1000, 3},
               {L"1e", 1, 1},
               {L"1e+", 1, 1},
               {L"0x10", 0, 1},
               {L"inf", 0, 0},
               {L"nan", 0, 0},
               {L".", 0, 0},
               {L"-", 0, 0},
               {L"", 0, 0},
               {L"1,5", 1, 1},
               {L"1e999", HUGE_VAL, 5},
               {L"-1e-999", 0, 7},
               {L"0.1e1", 1, 5},
               {L"1e99999999999", HUGE_VAL, 13},
               {L"0e99999999999", 0, 13},
               {L"123456789012345678", 123456789012345678., 18},
               {L"2.2250738585072014e-308", 2.2250738585072014e-308, 23}};
  for (const auto& c : cases) {
    const wchar_t* end = nullptr;
    EXPECT_EQ(ReadDouble(c.text, &end), c.value) << WideToUtf8(c.text);
    EXPECT_EQ(end - c.text, c.read) << WideToUtf8(c.text);
  }
  EXPECT_EQ(ReadInt(L" -17.9"), -17);
  EXPECT_EQ(ReadInt("x1"), 0);
  EXPECT_EQ(ReadInt("4294967295"), -1);
  EXPECT_EQ(ReadInt64(L"-9223372036854775808"), INT64_MIN);
}

TEST(Text, TakesTheUsersDecimalSignInItsScopeOnly) {
  {
    const UserDecimalSign comma(L',');
    EXPECT_EQ(ReadDouble(L"1,5"), 1.5);
    EXPECT_EQ(ReadDouble(L"1.5"), 1);
    EXPECT_EQ(Format(L"%.1f", 1.5), L"1.5");
    std::thread([] { EXPECT_EQ(ReadDouble("1.5"), 1.5); }).join();
  }
  EXPECT_EQ(ReadDouble(L"1.5"), 1.5);
}

TEST(Text, FormatsValuesByTheirKind) {
  const std::wstring name = L"line";
  EXPECT_EQ(Format(L"%s.%c %5s|%.2s|", name, L'x', L"ab", L"abc"), L"line.x    ab|ab|");
  EXPECT_EQ(
      Format("%d %u %ld %02X %x %5d %05d %.3d", -1, -1, int64_t{1} << 40, 10, -1, -42, -42, 7),
      "-1 4294967295 1099511627776 0A ffffffff   -42 -0042 007");
  EXPECT_EQ(Format("%d", 0xFFFFFFFFu), "-1");
  EXPECT_EQ(Format("%f %.0f %08.2lf %.2f", 1.5, 2.5, -3.14159, 1e15),
            "1.500000 2 -0003.14 1000000000000000.00");
  EXPECT_EQ(Format("100%% %s", static_cast<const char*>(nullptr)), "100% (null)");
}

TEST(Text, LeavesASpecifierThatHasNoValueOfItsKind) {
  EXPECT_EQ(Format(L"%s and %d", 5, L"five"), L"%s and %d");
  EXPECT_EQ(Format(L"%s %5.1f %d", L"a", 1, 2), L"a %5.1f 2");
  EXPECT_EQ(Format("%d %d", 1), "1 %d");
  EXPECT_EQ(Format("%q 5 % %", 1), "%q 5 % %");
  EXPECT_EQ(Format("%999999999999d", 1).size(), 512u);
}

TEST(Text, CutsAtTheEndOfABuffer) {
  wchar_t buffer[4] = {L'?', L'?', L'?', L'?'};
  EXPECT_EQ(FormatInto(buffer, 4, L"%d", 123456), 3);
  EXPECT_STREQ(buffer, L"123");
  EXPECT_EQ(FormatInto(buffer, 0, L"%d", 9), 0);
  EXPECT_STREQ(buffer, L"123");
}
