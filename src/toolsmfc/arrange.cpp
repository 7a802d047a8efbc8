#include "toolsmfc/arrange.h"

#include "platform/ui/controls.h"
#include "platform/ui/item_controls.h"
#include "toolsmfc/hyperlink.h"

namespace ui {

Cell Put(int id) { return Cell(Cell::kItem, id, 0, 0); }
Cell LabelAbove(int label, int control, int button) {
  return Cell(Cell::kLabelled, control, label, button);
}

Cell Sized(int size, Cell cell) {
  cell.size_ = size;
  return cell;
}

Cell Box(int box, std::initializer_list<Cell> cells) {
  Cell column = Column(cells);
  column.box_ = box;
  return column;
}

Cell WithSpin(int edit, int spin) { return Row{Put(edit), 0, Sized(-4, Put(spin))}; }
Cell SwatchAndLabel(int swatch, int label) { return Row{Sized(-7, Put(swatch)), Put(label)}; }

// A dialog that has only one of the two gets that one in the middle.
Cell OkCancel(int ok, int cancel) {
  constexpr int kWidth = -32;  // millimetres
  return Sized(kButtonHeight, Row{50, Sized(kWidth, Put(ok)), Sized(kWidth, Put(cancel)), 50});
}

// Turns cells into layouts, which live as long as it does.
struct Builder {
  CWnd& window;
  std::vector<std::unique_ptr<QDLayout>> layouts = {};

  // The height that a cell asks for, and whether it takes more when there is more.
  struct Height {
    int pixels;
    bool grows;
  };

  bool IsShown(int id) const {
    const CWnd* item = window.GetDlgItem(id);
    return item && item->IsWindowVisible();
  }

  bool IsShown(const Cell& cell) const {
    if (cell.kind_ == Cell::kGap) return false;
    if (cell.kind_ == Cell::kItem || cell.kind_ == Cell::kLabelled) return IsShown(cell.id_);
    return std::any_of(cell.cells_.begin(), cell.cells_.end(),
                       [this](const Cell& inner) { return IsShown(inner); });
  }

  // Those to be seen, with gaps between them and none left over from hidden ones.
  std::vector<Cell> Shown(const std::vector<Cell>& cells) const {
    std::vector<Cell> shown;
    for (size_t i = 0; i < cells.size(); ++i) {
      const bool gap = cells[i].kind_ == Cell::kGap;
      const bool hidden_before =
          i > 0 && cells[i - 1].kind_ != Cell::kGap && !IsShown(cells[i - 1]);
      if (gap ? hidden_before : !IsShown(cells[i])) continue;
      if (!gap && !shown.empty() && shown.back().kind_ != Cell::kGap) shown.push_back(kSmallGap);
      shown.push_back(cells[i]);
    }
    return shown;
  }

  Height HeightOfItem(int id) const {
    const CWnd* item = window.GetDlgItem(id);
    const int line = QDLayout::charHeight;
    if (item && item->FixedHeight()) return {item->FixedHeight(), false};
    if (dynamic_cast<const CStatic*>(item)) return {line, false};
    if (const auto* link = dynamic_cast<const QDHyperlink*>(item)) {
      return {link->ContentHeight() + 6, false};
    }
    if (const auto* button = dynamic_cast<const CButton*>(item)) {
      return {button->IsBox() ? line + 4 : QDLayout::Size2Pixels(kButtonHeight).cy, false};
    }
    if (const auto* edit = dynamic_cast<const CEdit*>(item); edit && edit->HasLines()) {
      return {4 * line, true};
    }
    if (dynamic_cast<const CEdit*>(item) || dynamic_cast<const CComboBox*>(item)) {
      return {line + 8, false};
    }
    if (dynamic_cast<const CProgressCtrl*>(item)) return {20, false};
    if (dynamic_cast<const CTabCtrl*>(item)) return {9 * line, true};
    return {6 * line, true};
  }

  // One line, or what a wrapped text needs across the window.
  int HeightOfLabel(int id) const {
    const auto* label = dynamic_cast<const CStatic*>(window.GetDlgItem(id));
    const int width = window.GetClientRect().Width() - 2 * QDLayout::smallGap.cx;
    return std::max(QDLayout::charHeight, label ? label->HeightFor(width) : 0);
  }

  Height HeightOf(const Cell& cell) const {
    if (cell.size_ < 0 && cell.size_ != Cell::kNatural) {
      return {QDLayout::Size2Pixels(cell.size_).cy, false};
    }
    switch (cell.kind_) {
      case Cell::kItem:
        return HeightOfItem(cell.id_);
      case Cell::kLabelled: {
        const Height item = HeightOfItem(cell.id_);
        const int label = HeightOfLabel(cell.label_);
        return {item.pixels + label + QDLayout::labelEditGap.cy, item.grows};
      }
      case Cell::kRow: {
        Height row{0, false};
        for (const Cell& inner : Shown(cell.cells_)) {
          if (inner.kind_ == Cell::kGap) continue;
          const Height height = HeightOf(inner);
          row.pixels = std::max(row.pixels, height.pixels);
          row.grows |= height.grows;
        }
        return row;
      }
      case Cell::kColumn: {
        const int box = QDLayout::charHeight + 2 * kEdge + 1 + QDLayout::smallGap.cy;
        Height column{cell.box_ ? box : 0, false};
        for (const Cell& inner : Shown(cell.cells_)) {
          if (inner.kind_ == Cell::kGap) {
            if (inner.size_ <= 0) column.pixels += QDLayout::Gap2Pixels(inner.size_).cy;
            column.grows |= inner.size_ > 0;
            continue;
          }
          const Height height = HeightOf(inner);
          column.pixels += height.pixels;
          column.grows |= height.grows;
        }
        return column;
      }
      case Cell::kGap:
        break;
    }
    return {0, false};
  }

  template <class T>
  T& Make() {
    layouts.push_back(std::make_unique<T>(window.Handle()));
    return static_cast<T&>(*layouts.back());
  }

  // Adds a cell to its row or column at that many pixels, or at a share.
  void Add(QDLayout& outer, const Cell& cell, int share, int pixels) {
    QDLayout::CObject element;
    element.kind = share ? QDLayout::CObject::kProportional : 0;
    element.size = share ? share : pixels;
    if (cell.kind_ == Cell::kItem) {
      element.kind |= QDLayout::CObject::kWindow;
      element.window = window.Id2HWND(cell.id_);
    } else {
      element.kind |= QDLayout::CObject::kLayout;
      element.layout = &Build(cell);
    }
    outer.AddObject(element);
  }

  QDLayout& Build(const Cell& cell) {
    if (cell.kind_ == Cell::kLabelled) return BuildLabelled(cell);
    return cell.kind_ == Cell::kRow ? BuildRow(cell) : BuildColumn(cell);
  }

  QDLayout& BuildLabelled(const Cell& cell) {
    auto& column = Make<Plain>();
    column.AddObject({QDLayout::CObject::kWindow, HeightOfLabel(cell.label_),
                      window.Id2HWND(cell.label_), nullptr});
    column.AddGap(kLabelEditGap);
    if (!cell.button_) {
      column.AddControl(cell.id_, 100);
      return column;
    }
    auto& row = Make<QDHoritzontalLayout>();
    row.AddControl(cell.id_, 100);
    row.AddGap(kHalfSmallGap);
    row.AddObject({QDLayout::CObject::kWindow, 30, window.Id2HWND(cell.button_), nullptr});
    column.AddLayout(&row, 100);
    return column;
  }

  QDLayout& BuildRow(const Cell& cell) {
    auto& row = Make<QDHoritzontalLayout>();
    const std::vector<Cell> cells = Shown(cell.cells_);
    int left = 100;
    int equal = 0;
    for (const Cell& inner : cells) {
      if (inner.size_ > 0) left -= inner.size_;
      if (inner.size_ == Cell::kNatural) ++equal;
    }
    for (const Cell& inner : cells) {
      if (inner.kind_ == Cell::kGap) {
        row.AddGap(inner.size_);
        continue;
      }
      int share = std::max(inner.size_, 0);
      if (inner.size_ == Cell::kNatural) {
        share = std::max(left / equal--, 1);  // NOLINT: it counts these cells
        left -= share;
      }
      Add(row, inner, share, QDLayout::Size2Pixels(inner.size_).cx);
    }
    return row;
  }

  QDLayout& BuildColumn(const Cell& cell) {
    auto& column = Make<Plain>();
    if (cell.box_) column.SetBoxControl(cell.box_, kSmallGap, true);
    const std::vector<Cell> cells = Shown(cell.cells_);
    int left = 100;
    int growing = 0;  // pixels of those that share what is left
    for (const Cell& inner : cells) {
      if (inner.size_ > 0) left -= inner.size_;
      const Height height = HeightOf(inner);
      if (inner.size_ == Cell::kNatural && height.grows) growing += height.pixels;
    }
    for (const Cell& inner : cells) {
      if (inner.kind_ == Cell::kGap) {
        column.AddGap(inner.size_);
        continue;
      }
      const Height height = HeightOf(inner);
      int share = std::max(inner.size_, 0);
      if (inner.size_ == Cell::kNatural && height.grows) {
        share = std::max(left * height.pixels / growing, 1);
        left -= share;
        growing -= height.pixels;
      }
      Add(column, inner, share, height.pixels);
    }
    return column;
  }

  // A column that begins where its rectangle does.
  class Plain : public QDVerticalLayout {
   public:
    using QDVerticalLayout::QDVerticalLayout;
    int TopMargin() const override { return 0; }
  };
};

Arrangement ArrangePart(CWnd& window, const Cell& root) {
  if (QDLayout::charHeight == 0) QDLayout::SetupMetrics();
  const auto builder = std::make_shared<Builder>(Builder{window});
  QDLayout& layout = builder->Build(Column{root});
  return {builder->HeightOf(root).pixels,
          [builder, &layout](const RECT& room) { layout.Layout(room); }};
}

void Arrange(CWnd& window, const Cell& root) {
  if (QDLayout::charHeight == 0) QDLayout::SetupMetrics();
  const auto builder = std::make_shared<Builder>(Builder{window});
  QDLayout& layout = builder->Build(Column{root});
  const SIZE margin = QDLayout::smallGap;
  const Builder::Height height = builder->HeightOf(root);
  const RECT client = window.GetClientRect();
  const int needed = height.pixels + 2 * margin.cy;
  if (!window.IsPage()) {
    constexpr int kNarrowest = 270;  // pixels, for OK and Cancel
    const int least_width = std::max(client.Width() / 2, std::min(client.Width(), kNarrowest));
    window.SetMinimumSize({least_width, needed});
    if (height.grows ? client.Height() < needed : client.Height() != needed) {
      window.SetClientSize({client.Width(), needed});
    }
  }
  window.SetLayout([builder, &layout, margin](const RECT& room) {
    RECT inside = room;
    inside.Inflate(-margin.cx, -margin.cy);
    layout.Layout(inside);
  });
}

}  // namespace ui
