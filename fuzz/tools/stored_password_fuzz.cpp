#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "platform/system/text/text.h"
#include "tools/stored_password.h"

TEST(Fuzz, StoredPassword) {
  QDWString sample = L"añ 12345";
  EncodePassword(sample);
  ThrowAt(
      [](std::string_view bytes) {
        const QDWString stored = Utf8ToWide(bytes).c_str();
        QDWString text = stored;
        EXPECT_TRUE(DecodePassword(text) || text == stored);
      },
      {WideToUtf8(sample.View())});
}
