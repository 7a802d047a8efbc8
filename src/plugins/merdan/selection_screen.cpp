#include "plugins/merdan/selection_screen.h"

#include <set>

#include "platform/ui/message_box.h"
#include "platform/ui/scroll_bar.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/image_button.h"
#include "toolsmfc/layout.h"

using namespace ui;

namespace {

constexpr Control kControls[] = {
    {CDlgVarSelection::kView, kPanel},
    {CDlgVarSelection::kBarAcross, kViewBarAcross},
    {CDlgVarSelection::kBarDown, kViewBarDown},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{425, 300}, kMaximiseFrame, kControls, Text(10102)};

}  // namespace

CDlgVarSelection::CDlgVarSelection(CWnd* parent, const XmlNode& selection)
    : CDialog(kDialog, parent), selection_(selection) {
  for (const int bar : {kBarAcross, kBarDown})
    On(Event::kScroll, bar, &CDlgVarSelection::PlaceScreen);
}

bool CDlgVarSelection::OnInitDialog() {
  for (const XmlNode* image : ChildrenAt(&selection_, L"", L"image")) support_.AddImage(*image);
  if (const XmlNode* layout = LayoutElement(selection_)) {
    screen_.Create(*GetDlgItem(kView), support_, *layout, nullptr);
    needed_ = screen_.NeededSize();
  }
  constexpr int kAroundWindow = 40;  // its frame and title
  const SIZE gap = QDLayout::Gap2Pixels(kSmallGap), screen = ScreenSize();
  const int buttons = QDLayout::Size2Pixels(kButtonHeight).cy;
  const auto fitted = [](int usual, int needed, int room) {
    return std::min(std::max(usual, needed), room - kAroundWindow);
  };
  SetClientSize(
      {fitted(GetClientRect().Width(), needed_.cx + 2 * gap.cx, screen.cx),
       fitted(GetClientRect().Height(), needed_.cy + buttons + 3 * gap.cy + kEdge, screen.cy)});
  SetLayout([this](const RECT& client) { Layout(client); });
  return true;
}

void CDlgVarSelection::Layout(const RECT& client) {
  QDHoritzontalLayout buttons(Handle());
  constexpr int kButtonWidth = -32;  // millimetres, as in every dialog
  buttons.AddGap(50);
  buttons.AddControl(IDOK, kButtonWidth);
  buttons.AddGap(kSmallGap);
  buttons.AddControl(IDCANCEL, kButtonWidth);
  buttons.AddGap(50);
  QDVerticalLayout column(Handle());
  column.SetBorders(kSmallGap, kSmallGap);
  column.AddGap(kSmallGap);
  column.AddControl(kView, 100);
  column.AddGap(kSmallGap);
  column.AddLayout(&buttons, kButtonHeight);
  column.AddGap(kSmallGap);
  column.Layout(client);
  PlaceBars();
  PlaceScreen();
}

// They take their room from the view.
void CDlgVarSelection::PlaceBars() {
  RECT view = GetDlgItem(kView)->GetRectIn(*this);
  const bool is_low = needed_.cy > view.Height();
  const bool across = needed_.cx > view.Width() - (is_low ? kScrollBar : 0);
  if (across) view.bottom -= kScrollBar;
  const bool down = needed_.cy > view.Height();
  if (down) view.right -= kScrollBar;
  GetDlgItem(kView)->MoveWindow(view);
  const auto place = [this](int id, bool show, const RECT& rect, int whole, int in_view) {
    auto& bar = Item<CScrollBar>(id);
    bar.ShowWindow(show);
    bar.MoveWindow(rect);
    bar.SetRange(std::max(whole, in_view), in_view);
  };
  place(kBarAcross, across, {view.left, view.bottom, view.right, view.bottom + kScrollBar},
        needed_.cx, view.Width());
  place(kBarDown, down, {view.right, view.top, view.right + kScrollBar, view.bottom}, needed_.cy,
        view.Height());
}

void CDlgVarSelection::PlaceScreen() {
  const RECT view = GetDlgItem(kView)->GetClientRect();
  const int left = -Item<CScrollBar>(kBarAcross).GetPos(),
            top = -Item<CScrollBar>(kBarDown).GetPos();
  screen_.MoveWindow({left, top, left + std::max<int>(needed_.cx, view.Width()),
                      top + std::max<int>(needed_.cy, view.Height())});
}

bool CDlgVarSelection::OnMouseWheel(POINT, int steps) {
  auto& bar = Item<CScrollBar>(kBarDown);
  bar.SetPos(bar.GetPos() - steps * 3 * QDLayout::charHeight);
  PlaceScreen();
  return true;
}

void CDlgVarSelection::OnOK() {
  XmlDocument result;
  result.Create(L"variablesSelected");
  screen_.CreateXml(*result.Root());
  variables_.clear();
  std::set<QDWString> taken = {L""};
  for (const XmlNode* variable : ChildrenAt(result.Root(), L"", L"variable")) {
    if (taken.insert(variable->Value()).second) variables_.push_back(variable->Value());
  }
  variables_.empty() ? void(AfxMessageBox(3320_text, MB_OK, this)) : CDialog::OnOK();
}
