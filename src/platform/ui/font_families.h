#pragma once

#include <vector>

#include "tools/string.h"

namespace ui {

struct FontFamily {
  enum Face { kRegular = 1, kBold = 2, kItalic = 4, kBoldItalic = 8 };
  QDWString name;  // as CFont takes it
  int faces = 0;   // those that are installed
};

// The installed families that can be drawn in every size, by name. GUI thread.
std::vector<FontFamily> InstalledFontFamilies();

}  // namespace ui
