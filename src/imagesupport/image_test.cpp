#include "imagesupport/image.h"

#include <gtest/gtest.h>

#include "imagesupport/device_images.h"
#include "imagesupport/image_text.h"
#include "support/driver_catalogue.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

namespace {

// A picture whose top left pixel differs from the others.
CxImage Sample(int width, int height) {
  CBitmap bitmap(width, height, RGB(20, 120, 200));
  bitmap.SetPixel(0, 0, RGB(255, 0, 0));
  return CxImage(bitmap);
}

TEST(Image, CountsItsRowsFromTheBottom) {
  const CxImage image = Sample(4, 3);
  EXPECT_EQ(image.GetPixelColor(0, 2), RGB(255, 0, 0));
  EXPECT_EQ(image.GetPixelColor(0, 0), RGB(20, 120, 200));
}

TEST(Image, ReadsPicturesOfOldPaintingPrograms) {
  // 3 x 2 pixels of 8 bits: a run of three pixels of colour 1, then colours 2, 1, 1.
  std::string file(128, '\0');
  file[0] = 10, file[1] = 5, file[2] = 1, file[3] = 8;
  file[8] = 2, file[10] = 1, file[65] = 1, file[66] = 4;
  file += std::string("\xC3\x01\x00\x02\x01\x01\x00\x0C", 8);
  std::string palette(768, '\0');
  palette[3] = 10, palette[4] = 20, palette[5] = 30;
  palette[6] = 40, palette[7] = 50, palette[8] = 60;
  file += palette;
  const CxImage image(file.data(), file.size());
  ASSERT_EQ(image.GetWidth(), 3);
  EXPECT_EQ(image.GetPixelColor(2, 1), RGB(10, 20, 30));
  EXPECT_EQ(image.GetPixelColor(0, 0), RGB(40, 50, 60));
  EXPECT_FALSE(CxImage("GIF89a", 6).IsValid());
}

TEST(ImageText, CarriesAPictureThereAndBack) {
  CxImage image = Sample(40, 30);
  QDWString text;
  ASSERT_TRUE(EncodedImage(text, image, kMagenta));
  CBitmap back;
  COLORREF corner = 0;
  ASSERT_TRUE(DecodeBase64Image(text, back, corner));
  EXPECT_EQ(back.Width(), 40);
  EXPECT_FALSE(DecodeBase64Image(L"", back));
  EXPECT_FALSE(back.IsEmpty());
  EXPECT_FALSE(DecodeBase64Image(L"not*base64", back));
  EXPECT_TRUE(back.IsEmpty());
}

TEST(ImageText, KeepsWhatIsTransparent) {
  CBitmap bitmap(8, 8, RGB(20, 120, 200));
  bitmap.SetPixel(0, 0, kMagenta);
  CxImage image(bitmap);
  QDWString text;
  ASSERT_TRUE(EncodedImage(text, image, kMagenta));
  CBitmap back;
  COLORREF corner = 0;
  ASSERT_TRUE(DecodeBase64Image(text, back, corner));
  EXPECT_EQ(corner, kMagenta);
  EXPECT_EQ(back.Pixel(0, 0, RGB(1, 2, 3)), RGB(1, 2, 3));
  EXPECT_EQ(back.Pixel(1, 0), RGB(20, 120, 200));
}

TEST(ImageText, StoresThePictureAndAReducedCopy) {
  const TemporaryRoot root;
  QDMeridaneSetup setup;
  setup.SetImagesPath(L"C:\\images\\");
  root.Write(L"C:\\images\\x", "");
  struct {
    int width, height, reduced_width, reduced_height;
  } cases[] = {{100, 200, 64, 128}, {300, 150, 128, 64}, {40, 30, 40, 30}, {65, 10, 416, 64}};
  for (const auto& c : cases) {
    CxImage image = Sample(c.width, c.height);
    ASSERT_TRUE(Image2XMLFile(L"Hall", &image));
    QDWString text;
    text.AssignWidened(root.Read(L"C:\\images\\Hall.limg").c_str());
    CBitmap copy;
    ASSERT_TRUE(DecodeBase64Image(text, copy));
    EXPECT_EQ(copy.Width(), c.reduced_width);
    EXPECT_EQ(copy.Height(), c.reduced_height);
  }
  CxImage clear(CBitmap(4, 4, kMagenta).WithKey(kMagenta));
  ASSERT_TRUE(Image2XMLFile(L"Clear", &clear));
  EXPECT_EQ(clear.GetPixelColor(0, 0), RGB(255, 255, 255));

  CxImage image = Sample(4, 4);
  EXPECT_FALSE(Image2XMLFile(L"..\\Hall", &image));
  setup.SetImagesPath(L"C:\\no such folder\\");
  EXPECT_FALSE(Image2XMLFile(L"Hall", &image));
}

TEST(DeviceImages, StandAtTheIndexOfTheirType) {
  QDMeridaneSetup setup;
  CImageList list;
  CreateDevicesImageList(list);
  EXPECT_EQ(list.Count(), kDriverTypes);
  for (int type = 0; type < list.Count(); ++type) EXPECT_EQ(list.Image(type).Width(), 16) << type;
}

}  // namespace
