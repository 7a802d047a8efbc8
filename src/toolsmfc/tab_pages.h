#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "platform/ui/dialog.h"
#include "platform/ui/item_controls.h"

// The pages of a tab control: dialogs that lie in the tab control's own dialog, one shown at a
// time.
template <typename Page>
class TabPages {
 public:
  void Add(CTabCtrl& tabs, const wchar_t* text, int image, std::unique_ptr<Page> page) {
    tabs_ = &tabs;
    tabs.InsertItem(tabs.GetItemCount(), text, image);
    page->Create(tabs.GetParent());
    pages_.push_back(std::move(page));
  }

  // Shows that of the selected tab, and returns it.
  Page& ShowSelected() {
    Page& selected = *pages_[std::max(tabs_->GetCurSel(), 0)];
    for (const auto& page : pages_) page->ShowWindow(page.get() == &selected);
    Place();
    return selected;
  }

  // After each change of the tab control's size.
  void Place() {
    if (!tabs_) return;
    const RECT around = tabs_->GetRectIn(*tabs_->GetParent());
    RECT place = tabs_->PageRect();
    place.Offset(around.left, around.top);
    for (const auto& page : pages_) page->MoveWindow(place);
  }

  const std::vector<std::unique_ptr<Page>>& All() const { return pages_; }

 private:
  CTabCtrl* tabs_ = nullptr;
  std::vector<std::unique_ptr<Page>> pages_;
};
