#include "xmlsupport/driver_layout.h"

namespace {

using Lengths = QDDriverLayoutMetrics::Lengths;

const QDDriverLayout* AsLayout(const screen::Piece& piece) {
  return dynamic_cast<const QDDriverLayout*>(piece.Get());
}

Lengths OwnSize(QDScreenWriter& out, const screen::Piece& piece) {
  return piece ? piece.Get()->FixedSize(out) : Lengths();
}

}  // namespace

QDDriverLayout& QDDriverLayout::Add(std::initializer_list<CObject> items) {
  objects_.insert(objects_.end(), items);
  return *this;
}

QDDriverLayout& QDDriverLayout::AddRemainder(int share) {
  return share == 0 ? *this : Add({share});
}

QDDriverLayout& QDDriverLayout::AddEqually(std::span<const screen::Piece> pieces, int gap) {
  const int count = static_cast<int>(pieces.size()), rest = 100 % count;
  AddRemainder(rest / 2);
  for (const screen::Piece& piece : pieces) {
    if (gap != 0) Add({gap});
    Add({{100 / count, piece}});
  }
  if (gap != 0) Add({gap});
  return AddRemainder(rest - rest / 2);
}

QDDriverLayout& QDDriverLayout::AddControlAndLabel(screen::Piece control, screen::Piece label,
                                                   int size, int mode) {
  using namespace screen;
  constexpr int kBetween = LAYOUT_GAP_LABEL_EDIT;
  if (mode == 1) {
    control = Horizontal{kBetween, {100, control}};
  } else {
    label = mode == 2 ? Horizontal{kBetween, {100, label}} : Horizontal{{100, label}};
  }
  return Add({{size, Vertical{{kLabelLine, label}, kBetween, {100, control}}}});
}

int QDDriverLayout::RelativeSize() const {
  int sum = 0;
  for (const CObject& item : objects_) sum += std::max(item.size, 0);
  return sum;
}

Lengths QDDriverLayout::FixedSize(QDScreenWriter& out) const {
  int along = 0, across = 0;
  for (const CObject& item : objects_) {
    const Lengths own = OwnSize(out, item.piece);
    along += item.size < 0 ? Length(out, item) : vertical_ ? own.cy : own.cx;
    across = std::min(across, vertical_ ? own.cx : own.cy);
  }
  return vertical_ ? Lengths{across, along} : Lengths{along, across};
}

int QDDriverLayout::Length(QDScreenWriter& out, const CObject& item) const {
  if (item.size != screen::kOwnSize) return out.Length(item.size, !item.piece, vertical_);
  const Lengths own = OwnSize(out, item.piece);
  return vertical_ ? own.cy : own.cx;
}

void QDDriverLayout::CreateXmlDocument(QDScreenWriter& out, int size) const {
  const auto layout = out.Open(vertical_ ? "vertical" : "horizontal");
  out.Number("size", size);
  WriteItems(out);
}

void QDDriverLayout::CreateXmlDocument(QDScreenWriter& out) const {
  const auto layout = out.Open(vertical_ ? "vertical" : "horizontal");
  WriteItems(out);
}

void QDDriverLayout::WriteItems(QDScreenWriter& out) const {
  for (const CObject& item : objects_) {
    if (item.piece) {
      item.piece.Get()->CreateXmlDocument(out, Length(out, item));
    } else {
      const auto gap = out.Open("gap");
      out.Number("size", Length(out, item));
    }
  }
}

namespace screen {

Pieces Present(Pieces pieces) {
  std::erase_if(pieces, [](const Piece& piece) { return !piece; });
  return pieces;
}

Horizontal PaddedAcross(Piece piece) { return {kGap, {100, std::move(piece)}, kGap}; }
Vertical PaddedDown(Piece piece) { return {kGap, {100, std::move(piece)}, kGap}; }
Horizontal Halves(Piece left, Piece right) {
  return {{50, std::move(left)}, kGap, {50, std::move(right)}};
}

void WriteOutermost(QDScreenWriter& out, const Piece& layout) {
  if (const QDDriverLayout* outermost = AsLayout(layout)) outermost->CreateXmlDocument(out);
}

int HeightOfSize(const QDDriverLayoutMetrics& metrics, int size) {
  return metrics.Pixels2Size(metrics.Size2Pixels(size).cy).cy;
}
int HeightOfGap(const QDDriverLayoutMetrics& metrics, int gap) {
  return metrics.Pixels2Size(metrics.Gap2Pixels(gap).cy).cy;
}

}  // namespace screen
