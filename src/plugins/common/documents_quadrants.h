#pragma once

#include "plugins/common/analyser_rows.h"

// What the documents of instruments that measure in four quadrants have in common.

// The magnitude of what is generated.
constexpr int Generated(int consumed) { return consumed + 1; }

namespace quadrant_rows {

using namespace analyser_rows;

constexpr SelectionRow Plus(int magnitude, int label, QDAnalyserSelection::Cells cells = kPhases) {
  return {magnitude, label, cells, 0, L" (+)"};
}
constexpr SelectionRow Minus(int magnitude, int label, QDAnalyserSelection::Cells cells = kPhases) {
  return {Generated(magnitude), label, cells, 0, L" (-)"};
}

constexpr std::array<SelectionRow, 7> NetworkRows() {
  return {{{kVoltage, 342_text},
           {kLineVoltage, 343_text},
           {kVoltageDistortion, 346_text},
           {kFrequency, 135_text, kInL1},
           {kCurrent, 126_text},
           {kNeutralCurrent, 169_text},
           {kCurrentDistortion, 347_text}}};
}

constexpr SelectionRow kSignedPowers[] = {
    Plus(kActivePower, 240_text),     Plus(kCapacitivePower, 344_text),
    Plus(kInductivePower, 345_text),  Plus(kApparentPower, 241_text),
    Plus(kPowerFactor, 133_text),     Plus(kCosPhi, 32961_text),
    Minus(kActivePower, 240_text),    Minus(kCapacitivePower, 344_text),
    Minus(kInductivePower, 345_text), Minus(kApparentPower, 241_text),
    Minus(kPowerFactor, 133_text),    Minus(kCosPhi, 32961_text),
};

constexpr QDAnalyserSelection::Spectrum kBothSpectra[] = {{kCurrentHarmonic, 809_text},
                                                          {kVoltageHarmonic, 808_text}};

// One table after the other.
inline std::vector<SelectionRow> Joined(
    std::initializer_list<std::span<const SelectionRow>> tables) {
  std::vector<SelectionRow> rows;
  for (const auto& table : tables) rows.insert(rows.end(), table.begin(), table.end());
  return rows;
}

}  // namespace quadrant_rows

class QDFourQuadrantScreen : public QDAnalyserScreen {
 public:
  using QDAnalyserScreen::QDAnalyserScreen;

 protected:
  // A box of a text page, and how high it is beside the others.
  struct Weighted {
    Piece box;
    int weight;
  };

  // These rows of what is generated. `key_prefix` comes before the keys of their limits.
  Piece CreateGeneratedBox(int title, std::span<const ScreenRow> rows, int kind,
                           const wchar_t* key_prefix);
  // Bars: for each phase what is consumed beside what is generated.
  Piece CreatePowerPairBox(const ScreenRow& row) const;
  // The energy that is consumed above the one that is generated.
  Piece CreateEnergyPairBox(int magnitude, int title) const;
  // The consumed and the generated energies, below these two headings.
  Piece CreateEnergyBox(const QDText& consumed, const QDText& generated);
  // The boxes that are there, below the names of the phases. `free_weight` stays empty below them.
  static Piece CreateColumn(const std::vector<Weighted>& boxes, int free_weight = 0);
  // The box of the orders from `first` to the last, below the names of the phases.
  Piece CreateHarmonicColumn(const Harmonics& harmonics, int first);
  // A page of those of two columns that are there.
  static Piece SideBySide(const Piece& left, const Piece& right);

 private:
  Piece CreateEnergyLayout(int magnitude, int label) const;
};
