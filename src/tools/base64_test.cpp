#include "tools/base64.h"

#include <gtest/gtest.h>

#include <cstring>

#include "tools/crc16.h"

TEST(QDCRC16, GivesThePublishedChecksumInTheOrderOfTheLine) {
  QDCRC16 crc;
  EXPECT_EQ(crc.Value(), 0xFFFF);
  crc.Add("123456789", 9);
  EXPECT_EQ(crc.Value(), 0x374B);
}

TEST(Base64, WritesAndReadsEveryLengthOfGroup) {
  const struct {
    std::string bytes;
    const char* text;
  } cases[] = {{"", ""},        {std::string(1, '\0'), "AA=="}, {"Ma", "TWE="},
               {"Man", "TWFu"}, {"Many", "TWFueQ=="},           {"\xFB\xFF\xBF", "+/+/"}};
  for (const auto& c : cases) {
    QDString text;
    EncodeBase64(text, c.bytes.data(), static_cast<int>(c.bytes.size()));
    EXPECT_STREQ(text, c.text);
    std::string back(static_cast<size_t>(DecodedBase64Size(c.text)), '?');
    EXPECT_TRUE(DecodeBase64(back.data(), c.text));
    EXPECT_EQ(back, c.bytes);
  }
}

TEST(Base64, StopsAtWhatIsNotBase64) {
  char out[8] = "";
  EXPECT_FALSE(DecodeBase64(out, "TW*u"));
  EXPECT_FALSE(DecodeBase64(out, L"TW*u"));
  EXPECT_TRUE(DecodeBase64(out, "TQ==*"));
  EXPECT_EQ(DecodedBase64Size("===="), 0);
}

TEST(Base64, DecodesTextsIntoTheRoomThereIs) {
  char out[512];
  EXPECT_TRUE(DecodeBase64String(out, "TWFu", 4));
  EXPECT_STREQ(out, "Man");
  EXPECT_TRUE(DecodeBase64String(out, "TWE=", 4));
  EXPECT_STREQ(out, "Ma");
  EXPECT_FALSE(DecodeBase64String(out, "TWFu", 3));
  EXPECT_STREQ(out, "");
  EXPECT_FALSE(DecodeBase64String(out, "TWFuTW!u", 512));
  EXPECT_STREQ(out, "Man");
  EXPECT_FALSE(DecodeBase64String(out, std::string(1000, 'a').c_str(), 512));
  EXPECT_EQ(std::strlen(out), 510u);
}
