#include "tools/string.h"

#include <gtest/gtest.h>

TEST(QDBasicString, ComparesUnitsWithoutSignOrLocale) {
  EXPECT_EQ(QDWideChar::Compare(L"abc", L"ab"), 1);
  EXPECT_EQ(QDWideChar::Compare(L"A", L"a"), -1);
  EXPECT_EQ(QDWideChar::Compare(L"", L""), 0);
  EXPECT_EQ(QDChar::Compare("\xE9", "A"), 1);
  EXPECT_EQ(QDChar::Compare("abc", "abd", 2), 0);
}

TEST(QDBasicString, TakesTextOutOfItself) {
  QDWString text(L"abcdef");
  text.Assign(text.Text() + 2, 3);
  EXPECT_TRUE(text == L"cde");
  text = *&text;
  text += text;
  text.Append(text.Text() + 1, 2);
  EXPECT_TRUE(text == L"cdecdede");
}

TEST(QDBasicString, NeverWritesABorrowedText) {
  const wchar_t kept[] = L"abc";
  QDWString text(kept, false);
  EXPECT_EQ(text.Text(), kept);
  text.MakeUpper();
  EXPECT_TRUE(text == L"ABC");
  text.Borrow(kept);
  text += L'd';
  EXPECT_TRUE(text == L"abcd");
  EXPECT_STREQ(kept, L"abc");
}

TEST(QDBasicString, AppendsIntoReservedRoom) {
  for (const int policy : {0, 0x01, 0x20, 0x21}) {
    QDString text;
    text.SetGrowPolicy(policy);
    text.GetBuffer(10, true);
    const char* buffer = text.Text();
    for (int i = 0; i < 10; ++i) text += static_cast<char>('0' + i);
    EXPECT_EQ(text.Text(), buffer) << policy;
    text += "more";
    text.FreeExtra();
    EXPECT_STREQ(text, "0123456789more") << policy;
  }
}

TEST(QDBasicString, CutsAndFinds) {
  const QDWString text(L"abcdef");
  EXPECT_TRUE(text.Mid(2, 100) == L"cdef");
  EXPECT_TRUE(text.Mid(6).IsEmpty());
  EXPECT_TRUE(text.Mid(11, 2).IsEmpty());
  EXPECT_TRUE(text.Right(2) == L"ef");
  EXPECT_TRUE(text.Left(9) == L"abcdef");
  EXPECT_EQ(text.Find(L"cd"), 2);
  EXPECT_EQ(text.Find(L"cd", 3), -1);
  EXPECT_EQ(text.Find(L""), -1);
  EXPECT_EQ(text.Find(L'f', 5), 5);
  EXPECT_TRUE(text.EndsWith(L"") && text.StartsWith(L"ab") && !text.EndsWith(L"xabcdef"));
}

TEST(QDBasicString, WidensBytesByTheirSignAndBack) {
  QDWString wide;
  wide.AssignWidened("A\xE9");
  EXPECT_EQ(wide[1], 0xFFE9);
  QDString narrow;
  narrow.AssignNarrow(wide);
  EXPECT_STREQ(narrow, "A\xE9");
}

TEST(QDBasicString, OrdersItsTextInsideOtherTypes) {
  using Named = std::pair<QDWString, int>;
  EXPECT_EQ(Named(L"a", 1), Named(L"a", 1));
  EXPECT_LT(Named(L"a", 2), Named(L"b", 1));
  EXPECT_LT(std::pair(QDWString(L"a"), 1), std::pair(QDWString(L"a"), 2));
}

TEST(QDBasicString, OrdersItsTextForEveryAlgorithm) {
  constexpr wchar_t kTexts[] = L"b\0a";  // in memory the other way round
  const QDWString b(kTexts, false), a(kTexts + 2, false);
  EXPECT_TRUE(std::ranges::less()(a, b) && std::less<>()(a, b) && std::greater<>()(b, a));
  EXPECT_FALSE(std::ranges::less()(b, a) || std::less<>()(b, a) || std::greater<>()(a, b));
}
