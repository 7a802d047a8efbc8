#include "fuzz/fuzz.h"
#include "platform/system/network/dde.h"

TEST(Fuzz, DdeMessages) {
  ThrowAt(
      [](std::string_view bytes) {
        std::string rest(bytes);
        for (DdeMessage message; message.Take(rest) == DdeMessage::kWhole;) {
          std::string again = message.Bytes();
          DdeMessage copy;
          ASSERT_EQ(copy.Take(again), DdeMessage::kWhole);
          EXPECT_EQ(copy.Bytes(), message.Bytes());
        }
        EXPECT_TRUE(bytes.ends_with(rest));
      },
      {DdeMessage{XTYP_CONNECT, 0, {L"Meter"}}.Bytes() +
       DdeMessage{XTYP_POKE, CF_TEXT, {L"Meter"}, {L"Tensi\u00F3n"}, "1"}.Bytes()});
}
