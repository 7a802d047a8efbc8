#include <gtest/gtest.h>

#include "platform/ui/dialog.h"
#include "platform/ui/testing/script.h"
#include "tools/texts/locale_information.h"
#include "toolsmfc/bitmaps.h"
#include "toolsmfc/image_button.h"
#include "toolsmfc/numeric_combo_box.h"

namespace {

using namespace ui;

constexpr Control kControls[] = {{5, kNumericComboBox}, {6, kEdit}};
constexpr Template kTable{{100, 40}, kFixedFrame, kControls};

class NumberDialog : public CDialog {
 public:
  NumberDialog() : CDialog(kTable) {}
  bool OnInitDialog() override {
    GetDlgItem(5)->MoveWindow({5, 5, 100, 27});
    SetDlgItemText(5, L"99.9");
    return true;
  }
};

TEST(NumericComboBox, RefusesWhatBreaksItsLimits) {
  localeInformationWide.decimalSeparator = L".";
  NumberDialog dialog;
  Script script;
  script.On<NumberDialog>([](User& user, NumberDialog& d) {
    auto& box = d.Item<QDNumericComboBox>(5);
    box.SetLimits(999, 0);
    struct {
      const char* why;
      const wchar_t *typed, *pasted, *left;
    } cases[] = {
        {"a fourth digit", L"9999", L"", L"999"},
        {"a letter", L"1x2", L"", L"12"},
        {"a second decimal", L"1.25", L"", L"1.2"},
        {"a second point", L"1..5", L"", L"1.5"},
        {"a sign", L"-7", L"", L"7"},
        {"a paste that is too large", L"12", L"345", L"12"},
        {"a paste that is too large once its letter goes", L"12", L"x34", L"12"},
        {"nothing", L"", L"", L""},
    };
    for (const auto& c : cases) {
      user.Type(5, c.typed);
      if (*c.pasted) user.Paste(5, c.pasted);
      EXPECT_EQ(user.Text(5), c.left) << c.why;
    }
    user.Press(VK_ESCAPE);
  });
  dialog.DoModal();
}

TEST(ImageButton, PlacesPictureAndText) {
  CImageButton::SetupMetrics(1.5f);  // 6 pixels
  const RECT content{10, 4, 110, 24};
  const SIZE picture{16, 16};
  struct {
    const char* name;
    SIZE text;
    int position;
    POINT at;
    int text_left;
  } cases[] = {
      {"left of the text", {38, 12}, 33, {30, 6}, 52},
      {"right of it", {38, 12}, 18, {74, 6}, 30},
      {"no text", {0, 0}, 33, {52, 6}, 68},
      {"no room", {200, 12}, 33, {10, 6}, 32},
  };
  for (const auto& c : cases) {
    const auto places = CImageButton::Place(content, picture, c.text, c.position);
    EXPECT_EQ(places.picture, c.at) << c.name;
    EXPECT_EQ(places.text.left, c.text_left) << c.name;
  }
  const auto above = CImageButton::Place({0, 0, 60, 60}, {32, 32}, {20, 14}, 67);
  EXPECT_EQ(above.picture, (POINT{14, 4}));
  EXPECT_EQ(above.text.top, 42);
}

TEST(Bitmaps, ChangeColours) {
  CBitmap bitmap(3, 1, kMagenta);
  bitmap.SetPixel(0, 0, RGB(200, 100, 0));
  bitmap.SetPixel(1, 0, RGB(30, 60, 90));
  CBitmap mask = bitmap;
  MaskBitmapColor(mask, kMagenta, 0, RGB(255, 255, 255));
  EXPECT_EQ(mask.Pixel(0, 0), RGB(255, 255, 255));
  EXPECT_EQ(mask.Pixel(2, 0), 0u);
  CBitmap shaded = bitmap;
  ShadeBitmap(shaded, 10, kMagenta);
  EXPECT_EQ(shaded.Pixel(0, 0), RGB(180, 90, 0));
  EXPECT_EQ(shaded.Pixel(2, 0), kMagenta);
  DisableBitmap(bitmap, kMagenta);
  const COLORREF grey = bitmap.Pixel(1, 0);
  EXPECT_EQ(GetRValue(grey), GetBValue(grey));
  EXPECT_GT(GetRValue(grey), 120);
  EXPECT_EQ(bitmap.Pixel(2, 0), kMagenta);
}

TEST(Paths, AreWrittenRelativeToAFile) {
  struct {
    const wchar_t *from, *to, *way;
  } cases[] = {
      {L"C:\\a\\b\\x.htm", L"C:\\a\\c\\y.png", L"..\\c\\y.png"},
      {L"C:\\a\\x.htm", L"c:\\A\\y.png", L".\\y.png"},
      {L"C:\\a\\x.htm", L"D:\\y.png", L"D:\\y.png"},
  };
  QDWString way;
  for (const auto& c : cases) EXPECT_EQ(PathRelative2PathTo(c.from, c.to, way), c.way);
}

}  // namespace
