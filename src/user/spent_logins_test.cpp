#include "user/spent_logins.h"

#include <gtest/gtest.h>

TEST(SpentLogins, ForgetsNoLoginWhoseNonceIsStillTaken) {
  SpentLogins logins(2);
  EXPECT_TRUE(logins.Spend("a", 1, 100, 0));
  EXPECT_TRUE(logins.Spend("a", 1, 100, 0)) << "one request asks for several rights";
  EXPECT_FALSE(logins.Spend("a", 2, 100, 0));
  EXPECT_TRUE(logins.Spend("b", 3, 101, 0));
  EXPECT_TRUE(logins.Spend("c", 4, 101, 0)) << "one too many";
  EXPECT_FALSE(logins.Spend("a", 5, 100, 0));
  EXPECT_FALSE(logins.Spend("b", 6, 101, 0));
  // Those that have expired take no room.
  EXPECT_TRUE(logins.Spend("d", 7, 300, 180));
  EXPECT_TRUE(logins.Spend("e", 8, 300, 180));
  EXPECT_TRUE(logins.Spend("d", 7, 300, 180));
}
