#include "reports/ui/properties_bar.h"

#include "core/ui/bar_settings.h"
#include "reports/ui/editor_messages.h"
#include "reports/ui/image_pages.h"

namespace {

constexpr int kBarId = 201;
constexpr int kScrollBarId = 250;
constexpr int kUsualWidth = 270;  // pixels
constexpr int kWheelStep = 48;
constexpr ui::Template kBar{{180, 300}, ui::kChildPage};

}  // namespace

CProperties::CProperties(const PageContext& context) : CDialogBar(kBar), context_(context) {
  for (const UINT message : {WM_ELEMENT_EDITED, WM_BACKGROUND_EDITED}) {
    OnMessage(message, [this, message](WPARAM wparam, LPARAM change) {
      return ::SendMessage(context_.frame, message, wparam, change);
    });
  }
  OnMessage(WM_PAGE_RESIZED, [this](WPARAM, LPARAM) {
    Layout();
    KeepFieldInView();
    return 0;
  });
  On(ui::Event::kScroll, kScrollBarId, &CProperties::Layout);
}

bool CProperties::Create(CFrameWnd& frame, const wchar_t* title) {
  if (!CDialogBar::Create(frame, kRight, title)) return false;
  DockAtSidesOnly();
  SetMinimumSize({ui::kMinimumDrag, 0});
  return scroll_bar_.CreateChild(this, {kScrollBarId, ui::kViewBarDown}, {});
}

PropertyPage& CProperties::PageFor(const EditorElement* kind) {
  std::unique_ptr<PropertyPage>& page = pages_[kind];
  if (!page) {
    page = kind ? kind->make_page(context_) : MakePage<QDCardNullProperties>(context_);
    page->Create(this);
  }
  return *page;
}

void CProperties::SetControl(ElementLocator element, bool refresh) {
  const QDCardControl* found = element();
  const EditorElement* kind = found ? context_.kind.Element(found->Tag()) : nullptr;
  const QDWString id = found ? found->id : QDWString();
  PropertyPage& page = PageFor(kind);
  if (&page == shown_ && id == shown_id_ && !refresh) return;
  if (!kind) element = [this]() -> QDCardControl* { return &context_.page().background; };
  if (&page != shown_) {
    if (shown_) shown_->ShowWindow(false);
    scroll_bar_.SetPos(0);
  }
  shown_ = &page;
  shown_id_ = id;
  page.SetControl(std::move(element));
  page.ShowWindow();
}

void CProperties::Refresh() {
  if (shown_) shown_->Refresh();
}

void CProperties::Layout() {
  if (!shown_) return;
  RECT room = GetClientRect();
  const int height = shown_->GetOptimalSize().cy;
  const bool scrolls = height > room.Height();
  if (scrolls) room.right -= ui::kScrollBar;
  scroll_bar_.MoveWindow({room.right, 0, room.right + ui::kScrollBar, room.bottom});
  scroll_bar_.SetRange(height, room.Height());
  scroll_bar_.ShowWindow(scrolls);
  const int top = -scroll_bar_.GetPos();
  shown_->MoveWindow({0, top, room.right, top + std::max(height, room.Height())});
}

// The field with the keyboard may have been scrolled out of view: nobody types into it now.
void CProperties::OnSize(int, int) {
  const int position = scroll_bar_.GetPos();
  Layout();
  scroll_bar_.SetPos(position);
  Layout();
}

void CProperties::KeepFieldInView() {
  const auto* field = dynamic_cast<const CEdit*>(GetFocus());
  if (!field || !HasFocus()) return;
  const int hidden = field->GetRectIn(*this).bottom - GetClientRect().bottom;
  if (hidden <= 0) return;
  scroll_bar_.SetPos(scroll_bar_.GetPos() + hidden);
  Layout();
}

bool CProperties::OnMouseWheel(POINT, int steps) {
  scroll_bar_.SetPos(scroll_bar_.GetPos() - steps * kWheelStep);
  Layout();
  return true;
}

// In a list of the page this key must not delete the element.
bool CProperties::OnKeyDown(int key) { return key == VK_DELETE || CDialogBar::OnKeyDown(key); }

void CProperties::LoadState(const wchar_t* profile) {
  const BarSettings settings(profile, kBarId);
  SetDockSize(settings.Read(L"sizeHorzCX", kUsualWidth));
  settings.LoadFloatingSize(*this);
}

void CProperties::SaveState(const wchar_t* profile) const {
  const BarSettings settings(profile, kBarId);
  settings.SaveFloatingSize(*this);
  if (IsBarVisible() && !IsFloating() && GetDockSize() >= ui::kMinimumDrag) {
    settings.WriteDword(L"sizeHorzCX", GetDockSize());
  }
}
