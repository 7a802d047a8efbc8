#include "reports/ui/canvas.h"

#include <cmath>
#include <set>

#include "platform/ui/menu.h"
#include "reports/ui/editor_messages.h"
#include "tools/format.h"
#include "toolsmfc/xml_clipboard.h"

namespace {

enum { kCanvasId = 500, kAcrossBar, kDownBar };
constexpr int kBlinkTimer = 1;
constexpr int kBlinkTime = 200;  // milliseconds
constexpr int kMargin = 16;      // pixels around the page
constexpr int kGripReach = 3;    // from a handle's middle
constexpr double kSmallestFit = 0.001;
constexpr COLORREF kDesk = RGB(158, 164, 172);
constexpr COLORREF kLit = RGB(120, 175, 240);
constexpr COLORREF kWarning = RGB(220, 40, 40);

}  // namespace

QDEditTemplateWnd::QDEditTemplateWnd(const EditorKind& kind, CanvasFrame& frame)
    : PageEditor(kind.document), editor_(kind), frame_(frame) {
  On(ui::Event::kScroll, ui::Run(kAcrossBar, 2), &QDEditTemplateWnd::PlacePage);
  OnClick(ui::Run(kFirstBarCommand, CanvasFrame::kBars), [this](const ui::Notice& notice) {
    frame_.ToggleEditorBar(notice.id - kFirstBarCommand);
    return 0;
  });
}

bool QDEditTemplateWnd::Create(CWnd& parent) {
  if (!CreateChild(&parent, {kCanvasId, {}, {}, {.hidden = true}}, parent.GetClientRect())) {
    return false;
  }
  SetTabStop();
  across_.CreateChild(this, {kAcrossBar, ui::kViewBarAcross}, {});
  down_.CreateChild(this, {kDownBar, ui::kViewBarDown}, {});
  InitializeScrollBars();
  return true;
}

void QDEditTemplateWnd::SetTool(int tool) {
  tool_ = tool;
  SetCursor(tool == kPointerTool ? ui::Cursor::kArrow : ui::Cursor::kCross);
}

bool QDEditTemplateWnd::SetMode(int) {
  const double before = Zoom();
  fits_ = true;
  InitializeScrollBars();
  return Zoom() != before;
}

bool QDEditTemplateWnd::SetMode(double factor) {
  if (factor <= 0) return SetMode(0);
  if (factor == Zoom()) return false;
  const PagePoint middle = ToPage({room_.right / 2, room_.bottom / 2});
  fits_ = false;
  view_.zoom = factor;
  InitializeScrollBars();
  ScrollTo(middle.x, middle.y);
  return true;
}

void QDEditTemplateWnd::InitializeScrollBars(bool hide_horizontal) {
  const QDGlobalProperties& page = Page().properties;
  room_ = GetClientRect();
  if (fits_) {
    const double scale = std::min((room_.Width() - 2 * kMargin) / page.width,
                                  (room_.Height() - 2 * kMargin) / page.height);
    view_.zoom = std::max(scale / PageView::kPixelsAMillimetre, kSmallestFit);
  }
  const SIZE whole{static_cast<int>(page.width * view_.Scale()) + 2 * kMargin,
                   static_cast<int>(page.height * view_.Scale()) + 2 * kMargin};
  // Either bar may take the room that would have spared the other.
  bool has_down = !fits_ && whole.cy > room_.bottom;
  const bool has_across =
      !fits_ && !hide_horizontal && whole.cx > room_.right - (has_down ? ui::kScrollBar : 0);
  has_down |= has_across && whole.cy > room_.bottom - ui::kScrollBar;
  if (has_down) room_.right -= ui::kScrollBar;
  if (has_across) room_.bottom -= ui::kScrollBar;

  across_.MoveWindow({0, room_.bottom, room_.right, room_.bottom + ui::kScrollBar});
  across_.SetRange(has_across ? whole.cx : 0, room_.Width());
  across_.ShowWindow(has_across);
  down_.MoveWindow({room_.right, 0, room_.right + ui::kScrollBar, room_.bottom});
  down_.SetRange(has_down ? whole.cy : 0, room_.Height());
  down_.ShowWindow(has_down);
  PlacePage();
}

// A page that is smaller than the window lies in its middle.
void QDEditTemplateWnd::PlacePage() {
  const auto origin = [this](int room, double length, const CScrollBar& bar) {
    return std::max((room - static_cast<int>(length * view_.Scale())) / 2, kMargin) - bar.GetPos();
  };
  view_.origin = {origin(room_.Width(), Page().properties.width, across_),
                  origin(room_.Height(), Page().properties.height, down_)};
  Invalidate();
}

// Brings that point of the page as near to the middle as can be.
void QDEditTemplateWnd::ScrollTo(double x, double y) {
  across_.SetPos(static_cast<int>(x * view_.Scale()) + kMargin - room_.Width() / 2);
  down_.SetPos(static_cast<int>(y * view_.Scale()) + kMargin - room_.Height() / 2);
  PlacePage();
}

bool QDEditTemplateWnd::SelectControlById(const QDWString& id) {
  const QDCardControl* element = GetControlById(id);
  if (!element) return false;
  ScrollTo(element->box.x + element->box.width / 2, element->box.y + element->box.height / 2);
  warned_ = id;
  Select({id});
  return true;
}

void QDEditTemplateWnd::ControlHideWarning() {
  warned_.Empty();
  Invalidate();
}

void QDEditTemplateWnd::PlayTimer() {
  if (Selection().empty()) return StopTimer();
  if (!std::exchange(blinks_, true)) SetTimer(kBlinkTimer, kBlinkTime);
}

void QDEditTemplateWnd::StopTimer() {
  KillTimer(kBlinkTimer);
  blinks_ = is_lit_ = false;
}

void QDEditTemplateWnd::OnTimer(int) {
  is_lit_ = !is_lit_;
  Invalidate();
}

void QDEditTemplateWnd::OnPageChanged(Change change) {
  InitializeScrollBars();
  PlayTimer();
  ::PostMessage(frame_.FrameWindow(), change == kAdded ? WM_ELEMENT_ADDED : WM_SELECTION_CHANGED, 0,
                change == kOnlySelected ? kOnlyShown : kDocumentChanged);
}

void QDEditTemplateWnd::ControlCopy() const {
  if (!IsActionCopyEnabled()) return;
  XmlDocument clipboard;
  CopySelection(clipboard);
  PutXmlToClipboard(*clipboard.Root());
}

void QDEditTemplateWnd::ControlPaste() {
  XmlDocument clipboard;
  if (GetXmlFromClipboard(kClipboardRoot, clipboard)) PasteElements(*clipboard.Root());
}

bool QDEditTemplateWnd::IsActionPasteEnabled() const {
  XmlDocument clipboard;
  return GetXmlFromClipboard(kClipboardRoot, clipboard);
}

void QDEditTemplateWnd::GetEditMenuState(EditMenuState& state) const {
  state = {IsActionCutEnabled(),    IsActionCopyEnabled(),      IsActionPasteEnabled(),
           IsActionDeleteEnabled(), IsActionSelectAllEnabled(), IsActionUndoEnabled()};
}

void QDEditTemplateWnd::GetDatabaseValue(QDWString& out, const XmlDocument& fields,
                                         const wchar_t* prefix, const QDWString& key,
                                         const wchar_t* child) {
  const QDWString path = QDFormat(L"%s%s?%s", prefix, key.Text(), child);
  out = key.Find(L'?') < 0 ? fields.Value(path) : QDWString();
}

void QDEditTemplateWnd::OnPaint(CDC& dc) {
  dc.FillRect(GetClientRect(), kDesk);
  ElementPainter(dc, editor_, view_, pictures_).DrawPage(Page(), room_);
  if (const QDCardControl* element = warned_.IsEmpty() ? nullptr : GetControlById(warned_)) {
    RECT mark = view_.ToPixels(element->box);
    mark.Inflate(2 * kGripReach + 1, 2 * kGripReach + 1);
    dc.FrameRect(mark, kWarning, 3);
  }
  if (shows_handles_) PaintSelection(dc);
  if (drag_ && drag_->has_moved && (drag_->deed == Drag::kBand || drag_->deed == Drag::kAdd)) {
    dc.DrawFocusRect(view_.ToPixels(DraggedBox()));
  }
}

// The element that others are aligned to has solid handles.
void QDEditTemplateWnd::PaintSelection(CDC& dc) const {
  const COLORREF colour = is_lit_ ? kLit : ui::SystemColour(ui::Colour::kSelection);
  const std::vector<QDCardControl*> selected = SelectedControls();
  for (const QDCardControl* element : selected) {
    dc.FrameRect(view_.ToPixels(element->box), colour);
    for (const Grip grip : kGrips) {
      const RECT handle = GripRect(element->box, grip);
      dc.FillRect(handle, element == selected.back() ? colour : QDGlobalProperties::kPaper);
      dc.FrameRect(handle, colour);
    }
  }
}

RECT QDEditTemplateWnd::GripRect(const PageBox& box, Grip grip) const {
  const POINT at = view_.ToPixels(box.x + box.width * (grip.across + 1) / 2,
                                  box.y + box.height * (grip.down + 1) / 2);
  return {at.x - kGripReach, at.y - kGripReach, at.x + kGripReach + 1, at.y + kGripReach + 1};
}

void QDEditTemplateWnd::OnContextMenu(POINT screen) {
  if (drag_) return;
  CMenu menu;
  for (int bar = 0; bar < CanvasFrame::kBars; ++bar) {
    QDWString caption;
    frame_.EditorBarCaption(bar, caption);
    menu.AppendMenu(kFirstBarCommand + bar, caption);
    menu.CheckMenuItem(kFirstBarCommand + bar, frame_.IsEditorBarVisible(bar));
  }
  menu.TrackPopupMenu(screen, this);
}
