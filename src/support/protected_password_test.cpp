#include "support/protected_password.h"

#include <gtest/gtest.h>

#include "testing/temporary_root.h"

TEST(ProtectedPassword, OnlyThisMachineReadsIt) {
  const TemporaryRoot root;
  QDWString stored;
  QDString password;
  ASSERT_TRUE(ProtectPassword("s\xC3\xA9same", stored));
  EXPECT_EQ(stored.Find(L"same"), -1);
  ASSERT_TRUE(IsProtectedPassword(stored));
  EXPECT_TRUE(UnprotectPassword(stored, password));
  EXPECT_STREQ(password, "s\xC3\xA9same");

  const TemporaryRoot another;
  password = "old";
  EXPECT_FALSE(UnprotectPassword(stored, password));
  EXPECT_FALSE(UnprotectPassword(L"$1$", password));
  EXPECT_STREQ(password, "old");
}

TEST(ProtectedPassword, ATextOfEarlierReleasesIsThePassword) {
  QDString password = "old";
  for (const char* text : {"clear", ""}) {
    EXPECT_TRUE(UnprotectPassword(Utf8ToWide(text).c_str(), password));
    EXPECT_STREQ(password, text);
  }
}
