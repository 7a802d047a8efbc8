#include "plugins/common/documents_panel.h"

#include "plugins/common/analyser_rows.h"

using namespace analyser_rows;

screen::Piece QDPanelAnalyserScreen::CreateTextView() {
  QDDriverControlTab tabs = CreateValueTabs(kLeftBoxes, kRightBoxes);
  tabs.AddTab(CreateArmonicPage(kHarmonics), 140, TextId(562_text));
  return CreateTabbedView(tabs);
}

screen::Piece QDPanelAnalyserScreen::CreateAnalogView() {
  return CreateLinesView({
      BarLine(kVoltageBars, 3),
      BarLine(kCurrentBars, 3),
      BarLine({CreateBarBox(kFrequencyBar), CreateMaxDemandAnalogBox(271_text, kMd)}, 3),
      BarLine(kPowerBars, 4),
      BarLine(kFactorBars, 4),
      ArmonicLine(kHarmonics),
      EnergyLine(kEnergyBoxes),
      {TextHeight(7, 6), LayoutAnalogBoxes({CreateTextBox(kOutputBox, kInstant)})},
  });
}
