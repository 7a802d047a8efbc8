#include "app/main_frame.h"
#include "app/splash_window.h"
#include "core/ui/identification_dialog.h"
#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "systemevents/system_events_server.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

using Frame = CMainFrame;

enum Menu { kBar, kFile, kConfiguration, kCarPark, kMode, kEdit, kView, kNoMenu };

}  // namespace

// A row of a menu, which may stand on the tool bar too.
struct CMainFrame::Command {
  struct Traits {
    void (CMainFrame::*run)() = nullptr;            // null: the view does it
    bool (CMainFrame::*enabled)() const = nullptr;  // null: always
    bool (CMainFrame::*checked)() const = nullptr;  // null: never
    bool (CMainFrame::*offered)() const = nullptr;  // whether it stands there at all; null: always
    bool EditMenuState::*edits = nullptr;           // enabled as the view says
    char key = 0;                                   // with Ctrl
    int picture = -1;                               // on the tool bar
    int label = 0;
    EditorBlock editors = kNoEditors;        // the row stands for these editors
    std::optional<ViewKind> documents = {};  // or for the popup of these
  };

  int menu;
  int id = 0;       // 0 is a separator, Opens(menu) a popup
  int caption = 0;  // a text; %s is the program's name
  Traits traits = {};

  static constexpr int Opens(int menu) { return -menu; }
};

// The program's commands, in the order of the menus.
constexpr CMainFrame::Command CMainFrame::kCommands[] = {
    {kBar, Command::Opens(kFile), 32378_text},
    {kFile,
     ID_FILE_SAVE,
     33856_text,
     {.enabled = &Frame::CanSave, .offered = &Frame::HasEditors, .key = 'S'}},
    {kFile,
     ID_FILE_SAVE_AS,
     33857_text,
     {.run = &Frame::OnFileSaveAs, .enabled = &Frame::CanSaveAs, .offered = &Frame::HasEditors}},
    {kFile, 0, 0, {.offered = &Frame::HasEditors}},
    {kFile, ID_APP_EXIT, 191_text, {.run = &Frame::OnClose}},

    {kBar, Command::Opens(kConfiguration), 32383_text},
    {kConfiguration, 0, 0, {.editors = kPlantEditors}},
    {kConfiguration},
    {kConfiguration, Command::Opens(kCarPark), 34028_text, {.offered = &Frame::HasCarPark}},
    {kCarPark, 0, 0, {.editors = kCarParkEditors}},
    {kConfiguration, 0, 0, {.editors = kValueEditors}},
    {kConfiguration},
    {kConfiguration, 0, 0, {.editors = kDrawingEditors}},
    {kConfiguration, 0, 0, {.documents = kReportView}},
    {kConfiguration, 0, 0, {.documents = kScreenView}},
    {kConfiguration},
    {kConfiguration, 0, 0, {.editors = kAlarmEditors}},
    {kConfiguration},
    {kConfiguration, 0, 0, {.editors = kProgramEditors}},
    {kConfiguration},
    {kConfiguration, Command::Opens(kMode), 32197_text},
    {kMode, ID_EDIT_MODE, 31903_text, {.run = &Frame::OnEditMode, .checked = &Frame::IsEditMode}},
    {kMode, ID_RUN_MODE, 31904_text, {.run = &Frame::OnRunMode, .checked = &Frame::IsRunMode}},

    {kBar, Command::Opens(kEdit), 826_text, {.offered = &Frame::HasEditors}},
    {kEdit, ID_EDIT_CUT, 32379_text, {.edits = &EditMenuState::cut, .key = 'X'}},
    {kEdit, ID_EDIT_COPY, 732_text, {.edits = &EditMenuState::copy, .key = 'C'}},
    {kEdit, ID_EDIT_PASTE, 742_text, {.edits = &EditMenuState::paste, .key = 'V'}},
    {kEdit},
    {kEdit, ID_DELETE_CONTROL, 734_text, {.edits = &EditMenuState::remove}},
    {kEdit, ID_EDIT_SELECT_ALL, 33845_text, {.edits = &EditMenuState::select_all, .key = 'E'}},

    {kBar, Command::Opens(kView), 827_text},
    {kView,
     ID_VIEW_BACK,
     836_text,
     {.run = &Frame::OnViewBack, .enabled = &Frame::CanGoBack, .picture = 0, .label = 205_text}},
    {kView,
     ID_VIEW_STATUS,
     383_text,
     {.run = &Frame::OnViewStatus,
      .enabled = &Frame::CanShowStatus,
      .picture = 4,
      .label = 223_text}},
    {kView},
    {kView,
     ID_DEVICE_OPTIONS,
     354_text,
     {.enabled = &Frame::CanOpenOptions, .picture = 10, .label = 354_text}},
    {kView},
    {kView,
     ID_VIEW_TOOLBAR,
     838_text,
     {.run = &Frame::OnViewToolBar,
      .enabled = &Frame::IsEditMode,
      .checked = &Frame::IsToolBarShown}},
    {kView,
     ID_VIEW_STATUS_BAR,
     839_text,
     {.run = &Frame::OnViewStatusBar, .checked = &Frame::IsStatusBarShown}},
    {kView},
    {kView, ID_APP_ABOUT, 840_text, {.run = &Frame::OnAbout}},

    {kNoMenu, ID_EDIT_UNDO, 0, {.edits = &EditMenuState::undo, .key = 'Z'}},
    {kNoMenu, ID_VIEW_REFRESH, 0, {.run = &Frame::OnViewRefresh}},
    {kNoMenu, ID_HIDE_DEBUG_BAR, 0, {.run = &Frame::OnHideDebugBar}},
    {kNoMenu, ID_TRAY_MINIMIZE, 0, {.run = &Frame::MinimizeToTray}},
    {kNoMenu, ID_TRAY_RESTORE, 0, {.run = &Frame::RestoreFromTray}},
    {kNoMenu, ID_TRAY_EXIT, 0, {.run = &Frame::OnClose}},
};

void CMainFrame::BindCommands() {
  BindDocumentCommands();
  for (const Command& command : kCommands) {
    if (command.id <= 0) continue;
    OnClick(command.id, [this, &command](const ui::Notice&) -> LRESULT {
      Run(command);
      return 0;
    });
    OnUpdate(command.id, [this, &command](CCmdUI& shown) { UpdateCommand(command, shown); });
  }
  for (const ConfigurationEditor& editor : parts_.editors) {
    OnClick(editor.id, [this, &editor](const ui::Notice&) -> LRESULT {
      Run(editor);
      return 0;
    });
    OnUpdate(editor.id, [this](CCmdUI& shown) { shown.Enable(IsEditMode()); });
  }
}

void CMainFrame::Run(const ConfigurationEditor& editor) {
  if (IsRunMode() || !editor.edit(*this)) return;
  if (editor.event != ConfigurationEditor::kNoEvent) {
    QDSystemEventsServer::instance->saveSystemEvent(editor.event);
  }
  if (editor.apply) editor.apply(*this);
}

void CMainFrame::Run(const Command& command) {
  if (command.traits.run) return (this->*command.traits.run)();
  if (!view_) return;
  // Not as a message: what the view leaves alone would come back.
  ui::Post(view_->Handle(), [view = view_.get(), &command] { view->OnCommand(command.id); });
}

void CMainFrame::UpdateCommand(const Command& command, CCmdUI& shown) const {
  const auto& [run, enabled, checked, offered, edits, key, picture, label, editors, documents] =
      command.traits;
  if (edits) {
    EditMenuState state;
    if (Editing()) view_->SendMessage(WM_GET_EDIT_MENU_STATE, reinterpret_cast<WPARAM>(&state));
    shown.Enable(state.*edits);
  } else {
    shown.Enable(!enabled || (this->*enabled)());
  }
  shown.SetCheck(checked && (this->*checked)());
}

bool CMainFrame::IsOffered(const Command& command) const {
  const auto& traits = command.traits;
  if (traits.offered && !(this->*traits.offered)()) return false;
  if (traits.documents) return Hosted(*traits.documents) && Hosted(*traits.documents)->Commands();
  return traits.editors == kNoEditors ||
         std::ranges::count(parts_.editors, traits.editors, &ConfigurationEditor::block) > 0;
}

void CMainFrame::FillMenu(CMenu menu, int which) {
  bool after_item = false;  // a separator follows an item, never another one
  for (const Command& command : kCommands) {
    if (command.menu != which || !IsOffered(command)) continue;
    const std::optional<ViewKind> documents = command.traits.documents;
    const bool separator = command.id == 0 && command.traits.editors == kNoEditors && !documents;
    QDWString caption =
        QDFormat(QDLoadString(command.caption), QDMeridaneSetup::Get().ProgramName().Text());
    if (separator) {
      if (after_item) menu.AppendSeparator();
    } else if (documents) {
      const CMenu popup = menu.AppendPopup(QDLoadString(Hosted(*documents)->Commands()->caption));
      document_menus_[*documents].menu = popup;
      edit_mode_popups_.push_back(popup);
    } else if (command.id < 0) {
      const CMenu popup = menu.AppendPopup(caption);
      if (command.id == Command::Opens(kCarPark)) edit_mode_popups_.push_back(popup);
      FillMenu(popup, -command.id);
    } else if (command.id == 0) {
      for (const ConfigurationEditor& editor : parts_.editors) {
        if (editor.block != command.traits.editors) continue;
        menu.AppendMenu(editor.id, QDLoadString(editor.caption));
      }
    } else {
      const char key = command.traits.key;
      if (key) caption = QDFormat(L"%s\tCtrl+%c", caption.Text(), key);
      menu.AppendMenu(command.id, caption);
    }
    after_item = !separator;
  }
}

void CMainFrame::FillToolBar() {
  CImageList pictures[3];
  const int strips[] = {70, 71, 99};  // as they are, under the mouse, disabled
  for (int i = 0; i < 3; ++i) {
    pictures[i] = CImageList(24, 24);
    pictures[i].Add(CBitmap::Load(strips[i]));
  }
  tool_bar_.SetImageLists(pictures[0], pictures[1], pictures[2]);
  for (const Command& command : kCommands) {
    const auto& traits = command.traits;
    if (traits.label) tool_bar_.AddButton(command.id, traits.picture, QDLoadString(traits.label));
    if (command.id != ID_VIEW_STATUS) continue;
    for (const HostedView& hosted : parts_.views) {
      if (const DocumentCommands* list = hosted.Commands()) {
        tool_bar_.AddButton(list->drop_down, list->picture, QDLoadString(list->caption));
      }
    }
  }
}

void CMainFrame::BindKeys() {
  using ui::Accelerator;
  std::vector<Accelerator> keys = {
      {Accelerator::kAlt, VK_BACK, ID_EDIT_UNDO},
      {Accelerator::kShift, VK_DELETE, ID_EDIT_CUT},
      {Accelerator::kControl, VK_INSERT, ID_EDIT_COPY},
      {Accelerator::kShift, VK_INSERT, ID_EDIT_PASTE},
  };
  for (const Command& command : kCommands) {
    const char key = command.traits.key;
    if (key) keys.push_back({Accelerator::kControl, key, command.id});
  }
  SetAccelerators(keys);
}

QDWString CMainFrame::GetMessageString(int command) const {
  // The text with this command's number belongs to other windows, and says "Add".
  if (command == ID_DELETE_CONTROL) return QDLoadString(734);
  return CFrameWnd::GetMessageString(command);
}

bool CMainFrame::IsEditMode() const { return !QDMeridaneSetup::Get().Runtime(); }

bool CMainFrame::HasEditors() const {
  return std::any_of(parts_.views.begin(), parts_.views.end(),
                     [](const HostedView& hosted) { return hosted.documents; });
}

bool CMainFrame::HasCarPark() const { return QDMeridaneSetup::Get().HasParking(); }

bool CMainFrame::CanSave() const { return Editing() && view_->SendMessage(WM_IS_DIRTY); }

bool CMainFrame::CanShowStatus() const {
  return IsEditMode() && (history_.empty() || history_.back().kind != kStatusView);
}

bool CMainFrame::CanOpenOptions() const {
  return IsEditMode() && view_ && !history_.empty() &&
         (history_.back().kind != kStatusView || view_->SendMessage(WM_QUERY_DEVICE_OPTIONS) > 0);
}

void CMainFrame::OnFileSaveAs() {
  const ViewDocuments* documents = Editing();
  if (!documents) return;
  CDlgIntroduceIdentification dialog(this);
  dialog.Setup(L"", QDLoadString(documents->save_as_title), QDLoadString(355));
  while (dialog.DoModal() == IDOK) {
    const QDWString name = dialog.Id();
    if (DocumentExists(*documents, name)) {
      AfxMessageBox(documents->name_taken, MB_OK, this);
      dialog.SetInitialId(L"");
      continue;
    }
    const auto parameter = reinterpret_cast<WPARAM>(name.Text());
    if (view_->SendMessage(WM_SAVE_AS_TEMPLATE, parameter) == kViewNotSaved) return;
    documents->changed();
    OpenView(history_.back().kind, name);
    return;
  }
}

void CMainFrame::OnViewBack() {
  if (!CanGoBack()) return;
  const ViewEntry left = history_.back();
  history_.pop_back();
  if (!ShowCurrentView(false)) history_.push_back(left);
}

void CMainFrame::OnViewStatus() {
  if (!history_.empty() && history_.back().kind != kStatusView) OpenView(kStatusView, {});
}

void CMainFrame::OnViewToolBar() {
  if (IsEditMode()) UserSettings().WriteDword(L"StateToolbar", !IsToolBarShown());
  tool_bar_.ShowWindow(!IsToolBarShown());
}

void CMainFrame::OnViewStatusBar() {
  UserSettings().WriteDword(L"StateStatusbar", !IsStatusBarShown());
  status_bar_.ShowWindow(!IsStatusBarShown());
}

// The view that asks for it may still be at work.
void CMainFrame::OnViewRefresh() { SetTimer(kRefreshTimer, 20); }

void CMainFrame::OnHideDebugBar() {
  debug_bar_.ShowBar(false);
  if (Editing()) view_->PostMessage(WM_CONTROL_HIDE_WARNING);
}

void CMainFrame::OnAbout() { CreateSplashWindow(0)->DoModal(); }
