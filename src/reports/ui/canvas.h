#pragma once

#include "core/ui/hosted_view.h"
#include "platform/ui/scroll_bar.h"
#include "reports/page_editor.h"
#include "reports/ui/element_painter.h"
#include "tools/numbers.h"

// The frame around a canvas: it gets the messages of editor_messages.h, and has the bars that the
// canvas's menu shows and hides.
class CanvasFrame {
 public:
  static constexpr int kBars = 7;

  virtual HWND FrameWindow() const = 0;
  virtual void EditorBarCaption(int bar, QDWString& text) const = 0;
  virtual bool IsEditorBarVisible(int bar) const = 0;
  virtual void ToggleEditorBar(int bar) = 0;

 protected:
  ~CanvasFrame() = default;
};

// The window in which a page is drawn and edited.
//
// With the pointer a click selects, with Ctrl or Shift one more; dragging moves the selection,
// sizes an element by a handle, or on the empty page selects all that a band touches. Another tool
// adds its element by a click or a drag, and gives way to the pointer. Edges snap to a grid that is
// shown, unless Alt is held; Escape takes a drag back. The arrow keys move by a step of the grid.
class QDEditTemplateWnd : public CWnd, public PageEditor {
 public:
  static constexpr int kFirstBarCommand = 800;
  static constexpr auto FormatDouble = &::FormatDouble;

  QDEditTemplateWnd(const EditorKind& kind, CanvasFrame& frame);
  bool Create(CWnd& parent);  // hidden

  int Tool() const { return tool_; }
  void SetTool(int tool);

  // Above 0 a fixed factor, 1 for the paper's size; else minus the one at which the page fits.
  double Zoom() const { return fits_ ? -view_.zoom : view_.zoom; }
  // Both answer whether Zoom has changed. It is the type of the number that chooses: a whole one,
  // whichever it is, fits the page into the window from now on, so 1 does, and 1.0 is the paper's
  // size.
  bool SetMode(int);
  bool SetMode(double factor);
  void SetFontFactor(double factor) { view_.font_factor = factor; }
  void SetViewBoundingRectangles(bool handles) { shows_handles_ = handles; }
  // After a change of the page's size or the zoom: fits, places the page, and repaints.
  void InitializeScrollBars(bool hide_horizontal = false);
  const PageView& View() const { return view_; }

  // Selects the element, brings it into view and marks it as the source of a warning. False when
  // the page has no such element.
  bool SelectControlById(const QDWString& id);
  void ControlHideWarning();
  // The handles blink while something is selected.
  void PlayTimer();
  void StopTimer();

  void ControlCopy() const;
  void ControlPaste();
  bool IsActionPasteEnabled() const;
  void GetEditMenuState(EditMenuState& state) const;

  // The text of `child` of the field whose id or name ("/field?id=") is `key`; else empty.
  static void GetDatabaseValue(QDWString& out, const XmlDocument& fields, const wchar_t* prefix,
                               const QDWString& key, const wchar_t* child);

  void OnSize(int, int) override { InitializeScrollBars(); }
  void OnPaint(CDC& dc) override;
  void OnTimer(int id) override;
  void OnContextMenu(POINT screen) override;
  bool OnLButtonDown(POINT point, int keys) override;
  bool OnLButtonDblClk(POINT point) override;
  bool OnMouseMove(POINT point, int keys) override;
  bool OnLButtonUp(POINT point, int keys) override;
  bool OnMouseWheel(POINT point, int steps) override;
  bool OnKeyDown(int key) override;

 protected:
  void OnPageChanged(Change change) override;

 private:
  // One of an element's eight handles: -1, 0 or 1 for the left, middle or right, and so downwards.
  struct Grip {
    int across, down;
  };
  struct PagePoint {
    double x, y;
  };
  struct Drag {
    enum Deed { kMove, kSize, kBand, kAdd } deed;
    POINT pressed;
    PagePoint from, to;
    QDWString element = {};  // that was taken hold of
    Grip grip = {};
    std::map<QDWString, PageBox> before = {};
    bool has_moved = false;
  };
  static constexpr Grip kGrips[] = {{-1, -1}, {1, -1}, {-1, 1}, {1, 1},
                                    {0, -1},  {0, 1},  {-1, 0}, {1, 0}};

  // Drawing and scrolling (canvas.cpp)
  void PlacePage();
  void ScrollTo(double x, double y);
  void PaintSelection(CDC& dc) const;
  RECT GripRect(const PageBox& box, Grip grip) const;

  // Mouse and keys (canvas_gestures.cpp)
  PagePoint ToPage(POINT point) const;
  PagePoint Snapped(PagePoint point) const;
  const QDCardControl* ElementAt(POINT point) const;
  const QDCardControl* GripAt(POINT point, Grip& grip) const;
  void ShowCursorFor(POINT point);
  void PressElement(const QDWString& id, bool adds);
  void ContinueDrag();
  void SizeDragged();
  void RestoreDragged();
  void EndDrag(bool adds);
  PageBox DraggedBox() const;
  void AddDragged();
  void SelectBand(bool adds);

  const EditorKind& editor_;
  CanvasFrame& frame_;
  int tool_ = kPointerTool;
  PageView view_;
  bool fits_ = true;
  RECT room_;  // the client area without the scroll bars
  CScrollBar across_, down_;
  DecodedPictures pictures_;
  bool shows_handles_ = true;
  bool blinks_ = false;
  bool is_lit_ = false;
  QDWString warned_;
  std::optional<Drag> drag_;
};
