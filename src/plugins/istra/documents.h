#pragma once

#include "plugins/common/documents_quadrants.h"

// The analyser's screen. What is generated has boxes and bars of its own, and limits whose keys
// begin with an N.
class QDViewXmlCreatorIstra : public QDFourQuadrantScreen {
 public:
  using QDFourQuadrantScreen::QDFourQuadrantScreen;

 private:
  Piece CreateTextView() override;
  Piece CreateAnalogView() override;

  Piece CreateTextPage(int kind);
};
