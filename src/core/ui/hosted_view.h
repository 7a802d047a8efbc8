#pragma once

#include "platform/ui/wnd.h"

// What the main window tells its view. A view ignores the ones it has no handler for; commands that
// it does not handle go on to the main window.
enum : UINT {
  WM_CHANGE_TIMER_STATE = 1031,      // wParam: 0 stops the blinking of the selection, 1 resumes it
  WM_RENAME_TEMPLATE = 1034,         // wParam: const wchar_t*, the name that its file has now
  WM_SELECT_CONTROL_BY_ID = 1035,    // wParam: const wchar_t*, the element to select
  WM_GET_EDIT_MENU_STATE = 1036,     // wParam: EditMenuState*, to be filled
  WM_CONTROL_HIDE_WARNING = 1037,    // the warnings are not shown any longer
  WM_IS_DIRTY = 1038,                // answers 1 while something is not saved
  WM_SAVE_AS_TEMPLATE = 1039,        // wParam: const wchar_t*, the name of the copy
  WM_SAVE_CFG = 1194,                // save what has changed, if the user wants it: he is asked
  WM_STOP_VIEW_UPDATES = 1195,       // stop, with all threads: the view is about to go
  WM_EVENTS_GROUPS_MODIFIED = 1227,  // these four: something that it may show has changed
  WM_STYLES_MODIFIED = 31905,
  WM_SCREENS_MODIFIED = 31906,
  WM_REPORTS_MODIFIED = 31907,
  WM_QUERY_DEVICE_OPTIONS = 1534,  // answers 1 when the selected device has options
};

// The answer to WM_SAVE_CFG and WM_SAVE_AS_TEMPLATE when what the user wants saved is not. He has
// been told; the view should stay.
constexpr LRESULT kViewNotSaved = -1;

// Commands of the main window that its view does, and the one that a view may ask it for.
enum : int {
  ID_DEVICE_OPTIONS = 31844,  // of the selected device, or of an editor's page
  ID_FILE_SAVE = 57603,
  ID_FILE_SAVE_AS = 57604,
  ID_EDIT_COPY = 57634,
  ID_EDIT_CUT = 57635,
  ID_EDIT_PASTE = 57637,
  ID_EDIT_SELECT_ALL = 57642,
  ID_EDIT_UNDO = 57643,
  ID_DELETE_CONTROL = 415,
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
