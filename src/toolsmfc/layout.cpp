#include "toolsmfc/layout.h"

#include "tools/numbers.h"

int QDLayout::charHeight;
float QDLayout::cxDpmm, QDLayout::cyDpmm;
SIZE QDLayout::labelEditGap, QDLayout::smallGap, QDLayout::mediumGap, QDLayout::bigGap;
SIZE QDLayout::halfSmallGap, QDLayout::halfMediumGap, QDLayout::halfBigGap;

namespace {

SIZE Millimetres(float width, float height) {
  return {roundi(QDLayout::cxDpmm * width), roundi(QDLayout::cyDpmm * height)};
}

SIZE Half(SIZE size) { return {size.cx / 2, size.cy / 2}; }

}  // namespace

void QDLayout::SetupMetrics(const wchar_t* face, float point_size, float label_gap_width,
                            float label_gap_height, float small, float medium, float big) {
  const CFont font = EzCreateFont(face, roundi(point_size * 10), 0, 0, 1);
  charHeight = font.TextSize(L"ÏÉp&MÑÎçj_").cy + 1;
  cxDpmm = cyDpmm = ui::kDotsPerInch / 25.4f;
  labelEditGap = Millimetres(label_gap_width, label_gap_height);
  smallGap = Millimetres(small, small);
  mediumGap = Millimetres(medium, medium);
  bigGap = Millimetres(big, big);
  halfSmallGap = Half(smallGap);
  halfMediumGap = Half(mediumGap);
  halfBigGap = Half(bigGap);
}

void QDLayout::SetupMetrics() { SetupMetrics(L"MS Sans Serif", 8, 0, 0.3f, 2, 4, 10); }

SIZE QDLayout::Gap2Pixels(int code) {
  if (code > kSmallGap) return Millimetres(static_cast<float>(-code), static_cast<float>(-code));
  switch (code) {
    case kHalfSmallGap:
      return halfSmallGap;
    case kMediumGap:
      return mediumGap;
    case kHalfMediumGap:
      return halfMediumGap;
    case kBigGap:
      return bigGap;
    case kHalfBigGap:
      return halfBigGap;
    case kLabelEditGap:
      return labelEditGap;
    case kTextHeightGap:
      return {0, charHeight + 1};
    default:
      return smallGap;
  }
}

SIZE QDLayout::Size2Pixels(int code) {
  constexpr int kEdges = 2 * ui::kEdge;
  const int picture_or_text = std::max(charHeight, 20);
  switch (code) {
    case kButtonHeight:
      return {0, picture_or_text + 4 + kEdges};
    case kTextHeight:
      return {0, charHeight};
    case kLabelledHeight:
      return {0, 2 * charHeight + labelEditGap.cy + 8};
    case kTwoLinesHeight:
      return {0, 2 * charHeight};
    case kSmallButtonHeight:
      return {0, charHeight + kEdges + 4};
    case kFlatButtonHeight:
      return {0, picture_or_text + kEdges};
    case kStaticHeight:
      return {0, charHeight + 6};
    default:
      return Millimetres(static_cast<float>(-code), static_cast<float>(-code));
  }
}

SIZE QDLayout::Pixels2Size(int pixels) {
  return {roundi(-pixels / cxDpmm), roundi(-pixels / cyDpmm)};
}

QDLayout::QDLayout(HWND parent) : parent_(parent) {
  if (charHeight == 0) SetupMetrics();
}

QDLayout::~QDLayout() = default;

HWND QDLayout::Id2HWND(int id) const {
  const CWnd* parent = CWnd::FromHandle(parent_);
  return parent ? parent->Id2HWND(id) : HWND();
}

void QDLayout::SetBoxControl(HWND box, int gap, bool caption) {
  box_ = box;
  box_gap_ = gap;
  box_caption_ = caption;
}

void QDLayout::Add(int what, int size, SIZE fixed, HWND window, QDLayout* layout) {
  const bool share = size > 0;
  objects_.push_back(
      {what | (share ? CObject::kProportional : 0), share ? size : Along(fixed), window, layout});
}

void QDLayout::AddGap(int size) { Add(CObject::kGap, size, Gap2Pixels(size), {}, nullptr); }

void QDLayout::AddControl(HWND window, int size) {
  Add(CObject::kWindow, size, Size2Pixels(size), window, nullptr);
}

void QDLayout::AddLayout(QDLayout* layout, int size) {
  Add(CObject::kLayout, size, size ? Size2Pixels(size) : layout->FixedSize(), {}, layout);
}

int QDLayout::RelativeSize() const {
  int shares = 0;
  for (const CObject& element : objects_) {
    if (element.kind & CObject::kProportional) shares += element.size;
  }
  return shares;
}

int QDLayout::CaptionHeight() const { return charHeight + 2 * ui::kEdge + (IsVertical() ? 1 : 0); }

void QDLayout::Layout(const RECT& rect) {
  RECT room = rect;
  const auto narrow = [&](const int(&codes)[2]) {
    if (IsVertical()) {
      room.left += Gap2Pixels(codes[0]).cx;
      room.right -= Gap2Pixels(codes[1]).cx;
    } else {
      room.top += Gap2Pixels(codes[0]).cy;
      room.bottom -= Gap2Pixels(codes[1]).cy;
    }
  };
  narrow(border_);
  if (CWnd* box = CWnd::FromHandle(box_)) box->MoveWindow(room);
  const SIZE gap = Gap2Pixels(box_gap_);
  room.left += gap.cx;
  room.right -= gap.cx;
  room.bottom -= gap.cy;
  room.top += box_caption_ ? CaptionHeight() : gap.cy + TopMargin();
  narrow(box_border_);

  int free = IsVertical() ? room.Height() : room.Width();
  for (const CObject& element : objects_) {
    if (!(element.kind & CObject::kProportional)) free -= element.size;
  }
  free = std::max(free, 0);
  int position = IsVertical() ? room.top : room.left;
  for (const CObject& element : objects_) {
    const int length = element.kind & CObject::kProportional
                           ? roundi(static_cast<int64_t>(free) * element.size / 100.0)
                           : element.size;
    RECT place = room;
    (IsVertical() ? place.top : place.left) = position;
    position += length;
    (IsVertical() ? place.bottom : place.right) = position;
    LayoutObject(element, place);
  }
}

void QDLayout::LayoutObject(const CObject& element, const RECT& place) {
  if (element.kind & CObject::kWindow) {
    if (CWnd* window = CWnd::FromHandle(element.window)) window->MoveWindow(place);
  } else if (element.kind & CObject::kLayout) {
    element.layout->Layout(place);
  }
}

SIZE QDLayout::FixedSize() const {
  const SIZE gap = Gap2Pixels(box_gap_);
  SIZE size{2 * gap.cx, (box_caption_ ? CaptionHeight() : gap.cy) + gap.cy};
  size.cy += TopMargin();
  int& along = IsVertical() ? size.cy : size.cx;
  int widest = 0;  // across the axis
  for (const CObject& element : objects_) {
    if (!(element.kind & CObject::kProportional)) {
      along += element.size;
    } else if (element.kind & CObject::kLayout) {
      const SIZE inner = element.layout->FixedSize();
      along += Along(inner);
      widest = std::max(widest, IsVertical() ? inner.cx : inner.cy);
    }
  }
  (IsVertical() ? size.cx : size.cy) += widest;
  return size;
}

void QDLayout::AddControlWithBox(int control, int box, int size, int box_gap, bool caption) {
  auto& inner = Own<QDVerticalLayout>();
  inner.SetBoxControl(box, box_gap, caption);
  inner.AddControl(control, 100);
  AddLayout(&inner, size);
}

void QDLayout::AddControlAndLabel(int control, int label, int size, int label_position) {
  auto& column = Own<QDVerticalLayout>();
  auto& row = Own<QDHoritzontalLayout>();
  if (label_position == 1) {
    row.AddGap(kLabelEditGap);
    row.AddControl(control, 100);
    column.AddControl(label, kTextHeight);
    column.AddGap(kLabelEditGap);
    column.AddLayout(&row, 100);
  } else {
    if (label_position == 2) row.AddGap(kLabelEditGap);
    row.AddControl(label, 100);
    column.AddLayout(&row, kTextHeight);
    column.AddGap(kLabelEditGap);
    column.AddControl(control, 100);
  }
  AddLayout(&column, size);
}

void QDLayout::AddControlAndLabelAndButton(int control, int label, int button, int size,
                                           int button_size, int label_position) {
  auto& column = Own<QDVerticalLayout>();
  auto& row = Own<QDHoritzontalLayout>();
  if (label_position == 1) row.AddGap(kLabelEditGap);
  row.AddControl(control, button_size < 0 ? 100 : 100 - button_size);
  row.AddGap(kSmallGap);
  row.AddControl(button, button_size);
  if (label_position == 2) {
    auto& indented = Own<QDHoritzontalLayout>();
    indented.AddGap(kLabelEditGap);
    indented.AddControl(label, 100);
    column.AddLayout(&indented, kTextHeight);
  } else {
    column.AddControl(label, kTextHeight);
  }
  column.AddGap(kLabelEditGap);
  column.AddLayout(&row, 100);
  AddLayout(&column, size);
}

void QDVerticalLayout::AddControlsAndLabel(int label, int label_position,
                                           std::initializer_list<int> controls) {
  const auto add = [this](int id, bool indented) {
    if (indented) {
      auto& row = Own<QDHoritzontalLayout>();
      row.AddGap(kLabelEditGap);
      row.AddControl(id, 100);
      AddLayout(&row, kTextHeight);
    } else {
      AddControl(id, kTextHeight);
    }
    AddGap(kLabelEditGap);
  };
  add(label, label_position == 2);
  for (int control : controls) add(control, label_position != 2);
}

QDControlBoxButtonsLayout::QDControlBoxButtonsLayout(HWND parent, int content, int box)
    : QDVerticalLayout(parent), first_row_(parent), second_row_(parent) {
  SetBoxControl(box, kSmallGap, true);
  AddControl(content, 100);
  AddGap(kSmallGap);
}

void QDControlBoxButtonsLayout::AddButton(HWND button) { AddControl(button, kButtonHeight); }

void QDControlBoxButtonsLayout::AddButtons(HWND first, HWND second) {
  first_row_.AddControl(first, 50);
  first_row_.AddGap(kSmallGap);
  first_row_.AddControl(second, 50);
  AddLayout(&first_row_, kButtonHeight);
}

void QDControlBoxButtonsLayout::AddButtons(HWND first, HWND second, HWND third) {
  first_row_.AddControl(first, 33);
  first_row_.AddGap(kSmallGap);
  first_row_.AddControl(second, 34);
  first_row_.AddGap(kSmallGap);
  first_row_.AddControl(third, 33);
  AddLayout(&first_row_, kButtonHeight);
}

void QDControlBoxButtonsLayout::AddButtons21(HWND first, HWND second, HWND third) {
  AddButtons(first, second);
  second_row_.AddGap(25);
  second_row_.AddControl(third, 50);
  second_row_.AddGap(25);
  AddGap(kSmallGap);
  AddLayout(&second_row_, kButtonHeight);
}

void QDControlBoxButtonsLayout::AddVerticalButtons(HWND first, HWND second) {
  AddButton(first);
  AddGap(kSmallGap);
  AddButton(second);
}

void QDControlBoxButtonsLayout::AddVerticalButtons(HWND first, HWND second, HWND third) {
  AddVerticalButtons(first, second);
  AddGap(kSmallGap);
  AddButton(third);
}

void FitHeight(CWnd& window, QDLayout& layout) {
  const int height = layout.FixedSize().cy;
  const RECT client = window.GetClientRect();
  if (client.Height() != height) window.SetClientSize({client.Width(), height});
  layout.Layout(window.GetClientRect());
}

namespace {

// From a size in device points of so many dots an inch.
CFont MakeFont(const wchar_t* face, int height, int width, int attributes, int escapement) {
  const int pixels = -roundi(std::abs(height) / 10.0 + 0.5);
  CFont font(face, pixels, attributes & 0xF, escapement);
  if (width == 0 || height == 0) return font;
  const int average = font.TextSize(L"abcdefghijklmnopqrstuvwxyz").cx / 26;
  const double wanted = std::abs(1.0 * width / height) * average;
  return CFont(face, pixels, attributes & 0xF, escapement, static_cast<int>(std::lround(wanted)));
}

}  // namespace

CFont EzCreateFont(const wchar_t* face, int deci_point_height, int deci_point_width, int attributes,
                   int, int escapement) {
  // Screens have the same dots an inch by either reckoning.
  return MakeFont(face, deci_point_height * ui::kDotsPerInch / 72,
                  deci_point_width * ui::kDotsPerInch / 72, attributes, escapement);
}

CFont EzCreateFont72dpi(const wchar_t* face, int deci_point_height, int deci_point_width,
                        int attributes, int escapement) {
  return MakeFont(face, deci_point_height, deci_point_width, attributes, escapement);
}

bool CheckDialogSize(UINT edge, RECT* rect, int width, int height) {
  const bool from_left = edge == 1 || edge == 4 || edge == 7;
  const bool from_top = edge == 3 || edge == 4 || edge == 5;
  if (width < 0 || (width > 0 && rect->Width() < width)) {
    from_left ? rect->left = rect->right - std::abs(width)
              : rect->right = rect->left + std::abs(width);
  }
  if (height < 0 || (height > 0 && rect->Height() < height)) {
    from_top ? rect->top = rect->bottom - std::abs(height)
             : rect->bottom = rect->top + std::abs(height);
  }
  return true;
}
