#pragma once

#include "plugins/common/documents_quadrants.h"
#include "plugins/quality/documents_rows.h"

// The screen of a power-quality analyser: its values in four quadrants, lamps for events and
// inputs, the phasor diagram, and buttons that lead to what it has recorded.
class QDViewXmlCreatorQuality : public QDFourQuadrantScreen {
 public:
  // The model outlives it.
  QDViewXmlCreatorQuality(const quality::Model& model, QDDriver& driver,
                          const QDDriverLayoutMetrics& metrics);

 private:
  Piece CreateTextView() override;
  Piece CreateAnalogView() override;
  bool HasExtremes() const override { return false; }

  // Half as wide as its line.
  static Piece InTheMiddle(const Piece& piece);

  // The text form
  static Piece CreateTextColumn(const std::vector<Weighted>& boxes);
  Piece CreateEnergyCountersBox();

  // The analog form
  Line CreateVoltagesLine();
  Line PowerBarsLine(const ScreenRow& left, const ScreenRow& right) const;
  Line CreateLampsLine() const;

  // What both have (documents_boxes.cpp)
  void EmbedLamps();
  // Red while the variable is 1, and grey while it has no value.
  screen::Horizontal Lamp(const wchar_t* code, const QDWString& otherwise, int gap_before) const;
  screen::Horizontal EventLampsRow(const quality::VariableRow& row, int label_share,
                                   int share) const;
  Piece CreateEventLampsBox() const;
  Piece CreateEventLampsGridBox() const;
  Piece CreateDigitalInputsBox() const;
  // A code that is null stands for the reference, at 0 degrees.
  Piece CreateAnglesRow(const wchar_t* label, std::initializer_list<const wchar_t*> codes) const;
  Piece CreatePhasorBox() const;
  // Of those phases of these quantities that the device has.
  Piece CreateGraphButton(int text, std::initializer_list<const wchar_t*> stems) const;
  Piece CreateLoggerBox() const;

  const quality::Model& model_;
  QDWString grey_lamp_, red_lamp_, green_lamp_;
  QDDriverLayoutMetrics::Lengths lamp_cell_;
};
