#include "xmlsupport/driver_layout_metrics.h"

#include "tools/numbers.h"

namespace {

using Lengths = QDDriverLayoutMetrics::Lengths;

constexpr int kFirstName = LAYOUT_SIZE_COMBO;  // this and below are names, no millimetres
constexpr int kEdge = 2;                       // of an input field, in pixels

int Up(double x) { return static_cast<int>(DCeil(x, -1)); }

Lengths Part(const Lengths& gap, int n) { return {gap.cx / n, gap.cy / n}; }

}  // namespace

bool QDDriverLayoutMetrics::SetupMetrics(int cx_dpi, int cy_dpi, int font_height) {
  return SetupMetricsAndGaps(cx_dpi, cy_dpi, font_height, 0.0f, 0.3f, 2.0f, 4.0f, 10.0f);
}

bool QDDriverLayoutMetrics::SetupMetricsAndGaps(int cx_dpi, int cy_dpi, int font_height,
                                                float label_edit_gap_x, float label_edit_gap_y,
                                                float small_gap, float medium_gap, float big_gap) {
  if (cx_dpi <= 0 || cy_dpi <= 0 || font_height <= 0) return false;
  cx_dots_per_mm_ = static_cast<float>(cx_dpi / 25.4);
  cy_dots_per_mm_ = static_cast<float>(cy_dpi / 25.4);
  font_height_ = font_height;
  label_edit_gap_ = MillimetresToPixels(label_edit_gap_x, label_edit_gap_y);
  small_gap_ = MillimetresToPixels(small_gap, small_gap);
  medium_gap_ = MillimetresToPixels(medium_gap, medium_gap);
  big_gap_ = MillimetresToPixels(big_gap, big_gap);
  return true;
}

Lengths QDDriverLayoutMetrics::MillimetresToPixels(float across, float down) const {
  return {Up(cx_dots_per_mm_ * across), Up(cy_dots_per_mm_ * down)};
}

Lengths QDDriverLayoutMetrics::Gap2Pixels(int gap) const {
  if (gap > kFirstName) {
    return MillimetresToPixels(static_cast<float>(-gap), static_cast<float>(-gap));
  }
  switch (gap) {
    case LAYOUT_GAP_SMALL_HALF:
      return Part(small_gap_, 2);
    case LAYOUT_GAP_MEDIUM:
      return medium_gap_;
    case LAYOUT_GAP_MEDIUM_HALF:
      return Part(medium_gap_, 2);
    case LAYOUT_GAP_BIG:
      return big_gap_;
    case LAYOUT_GAP_BIG_HALF:
      return Part(big_gap_, 2);
    case LAYOUT_GAP_LABEL_EDIT:
      return label_edit_gap_;
    case LAYOUT_GAP_LINE:
      return {0, font_height_ + 1};
    case LAYOUT_GAP_SMALL_QUARTER:
      return Part(small_gap_, 4);
    case LAYOUT_GAP_SMALL_EIGHTH:
      return Part(small_gap_, 8);
    default:
      return small_gap_;
  }
}

Lengths QDDriverLayoutMetrics::Size2Pixels(int size) const {
  const int line = font_height_;
  switch (size) {
    case LAYOUT_SIZE_COMBO:
    case LAYOUT_SIZE_BUTTON:
      return {0, line + 2 * kEdge};
    case LAYOUT_SIZE_LABEL:
      return {0, line};
    case LAYOUT_SIZE_TWO_LINES:
      return {0, label_edit_gap_.cy + 2 * line + 8};
    case LAYOUT_SIZE_DOUBLE_LABEL:
      return {0, 2 * line};
    case LAYOUT_SIZE_EDIT:
      return {0, line + 2 * kEdge + 4};
    case LAYOUT_SIZE_LABEL_PADDED:
      return {0, line + 6};
    case LAYOUT_SIZE_THREE_AND_HALF_LINES:
      return {0, 7 * line / 2};
    default:
      return MillimetresToPixels(static_cast<float>(-size), static_cast<float>(-size));
  }
}

Lengths QDDriverLayoutMetrics::Pixels2Size(int pixels) const {
  return {Up(-pixels / cx_dots_per_mm_), Up(-pixels / cy_dots_per_mm_)};
}
