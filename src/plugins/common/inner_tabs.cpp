#include "plugins/common/inner_tabs.h"

ui::Arrangement BehindTabs(CTabCtrl& tabs, const ui::Arrangement& content, int width) {
  tabs.MoveWindow({0, 0, width, content.height});
  const SIZE gap = QDLayout::smallGap;
  const int top = tabs.PageRect().top + gap.cy;
  const auto place = [&tabs, content, gap, top](const RECT& room) {
    tabs.MoveWindow(room);
    content.place({room.left + gap.cx, room.top + top, room.right - gap.cx, room.bottom - gap.cy});
  };
  return {top + content.height + gap.cy, place};
}
