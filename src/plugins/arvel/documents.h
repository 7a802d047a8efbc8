#pragma once

#include "plugins/common/documents_quadrants.h"
#include "usrsupport/documents/plugin_documents.h"

// The analyser's screen: documents_text.cpp has its text form, documents_analog.cpp the other.
class QDViewXmlCreatorArvel : public QDFourQuadrantScreen {
 public:
  using QDFourQuadrantScreen::QDFourQuadrantScreen;

 private:
  // A column of the tables by tariff.
  struct TariffColumn {
    int magnitude, phase;
    int heading, subheading;
    const wchar_t* limits = L"";
  };

  Piece CreateTextView() override;
  Piece CreateGeneralTab(int kind);
  Piece CreatePhasesBox(int title, std::span<const ScreenRow> rows, int kind);
  Piece CreateVoltageBox(int kind);
  Piece CreatePowerBox(int kind, bool generated);
  Piece CreateKFactorBox(int kind);
  Piece CreateEnergyBox(int kind);
  Piece CreatePairRow(const QDText& label, const QDWString& left, const QDWString& right) const;
  Piece CreateArmonicTab(const Harmonics& harmonics);
  Piece CreateArmonicRow(const Harmonics& harmonics, int order) const;

  // Of both forms.
  Piece CreateEnergyTab() const;
  Piece CreateMaxDemandTab() const;
  Piece CreateTariffRow(std::span<const TariffColumn> columns, int kind, int tariff) const;
  Piece CreateTariffPage(std::span<const TariffColumn> columns, int kind) const;
  Piece CreateInputs();
  Piece CreateAnalogInputs(bool bars);

  Piece CreateAnalogView() override;
  Piece CreatePowerPairBox(size_t index) const;
  int BarsHeight(int half_gaps, int bars) const;

  int input_rows_ = 0;   // of the higher one of the digital inputs' box and the counters'
  int analog_rows_ = 0;  // of a column
};

namespace arvel {

extern const QDAnalyserScreen::Harmonics kVoltageHarmonics, kCurrentHarmonics;
// What is consumed; the limits of what is generated have an "N" in front.
extern const std::array<QDAnalyserScreen::ScreenRow, 6> kPowerRows;

bool WriteSelection(const SelectionRequest& request, QDString& xml);
bool WriteMaxMinSelection(const SelectionRequest& request, QDString& xml);

}  // namespace arvel
