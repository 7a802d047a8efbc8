#include "tools/format.h"

#include <gtest/gtest.h>

TEST(QDFormat, TakesTheStringsOfEveryInterface) {
  const QDWString name(L"Line 1");
  EXPECT_STREQ(QDFormat(L"%s %02d", name, 3), L"Line 1 03");
  EXPECT_STREQ(QDFormat("%s.%s", QDString("a"), "b"), "a.b");
}
