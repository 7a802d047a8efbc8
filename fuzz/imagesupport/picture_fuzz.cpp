#include "fuzz/fuzz.h"
#include "imagesupport/image_text.h"
#include "tools/base64.h"

using namespace std::string_literals;

// A picture of whatever make, in the form in which documents hold it: what is taken has a size that
// the memory bears, and can be scaled and stored.
TEST(Fuzz, Picture) {
  const CBitmap chess = CBitmap::FromPixels(2, 2, std::array{~0u, 0xFF0000FFu, 0u, ~0u}.data());
  const auto encoded = [&](CBitmap::Format format) {
    return std::string(chess.Encode(format).View());
  };
  const std::string dib =
      "\x28\0\0\0\2\0\0\0\2\0\0\0\1\0\x18\0\0\0\0\0\x10\0\0\0"s + std::string(16, '\0');
  const std::string rows = "\xFF\xFF\xFF\0\0\0\0\0\0\0\xFF\xFF\xFF\xFF\0\0"s;
  ThrowAt(
      [](std::string_view bytes) {
        QDString text;
        EncodeBase64(text, bytes.data(), static_cast<int>(bytes.size()));
        QDWString wide;
        wide.AssignWidened(text);
        CBitmap bitmap;
        const bool taken = DecodeBase64Image(wide, bitmap);
        EXPECT_EQ(bitmap.IsEmpty(), !taken);
        if (!taken) return;
        CxImage picture(bitmap);
        EXPECT_LE(int64_t{picture.GetWidth()} * picture.GetHeight(), 1 << 26);
        picture.Resample(16, 16, CxImage::kBest);
        EXPECT_TRUE(EncodedImage(wide, picture, kMagenta));
      },
      {encoded(CBitmap::kPng), encoded(CBitmap::kJpeg),
       "BM\x46\0\0\0\0\0\0\0\x36\0\0\0"s + dib + rows,
       "GIF89a\2\0\2\0\x80\0\0\xFF\0\0\0\0\0!\xF9\4\1\0\0\1\0,\0\0\0\0\2\0\2\0\0\2\3D\2\5\0;"s,
       "\0\0\1\0\1\0\2\2\0\0\1\0\x18\0\x40\0\0\0\x16\0\0\0"s +
           std::string(dib).replace(8, 1, "\4") + rows + std::string(8, '\0'),
       "\0\0\2\0\0\0\0\0\0\0\0\0\2\0\2\0\x18\0"s + rows.substr(0, 12)});
}
