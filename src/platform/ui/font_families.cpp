#include "platform/ui/font_families.h"

#include <QtGui/QFontDatabase>

#include "platform/ui/native.h"

namespace ui {

namespace {

int FaceOf(const QString& family, const QString& style) {
  const bool heavy = QFontDatabase::weight(family, style) >= QFont::DemiBold;
  if (QFontDatabase::font(family, style, 10).style() != QFont::StyleNormal) {
    return heavy ? FontFamily::kBoldItalic : FontFamily::kItalic;
  }
  return heavy ? FontFamily::kBold : FontFamily::kRegular;
}

}  // namespace

std::vector<FontFamily> InstalledFontFamilies() {
  std::vector<FontFamily> families;
  for (const QString& name : QFontDatabase::families()) {
    int faces = 0;
    for (const QString& style : QFontDatabase::styles(name)) {
      if (QFontDatabase::isSmoothlyScalable(name, style)) faces |= FaceOf(name, style);
    }
    if (faces) families.push_back({FromQt(name), faces});
  }
  return families;
}

}  // namespace ui
