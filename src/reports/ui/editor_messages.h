#pragma once

#include "platform/ui/wnd.h"

// What the parts of an editor post to its frame. None names an element: when it is handled, the
// frame asks the page that it shows.
enum : UINT {
  WM_SELECTION_CHANGED = 1025,  // from the canvas; lParam: an EditorChange
  WM_ELEMENT_EDITED = 1026,     // from a property page, by way of its parents; the same lParam
  WM_BACKGROUND_EDITED = 1027,  // the same of the page itself
  WM_TOOL_BAR_COMBO = 1030,     // wParam: the combo box's id, lParam: its selection
  WM_ELEMENT_ADDED = 1033,      // from the canvas
  WM_PAGE_RESIZED = 1040,       // sent by a property page to its parent: it needs another height
};

enum EditorChange { kDocumentChanged = 0, kOnlyShown = 1 };

enum : int { ID_ZOOM_IN = 32520, ID_ZOOM_OUT = 32521 };
