#include "platform/ui/drawing.h"

#include <gtest/gtest.h>

namespace {

constexpr COLORREF kWhite = RGB(255, 255, 255);
constexpr COLORREF kBlack = RGB(0, 0, 0);
constexpr COLORREF kRed = RGB(255, 0, 0);

// Around all that is not white; empty when everything is.
RECT Drawn(const CBitmap& bitmap) {
  RECT drawn{bitmap.Width(), bitmap.Height(), 0, 0};
  for (int y = 0; y < bitmap.Height(); ++y) {
    for (int x = 0; x < bitmap.Width(); ++x) {
      if (bitmap.Pixel(x, y) == kWhite) continue;
      drawn = {std::min(drawn.left, x), std::min(drawn.top, y), std::max(drawn.right, x + 1),
               std::max(drawn.bottom, y + 1)};
    }
  }
  return drawn;
}

TEST(Font, IsMeasuredByItsCharactersOrByItsLine) {
  EXPECT_EQ(CFont(L"Arial", -16).TextSize(L"x").cy, CFont(L"Arial", 19).TextSize(L"x").cy);
  EXPECT_LE(CFont(L"Arial", 16).TextSize(L"x").cy, 16);
  EXPECT_GT(CFont(L"Arial", 16).TextSize(L"x").cy, 14);
}

TEST(Drawing, TurnsTextsAroundTheirCorner) {
  struct {
    int angle;
    RECT place;  // of the text
  } cases[] = {{0, {50, 50, 100, 70}}, {900, {50, 0, 70, 50}}, {2700, {30, 50, 50, 100}}};
  for (const auto& c : cases) {
    CBitmap sheet(100, 100, kWhite);
    {
      CDC dc(sheet);
      dc.SetFont(CFont(L"", -12, CFont::kPlain, c.angle));
      dc.TextOut(50, 50, L"mmm");
    }
    const RECT drawn = Drawn(sheet);
    EXPECT_FALSE(drawn.IsEmpty());
    EXPECT_TRUE(drawn.left >= c.place.left && drawn.top >= c.place.top &&
                drawn.right <= c.place.right && drawn.bottom <= c.place.bottom)
        << c.angle << ": " << drawn.left << " " << drawn.top << " " << drawn.right << " "
        << drawn.bottom;
  }
}

TEST(Drawing, LeavesOutTheKeyColourAndWhatIsClipped) {
  CBitmap picture(4, 2, kRed);
  picture.SetPixel(0, 0, kMagenta);
  for (const bool inside : {true, false}) {
    CBitmap sheet(10, 10, kWhite);
    {
      CDC dc(sheet);
      dc.Clip({{5, 0}, {10, 0}, {10, 10}, {5, 10}}, inside);
      dc.DrawKeyed(3, 4, picture);
    }
    EXPECT_EQ(sheet.Pixel(3, 4), kWhite);
    EXPECT_EQ(sheet.Pixel(4, 4), inside ? kWhite : kRed);
    EXPECT_EQ(sheet.Pixel(5, 4), inside ? kRed : kWhite);
  }
}

TEST(Drawing, MeasuresTextsBeforeItDrawsThem) {
  CBitmap sheet(200, 60, kWhite);
  CDC dc(sheet);
  RECT line{10, 10, 10, 10};
  const int height = dc.DrawText(L"One &line", line, DT_SINGLELINE | DT_CALCRECT);
  EXPECT_EQ(line.bottom, 10 + height);
  RECT plain{10, 10, 10, 10};
  dc.DrawText(L"One line", plain, DT_SINGLELINE | DT_CALCRECT);
  EXPECT_EQ(line, plain);
  RECT lines{10, 10, 40, 10};
  EXPECT_GE(dc.DrawText(L"One line", lines, DT_WORDBREAK | DT_CALCRECT), 2 * height);
  EXPECT_LE(lines.right, 40);
}

TEST(ImageList, CutsAStripIntoPictures) {
  CBitmap strip(6, 2, kBlack);
  for (int i = 0; i < 2; ++i) strip.SetPixel(2 * i + 1, 0, kRed);
  CImageList list(2, 2);
  EXPECT_EQ(list.Add({}), -1);
  EXPECT_EQ(list.Add(strip), 0);
  EXPECT_EQ(list.Add(strip), 3);
  EXPECT_EQ(list.Image(1).Pixel(1, 0), kRed);
  EXPECT_EQ(list.Image(2).Pixel(1, 0), kBlack);
  EXPECT_TRUE(list.Image(-1).IsEmpty());
}

}  // namespace
