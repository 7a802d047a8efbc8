#pragma once

#include "usrsupport/documents/selection_creator.h"

// What the selections of three-phase analysers are made of: grids with a box for each phase, whose
// lines, columns and phases can be ticked at once. A layout that offers nothing is no piece.
class QDAnalyserSelection : public QDSelectionCreator {
 public:
  // Where a quantity's variables stand.
  enum Cells {
    kPhases,     // L1, L2, L3 and III
    kNoMinimum,  // the same, but for the minima
    kInL1,       // one for all phases, as the frequency; never split by tariff
    kTotal,      // one without kinds, as an energy: in III of the values
    kNumbered,   // those of an input: in III, with its number in the label
    kOneInput,   // the same, with a label that tells what it measures
    kOutput,     // one without kinds: in III of the values, with its number in the label
  };
  struct SelectionRow {
    int magnitude;
    int label;
    Cells cells = kPhases;
    int number = 0;
    const wchar_t* suffix = nullptr;  // behind the label
    bool HasNumberInLabel() const { return cells == kNumbered || cells == kOutput; }
  };
  // The whole spectra of a quantity.
  struct Spectrum {
    int magnitude;
    int label;
  };

  using QDSelectionCreator::QDSelectionCreator;

  // For each kind of value that the row has, from that one on: the codes of its four cells, or "".
  static std::vector<std::vector<QDWString>> CodesOf(const SelectionRow& row, int first_kind);

 protected:
  // A line of a grid: for each of its blocks, the codes of the cells or "".
  struct Group {
    QDText label;
    std::vector<std::vector<QDWString>> codes;
    bool with_tariffs = true;
  };
  // The column of labels, then a framed one for each title; and how many lines they have.
  struct Grid {
    Pieces columns;
    int lines = 0;
    std::vector<bool> offers = {};  // by title: whether its column has a box
  };
  // The lines of these rows, with a block for each kind of value from `first_kind` to `last_kind`.
  static std::vector<Group> GroupsOf(std::span<const SelectionRow> rows, int first_kind,
                                     int last_kind = magnitude::kMinimum);
  static std::vector<Group> HarmonicGroups(int magnitude, int first_order, int last_order);
  static QDText LabelOf(const SelectionRow& row);
  // With three or four cells a block; `empty_lines` stand below the others.
  Grid CreateGrid(const std::vector<int>& titles, int cells, const std::vector<Group>& groups,
                  int empty_lines = 0) const;
  // A column of a grid in its frame, which fills the height.
  virtual Piece CreateGridColumn(screen::Box frame, const Pieces& heads, const Pieces& lines) const;

  // Values, maxima and minima.
  Piece CreateGeneralLayout(std::span<const SelectionRow> rows) const;
  // The whole selection of extremes; it embeds the pictures itself.
  Piece CreateMaxMinLayout(std::span<const SelectionRow> rows);
  // The orders from 1 on, in two halves.
  Piece CreateHarmonicsLayout(int magnitude, int orders) const;
  // The digital outputs from 1 on.
  Piece CreateOutputsLayout(int outputs) const;
  // The whole spectrum of each phase, for who asks for harmonics.
  Piece CreateSpectrumLayout(int magnitude, int label) const;
  Piece CreateSpectrumLayout(std::span<const Spectrum> spectra) const;

 private:
  struct Block;
  Piece CreateBlockLine(const Group& group, size_t index, Block& block, Names& names,
                        bool& has_variants) const;
  Piece CreatePhaseChecks(int title, const Block& block) const;
  Piece CellsLine(Piece first, const Pieces& cells) const;
};
