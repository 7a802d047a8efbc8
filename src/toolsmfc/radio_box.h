#pragma once

#include "toolsmfc/arrange.h"

namespace ui {

// Radio buttons whose ids follow one another, close below one another in a group box.
inline Cell RadioBox(int box, int first, int count) {
  std::vector<Cell> buttons{Put(first)};
  for (int i = 1; i < count; ++i) buttons.insert(buttons.end(), {kHalfSmallGap, Put(first + i)});
  return Box(box, {Column(std::move(buttons))});
}

}  // namespace ui
