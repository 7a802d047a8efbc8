#pragma once

#include "core/debug_info.h"
#include "platform/ui/frame.h"
#include "platform/ui/item_controls.h"

// What the bar tells its frame.
enum : UINT { WM_SHOW_WARNING_SOURCE = 1474 };  // lParam: index of the chosen warning
enum : int { ID_HIDE_DEBUG_BAR = 1475 };        // command: the user has closed it

// The bar below the main window's view that lists the warnings of QDDebugInfo. Choosing one asks
// the frame to show its source; closing the bar tells the frame.
class CDebugDlgBar : public CDialogBar {
 public:
  CDebugDlgBar();

  using CDialogBar::Create;
  // Docked below, hidden.
  bool Create(CFrameWnd& frame);
  // Fills the list anew, opens the bar and chooses the first warning.
  void ShowWarnings();
  // See QDDebugInfo::Follow.
  void Follow(int resource, const QDWString& name, const QDWString& new_name);
  // Gives the list the keyboard back, which a shown source has taken.
  void TakeKeyboard();
  // Its sizes, in the user's settings of the program.
  void LoadState(const wchar_t* profile);
  void SaveState(const wchar_t* profile) const;

  bool OnInitDialog() override;
  void OnBarClosed() override;

 private:
  void UpdateWarningList();
  void ShowSource(const ui::Notice& notice);

  CFrameWnd* frame_ = nullptr;
  QDDebugInfo warnings_;
  CListCtrl list_;
  int height_ = 0;  // of the last time, for the first time that it shows; 0: unknown
  bool was_shown_ = false;
  bool takes_keyboard_ = false;  // without showing the source again
};
