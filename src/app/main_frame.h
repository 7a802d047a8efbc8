#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "app/bmp_status_bar.h"
#include "app/checkers.h"
#include "app/editors.h"
#include "app/plant.h"
#include "app/views.h"
#include "core/ui/debug_bar.h"
#include "events/event_requests.h"
#include "platform/system/storage/files.h"
#include "platform/ui/frame.h"
#include "tools/xml/xml_document.h"

// What others post to the main window (ui::MainWindowHandle), from any thread, as shared pointers:
// the message owns its data.
enum : UINT {
  WM_EXECUTE_PROGRAM = 1225,  // ProgramToRun, in run mode only
};

// Commands of the main window. Those that it hands to its view are in core/ui/hosted_view.h.
enum : int {
  ID_VIEW_REFRESH = 31869,  // the configuration of a device has changed: show the view anew
  ID_VIEW_BACK = 31837,
  ID_VIEW_STATUS = 31847,
  ID_EDIT_MODE = 31903,
  ID_RUN_MODE = 31904,
  ID_VIEW_TOOLBAR = 59392,
  ID_VIEW_STATUS_BAR = 59393,
  ID_APP_ABOUT = 57664,
  ID_APP_EXIT = 57665,
  ID_TRAY_RESTORE = 1525,
  ID_TRAY_EXIT = 1526,
  ID_TRAY_MINIMIZE = 60201,
};

// What the main window works with; tests have their own.
struct MainFrameParts {
  const std::vector<HostedView>& views = HostedViews();
  const std::vector<RunModeService>& services = RunModeServices();
  std::unique_ptr<CTrayIcon> tray = std::make_unique<CTrayIcon>();
  const std::vector<Checker>& checkers = Checkers();
  const std::vector<ConfigurationEditor>& editors = ConfigurationEditors();
  std::wstring program = GetModuleFileNameW();  // what a restart starts
};

// The program's main window: menus and bars around one view. The user changes there between run
// mode, in which the plant is served, and edit mode, in which its configuration changes. Everything
// here belongs to the window thread.
class CMainFrame : public CFrameWnd {
 public:
  explicit CMainFrame(MainFrameParts parts = {});
  ~CMainFrame() override;

  // As the program's start calls them, in this order.

  // CFrameWnd::Create makes the window, hidden, where it was last; its rectangle does not count.
  // From now on it is the program's main window, and logins can be asked for. The web server starts
  // half a second later.

  // Shows the window; maximised while it has no place of its own.
  void Show();
  // Starts the devices behind a wait dialog.
  void StartCommSystem();
  // Shows the status view, or in edit mode what was edited last, and in run mode starts the
  // services. Without devices the window stays empty; the first time, it offers the wizard
  // if the plant may be a new one.
  void OpenStartView(bool may_be_new = true);

  // For the commands that change the configuration.

  // Stops the devices, behind a wait dialog with that text.
  void StopCommSystem(int text_id);
  // Saves the configuration, stops everything, reads the configuration anew and starts again; what
  // the view has not saved is gone. False when the configuration could not be saved: the user
  // knows, and nothing has changed. The text tells what the user waits for.
  bool ReloadAll(int text_id, Plant::Change change = Plant::kSameMode);
  // Shows a view on top of the ones seen before; false when it cannot be had, and the present one
  // stays. The user is told of a document that is not there.
  bool OpenView(ViewKind kind, const QDWString& name);

  // Lets the user edit the devices, checks their lines, and reloads; true when they have changed.
  bool OnDevicesCfg();
  // Stops the web server; it starts again with the preferences as they are now.
  void RestartHttpServer();
  // Asks as the close box does; then this process ends, and a new one takes over.
  void RestartProgram();
  // Tells the present view, if there is one, that something it shows has changed.
  void TellView(UINT message);
  // Lets the view save what the user has changed there: whoever replaces it calls this once. False
  // when it cannot, though the user wants it: the view should stay.
  bool SaveView();
  // Runs a change of the documents' files. What the present view edits is saved before, and shown
  // anew.
  void ChangeDocuments(const std::function<void()>& change);
  // Stops the devices and ends the program's loop, the window gone.
  void CloseProgram();
  // The close box: the same after a question. Nothing while a dialog is open.
  void OnClose() override;
  bool DestroyWindow() override;
  QDWString GetMessageString(int command) const override;

 protected:
  bool OnCreateFrame() override;
  bool OnKeyDown(int key) override;
  void OnTimer(int id) override;
  void OnInitMenuPopup(CMenu& menu) override;
  void OnMenuRButtonUp(CMenu& menu, int position) override;

 private:
  struct Command;
  static const Command kCommands[];
  enum Timer { kDdeTimer = 1500, kCommTimer = 1501, kRefreshTimer = 1502, kHttpTimer = 1503 };
  enum Tray { kOutsideTray, kInTray, kInTrayFailed };

  // One entry of the history of views, the present one last.
  struct ViewEntry {
    bool Is(ViewKind its_kind, const QDWString& its_name) const {
      return kind == its_kind && CompareNoCase(name, its_name) == 0;
    }

    ViewKind kind;
    QDWString name;
  };
  // The menu of a kind of documents, as it was last built.
  struct DocumentMenu {
    CMenu menu;
    std::vector<QDWString> names;  // in the order of their commands
    std::map<int, int> items;      // from a position in the menu to its name's index
  };

  // Window and bars (main_frame.cpp)
  void RestorePlacement();
  void SavePlacement() const;
  void UpdateTitle();
  void ShowDeviceState();
  void ScheduleHttpServerStart();
  void TryHttpServer();
  void MinimizeToTray();
  void RestoreFromTray();
  void ShowServerInTray(bool failed);
  void OnTrayMenu(POINT screen);

  // Menus and tool bar (main_frame_commands.cpp)
  void BindCommands();
  void Run(const Command& command);
  void UpdateCommand(const Command& command, CCmdUI& shown) const;
  void Run(const ConfigurationEditor& editor);
  bool IsOffered(const Command& command) const;
  void FillMenu(CMenu menu, int which);
  void FillToolBar();
  void BindKeys();
  void OnFileSaveAs();
  void OnViewBack();
  void OnViewStatus();
  void OnViewToolBar();
  void OnViewStatusBar();
  void OnViewRefresh();
  void OnHideDebugBar();
  void OnAbout();
  bool HasEditors() const;
  bool HasCarPark() const;
  bool CanSave() const;
  bool CanSaveAs() const { return Editing() != nullptr; }
  bool CanGoBack() const { return history_.size() > 1; }
  bool CanShowStatus() const;
  bool CanOpenOptions() const;
  bool IsEditMode() const;
  bool IsRunMode() const { return !IsEditMode(); }
  bool IsToolBarShown() const { return tool_bar_.IsWindowVisible(); }
  bool IsStatusBarShown() const { return status_bar_.IsWindowVisible(); }

  // Run and edit mode (main_frame_modes.cpp)
  void OnRunMode();
  void OnEditMode();
  void EnterMode(bool run_mode);
  bool AskEditionPassword();
  bool AskToClose();
  bool RunDebugCheck();
  bool SaveConfiguration();
  void Wait(int text_id, const std::function<void()>& job);

  // Changing the devices (main_frame_devices.cpp). They are stopped for all but the first and the
  // last.
  void OfferWizard();
  // Run an editor on a copy of the whole configuration; true when it has changed and is saved.
  bool EditDevices(const QDWString& selected);
  bool ChangeDevices(const std::function<int(XmlNode& root)>& editor);
  // Checks the lines that were changed. Returns the id of the device that the user wants to be led
  // to, or nothing.
  QDWString CheckCommSystem();
  void CheckAndReload(int text_id);

  // Views (main_frame_views.cpp)
  const HostedView* Hosted(ViewKind kind) const;
  static bool DocumentExists(const ViewDocuments& documents, const QDWString& name);
  // What the present view edits; null when it edits nothing, or in run mode.
  const ViewDocuments* Editing() const;
  bool MayShow(const HostedView& hosted, const QDWString& name);
  // Makes the view of the last entry. When it cannot be had the entry is dropped, if there are
  // others and the caller wishes it, and the present view stays.
  bool ShowCurrentView(bool drop_denied);
  RECT ViewRoom() const;  // what the present view has, or one would have
  void SetView(std::unique_ptr<CWnd> view);
  ViewEntry StartView() const;
  void SaveLastView() const;

  // Screens and reports (main_frame_documents.cpp)
  void BindDocumentCommands();
  void BuildDocumentMenu(const HostedView& hosted);
  bool IsShown(ViewKind kind, const QDWString& name) const;
  void OpenListedDocument(const HostedView& hosted, int id);
  void ShowDocument(const HostedView& hosted, const QDWString& name);
  // Asks until the user gives a name that no such document has; false when he cancels.
  bool AskFreeName(const ViewDocuments& documents, int title, QDWString& name);
  void OnNewDocument(const HostedView& hosted);
  void OnRenameDocument(const HostedView& hosted);
  void OnDeleteDocument(const HostedView& hosted);
  void TellOfDocument(const HostedView& hosted, const QDWString& old_name, const QDWString& name);

  // What others post (main_frame_requests.cpp)
  struct FailedProgram {
    std::optional<DWORD> last;  // ticks
    bool has_message = false;   // open
  };
  void BindRequests();
  LRESULT OnExecuteProgram(WPARAM program, LPARAM);
  LRESULT OnShowWarningSource(WPARAM, LPARAM index);

  MainFrameParts parts_;
  Plant plant_{parts_.services};
  CToolBar tool_bar_;
  QDBmpStatusBar status_bar_;
  CDebugDlgBar debug_bar_;
  std::vector<ViewEntry> history_;
  std::unique_ptr<CWnd> view_;
  std::map<ViewKind, DocumentMenu> document_menus_;
  std::vector<CMenu> edit_mode_popups_;  // grey in run mode
  QDWString pointed_document_;           // while the small menu of its item is open
  std::set<QDWString> changed_lines_;    // by id; until they have been checked
  Tray tray_ = kOutsideTray;
  std::map<std::wstring, FailedProgram> failed_programs_;
  bool has_place_ = false;
  bool first_run_prompt_pending_ = true;
};
