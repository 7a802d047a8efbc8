#include "app/bmp_status_bar.h"

#include "platform/ui/message_box.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

// The text's first line is the message, its second the tip.
struct QDBmpStatusBar::State {
  int picture;
  int text_id;
};

const QDBmpStatusBar::State* QDBmpStatusBar::StateOf(int pane) const {
  static constexpr State kDeviceStates[] = {{150, 32768_text}, {149, 32769_text}};
  static constexpr State kServerStates[] = {
      {151, 32770_text}, {175, 33846_text}, {174, 33847_text}};
  if (!IsPaneEnabled(pane)) return nullptr;
  if (pane == kDevices && comm_state_ >= 0) return &kDeviceStates[comm_state_];
  if (pane == kServer && server_state_ >= 0) return &kServerStates[server_state_];
  return nullptr;
}

void QDBmpStatusBar::SetCommState(int state) {
  if (state < -1 || state > 1 || state == comm_state_) return;
  comm_state_ = state;
  Invalidate();
}

void QDBmpStatusBar::SetServerState(int state) {
  if (state < -1 || state > 2 || state == server_state_) return;
  server_state_ = state;
  Invalidate();
}

void QDBmpStatusBar::SetHistoryFails(bool fails) {
  const QDWString warning = QDLoadString(61100);
  if (fails) {
    SetPaneText(0, warning);
  } else if (GetPaneText(0) == warning) {
    SetPaneText(0, L"");
  }
}

int QDBmpStatusBar::HitTestPane(POINT point) const {
  for (int pane = 0; pane < GetPaneCount(); ++pane) {
    if (GetItemRect(pane).Contains(point)) return pane;
  }
  return -1;
}

void QDBmpStatusBar::DrawItem(CDC& dc, int pane, const RECT& rect) {
  const State* state = StateOf(pane);
  if (!state) return;
  const CBitmap picture = CBitmap::Load(state->picture);
  dc.DrawBitmap(rect.left + (rect.Width() - picture.Width()) / 2,
                rect.top + (rect.Height() - picture.Height()) / 2, picture);
}

QDWString QDBmpStatusBar::GetPaneTip(int pane) const {
  const State* state = StateOf(pane);
  if (!state) return {};
  const QDWString text = QDLoadString(state->text_id);
  const int line_end = text.Find(L'\n');
  return line_end < 0 ? QDWString() : text.Mid(line_end + 1);
}

void QDBmpStatusBar::OnPaneDoubleClick(int pane) {
  const State* state = StateOf(pane);
  if (!state) return;
  const QDWString text = QDLoadString(state->text_id);
  const int line_end = text.Find(L'\n');
  AfxMessageBox(line_end < 0 ? text : text.Left(line_end), MB_ICONINFORMATION, GetParent());
}
