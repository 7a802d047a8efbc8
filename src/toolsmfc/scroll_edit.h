#pragma once

#include "platform/ui/controls.h"

// Several lines whose scroll bars show only while the text needs them, on a colour of its own or on
// whatever lies behind.
class CScrollMultilineEditCtrl : public CEdit {
 public:
  void SetWindowTextW(const wchar_t* text);
  void SetTransparent(bool transparent);
  void CheckScrolling(const wchar_t* text);
  void ShowHorizScrollBar(bool show);
  void ShowVertScrollBar(bool show);

  bool OnReflect(const ui::Notice& notice, LRESULT& answer) override;
  void OnSize(int width, int height) override;

 private:
  bool horizontal_ = true;
  bool vertical_ = true;
};

namespace ui {
constexpr Kind kScrollEdit{&Make<CScrollMultilineEditCtrl>, 1};
}
