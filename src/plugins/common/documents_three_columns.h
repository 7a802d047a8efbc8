#pragma once

#include "usrsupport/documents/analyser_selection.h"

// For selections with grids of three plain columns: of phases without a total, or of tariffs.
class QDThreeColumnSelection : public QDAnalyserSelection {
 public:
  using QDAnalyserSelection::QDAnalyserSelection;

 protected:
  static constexpr int kColumns = 3;

  // A grid while it is built.
  struct Lines {
    Pieces labels;
    std::vector<Pieces> cells;  // for each label
    std::array<Names, kColumns> columns;

    Names All() const;
  };

  // Adds a line with the first so many cells, unless none of them is offered.
  void AddLine(Lines& lines, const QDText& label, const std::vector<QDWString>& codes,
               const STagFont& font = {}) const;
  // The checks that tick a column each: "L1" and so on, with that letter.
  static Pieces ColumnChecks(const Lines& lines, wchar_t letter);
};
