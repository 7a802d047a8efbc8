#pragma once

#include <initializer_list>
#include <vector>

#include "toolsmfc/layout.h"

// A dialog's layout as one nested expression:
//
//   ui::Arrange(*this, Column{LabelAbove(5601, 5600), LabelAbove(5603, 5602),
//                             Row{25, LabelAbove(5604, 5606), 25}, OkCancel()});
//
// A number is a gap: kSmallGap and its like, or a share. Between two cells without a gap lies a
// small one. A control gets the height of its kind (those that can grow share what is left by their
// heights), cells of a row get equal shares; Sized says otherwise.
namespace ui {

class Cell {
 public:
  Cell(int gap) : kind_(kGap), size_(gap) {}  // NOLINT: numbers in a list are gaps

  enum Kind { kGap, kItem, kLabelled, kRow, kColumn };
  static constexpr int kNatural = -0x7FFFFFFF;

 protected:
  Cell(Kind kind, std::vector<Cell> cells) : kind_(kind), cells_(std::move(cells)) {}
  Cell(Kind kind, int id, int label, int button)
      : kind_(kind), id_(id), label_(label), button_(button) {}

 private:
  friend Cell Put(int id);
  friend Cell LabelAbove(int label, int control, int button);
  friend Cell Sized(int size, Cell cell);
  friend Cell Box(int box, std::initializer_list<Cell> cells);
  friend struct Builder;

  Kind kind_;
  int size_ = kNatural;
  int id_ = 0;
  int label_ = 0;
  int button_ = 0;
  int box_ = 0;
  std::vector<Cell> cells_;
};

struct Row : Cell {
  Row(std::initializer_list<Cell> cells) : Cell(kRow, cells) {}
  explicit Row(std::vector<Cell> cells) : Cell(kRow, std::move(cells)) {}
};
struct Column : Cell {
  Column(std::initializer_list<Cell> cells) : Cell(kColumn, cells) {}
  explicit Column(std::vector<Cell> cells) : Cell(kColumn, std::move(cells)) {}
};

Cell Put(int id);
// A label above its control, and a small button at the control's right if there is one. A paragraph
// as the label has the lines that its text needs now.
Cell LabelAbove(int label, int control, int button = 0);
// A cell with a size code of its own: a share, millimetres, or a height of layout.h.
Cell Sized(int size, Cell cell);
// Cells below one another in a group box.
Cell Box(int box, std::initializer_list<Cell> cells);
// An edit field with its spin buttons, and a swatch with its label.
Cell WithSpin(int edit, int spin);
Cell SwatchAndLabel(int swatch, int label);
// The last row of a dialog.
Cell OkCancel(int ok = 1, int cancel = 2);

// Lays the window out, now and at every change of its size, with a small gap around. A window in
// which nothing can grow becomes as high as its cells; one that can grows no smaller than them.
// Cells whose controls are all hidden take no room; call it again after showing others.
void Arrange(CWnd& window, const Cell& root);

// The layout of a part of a window, such as a page behind a tab, of the controls shown now.
struct Arrangement {
  int height;  // that it asks for
  std::function<void(const RECT& room)> place;
};
Arrangement ArrangePart(CWnd& window, const Cell& root);

}  // namespace ui
