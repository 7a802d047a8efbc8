#pragma once

#include <memory>
#include <vector>

#include "platform/ui/wnd.h"
#include "tools/string.h"

// The views that the main window shows between its bars, one at a time. A new kind of view is a row
// of HostedViews.

enum ViewKind { kScreenView = 0, kReportView = 1, kStatusView = 2 };

// What kinds of views that edit documents differ in.
struct ViewDocuments {
  const wchar_t* extension;  // of their files, "<id>.<name><extension>" in the configuration folder
  int right;                 // of QDSecurityManager, asked for in run mode
  int warnings;              // of QDDebugInfo: whose source they show
  int save_as_title;         // texts: of the question for a new name,
  int name_taken;            // and the refusal of one
  void (*changed)();         // tells readers elsewhere that there is another document
};

struct HostedView {
  ViewKind kind;
  // Makes the view with its window, a page of the frame, hidden; null when it cannot be had. The
  // name is that of its document.
  std::unique_ptr<CWnd> (*open)(CWnd& frame, const QDWString& name);
  const ViewDocuments* documents = nullptr;  // null: it edits none
};

const std::vector<HostedView>& HostedViews();

// What the main window tells its view. A view ignores the ones it has no handler for; commands that
// it does not handle go on to the main window.
enum : UINT {
  WM_SELECT_CONTROL_BY_ID = 1035,  // wParam: const wchar_t*, the element to select
  WM_GET_EDIT_MENU_STATE = 1036,   // wParam: EditMenuState*, to be filled
  WM_CONTROL_HIDE_WARNING = 1037,  // the warnings are not shown any longer
  WM_IS_DIRTY = 1038,              // answers 1 while something is not saved
  WM_SAVE_AS_TEMPLATE = 1039,      // wParam: const wchar_t*, the name of the copy
  WM_SAVE_CFG = 1194,              // save what has changed
  WM_STOP_VIEW_UPDATES = 1195,     // stop, with all threads: the view is about to go
  WM_QUERY_DEVICE_OPTIONS = 1534,  // answers 1 when the selected device has options
};

// Which of the editing commands can be chosen now.
struct EditMenuState {
  bool cut = false;
  bool copy = false;
  bool paste = false;
  bool remove = false;
  bool select_all = false;
  bool undo = false;
};
