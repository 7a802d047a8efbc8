#include "app/meridane_app.h"

#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstring>

#include "app/configuration.h"
#include "app/crash_filter.h"
#include "app/main_frame.h"
#include "app/plant.h"
#include "app/program_setup.h"
#include "app/splash_window.h"
#include "app/web_server.h"
#include "core/dde_values.h"
#include "imagesupport/image_text.h"
#include "platform/system/network/opc.h"
#include "platform/ui/message_box.h"
#include "platform/ui/standing_message.h"
#include "plugins/plugins.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "tools/log_file.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/image_button.h"
#include "toolsmfc/layout.h"
#include "toolsmfc/progress_dialogs.h"
#include "web/pictures.h"

namespace {

constexpr int kSplashTime = 2500;

std::string EncodedPictureFile(const wchar_t* path) {
  CxImage image(path);
  QDString text;
  return image.IsValid() && EncodedImage(text, image, kMagenta) ? text.Text() : "";
}

template <typename Request, UINT message>
void PostToMainWindow(Request request) {
  PostMessage(ui::MainWindowHandle(), message, std::make_shared<Request>(std::move(request)));
}

std::atomic<bool> end_is_asked = false;
void AskForEnd() {
  end_is_asked = true;
  ui::CancelDialogs();
}

// The desktop tells the end of its session. A service manager and Ctrl+C ask the program to end by
// a signal; the second one ends it at once.
void WatchForEnd() {
  ui::SetSessionEndHandler(&AskForEnd);
  struct sigaction ask {};
  ask.sa_handler = [](int) { AskForEnd(); };
  ask.sa_flags = static_cast<int>(SA_RESETHAND) | SA_RESTART;
  for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
    struct sigaction present {};
    sigaction(signal, nullptr, &present);
    if (present.sa_handler != SIG_IGN) sigaction(signal, &ask, nullptr);
  }
}

// Whoever read what the program writes may have gone, and a file may reach its limit: the write
// fails, and the program goes on. A handler, because programs that it starts must not inherit that.
void OutliveFailedWrites() {
  struct sigaction go_on {};
  go_on.sa_handler = [](int) {};
  go_on.sa_flags = SA_RESTART;
  for (const int signal : {SIGPIPE, SIGXFSZ}) sigaction(signal, &go_on, nullptr);
}

// The program whose loop runs.
CMeridaneApp* in_loop = nullptr;
struct InLoop {
  explicit InLoop(CMeridaneApp* program) { in_loop = program; }
  ~InLoop() { in_loop = nullptr; }
};

}  // namespace

CMeridaneApp::CMeridaneApp(const QDWString& folder, int mail_port)
    : folder_(folder), events_(mail_port) {
  setup_.SetProgramName(L"Meridane");
  setup_.SetSplashBmpName(L"Merdan.bmp");
  setup_.SetProgramIDResource(32);
  setup_.SetProgramIDResourceAlarm(21);
  setup_.SetProgramIDResourceHttpServerError(22);
  InstallCrashFilter();
}

CMeridaneApp::~CMeridaneApp() = default;

int CMeridaneApp::Main(bool reload) {
  WatchForEnd();
  OutliveFailedWrites();
  ui::SetIdleHandler([] {});  // a message before the main window opens gives way to the end, too
  const int code = InitInstance(reload) ? Run() : runs_already_ ? 0 : 1;
  ExitInstance();
  return code;
}

bool CMeridaneApp::InitInstance(bool reload) {
  SetCurrentFolder(folder_);
  const bool has_setup = InitProgramSetup();
  setup_.ReadRuntime();
  ui::SetProgramName(setup_.ProgramName());
  ui::SetProgramIcon(Icon2Bitmap(setup_.ProgramIDResource()));
  if (!InitLanguage()) {
    AfxMessageBox(L"Language cannot be initialized. Application will be close.", MB_ICONERROR);
    return false;
  }
  // Without it the program would know neither its devices nor the folder of the plant.
  if (!has_setup) {
    const std::wstring file = Utf8ToWide(NativePath(L"program.xcfg"));
    AfxMessageBox(QDFormat(QDLoadString(64350), file.c_str()), MB_ICONERROR);
    return false;
  }
  if (!BecomeTheOneInstance(reload)) return false;
  PrepareServices();
  PrepareWindows();
  if (!reload) CreateSplashWindow(kSplashTime)->DoModal();
  QDWString problem;
  const bool readable = LoadConfiguration(&problem);
  if (!readable) {
    if (!problem.IsEmpty()) AfxMessageBox(problem, MB_ICONERROR);
    return false;
  }
  ApplyUserChecks();
  InitializePlugins();
  StartDdeServer();
  if (setup_.IsDriverEnabled(driver_type::kOpcClient) && OpcApplication::initialize() < 0) {
    return false;
  }
  OpenMainWindow(!problem.IsEmpty());
  // The plant is watched meanwhile: perhaps nobody is there to answer.
  if (!problem.IsEmpty()) damage_ = ShowMessage(problem, MB_ICONERROR, frame_.get());
  return true;
}

bool CMeridaneApp::BecomeTheOneInstance(bool reload) {
  instance_.emplace(setup_.HasParking() ? L"Oxbel Semaphore" : L"Merdan Semaphore");
  // A service, which the system starts again and again, leaves the window of a running one alone.
  const bool has_window = !ui::Application::IsOffscreen();
  if (instance_->Begin(reload)) {
    if (!has_window) shutdown(instance_->ShowRequests(), SHUT_RDWR);  // there is nothing to show
    return true;
  }
  const int reason = errno;
  runs_already_ = reason == EWOULDBLOCK;
  if (!runs_already_) {
    const std::wstring folder = Utf8ToWide(RootFolder());
    const std::wstring why = Utf8ToWide(std::strerror(reason));
    AfxMessageBox(Format(QDLoadString(60103), folder.c_str(), why.c_str()).c_str(), MB_ICONERROR);
  } else if (!has_window) {
    AfxMessageBox(Format(QDLoadString(619), setup_.ProgramName()).c_str());
  } else if (!instance_->AskToShow()) {
    AfxMessageBox(Format(QDLoadString(60105), setup_.ProgramName()).c_str());
  }
  return false;
}

void CMeridaneApp::PrepareServices() {
  SetWebPictures(&EncodedPictureFile);
  events_.SetProgramRunner(PostToMainWindow<ProgramToRun, WM_EXECUTE_PROGRAM>);
  QDMainCfg::SetWindowThread([this](std::function<void()> change) {
    {
      const std::lock_guard lock(changes_mutex_);
      changes_.push_back(std::move(change));
    }
    // In run mode no dialog edits the configuration, so none holds up the change or its saving.
    ui::Post(ui::MainWindowHandle(), [this] {
      if (!setup_.Runtime()) return;
      RunPostedChanges();
      SaveChanges();
    });
  });
}

void CMeridaneApp::PrepareWindows() {
  QDLayout::SetupMetrics();
  CImageButton::SetupMetrics(1.5f);
  UseProgressDialogs();
  SetupLocalize();
  for (int month = 1; month <= 12; ++month) SetLocalizeMonthName(month, 435u + month);
  for (int day = 1; day <= 7; ++day) SetLocalizeDayOfWeekName(day, 447u + day);
}

void CMeridaneApp::OpenMainWindow(bool is_damaged) {
  frame_ = std::make_unique<CMainFrame>();
  frame_->Create(setup_.ProgramName(), {});
  is_in_registry_ =
      UserSettings().WriteDword(L"HWindow", static_cast<DWORD>(frame_->Handle().number));
  if (instance_->ShowRequests() >= 0 && !ui::Application::IsOffscreen()) {
    ui::WatchDescriptor(instance_->ShowRequests(), [this] { OnShowRequest(); });
  }
  ui::SetIdleHandler([this] { OnIdle(); });
  frame_->Show();
  diary_.saveSystemEvent(kProgramStarted);
  frame_->StartCommSystem();
  frame_->OpenStartView(!is_damaged);
  // Nobody sees the pencil in the status bar.
  if (ui::Application::IsOffscreen() && !setup_.Runtime()) {
    AnnounceInLog(Format(L"%s\n", QDLoadString(60107)));
  }
}

// The program runs without it too.
void CMeridaneApp::StartDdeServer() {
  if (!dde_.Start()) return;
  dde_.AddService(QDDDEValues::kService, &QDDDEValues::CanConnect, &QDDDEValues::Connect);
  ui::WatchDescriptor(dde_.DDEInstance().Descriptor(), [this] { dde_.DDEInstance().Dispatch(); });
}

void CMeridaneApp::StopDdeServer() {
  if (QDDDEServer::Get()) ui::WatchDescriptor(dde_.DDEInstance().Descriptor(), nullptr);
  dde_.Stop();
}

void CMeridaneApp::OnShowRequest() {
  // In front of other windows, wherever it is.
  if (instance_->TakeShowRequest()) frame_->SendMessage(WM_COMMAND, ID_TRAY_RESTORE);
}

// When the display goes, as at the end of a session, the toolkit ends the process from within. The
// program's threads still run then, so nothing that they use may be destroyed.
void CMeridaneApp::EndAtOnce() {
  if (!in_loop) return;
  if (in_loop->configuration_.Dirty()) in_loop->configuration_.Save();
  _exit(1);
}

int CMeridaneApp::Run() {
  // exit() destroys its thread's objects before any static one. A handler of atexit would come
  // after the statics that other threads make from now on, and still use.
  static thread_local const struct AtExit {
    ~AtExit() { EndAtOnce(); }
  } at_exit;
  const InLoop scope(this);
  try {
    return ui::Application::Run();
  } catch (const std::exception& problem) {
    std::fprintf(stderr, "merdan ends: %s\n", problem.what());
  } catch (...) {
    std::fprintf(stderr, "merdan ends: an exception of unknown kind\n");
  }
  return 1;
}

void CMeridaneApp::OnIdle() {
  RunPostedChanges();
  SaveChanges();
  // Not from within the idle handler: closing may ask questions, for which nobody may be there.
  if (end_is_asked.exchange(false)) {
    ui::Post(frame_->Handle(), [this] {
      frame_->SaveView();
      frame_->CloseProgram();
    });
  }
}

void CMeridaneApp::SaveChanges() {
  constexpr std::chrono::seconds kPatience(10);  // after a failure: the disk may be full
  const auto now = std::chrono::steady_clock::now();
  if (now < next_save_) return;
  const bool is_saved = !configuration_.Dirty() || configuration_.Save();
  if (is_saved && StoreMode()) {
    told_failure_ = 0;
    failure_.reset();
    return;
  }
  next_save_ = now + kPatience;
  const int text = is_saved ? 64400_text : 60102_text;
  if (std::exchange(told_failure_, text) == text) return;
  LogLine(L"%s\n", QDLoadString(text).Text());
  // Perhaps nobody is there to answer, and it is to be tried again.
  failure_ = ShowMessage(QDLoadString(text), MB_ICONERROR, frame_.get());
}

void CMeridaneApp::RunPostedChanges() {
  std::vector<std::function<void()>> changes;
  {
    const std::lock_guard lock(changes_mutex_);
    changes.swap(changes_);
  }
  for (const auto& change : changes) change();
}

void CMeridaneApp::ExitInstance() {
  if (configuration_.Dirty() && !configuration_.Save()) AfxMessageBox(60102, MB_ICONERROR);
  if (frame_ && !StoreMode()) AfxMessageBox(64400_text, MB_ICONERROR);
  ui::SetIdleHandler(nullptr);
  if (is_in_registry_) UserSettings().DeleteValue(L"HWindow");
  if (instance_) ui::WatchDescriptor(instance_->ShowRequests(), nullptr);
  failure_.reset();
  damage_.reset();
  frame_.reset();
  StopHttpServer();
  StopDdeServer();
  Plant().StopAll();
  OpcApplication::terminate();
  instance_.reset();
}
