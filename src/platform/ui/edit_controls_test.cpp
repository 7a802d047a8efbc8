#include <gtest/gtest.h>

#include "platform/ui/application.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"

namespace {

using namespace ui;

constexpr Control kControls[] = {{10, kMultiline, {}, {.readOnly = true}}};
constexpr Template kPage{{200, 100}, kFixedFrame, kControls, L"A device"};

// Below the width of a scroll bar, deciding on one once kept the window busy for ever.
TEST(LongText, ComesToRestInTheNarrowestRoom) {
  CDialog dialog(kPage);
  ASSERT_TRUE(dialog.Create(nullptr));
  dialog.ShowWindow();
  CWnd& text = *dialog.GetDlgItem(10);
  text.SetWindowText(L"Type: Arvel\n\nName: Offices\n\nStation number: 2");
  for (int width = 70; width > 0; --width) {
    for (int height = 10; height < 150; height += 10) {
      text.MoveWindow({0, 0, width, height});
      PumpMessages();
    }
  }
}

TEST(LongText, HasNoScrollBarThatOnlyTheBarItselfWouldNeed) {
  constexpr int kAround = 12;  // both margins and edges
  CDialog dialog(kPage);
  ASSERT_TRUE(dialog.Create(nullptr));
  dialog.ShowWindow();
  CWnd& text = *dialog.GetDlgItem(10);
  const QDWString lines = L"One\nTwo\nA line that the bar would break";
  text.SetWindowText(lines);
  const SIZE line = text.GetFont().TextSize(L"A line that the bar would break");
  const RECT fits{0, 0, line.cx + kAround, 3 * line.cy + kAround};
  const auto shows_bar = [&] {
    PumpMessages();
    const RECT room = text.GetClientRect();
    return text.Grab().Pixel(room.right - 5, 8) != ui::SystemColour(Colour::kWindow);
  };
  text.MoveWindow({0, 0, fits.right, fits.bottom - line.cy});
  EXPECT_TRUE(shows_bar());
  text.MoveWindow(fits);
  EXPECT_FALSE(shows_bar());
  // The same while nobody sees it.
  text.MoveWindow({0, 0, fits.right, fits.bottom - line.cy});
  EXPECT_TRUE(shows_bar());
  text.ShowWindow(false);
  text.MoveWindow(fits);
  text.ShowWindow();
  EXPECT_FALSE(shows_bar());
  // After a shorter text, whose room may have been narrower by just the bar.
  for (int narrower = 1; narrower < 30; ++narrower) {
    text.SetWindowText(L"One");
    text.MoveWindow({0, 0, fits.right - narrower, fits.bottom});
    PumpMessages();
    text.SetWindowText(lines);
    text.MoveWindow(fits);
    EXPECT_FALSE(shows_bar()) << narrower;
  }
}

}  // namespace
