#pragma once

// The measures of a display. As it stands it is one of 96 dots an inch.
struct DisplayMetrics {
  static constexpr double kMillimetresAnInch = 25.4;

  // One direction of it.
  struct Side {
    int pixels;
    int dots_an_inch = 96;  // what programs draw with, whatever its true size
    double millimetres = pixels * kMillimetresAnInch / dots_an_inch;
  };
  Side across{1024};
  Side down{768};
};

// Those of the main display; the above without one, or when it does not tell its size.
DisplayMetrics MainDisplay();
