#include "app/main_frame.h"

#include "app/web_server.h"
#include "core/dde_values.h"
#include "driversupport/save_failures.h"
#include "platform/ui/application.h"
#include "support/meridane_setup.h"
#include "support/version.h"
#include "system/comm_system.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "user/login_window.h"
#include "user/ui/login_dialog.h"

namespace {

constexpr wchar_t kBars[] = L"MainBars";
// The window's place. All are above 0, or there is none.
constexpr const wchar_t* kPlace[] = {L"XLeft", L"YTop", L"XRight", L"YBottom"};
// Panes of the status bar: text, and width in pixels.
constexpr int kPanes[][2] = {{63_text, 44}, {65_text, 44}};

// With large letters a small screen has fewer units, and the status bar shall still be on it.
SIZE Smallest() { return {750, std::min(550, ui::ScreenSize().cy * 3 / 4)}; }

CBitmap ProgramIcon() { return CBitmap::Load(QDMeridaneSetup::Get().ProgramIDResource()); }

}  // namespace

CMainFrame::CMainFrame(MainFrameParts parts) : parts_(std::move(parts)) {
  BindCommands();
  BindRequests();
  parts_.tray->on_click = [this] { RestoreFromTray(); };
  parts_.tray->on_right_click = [this](POINT screen) { OnTrayMenu(screen); };
}

CMainFrame::~CMainFrame() {
  if (HasWindow()) DestroyWindow();
}

bool CMainFrame::OnCreateFrame() {
  ui::SetMainWindow(this);
  UseLoginDialog();
  SetMinimumSize(Smallest());
  SetIcon(ProgramIcon());
  RestorePlacement();

  AddToolBar(tool_bar_, QDLoadString(838));
  FillToolBar();
  SetStatusBar(status_bar_);
  std::vector<int> widths;
  for (const auto& [text, width] : kPanes) widths.push_back(width);
  status_bar_.SetPanes(widths);
  status_bar_.SetOwnerDrawn(QDBmpStatusBar::kDevices);
  status_bar_.SetOwnerDrawn(QDBmpStatusBar::kServer);
  status_bar_.SetServerState(IsRunMode() ? -1 : 0);
  if (!debug_bar_.Create(*this)) return false;
  debug_bar_.LoadState(kBars);

  CMenu bar;
  FillMenu(bar, 0);
  SetMenu(bar);
  if (parts_.tray->IsAvailable()) AddCornerButton(ID_TRAY_MINIMIZE, CBitmap::Load(146));
  BindKeys();
  tool_bar_.ShowWindow(IsEditMode() && UserSettings().ReadDword(L"StateToolbar").value_or(1));
  status_bar_.ShowWindow(UserSettings().ReadDword(L"StateStatusbar").value_or(1));
  ScheduleHttpServerStart();
  SetTimer(kDdeTimer, 1000);
  return true;
}

bool CMainFrame::DestroyWindow() {
  if (!HasWindow()) return false;
  debug_bar_.SaveState(kBars);
  SaveLastView();
  SaveView();  // there is one still when the program ends by a fault
  SetView(nullptr);
  SavePlacement();
  parts_.tray->Hide();
  SetLoginWindow(nullptr);
  return CFrameWnd::DestroyWindow();
}

void CMainFrame::Show() { has_place_ ? ShowWindow() : ShowMaximized(); }

void CMainFrame::RestorePlacement() {
  int place[4];
  has_place_ = true;
  for (int i = 0; i < 4; ++i) {
    place[i] = static_cast<int>(UserSettings().ReadDword(kPlace[i]).value_or(0));
    has_place_ = has_place_ && place[i] > 0;
  }
  // It may be another screen than last time.
  const SIZE screen = ui::ScreenSize();
  has_place_ = has_place_ && place[2] < screen.cx && place[3] < screen.cy;
  RECT rect = has_place_ ? RECT{place[0], place[1], place[2], place[3]} : RECT{};
  const SIZE smallest = Smallest();
  if (rect.Width() < smallest.cx) {
    rect.left = (screen.cx - smallest.cx) / 2;
    rect.right = rect.left + smallest.cx;
  }
  if (rect.Height() < smallest.cy) {
    rect.top = (screen.cy - smallest.cy) / 2;
    rect.bottom = rect.top + smallest.cy;
  }
  MoveWindow(rect);
}

void CMainFrame::SavePlacement() const {
  const SIZE screen = ui::ScreenSize();
  const RECT frame = GetWindowRect();
  const RECT client = GetClientRect();
  // The size is that without the window manager's frame, which nobody knows before the window
  // shows: it would grow with each start.
  const int place[] = {frame.left, frame.top, frame.left + client.Width(),
                       frame.top + client.Height()};
  const bool remember = !IsMaximized() && !IsMinimized() && frame.left > 0 && frame.top > 0 &&
                        frame.right < screen.cx && frame.bottom < screen.cy;
  for (int i = 0; i < 4; ++i) UserSettings().WriteDword(kPlace[i], remember ? place[i] : 0);
}

void CMainFrame::UpdateTitle() {
  QDWString title = QDMeridaneSetup::Get().ProgramName();
  if (view_ && !history_.empty() && !history_.back().name.IsEmpty()) {
    title = QDFormat(L"%s - %s", history_.back().name.Text(), title.Text());
  }
  if (std::wstring_view(kProgramVersion).find(L"BETA") != std::wstring_view::npos) {
    title += L" - BETA";
  }
  SetWindowText(title);
}

bool CMainFrame::OnKeyDown(int key) {
  if (view_ && !view_->HasFocus()) view_->PostMessage(WM_KEYDOWN, key);
  return CFrameWnd::OnKeyDown(key);
}

void CMainFrame::OnTimer(int id) {
  if (id == kDdeTimer) {
    QDDDEValues::UpdateValues();
  } else if (id == kCommTimer) {
    ShowDeviceState();
  } else if (id == kHttpTimer) {
    KillTimer(id);
    TryHttpServer();
  } else if (id == kRefreshTimer && ui::ModalDepth() == 0) {
    KillTimer(id);
    // When the view cannot be made anew, the present one stays, and so does its entry.
    if (!history_.empty()) ShowCurrentView(false);
  }
}

void CMainFrame::ShowDeviceState() {
  const int status = QDCommSystem::Get().Drivers().Status();
  status_bar_.SetCommState(status == kStatusCommunicating ? -1 : status == kStatusStarting ? 0 : 1);
  status_bar_.SetHistoryFails(HistoryCannotBeStored());
}

void CMainFrame::ScheduleHttpServerStart() {
  SetTimer(kHttpTimer, 500);
  if (IsRunMode()) status_bar_.SetServerState(1);
}

void CMainFrame::TryHttpServer() {
  const bool started = StartHttpServer();
  if (!started) ScheduleHttpServerStart();
  status_bar_.SetServerState(!started ? 2 : IsRunMode() ? -1 : 0);
  ShowServerInTray(!started);
}

void CMainFrame::MinimizeToTray() {
  if (!parts_.tray->Show(ProgramIcon(), QDMeridaneSetup::Get().ProgramName())) return;
  tray_ = kInTray;
  ShowWindow(false);
}

void CMainFrame::RestoreFromTray() {
  parts_.tray->Hide();
  tray_ = kOutsideTray;
  Activate();
}

void CMainFrame::ShowServerInTray(bool failed) {
  const Tray state = failed ? kInTrayFailed : kInTray;
  if (tray_ == kOutsideTray || tray_ == state) return;
  tray_ = state;
  if (!failed) return parts_.tray->SetIcon(ProgramIcon());
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  parts_.tray->SetIcon(CBitmap::Load(setup.ProgramIDResourceHttpServerError()));
  parts_.tray->ShowBalloon(QDLoadString(33848), QDLoadString(64405), true, 10000);
}

void CMainFrame::OnTrayMenu(POINT screen) {
  CMenu menu;
  menu.AppendMenu(ID_TRAY_RESTORE, QDLoadString(32303));
  menu.AppendSeparator();
  menu.AppendMenu(ID_TRAY_EXIT, QDLoadString(191));
  menu.TrackPopupMenu(screen, this);
}
