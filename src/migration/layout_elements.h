#pragma once

#include "migration/old_pictures.h"
#include "tools/xml/xml_document.h"

// How the lengths of an old page become those of a new one.
struct QDPageMetrics {
  struct Side {
    double scale = 1;
    double pixels_a_millimetre = 1;
  };
  Side across, down;
};

namespace migration {

// Appends the elements of a page of the form before 2.5 to the new page, whose size is given in old
// lengths: the background, then the others from the lowest layer up. Returns how many of them are
// left out, because they lack what their kind needs.
int ConvertElements(const XmlNode& old, XmlNode& page, double width, double height,
                    const QDPageMetrics& metrics, OldPictures& pictures);

// Filters of variables used to end in "#", and now do in ":".
QDWString WithNewFilters(QDWString formula);

}  // namespace migration
