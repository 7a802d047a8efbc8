#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "platform/system/text/text.h"

TEST(Fuzz, Utf8) {
  ThrowAt(
      [](std::string_view bytes) {
        // Once read, a text is sound: it comes back whole.
        const std::string clean = WideToUtf8(Utf8ToWide(bytes));
        ASSERT_EQ(WideToUtf8(Utf8ToWide(clean)), clean);
      },
      {"a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80z", "\xED\xA0\xBD\xED\xB8\x80", "\xF8\x88\x80\x80"});
}
