#pragma once

#include "platform/ui/controls.h"
#include "platform/ui/frame.h"

// A combo box that holds no text twice.
class CSmartComboBox : public CComboBox {
 public:
  // An equal item goes first. Returns where the text then stands; -1 for an empty one.
  int InsertUniqueString(int index, const wchar_t* text);
  int InsertUniqueStringFirst(const wchar_t* text) { return InsertUniqueString(0, text); }
};

// A tool bar that may carry combo boxes. What the user chooses in one is posted to a window as
// WM_TOOL_BAR_COMBO.
class CToolBarWithCombo : public CToolBar {
 public:
  void SetNotifyWindow(const CWnd& window) { notified_ = window.Handle(); }
  // Behind the buttons that there are, wide enough for that text. The box stays the caller's.
  bool CreateComboBox(CSmartComboBox& box, int id, int text_width);

 private:
  HWND notified_;
};
