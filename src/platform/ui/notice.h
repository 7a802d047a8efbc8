#pragma once

#include <functional>
#include <type_traits>

#include "platform/ui/template.h"

class CWnd;
struct HTREEITEM_;
using HTREEITEM = HTREEITEM_*;  // an item of a tree; valid until the item is deleted

namespace ui {

enum class Event {
  kClick,        // a button was pressed, a menu item chosen, or the command sent as a message
  kDoubleClick,  // on a row, an item or a line
  kRightClick,   // the same with the other button
  kChange,       // the text of an edit field, changed by whomever; of a combo box, by the user
  kSelect,       // combo box, list box, tab: by the user. Tree: also by the program
  kItem,         // one row of a list changed its selection: a notice for each, by whomever
  kHeader,       // the title of a list's column was clicked
  kKey,          // a key in a list or tree; answer 1 to keep it from the control
  kExpand,       // a tree item is about to open for the first time: fill it
  kEdit,         // a label or a cell is about to be edited; answer 1 to refuse
  kEdited,       // a label was edited; answer 1 to accept the text
  kDrag,         // the user began to drag a row or an item
  kScroll,       // a slider or spin button moved; a date or address changed
  kFocus,        // the control got the keyboard
  kBlur,         // and lost it
};

// What a control tells its window.
struct Notice {
  Event event;
  int id;         // of the control or command
  int item = -1;  // row, index of the selection, or tab
  int column = -1;
  int key = 0;  // VK_ code
  HTREEITEM node = nullptr;
  bool selected = false;          // the row's new state
  const wchar_t* text = nullptr;  // the edited label
  POINT point = {};               // on the screen
  bool returned = false;          // the keyboard came back from another window or a menu
};

using Handler = std::function<LRESULT(const Notice&)>;

// Makes a handler of a method that takes nothing, the id, or the whole notice.
template <class T, class R, class... A>
Handler Bind(CWnd* self, R (T::*method)(A...)) {
  return [self, method](const Notice& notice) -> LRESULT {
    auto call = [&] {
      T* target = static_cast<T*>(self);
      if constexpr (sizeof...(A) == 0) {
        return (target->*method)();
      } else if constexpr ((std::is_same_v<A, int> && ...)) {
        return (target->*method)(notice.id);
      } else {
        return (target->*method)(notice);
      }
    };
    if constexpr (std::is_void_v<R>) {
      call();
      return 0;
    } else {
      return static_cast<LRESULT>(call());
    }
  };
}

}  // namespace ui
