#pragma once

#include "usrsupport/documents/analyser_selection.h"
#include "usrsupport/form_dialog.h"

// A grid of a selection dialog: a button at the left of each line, and blocks of boxes.

struct GridBlock {
  Words title;               // of its frame; none without one
  std::vector<Words> heads;  // a button for each column; none: one column without
  int row_button = 0;        // a small button in each line ticks so many columns from the first
  bool all_button = true;
};

struct GridLine {
  Words label;
  std::vector<QDWString> codes;  // block after block, column after column; "" for no box
  bool tariffs = false;          // marked when tariffs are asked for
};

struct Grid {
  std::vector<GridBlock> blocks;
  std::vector<GridLine> lines;
};

// Values, maxima and minima, or those up to `last_kind`; each of L1, L2, L3 and III.
Grid PhaseGrid(std::span<const QDAnalyserSelection::SelectionRow> rows,
               int last_kind = magnitude::kMinimum);
Words LabelOf(const QDAnalyserSelection::SelectionRow& row);
// These orders; those above `highest` have no boxes.
Grid HarmonicGrid(int magnitude, int first, int last, int highest);
// The orders from 1 on in two halves; those above `highest` have no boxes.
std::vector<Grid> HarmonicGrids(int magnitude, int orders, int highest);
// The whole spectrum of each phase.
Grid SpectrumGrid(int magnitude, const Words& label);
