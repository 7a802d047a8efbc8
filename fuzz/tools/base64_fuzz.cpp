#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "tools/base64.h"

TEST(Fuzz, Base64) {
  ThrowAt(
      [](std::string_view bytes) {
        const std::string text(bytes);
        const std::unique_ptr<char[]> out(new char[DecodedBase64Size(text.c_str())]);
        DecodeBase64(out.get(), text.c_str());
        const std::unique_ptr<char[]> room(new char[16]);
        DecodeBase64String(room.get(), text.c_str(), 16);
        ASSERT_LT(strnlen(room.get(), 16), 16u);
      },
      {"TWFueQ==", "TWFu", "AA==", "+/+/abcdefghijklmnopqrstuvwxyz0123456789"});
}
