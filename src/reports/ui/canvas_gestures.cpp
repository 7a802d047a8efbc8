#include <cmath>

#include "reports/ui/canvas.h"
#include "reports/ui/editor_messages.h"

namespace {

constexpr int kDragBegins = 3;   // pixels from where the button went down
constexpr double kSmallest = 1;  // millimetres, of an element's side
constexpr int kWheelStep = 60;   // pixels

bool Touch(const PageBox& a, const PageBox& b) {
  return a.x <= b.Right() && b.x <= a.Right() && a.y <= b.Bottom() && b.y <= a.Bottom();
}

// Brings the first (-1) or the last (1) edge of a side to `to`, as far as the other one lets it.
void MoveEdge(int edge, double to, double& start, double& length) {
  const double end = start + length;
  if (edge < 0) start = std::min(to, end - kSmallest);
  if (edge != 0) length = (edge < 0 ? end : std::max(to, start + kSmallest)) - start;
}

}  // namespace

QDEditTemplateWnd::PagePoint QDEditTemplateWnd::ToPage(POINT point) const {
  return {(point.x - view_.origin.x) / view_.Scale(), (point.y - view_.origin.y) / view_.Scale()};
}

// On the page, and on its grid.
QDEditTemplateWnd::PagePoint QDEditTemplateWnd::Snapped(PagePoint point) const {
  const QDGlobalProperties& page = Page().properties;
  if (page.IsGridShown() && !ui::IsKeyDown(VK_MENU)) {
    point = {std::round(point.x / page.xgrid) * page.xgrid,
             std::round(point.y / page.ygrid) * page.ygrid};
  }
  return {std::clamp(point.x, 0.0, page.width), std::clamp(point.y, 0.0, page.height)};
}

const QDCardControl* QDEditTemplateWnd::ElementAt(POINT point) const {
  const auto& elements = Page().elements;
  for (auto element = elements.rbegin(); element != elements.rend(); ++element) {
    RECT place = view_.ToPixels((*element)->box);
    place.Inflate(1, 1);
    if (place.Contains(point)) return element->get();
  }
  return nullptr;
}

const QDCardControl* QDEditTemplateWnd::GripAt(POINT point, Grip& grip) const {
  if (!shows_handles_) return nullptr;
  for (const QDCardControl* element : SelectedControls()) {
    for (const Grip one : kGrips) {
      if (!GripRect(element->box, one).Contains(point)) continue;
      grip = one;
      return element;
    }
  }
  return nullptr;
}

void QDEditTemplateWnd::ShowCursorFor(POINT point) {
  if (tool_ != kPointerTool) return;
  if (Grip grip; GripAt(point, grip)) return ui::SetSizingCursor(*this, grip.across, grip.down);
  SetCursor(ElementAt(point) ? ui::Cursor::kSizeAll : ui::Cursor::kArrow);
}

bool QDEditTemplateWnd::OnLButtonDown(POINT point, int keys) {
  SetFocus();
  Drag drag{Drag::kBand, point, ToPage(point), ToPage(point)};
  if (tool_ != kPointerTool) {
    drag.deed = Drag::kAdd;
  } else if (const QDCardControl* sized = GripAt(point, drag.grip)) {
    drag.deed = Drag::kSize;
    drag.element = sized->id;
  } else if (const QDCardControl* pressed = ElementAt(point)) {
    drag.deed = Drag::kMove;
    drag.element = pressed->id;
    PressElement(drag.element, keys & (MK_CONTROL | MK_SHIFT));
    if (!IsSelected(drag.element)) return true;
  }
  for (const QDCardControl* element : SelectedControls()) drag.before[element->id] = element->box;
  drag_ = std::move(drag);
  return true;
}

// The second of two quick clicks is a click too.
bool QDEditTemplateWnd::OnLButtonDblClk(POINT point) {
  return OnLButtonDown(point,
                       ui::IsKeyDown(VK_CONTROL) || ui::IsKeyDown(VK_SHIFT) ? MK_CONTROL : 0);
}

// One of several selected elements keeps the others with it, and becomes their model.
void QDEditTemplateWnd::PressElement(const QDWString& id, bool adds) {
  std::vector<QDWString> ids = Selection();
  const bool was_selected = std::erase(ids, id) > 0;
  if (!adds && !was_selected) ids.clear();
  if (!adds || !was_selected) ids.push_back(id);
  Select(std::move(ids));
}

bool QDEditTemplateWnd::OnMouseMove(POINT point, int keys) {
  if (drag_ && !(keys & MK_LBUTTON)) EndDrag(false);  // another window saw the button go up
  if (!drag_) {
    ShowCursorFor(point);
    return true;
  }
  drag_->has_moved |=
      std::abs(point.x - drag_->pressed.x) + std::abs(point.y - drag_->pressed.y) >= kDragBegins;
  drag_->to = ToPage(point);
  if (drag_->has_moved) ContinueDrag();
  return true;
}

void QDEditTemplateWnd::ContinueDrag() {
  RestoreDragged();
  if (drag_->deed == Drag::kSize) SizeDragged();
  if (drag_->deed == Drag::kMove) {
    const PageBox held = drag_->before[drag_->element];
    const PagePoint corner =
        Snapped({held.x + drag_->to.x - drag_->from.x, held.y + drag_->to.y - drag_->from.y});
    Shift(corner.x - held.x, corner.y - held.y);
  }
}

void QDEditTemplateWnd::SizeDragged() {
  QDCardControl* element = GetControlById(drag_->element);
  if (!element) return;
  const PagePoint to = Snapped(drag_->to);
  MoveEdge(drag_->grip.across, to.x, element->box.x, element->box.width);
  MoveEdge(drag_->grip.down, to.y, element->box.y, element->box.height);
}

void QDEditTemplateWnd::RestoreDragged() {
  for (const auto& element : Page().elements) {
    const auto found = drag_->before.find(element->id);
    if (found != drag_->before.end()) element->box = found->second;
  }
  Invalidate();
}

bool QDEditTemplateWnd::OnLButtonUp(POINT point, int keys) {
  if (!drag_) return true;
  OnMouseMove(point, keys | MK_LBUTTON);
  EndDrag(keys & (MK_CONTROL | MK_SHIFT));
  return true;
}

void QDEditTemplateWnd::EndDrag(bool adds) {
  if (drag_->deed == Drag::kAdd) {
    AddDragged();
  } else if (drag_->deed == Drag::kBand) {
    SelectBand(adds);
  } else if (drag_->has_moved) {
    Commit();
  }
  drag_.reset();
  Invalidate();
}

PageBox QDEditTemplateWnd::DraggedBox() const {
  const bool snaps = drag_->deed == Drag::kAdd;
  const PagePoint a = snaps ? Snapped(drag_->from) : drag_->from;
  const PagePoint b = snaps ? Snapped(drag_->to) : drag_->to;
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(a.x - b.x), std::abs(a.y - b.y)};
}

void QDEditTemplateWnd::AddDragged() {
  const EditorElement* row = editor_.ElementOfTool(tool_);
  SetTool(kPointerTool);
  std::unique_ptr<QDCardControl> element = row ? MakeElement(Kind().elements, row->tag) : nullptr;
  if (!element) return;
  PageBox& box = element->box;
  box = DraggedBox();
  if (!drag_->has_moved || box.width < kSmallest || box.height < kSmallest) {
    box.width = std::min<double>(row->size.cx, Page().properties.width);
    box.height = std::min<double>(row->size.cy, Page().properties.height);
  }
  const PagePoint pressed = ToPage(drag_->pressed);
  if (row->place) row->place(*element, Page().properties, pressed.x, pressed.y);
  element->SetParent(this);
  AddControl(std::move(element), row->lies_below);
}

void QDEditTemplateWnd::SelectBand(bool adds) {
  std::vector<QDWString> ids;
  if (adds) ids = Selection();
  for (const auto& element : Page().elements) {
    if (!drag_->has_moved || !Touch(element->box, DraggedBox())) continue;
    if (!adds || !IsSelected(element->id)) ids.push_back(element->id);
  }
  Select(std::move(ids));
}

bool QDEditTemplateWnd::OnMouseWheel(POINT, int steps) {
  if (ui::IsKeyDown(VK_CONTROL)) {
    if (steps)
      ::SendMessage(frame_.FrameWindow(), WM_COMMAND, steps > 0 ? ID_ZOOM_IN : ID_ZOOM_OUT);
    return true;
  }
  CScrollBar& bar = ui::IsKeyDown(VK_SHIFT) ? across_ : down_;
  bar.SetPos(bar.GetPos() - steps * kWheelStep);
  PlacePage();
  return true;
}

bool QDEditTemplateWnd::OnKeyDown(int key) {
  if (key == VK_ESCAPE) {
    if (drag_) RestoreDragged();
    if (!drag_ && tool_ == kPointerTool) Select({});
    drag_.reset();
    SetTool(kPointerTool);
    return true;
  }
  if (drag_) return true;
  const int across = (key == VK_RIGHT) - (key == VK_LEFT), down = (key == VK_DOWN) - (key == VK_UP);
  if (across == 0 && down == 0) return false;
  const auto step = [](double grid) { return grid == 0 ? 1 : std::abs(grid); };
  MoveSelectedControls(across * step(Page().properties.xgrid),
                       down * step(Page().properties.ygrid));
  return true;
}
