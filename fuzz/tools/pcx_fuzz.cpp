#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "tools/pcx.h"

TEST(Fuzz, Pcx) {
  const auto sample = [](int bits, int planes) {
    std::string file(128, '\0');
    file[0] = 10, file[1] = 5, file[2] = 1, file[3] = static_cast<char>(bits);
    file[8] = 15, file[10] = 7, file[65] = static_cast<char>(planes), file[66] = 16;
    for (int i = 0; i < 12; ++i) file += "\xD0\x55\x07\xC1\xE0";
    return file + std::string(769, '\x0C');
  };
  ThrowAt(
      [](std::string_view bytes) {
        PcxPicture picture;
        if (!DecodePcx(bytes.data(), bytes.size(), picture)) return;
        ASSERT_EQ(picture.pixels.size(), static_cast<size_t>(picture.width) * picture.height);
      },
      {sample(8, 1), sample(8, 3), sample(1, 4), sample(1, 1), sample(4, 1)});
}
