#pragma once

#include "platform/ui/frame.h"
#include "platform/ui/scroll_bar.h"
#include "reports/ui/property_page.h"

// The bar that shows the property page of the selected element, or that of the page itself. It
// scrolls the page, and hands on to its frame what that posts.
class CProperties : public CDialogBar {
 public:
  explicit CProperties(const PageContext& context);

  using CDialogBar::Create;
  bool Create(CFrameWnd& frame, const wchar_t* title);
  // Shows the element that the locator finds. Without `refresh` nothing happens when it is the one
  // that is shown.
  void SetControl(ElementLocator element, bool refresh);
  // Reads what is shown anew: something that it depends on has changed.
  void Refresh();
  PropertyPage* ShownPage() const { return shown_; }
  void Layout();

  // Its sizes, in the user's settings.
  void LoadState(const wchar_t* profile);
  void SaveState(const wchar_t* profile) const;

  void OnSize(int, int) override;
  bool OnMouseWheel(POINT point, int steps) override;
  bool OnKeyDown(int key) override;

 private:
  PropertyPage& PageFor(const EditorElement* kind);
  void KeepFieldInView();  // when what is typed into it makes its label higher

  const PageContext& context_;
  // Each is made when it is first needed; null is the key of that of the page itself.
  std::map<const EditorElement*, std::unique_ptr<PropertyPage>> pages_;
  PropertyPage* shown_ = nullptr;
  QDWString shown_id_;
  CScrollBar scroll_bar_;
};
