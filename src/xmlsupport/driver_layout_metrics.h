#pragma once

// Lengths of device screens: shares of the free space (above 0), millimetres (below 0), or one of
// these names, which depend on the viewer's font.
enum LayoutSize : int {
  LAYOUT_SIZE_COMBO = -0x1000000,
  LAYOUT_SIZE_LABEL = -0x1000001,
  LAYOUT_SIZE_TWO_LINES = -0x1000002,
  LAYOUT_SIZE_DOUBLE_LABEL = -0x1000003,
  LAYOUT_SIZE_EDIT = -0x1000004,
  LAYOUT_SIZE_BUTTON = -0x1000005,
  LAYOUT_SIZE_LABEL_PADDED = -0x1000006,
  LAYOUT_SIZE_THREE_AND_HALF_LINES = -0x1000007,
};
enum LayoutGap : int {
  LAYOUT_GAP_SMALL = -0x1000000,
  LAYOUT_GAP_SMALL_HALF = -0x1000001,
  LAYOUT_GAP_MEDIUM = -0x1000002,
  LAYOUT_GAP_MEDIUM_HALF = -0x1000003,
  LAYOUT_GAP_BIG = -0x1000004,
  LAYOUT_GAP_BIG_HALF = -0x1000005,
  LAYOUT_GAP_LABEL_EDIT = -0x1000006,
  LAYOUT_GAP_LINE = -0x1000007,
  LAYOUT_GAP_SMALL_QUARTER = -0x1000008,
  LAYOUT_GAP_SMALL_EIGHTH = -0x1000009,
};

// What a viewer's screen and font make of these lengths. A screen's description carries whole
// millimetres, which cover as many pixels as its parts need there.
class QDDriverLayoutMetrics {
 public:
  // Across and down.
  struct Lengths {
    int cx = 0;
    int cy = 0;
    bool operator==(const Lengths&) const = default;
  };

  // False, and nothing changed, unless all three are above 0: the screen's dots per inch and the
  // font's height in pixels. Comes before all else.
  bool SetupMetrics(int cx_dpi, int cy_dpi, int font_height);
  // Sets the sizes of the gaps, too, in millimetres.
  bool SetupMetricsAndGaps(int cx_dpi, int cy_dpi, int font_height, float label_edit_gap_x,
                           float label_edit_gap_y, float small_gap, float medium_gap,
                           float big_gap);

  // Pixels of a gap or a size, millimetres (below 0) of pixels: each rounded up.
  Lengths Gap2Pixels(int gap) const;
  Lengths Size2Pixels(int size) const;
  Lengths Pixels2Size(int pixels) const;

 private:
  Lengths MillimetresToPixels(float across, float down) const;

  float cx_dots_per_mm_ = 0;
  float cy_dots_per_mm_ = 0;
  int font_height_ = 0;
  Lengths label_edit_gap_;
  Lengths small_gap_;
  Lengths medium_gap_;
  Lengths big_gap_;
};
