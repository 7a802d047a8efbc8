#pragma once

#include <list>
#include <vector>

#include "platform/ui/wnd.h"

// Lays out the controls of a dialog in rows and columns. A dialog builds a tree of layouts once its
// controls exist, and calls Layout on the root whenever its client area changes. Sizes are codes:
//
//   n > 0              a share of n percent of the free space along the layout's axis
//   0                  nothing; for AddLayout the layout's own FixedSize
//   -1 to -0xFFFFFF    so many millimetres
//   the constants      tied to the font of dialogs; as sizes they are heights
//
// GUI thread only. No operation fails: an id without a control leaves its place empty.

// Gaps and borders.
constexpr int kSmallGap = -0x1000000;
constexpr int kHalfSmallGap = -0x1000001;
constexpr int kMediumGap = -0x1000002;
constexpr int kHalfMediumGap = -0x1000003;
constexpr int kBigGap = -0x1000004;
constexpr int kHalfBigGap = -0x1000005;
constexpr int kLabelEditGap = -0x1000006;
constexpr int kTextHeightGap = -0x1000007;  // a height only

// Heights of controls.
constexpr int kButtonHeight = -0x1000000;
constexpr int kTextHeight = -0x1000001;      // labels, check boxes, radio buttons
constexpr int kLabelledHeight = -0x1000002;  // a label above an edit box
constexpr int kTwoLinesHeight = -0x1000003;
constexpr int kSmallButtonHeight = -0x1000004;
constexpr int kFlatButtonHeight = -0x1000005;
constexpr int kStaticHeight = -0x1000006;

class QDLayout {
 public:
  // One element, in the order added.
  struct CObject {
    enum Kind {
      kProportional = 1,  // added to one of the others
      kGap = 0,
      kWindow = 2,
      kLayout = 4,
    };
    int kind = kGap;
    int size = 0;  // pixels along the axis, or percent of the free space
    HWND window;
    QDLayout* layout = nullptr;
  };

  static int charHeight;
  static float cxDpmm, cyDpmm;  // dots a millimetre
  static SIZE labelEditGap, smallGap, mediumGap, bigGap;
  static SIZE halfSmallGap, halfMediumGap, halfBigGap;

  // Measures the font and sets the gaps, given in millimetres. Once, before the first dialog.
  static void SetupMetrics(const wchar_t* face, float point_size, float label_gap_width,
                           float label_gap_height, float small, float medium, float big);
  // As the program calls it: "MS Sans Serif", 8 points, gaps of 2, 4 and 10 mm.
  static void SetupMetrics();
  static SIZE Gap2Pixels(int code);
  static SIZE Size2Pixels(int code);
  // The millimetre codes of a length in pixels.
  static SIZE Pixels2Size(int pixels);

  explicit QDLayout(HWND parent);
  virtual ~QDLayout();
  QDLayout(const QDLayout&) = delete;
  QDLayout& operator=(const QDLayout&) = delete;

  void AddGap(int size);
  void AddControl(HWND window, int size);
  void AddControl(int id, int size) { AddControl(Id2HWND(id), size); }
  // The layout stays the caller's and must outlive this one.
  void AddLayout(QDLayout* layout, int size);
  // Moves everything into the rectangle.
  void Layout(const RECT& rect);
  // The smallest size; borders are not counted.
  SIZE FixedSize() const;
  virtual int Type() const = 0;  // 1 horizontal, 2 vertical
  // Above the first element when no box has a title there.
  virtual int TopMargin() const { return Type() == 2 ? ui::kEdge : 0; }

  void SetParent(HWND parent) { parent_ = parent; }
  HWND Parent() const { return parent_; }
  HWND Id2HWND(int id) const;

  // Margins across the axis, around the box and inside it.
  void SetBorders(int first, int second) { border_[0] = first, border_[1] = second; }
  void SetBoxBorders(int first, int second) { box_border_[0] = first, box_border_[1] = second; }
  // A group box around the layout, with room for its title.
  void SetBoxControl(HWND box, int gap, bool caption);
  void SetBoxControl(int box_id, int gap, bool caption) {
    SetBoxControl(Id2HWND(box_id), gap, caption);
  }

  void AddObject(const CObject& element) { objects_.push_back(element); }
  const std::list<CObject>& Objects() const { return objects_; }
  int RelativeSize() const;  // sum of all shares

  // A control inside a group box.
  void AddControlWithBox(int control, int box, int size, int box_gap, bool caption);
  // A label above its control. Position 1 indents the control, 2 the label.
  void AddControlAndLabel(int control, int label, int size, int label_position = 0);
  // A label above its control, with a button at its right; a positive button size is a share.
  void AddControlAndLabelAndButton(int control, int label, int button, int size, int button_size,
                                   int label_position = 0);

 protected:
  // A layout that lives as long as this one.
  template <class T>
  T& Own() {
    owned_.push_back(std::make_unique<T>(parent_));
    return static_cast<T&>(*owned_.back());
  }

 private:
  bool IsVertical() const { return Type() == 2; }
  int Along(SIZE size) const { return IsVertical() ? size.cy : size.cx; }
  void Add(int what, int size, SIZE fixed, HWND window, QDLayout* layout);
  void LayoutObject(const CObject& element, const RECT& place);
  int CaptionHeight() const;

  HWND parent_;
  int border_[2] = {0, 0};
  int box_border_[2] = {0, 0};
  HWND box_;
  int box_gap_ = 0;
  bool box_caption_ = false;
  std::list<CObject> objects_;
  std::vector<std::unique_ptr<QDLayout>> owned_;
};

class QDVerticalLayout : public QDLayout {
 public:
  using QDLayout::QDLayout;
  int Type() const override { return 2; }

  // A label and below it one control a line. Position 2 indents the label, any other the controls.
  void AddControlsAndLabel(int label, int label_position, std::initializer_list<int> controls);
};

class QDHoritzontalLayout : public QDLayout {
 public:
  using QDLayout::QDLayout;
  int Type() const override { return 1; }
};

// A list or the like in a group box, with buttons below it. Each of AddButtons and AddButtons21 is
// called at most once.
class QDControlBoxButtonsLayout : public QDVerticalLayout {
 public:
  QDControlBoxButtonsLayout(HWND parent, int content, int box);

  void AddButton(HWND button);
  void AddButtons(HWND first, HWND second);
  void AddButtons(HWND first, HWND second, HWND third);
  void AddButtons21(HWND first, HWND second, HWND third);  // two, and one below
  void AddVerticalButtons(HWND first, HWND second);
  void AddVerticalButtons(HWND first, HWND second, HWND third);

  void AddButton(int button) { AddButton(Id2HWND(button)); }
  void AddButtons(int a, int b) { AddButtons(Id2HWND(a), Id2HWND(b)); }
  void AddButtons(int a, int b, int c) { AddButtons(Id2HWND(a), Id2HWND(b), Id2HWND(c)); }
  void AddButtons21(int a, int b, int c) { AddButtons21(Id2HWND(a), Id2HWND(b), Id2HWND(c)); }
  void AddVerticalButtons(int a, int b) { AddVerticalButtons(Id2HWND(a), Id2HWND(b)); }
  void AddVerticalButtons(int a, int b, int c) {
    AddVerticalButtons(Id2HWND(a), Id2HWND(b), Id2HWND(c));
  }

 private:
  QDHoritzontalLayout first_row_;
  QDHoritzontalLayout second_row_;
};

// Makes the window as high as the layout asks, its width kept, and lays it out. Borders along the
// axis are the layout's own gaps.
void FitHeight(CWnd& window, QDLayout& layout);

// Fonts by their size in tenths of a point. Attributes: 1 bold, 2 italic, 4 underlined, 8 struck
// out.
CFont EzCreateFont(const wchar_t* face, int deci_point_height, int deci_point_width, int attributes,
                   int logical_resolution, int escapement = 0);
CFont EzCreateFont72dpi(const wchar_t* face, int deci_point_height, int deci_point_width,
                        int attributes, int escapement = 0);

// Corrects the rectangle that a window is being dragged to, by the edge that is dragged (1 left,
// 2 right, 3 top, 4 top left, 5 top right, 6 bottom, 7 bottom left, 8 bottom right): at least so
// wide and high; a negative size is fixed, 0 free.
bool CheckDialogSize(UINT edge, RECT* rect, int width, int height);
