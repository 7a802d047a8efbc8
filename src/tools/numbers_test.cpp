#include "tools/numbers.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tools/texts/locale_information.h"

namespace {

class Numbers : public testing::Test {
 protected:
  Numbers() { SetSeparators(L",", L"."); }
  ~Numbers() override { SetSeparators(L"", L""); }

  static void SetSeparators(const wchar_t* thousands, const wchar_t* decimals) {
    localeInformationWide.thousandSeparator = thousands;
    localeInformationWide.decimalSeparator = decimals;
    localeInformation.thousandSeparator.AssignNarrow(thousands);
    localeInformation.decimalSeparator.AssignNarrow(decimals);
  }
  static std::wstring Text(double x, int decimals, bool thousands = false) {
    QDWString out;
    const int length = FormatNumber(out, x, decimals, thousands);
    EXPECT_EQ(length, out.GetLength());
    return out.Text();
  }
};

}  // namespace

TEST_F(Numbers, RoundHalvesTowardZero) {
  EXPECT_EQ(roundi(2.5), 2);
  EXPECT_EQ(roundi(2.51), 3);
  EXPECT_EQ(roundi(-2.5), -2);
  EXPECT_EQ(roundi(-2.6), -3);
  EXPECT_EQ(roundi(1e300), INT32_MAX);
  EXPECT_EQ(RoundHalfToZero(3e9 + 0.6), 3e9 + 1);
  EXPECT_EQ(FormatNumber(1.125, 2), 1.12);
  EXPECT_EQ(FormatNumber(1.0051, 2), 1.01);
  EXPECT_EQ(FormatNumber(-1.125, 2), -1.12);
  EXPECT_EQ(FormatNumber(1234.5, -2), 1200);
  EXPECT_EQ(FormatNumber(1234.56, -1), 1234.56);
  EXPECT_EQ(DCeil(1.001, 2), 1.01);
  EXPECT_EQ(DCeil(-1.001, 2), -1.01);
  EXPECT_EQ(DCeil(1.5, -1), 2);
}

TEST_F(Numbers, AreWrittenWithTheUsersSeparators) {
  const struct {
    double x;
    int decimals;
    bool thousands;
    const wchar_t* text;
  } cases[] = {{1234567.891, 2, true, L"1,234,567.89"},
               {123456, 0, true, L"123,456"},
               {-1234.5, 1, true, L"-1,234.5"},
               {1234567.891, -3, false, L"1234567.891"},
               {2.5, -3, false, L"2.5"},
               {3, -3, false, L"3"},
               {100, -3, false, L"100"},
               {1e12, 2, false, L"*.**"},
               {999999999999, 0, false, L"999999999999"},
               {0.05, 3, false, L"0.050"},
               {0.0004, 3, false, L"0.000"},
               {-0.0004, 3, false, L"0.000"},
               {0, 2, false, L"0.00"},
               {0.999, 2, false, L"1.00"},
               {1e300, 10, false, L"*.**********"},
               {NAN, 1, false, L"*.*"}};
  for (const auto& c : cases) EXPECT_EQ(Text(c.x, c.decimals, c.thousands), c.text) << c.x;
  SetSeparators(L".", L",");
  EXPECT_EQ(Text(1234.5, 2, true), L"1.234,50");
  QDString narrow;
  FormatNumber(narrow, 1234.5, 2, true);
  EXPECT_STREQ(narrow, "1.234,50");
}

TEST_F(Numbers, WholeOnesAreFilledWithZeros) {
  QDWString out = L"old";
  EXPECT_EQ(FormatInteger(out, 7, -1), -1);
  EXPECT_STREQ(out, L"old");
  EXPECT_EQ(FormatInteger(out, 7, 3), 3);
  EXPECT_STREQ(out, L"007");
  FormatInteger(out, 1234, 2);
  EXPECT_STREQ(out, L"1234");
  FormatInteger(out, 0, 0);
  EXPECT_STREQ(out, L"0");
}

TEST_F(Numbers, AreCheckedAsTheUserTypesThem) {
  const struct {
    const wchar_t* text;
    int decimals;
    bool valid;
  } cases[] = {{L"1,234.5", -1, true},  {L"1,23.5", -1, false}, {L"12,345,678", -1, true},
               {L"1234,567", -1, true}, {L"-5", -1, true},      {L"5-", -1, false},
               {L"1.2.3", -1, false},   {L"1.234", 2, false},   {L"1.23", 2, true},
               {L"1.2,345", -1, false}, {L"1,2345", -1, false}, {L"", 0, true},
               {L"1e5", -1, false},     {L" 1", -1, false},     {L"1,234,", -1, false}};
  for (const auto& c : cases) EXPECT_EQ(IsValidNumber(c.text, c.decimals), c.valid) << c.text;
  EXPECT_TRUE(IsValidNumber("1,234.5", 1));
  QDWString bare;
  EXPECT_STREQ(UnformatNumber(L"1,234,567.5", bare), L"1234567.5");
}

TEST_F(Numbers, FollowTheFormatsOfReportsAndScreens) {
  const struct {
    const wchar_t* format;
    int integers, decimals;
    bool left, right;
  } formats[] = {{L"3.2", 3, 2, false, false}, {L"03.02", 3, 2, true, true},
                 {L"3.", 3, -1, false, false}, {L"12.2", 2, 2, false, false},
                 {L"x", -1, 3, false, false},  {L".123", -1, 3, false, false}};
  for (const auto& c : formats) {
    int integers = 0;
    int decimals = 0;
    bool left = true;
    bool right = true;
    ParseFormat(c.format, integers, decimals, left, right);
    EXPECT_EQ(std::tie(integers, decimals, left, right),
              std::tie(c.integers, c.decimals, c.left, c.right))
        << c.format;
  }

  const struct {
    double x;
    int integers, decimals;
    bool thousands, left, right;
    const wchar_t* text;
  } cases[] = {{-5, 3, 0, false, true, false, L"-005"},
               {1234.5, 3, 2, false, false, false, L"***.**"},
               {1234.5, -1, 2, true, false, false, L"1,234.5"},
               {1234.5, -1, 2, true, false, true, L"1,234.50"},
               {-123456, -1, 2, true, false, false, L"-123,456"},
               {100, 3, 2, false, false, false, L"100"},
               {7.25, 3, -1, false, true, true, L"007.25"},
               {INFINITY, 3, 2, false, false, false, L"#"}};
  for (const auto& c : cases) {
    QDWString out;
    FormatDouble(out, c.x, c.integers, c.decimals, c.thousands, c.left, c.right);
    EXPECT_STREQ(out, c.text);
  }
}
