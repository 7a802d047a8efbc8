#pragma once

#include "platform/ui/controls.h"

// Several lines whose scroll bars show only while the text needs them, on a colour of its own or on
// whatever lies behind. Its dialog hears nothing of changes.
class CScrollMultilineEditCtrl : public CEdit {
 public:
  void SetWindowTextW(const wchar_t* text) { SetWindowText(text); }
  bool OnReflect(const ui::Notice& notice, LRESULT&) override {
    return notice.event == ui::Event::kChange;
  }
};

namespace ui {
constexpr Kind kScrollEdit{&Make<CScrollMultilineEditCtrl>, CEdit::kLongLines};
}
