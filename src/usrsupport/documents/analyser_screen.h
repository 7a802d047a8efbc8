#pragma once

#include <span>

#include "usrsupport/documents/device_screen.h"
#include "xmlsupport/driver_control.h"

// What the screens of three-phase analysers are made of. The text form: tabs for the values, the
// maxima, the minima and the harmonics. The analog form: lines of boxes with bars.
class QDAnalyserScreen : public QDDeviceScreen {
 public:
  // A quantity on a text page, or in an analog box.
  struct ScreenRow {
    int magnitude;
    int label;
    SVariableLimitData limits = {};
    int first_phase = 0;
    int last_phase = magnitude::kThreePhase;
    const wchar_t* only_bar = nullptr;  // analog: the box has one bar, with this text
  };
  // One variable without kinds or phases. A number is that of an input or output, and goes into the
  // label too.
  struct SingleRow {
    int magnitude;
    int label;
    int number = -1;
  };
  // The text pages that show a box: those up to that kind.
  struct ScreenBox {
    int title;
    int last_kind;
    std::span<const ScreenRow> rows;
    std::span<const SingleRow> single_rows = {};
  };
  struct Harmonics {
    int magnitude;
    int orders;
    const wchar_t* limits_key;  // "ARM%dA"
    int title;
  };

  using QDDeviceScreen::QDDeviceScreen;

 protected:
  // A piece of the analog form and its height.
  using Line = QDDriverLayout::CObject;

  // The text form

  Piece CreateTextBox(const ScreenBox& box, int kind, int label_share = kUsualLabelShare);
  // Two columns of boxes, each below the names of the phases.
  Piece CreateTextPage(std::span<const ScreenBox> left, std::span<const ScreenBox> right, int kind);
  // Such a page for each kind of value.
  QDDriverControlTab CreateValueTabs(std::span<const ScreenBox> left,
                                     std::span<const ScreenBox> right);
  Piece CreateArmonicPage(const Harmonics& harmonics);
  // The names of the phases above values of that share.
  static Piece PhaseHeadings(int phases, int share);
  static Piece Headings(const std::vector<QDText>& texts, int share);
  // A label and a value for each code, where the columns are not phases.
  Piece CreateValuesRow(const QDText& label, const std::vector<QDWString>& codes,
                        const SVariableLimitData& limits) const;
  // The boxes that are there, below their headings. Two that keep thirds leave the last one empty.
  static Piece CreateBoxColumn(Piece headings, Pieces boxes, bool keeps_thirds = false);
  // The whole form: status, tabs or a single page, and the reset button.
  Piece CreateTabbedView(Piece tabs) const;

  // The analog form

  Piece CreateBarBox(const ScreenRow& row);
  // Up to three boxes, high enough for so many bars.
  Line BarLine(std::span<const ScreenRow> boxes, int bars);
  Line BarLine(const Pieces& boxes, int bars) const;
  // Of the three-phase demand, or else of those of the phases.
  Piece CreateMaxDemandAnalogBox(int label, const SVariableLimitData& limits);
  // Three bars for each order. Its title names no unit: the first order has another one.
  Line ArmonicLine(const Harmonics& harmonics);
  // Up to three boxes with a big number, of as many decimals as the user has chosen unless given.
  Line EnergyLine(std::span<const SingleRow> energies, std::optional<int> decimals = {}) const;
  // So many half gaps and lines of text.
  int TextHeight(int half_gaps, int lines) const;
  // The whole form: status, the lines that are there, and the reset button.
  Piece CreateLinesView(const std::vector<Line>& lines) const;

  // A model without extremes has no reset button in either form.
  virtual bool HasExtremes() const { return true; }

 private:
  Piece ArmonicColumn(std::span<const Piece> rows, int places) const;
};
