#include "xmlsupport/driver_layout_metrics.h"

#include <gtest/gtest.h>

// At 96 dots per inch with a font of 13 pixels: what a screen's description carries of each length.
TEST(DriverLayoutMetrics, CoversTheViewersPixelsWithMillimetres) {
  QDDriverLayoutMetrics metrics;
  for (const auto& [x, y, font] : {std::tuple(96, 0, 13), {0, 96, 13}, {96, 96, -1}}) {
    EXPECT_FALSE(metrics.SetupMetrics(x, y, font));
  }
  ASSERT_TRUE(metrics.SetupMetrics(96, 96, 13));
  using Lengths = QDDriverLayoutMetrics::Lengths;
  struct {
    int gap;
    Lengths millimetres;
  } gaps[] = {
      {-1, {-2, -2}},
      {-5, {-6, -6}},
      {-10, {-11, -11}},
      {LAYOUT_GAP_SMALL, {-3, -3}},
      {LAYOUT_GAP_BIG, {-11, -11}},
      {LAYOUT_GAP_LABEL_EDIT, {0, -1}},
      {LAYOUT_GAP_SMALL_EIGHTH - 1, {-3, -3}},
  };
  const auto back = [&](const Lengths& pixels) {
    return Lengths{metrics.Pixels2Size(pixels.cx).cx, metrics.Pixels2Size(pixels.cy).cy};
  };
  for (const auto& c : gaps) EXPECT_EQ(back(metrics.Gap2Pixels(c.gap)), c.millimetres) << c.gap;
  EXPECT_EQ(back(metrics.Size2Pixels(LAYOUT_SIZE_LABEL)), (Lengths{0, -4}));
  EXPECT_EQ(back(metrics.Size2Pixels(LAYOUT_SIZE_THREE_AND_HALF_LINES)), (Lengths{0, -12}));
  EXPECT_EQ(back(metrics.Size2Pixels(-5)), (Lengths{-6, -6}));
}
