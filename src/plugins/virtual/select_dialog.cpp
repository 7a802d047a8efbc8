#include "plugins/virtual/select_dialog.h"

#include "platform/ui/item_controls.h"
#include "platform/ui/scroll_bar.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

using namespace ui;

namespace {

// Pixels.
constexpr int kLine = 24, kLineHeight = 21, kBoxWidth = 16;
constexpr SIZE kFirstSize{580, 440}, kSmallest{200, 200};
constexpr int kLinesAWheelStep = 3;

}  // namespace

CDlgSelectVarVIRTUAL::CDlgSelectVarVIRTUAL(const SelectionCall& call)
    : SelectionDialog(call), variables_(CalculatedVariables(call.driver, [&call](uint32_t flags) {
        return ServesOneOf(call.mask, flags);
      })) {
  SetFrame(kSizingFrame);
  On(Event::kScroll, kScroll, &CDlgSelectVarVIRTUAL::PlaceLines);
}

int CDlgSelectVarVIRTUAL::DoModal() { return variables_.empty() ? -1 : SelectionDialog::DoModal(); }

void CDlgSelectVarVIRTUAL::AddPages() {
  BeginPage({GroupName(call_.driver)});
  for (const ListedVariable& variable : variables_) {
    QDWString caption = variable.title;
    if (Asks(kFlagDiscriminable & variable.info.flags)) caption += L" *";
    const int box = AddBox(variable.info.name);
    lines_.push_back({AddButton(caption, {box}), box});
  }
  AddControl({kScroll, kViewBarDown});
  EndPage({Column{}});
}

bool CDlgSelectVarVIRTUAL::OnInitDialog() {
  SelectionDialog::OnInitDialog();
  SetWindowText(QDFormat(L"%s - %s", Words(196_text).text.Text(), Words(34089_text).text.Text()));
  SetClientSize(kFirstSize);
  const Arrangement frame = ArrangePart(*this, Column{Put(kTabs), Put(kNote), OkCancel()});
  SetMinimumSize(kSmallest);
  SetLayout([this, frame](RECT client) {
    client.Inflate(-QDLayout::smallGap.cx, -QDLayout::smallGap.cy);
    frame.place(client);
    PlaceLines();
  });
  return true;
}

// Only whole lines show; while all fit they stand in the middle.
void CDlgSelectVarVIRTUAL::PlaceLines() {
  const auto& tabs = Item<CTabCtrl>(kTabs);
  RECT room = tabs.PageRect();
  const RECT around = tabs.GetRectIn(*this);
  room.Offset(around.left, around.top);
  room.Inflate(-QDLayout::smallGap.cx, -QDLayout::smallGap.cy);
  const int count = static_cast<int>(lines_.size());
  const int shown = std::min(std::max(room.Height() / kLine, 1), count);

  auto& bar = Item<CScrollBar>(kScroll);
  bar.SetRange(count * kLine, shown * kLine);
  bar.ShowWindow(shown < count);
  bar.MoveWindow({room.right - kScrollBar, room.top, room.right, room.bottom});
  const int first = (bar.GetPos() + kLine / 2) / kLine;

  const int split = room.left + room.Width() * 3 / 4;
  const int box_left = (split + room.right - kScrollBar - kBoxWidth) / 2;
  for (int i = 0; i < count; ++i) {
    const int top = room.top + (room.Height() - shown * kLine) / 2 + (i - first) * kLine;
    const auto [button, box] = lines_[i];
    Added(button).MoveWindow({room.left, top, split, top + kLineHeight});
    Added(box).MoveWindow({box_left, top, box_left + kBoxWidth, top + kLineHeight});
    for (const int id : {button, box}) Added(id).ShowWindow(i >= first && i < first + shown);
  }
}

bool CDlgSelectVarVIRTUAL::OnMouseWheel(POINT, int steps) {
  auto& bar = Item<CScrollBar>(kScroll);
  bar.SetPos(bar.GetPos() - steps * kLinesAWheelStep * kLine);
  PlaceLines();
  return true;
}
