#pragma once

#include <concepts>
#include <memory>
#include <span>
#include <vector>

#include "xmlsupport/screen_writer.h"

// A screen is a tree of layouts and controls, written as one nested expression:
//
//   using namespace screen;
//   Horizontal{kGap, {40, Label(TextId(126))}, kHalfGap, {60, value}, kGap}
//
// A number alone is a gap, a pair is a size and what takes it. Both are shares of the free space
// (above 0), millimetres (below 0) or the names below. Controls and layouts are values: fill one,
// then hand it over.

class QDDriverControl;

// A control or a layout.
class QDScreenElement {
 public:
  virtual ~QDScreenElement() = default;
  // `size` is what the layout around gives it.
  virtual void CreateXmlDocument(QDScreenWriter& out, int size) const = 0;
  // The millimetres, below 0, that its own size takes across and down. Only layouts and frames have
  // one.
  virtual QDDriverLayoutMetrics::Lengths FixedSize(QDScreenWriter&) const { return {}; }

 protected:
  QDScreenElement() = default;
  QDScreenElement(const QDScreenElement&) = default;
  QDScreenElement& operator=(const QDScreenElement&) = default;
};

namespace screen {

// Gaps.
constexpr int kGap = LAYOUT_GAP_SMALL;
constexpr int kHalfGap = LAYOUT_GAP_SMALL_HALF;
// Heights.
constexpr int kEditLine = LAYOUT_SIZE_COMBO;
constexpr int kLabelLine = LAYOUT_SIZE_LABEL;
constexpr int kBarLine = LAYOUT_SIZE_THREE_AND_HALF_LINES;
constexpr int kOwnSize = 0;  // of a layout or a frame: its FixedSize

// A finished control or layout, cheap to copy; or none, where the variables to show are missing.
class Piece {
 public:
  Piece() = default;
  template <std::derived_from<QDScreenElement> Element>
  Piece(Element element) : element_(new Element(std::move(element))) {}  // NOLINT

  explicit Piece(std::shared_ptr<const QDScreenElement> element) : element_(std::move(element)) {}

  explicit operator bool() const { return element_ != nullptr; }
  const QDScreenElement* Get() const { return element_.get(); }

 private:
  std::shared_ptr<const QDScreenElement> element_;
};
using Pieces = std::vector<Piece>;

// Those that are there.
Pieces Present(Pieces pieces);

}  // namespace screen

// A row or a column.
class QDDriverLayout : public QDScreenElement {
 public:
  // One item. Where the piece is missing, it is a gap of that size.
  struct CObject {
    CObject(int gap) : size(gap) {}  // NOLINT: numbers in a list are gaps
    CObject(int its_size, screen::Piece its_piece) : size(its_size), piece(std::move(its_piece)) {}

    int size;
    screen::Piece piece;
  };

  QDDriverLayout& Add(std::initializer_list<CObject> items);
  // Adds a new control of a type from 1 to 8, to be filled while the layout lives; null, and
  // nothing added, for other codes.
  QDDriverControl* AddControl(int type, int size);
  // A gap of that share, unless it is 0: what a division leaves over.
  QDDriverLayout& AddRemainder(int share);
  // One or more pieces that share 100 equally, with that gap around each, if any.
  QDDriverLayout& AddEqually(std::span<const screen::Piece> pieces, int gap = 0);
  // The label above its control. Mode 1 indents the control, 2 the label.
  QDDriverLayout& AddControlAndLabel(screen::Piece control, screen::Piece label, int size,
                                     int mode = 0);

  const std::vector<CObject>& Objects() const { return objects_; }
  int RelativeSize() const;  // the sum of the shares
  // Along its axis what its fixed items add up to, across it the largest of its items.
  QDDriverLayoutMetrics::Lengths FixedSize(QDScreenWriter& out) const override;

  void CreateXmlDocument(QDScreenWriter& out, int size) const override;
  // As the outermost layout of a document, a box or a tab.
  void CreateXmlDocument(QDScreenWriter& out) const;

 protected:
  QDDriverLayout(bool vertical, std::initializer_list<CObject> items)
      : vertical_(vertical), objects_(items) {}

 private:
  int Length(QDScreenWriter& out, const CObject& item) const;
  void WriteItems(QDScreenWriter& out) const;

  bool vertical_;
  std::vector<CObject> objects_;
};

struct QDDriverLayoutHorizontal : QDDriverLayout {
  QDDriverLayoutHorizontal(std::initializer_list<CObject> items = {})
      : QDDriverLayout(false, items) {}
};
struct QDDriverLayoutVertical : QDDriverLayout {
  QDDriverLayoutVertical(std::initializer_list<CObject> items = {}) : QDDriverLayout(true, items) {}
};

namespace screen {

using Horizontal = QDDriverLayoutHorizontal;
using Vertical = QDDriverLayoutVertical;

// The piece between two small gaps: left and right of it, or above and below.
Horizontal PaddedAcross(Piece piece);
Vertical PaddedDown(Piece piece);
// Two pieces of equal size, with a small gap between them.
Horizontal Halves(Piece left, Piece right);
// Three, with small gaps around them too.
template <typename Layout = Horizontal>
Layout PaddedThirds(const Pieces& three) {
  return {kGap, {33, three[0]}, kGap, {34, three[1]}, kGap, {33, three[2]}, kGap};
}

// Writes the layout that stands alone in a document, a box or a tab; nothing when there is none.
void WriteOutermost(QDScreenWriter& out, const Piece& layout);

// The height of a size or a gap in millimetres, below 0: to add heights up, and to leave a gap as
// high as a line.
int HeightOfSize(const QDDriverLayoutMetrics& metrics, int size);
int HeightOfGap(const QDDriverLayoutMetrics& metrics, int gap);

}  // namespace screen
