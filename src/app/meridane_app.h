#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "core/dde_server.h"
#include "core/main_cfg.h"
#include "events/event_server.h"
#include "platform/system/instance.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"

class CDialog;
class CMainFrame;

// The program: its services, its start and its end. Everything here belongs to the window thread;
// ui::Application lives around it.
class CMeridaneApp {
 public:
  // `folder` is the program's own: relative paths count from it.
  explicit CMeridaneApp(const QDWString& folder, int mail_port = kSmtpPort);
  ~CMeridaneApp();

  // The whole life of the program. With `reload` it takes over from a running instance: waits for
  // its end, and shows no splash. Returns the exit code.
  int Main(bool reload);

  // The steps of Main

  // False when the program is to end: another instance runs, or something is missing; the user has
  // been told.
  bool InitInstance(bool reload);
  // Handles messages until the main window has gone. 1 after an exception that nobody caught.
  int Run();
  // Saves the configuration when it has changed, and stops every service, started or not.
  void ExitInstance();

  CMainFrame& MainFrame() { return *frame_; }

 private:
  bool BecomeTheOneInstance(bool reload);
  void PrepareServices();
  void PrepareWindows();
  void OpenMainWindow(bool is_damaged);
  void StartDdeServer();
  void StopDdeServer();
  static void EndAtOnce();
  void OnShowRequest();
  void OnIdle();
  void RunPostedChanges();
  void SaveChanges();

  QDWString folder_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDDDEServer dde_;
  QDSystemEventsServer diary_;
  QDCommSystem devices_;
  QDEventServer events_;
  std::optional<SingleInstance> instance_;
  std::unique_ptr<CMainFrame> frame_;
  bool is_in_registry_ = false;  // the main window's handle
  std::chrono::steady_clock::time_point next_save_;
  int told_failure_ = 0;              // the text
  std::unique_ptr<CDialog> failure_;  // to save
  std::unique_ptr<CDialog> damage_;   // of the configuration's files
  bool runs_already_ = false;         // another instance

  std::mutex changes_mutex_;
  std::vector<std::function<void()>> changes_;  // of the configuration, for which a thread waits
};
