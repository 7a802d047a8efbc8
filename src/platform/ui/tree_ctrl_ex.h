#pragma once

#include "platform/ui/item_controls.h"

// A tree whose items can have looks of their own.
class CTreeCtrlEx : public CTreeCtrl {
 public:
  void SetItemColor(HTREEITEM item, COLORREF colour);
  // Mouse and keys pass over it.
  void DisableItem(HTREEITEM item);
};

namespace ui {
constexpr Kind kTreeEx{&Make<CTreeCtrlEx>, 0};
}
