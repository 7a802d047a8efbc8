#include "platform/ui/clipboard.h"

#include <gtest/gtest.h>

#include <cstring>

TEST(Clipboard, KeepsBytesOfEachFormatApart) {
  const unsigned char text[] = "<card>\xC3\xA9</card>";  // with its final zero
  std::unique_ptr<unsigned char[]> back;
  ASSERT_TRUE(PutToClipboard(text, sizeof(text), CF_TEXT));
  ASSERT_EQ(GetFromClipboard(back, CF_TEXT), static_cast<int>(sizeof(text)));
  EXPECT_EQ(std::memcmp(back.get(), text, sizeof(text)), 0);
  const int cards = RegisterClipboardFormat(L"Cards");
  EXPECT_EQ(RegisterClipboardFormat(L"Cards"), cards);
  EXPECT_EQ(GetFromClipboard(back, cards), -1);
  ASSERT_TRUE(PutToClipboard(text, 3, cards));
  EXPECT_EQ(GetFromClipboard(back, cards), 3);
  EXPECT_EQ(GetFromClipboard(back, CF_TEXT), -1);
}
