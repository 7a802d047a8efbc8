#pragma once

#include "usrsupport/documents/analyser_screen.h"

// The screen of a panel analyser that measures consumed power, made of analyser_rows.h.
class QDPanelAnalyserScreen : public QDAnalyserScreen {
 public:
  using QDAnalyserScreen::QDAnalyserScreen;

 protected:
  Piece CreateTextView() override;
  Piece CreateAnalogView() override;
};
