#pragma once

#include <cstdint>
#include <string>

// How the parts of a graph look. Colours read blue, green, red.

constexpr uint32_t kGraphWhite = 0xFFFFFF;

struct GraphFont {
  enum Style { kNormal, kBold, kItalic, kItalicBold };

  void Append(std::string& out) const;

  double size;
  Style style = kNormal;
  std::string name = "Arial";
  uint32_t color = kGraphWhite;
};

// A series' entry in the legend.
struct STagLegendInfo {
  // What it tells of the values that are in view.
  enum Type { kNothing, kSum, kAverage, kMaximum, kMinimum };

  void Append(std::string& out) const;

  Type type = kNothing;
  std::string text;  // pieces of a text block
  GraphFont font{80};
  bool is_text_left = false;
  int border_x = 12, border_y = 3;
  int space = 6;
  int representation_width = 20;
};

// One scale of an axis.
struct STagGraphInfo {
  enum Position { kLeft, kRight, kTop, kBottom };
  enum Direction { kLeftToRight, kTopToBottom, kRightToLeft, kBottomToTop };

  void Append(std::string& out) const;

  Position position;
  int title_orientation;  // degrees
  int gap_x, gap_y;
  bool draws_text = true, draws_base_line = true, draws_ticks = true;
  GraphFont text_font{70}, title_font{80, GraphFont::kBold};
  uint32_t base_line_color = kGraphWhite, ticks_color = kGraphWhite;
  int ticks_length = 3;
  uint32_t background_color = 0;
  // A gradient leads from that colour to another.
  bool is_gradient = false;
  uint32_t background_target_color = 0;
  Direction background_direction = kLeftToRight;
};
