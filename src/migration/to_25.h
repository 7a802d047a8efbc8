#pragma once

#include "migration/old_pictures.h"
#include "platform/ui/display.h"
#include "tools/xml/xml_document.h"

// Brings the screens, reports and text styles of the configuration folder, and the users, to the
// forms of release 2.5. The main configuration has nothing to change for it.
class QDTransformCfgTo25 {
 public:
  QDTransformCfgTo25(const DisplayMetrics& display, Journal& journal)
      : display_(display), journal_(journal) {}

  void transform() const;

 private:
  DisplayMetrics display_;
  Journal& journal_;
};

// These two convert one loaded document in place, unless it is of 2.5 or later. They save none.

class QDTransformScadaReportTo25 {
 public:
  QDTransformScadaReportTo25(const DisplayMetrics& display, Journal& journal)
      : display_(display), pictures_(journal) {}

  // Its pictures go to the images folder.
  void Transform(XmlDocument& document, bool is_screen);

 private:
  DisplayMetrics display_;
  OldPictures pictures_;
};

class QDTransformStyleTo25 {
 public:
  static void Transform(XmlDocument& document);
};
