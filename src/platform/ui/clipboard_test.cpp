#include "platform/ui/clipboard.h"

#include <gtest/gtest.h>

#include <cstring>

TEST(Clipboard, GivesBackTheBytesOfAText) {
  const unsigned char text[] = "<card>\xC3\xA9</card>";  // with its final zero
  std::unique_ptr<unsigned char[]> back;
  ASSERT_TRUE(PutToClipboard(text, sizeof(text)));
  ASSERT_EQ(GetFromClipboard(back), static_cast<int>(sizeof(text)));
  EXPECT_EQ(std::memcmp(back.get(), text, sizeof(text)), 0);
}
