#include "usrsupport/options_dialog.h"

#include "core/main_cfg.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/hyperlink.h"

using namespace ui;

namespace {

// By place.
constexpr struct {
  int id;
  int text = 0;
  int picture = 0;
} kPlaces[] = {
    {QDDlgOptions::kDriver, 524_text, 1717},
    {QDDlgOptions::kDevice, 525_text},
    {QDDlgOptions::kInOut},
    {QDDlgOptions::kUnits, 526_text, 1719},
    {QDDlgOptions::kLimits, 527_text, 1718},
    {5805},
    {5806},
    {5807},
};
constexpr Template kDialog{{320, 220}, kFixedFrame};
constexpr int kRefreshView = 31869;  // the main window's command
constexpr int kLargestPageShare = 30;
constexpr int kRowHeight = 124;  // pixels, in a window of its own

Cell Beside(std::span<const int> ids) {
  std::vector<Cell> cells;
  for (const int id : ids) cells.push_back(Put(id));
  return Row(std::move(cells));
}

}  // namespace

QDDlgOptions::QDDlgOptions(CWnd* parent, QDDriverDevice& device,
                           std::span<const OptionsButton> buttons)
    : CDialog(kDialog, parent), device_(device), buttons_(buttons) {
  OnClick(Run(kDriver, std::size(kPlaces)), &QDDlgOptions::OnButton);
}

bool QDDlgOptions::OnInitDialog() {
  if (IsChildWindow()) {
    SetBackColor(SystemColour(Colour::kWindow));
  } else {
    SetWindowText(QDFormat(L"%s - %s", QDLoadString(354).Text(), device_.Name()));
  }
  for (const auto& place : kPlaces) AddControl({place.id, kHyperlink, {}, {.hidden = true}});
  UpdateButtons();
  return true;
}

void QDDlgOptions::UpdateButtons() {
  for (const OptionsButton& button : buttons_) {
    OptionsButton::Look look = button.look;
    if (button.adapt) button.adapt(device_, look);
    const auto& place = kPlaces[button.place];
    auto& link = Item<QDHyperlink>(place.id);
    link.SetWindowText(button.caption ? button.caption(device_)
                                      : QDLoadString(look.text ? look.text : place.text));
    link.SetImage(look.picture ? look.picture : place.picture, kMagenta);
    link.EnableWindow(look.shown && look.enabled);
    link.ShowWindow(look.shown);
  }
  Layout();
}

// Two a row, of five the middle one alone; the generic ones in a row of their own.
void QDDlgOptions::Layout() {
  if (!GetDlgItem(std::end(kPlaces)[-1].id)) return;
  std::vector<int> main, generic;
  for (const auto& place : kPlaces) {
    if (!GetDlgItem(place.id)->IsWindowVisible()) continue;
    (&place - kPlaces < OptionsButton::kGeneric1 ? main : generic).push_back(place.id);
  }
  std::vector<Cell> rows;
  for (std::span<const int> rest = main; !rest.empty();) {
    const size_t count = rest.size() == 1 || (rest.size() == 3 && !rows.empty()) ? 1 : 2;
    rows.push_back(Beside(rest.first(count)));
    rest = rest.subspan(count);
  }
  if (!generic.empty()) rows.push_back(Beside(generic));
  if (rows.empty()) return;
  const SIZE fitting{GetClientRect().Width(), static_cast<int>(rows.size()) * kRowHeight};
  if (!IsChildWindow() && GetClientRect().Height() != fitting.cy) SetClientSize(fitting);

  const int share = std::min<int>(100 / rows.size(), IsChildWindow() ? kLargestPageShare : 100);
  for (Cell& row : rows) row = Sized(share, row);
  const Arrangement arrangement = ArrangePart(*this, Sized(100, Column(std::move(rows))));
  RECT room = GetClientRect();
  room.Inflate(-QDLayout::smallGap.cx, -QDLayout::smallGap.cy);
  arrangement.place(room);
}

void QDDlgOptions::OnButton(int id) {
  const auto button = std::ranges::find(
      buttons_, id, [](const OptionsButton& one) { return kPlaces[one.place].id; });
  XmlNode* node = QDMainCfg::Get().DeviceNode(device_.Id());
  if (button == buttons_.end() || (!node && button->place <= OptionsButton::kDevice)) return;
  const bool changed = button->open({this, device_, node});
  UpdateButtons();
  if (!changed) return;
  QDMainCfg::Get().SetDirty(true);
  device_.InvalidateDriverGUID();  // viewers hold screens with the old titles, units and limits
  if (Owner()) Owner()->PostMessage(WM_COMMAND, kRefreshView);
}
