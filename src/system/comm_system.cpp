#include "system/comm_system.h"

#include "driversupport/connections/driver_connection.h"
#include "driversupport/variable_names.h"
#include "events/event_system.h"
#include "events/events_variables.h"
#include "platform/system/threads.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "system/parking_event.h"
#include "systemevents/system_events_server.h"
#include "tools/guid.h"
#include "tools/log_file.h"

namespace {

void WriteInDiary(SystemEvent event) {
  if (QDSystemEventsServer::instance) QDSystemEventsServer::instance->saveSystemEvent(event);
}

void WaitUntilStopped(QDDriver* driver) {
  while (!driver->Stopped()) Sleep(0);
}

// The driver that the element describes; null, with a line in the log, when there is none. Elements
// without a type describe no driver: they hold other settings.
std::unique_ptr<QDDriver> NewConfigured(QDDriver* (*make)(const wchar_t*), const XmlNode& element) {
  const QDWString type = element.Value(L"Driver");
  std::unique_ptr<QDDriver> driver(make(type));
  if (driver && driver->LoadCfg(element)) return driver;
  if (!type.IsEmpty()) {
    LogLine(L"Left out of the configuration: %s \"%s\", %s\n", type.Text(),
            element.Value(L"Name").Text(), driver ? L"not complete" : L"of no known type here");
  }
  return nullptr;
}

}  // namespace

int QDHeldDrivers::Status() const {
  int overall = kStatusCommunicating;
  for (QDDriver* driver : drivers_) {
    const int status = driver->Status();
    const auto* const line = dynamic_cast<const QDDriverConnection*>(driver);
    if (line && line->ChildsSize() == 0) continue;
    if (status & kStatusCommunicating || status == kStatusBadPhase) continue;
    if (status != kStatusStarting) return kStatusUnknown;
    overall = kStatusStarting;
  }
  return overall;
}

QDCommSystem* QDCommSystem::instance = nullptr;

QDCommSystem::QDCommSystem() {
  instance = this;
  QDEventSystem::new_parking_event = []() -> std::unique_ptr<QDEventDriver> {
    return std::make_unique<QDEventDriverParking>();
  };
}

QDCommSystem::~QDCommSystem() { Reset(); }

QDHeldDrivers QDCommSystem::Held(const List& list) const {
  const std::lock_guard lock(lists_);
  QDHeldDrivers held;
  for (QDDriver* driver : list) held.Hold(driver);
  return held;
}

std::vector<QDHeldDrivers> QDCommSystem::Branches() const {
  const std::lock_guard lock(lists_);
  std::vector<QDHeldDrivers> branches;
  for (QDDriver* driver : drivers_) {
    const size_t next = branches.size();
    if (next < parent_drivers_.size() && parent_drivers_[next] == driver) branches.emplace_back();
    branches.back().Hold(driver);
  }
  return branches;
}

void QDCommSystem::Take(QDDriver* driver, List& kind) {
  const std::lock_guard lock(lists_);
  drivers_.push_back(driver);
  kind.push_back(driver);
}

bool QDCommSystem::LoadCfg(const XmlNode& node) {
  for (const XmlNode* element : node.Childs()) {
    std::unique_ptr<QDDriver> parent = NewConfigured(&NewParentDriver, *element);
    if (!parent) continue;
    QDDriver& taken = *parent.release();
    Take(&taken, parent_drivers_);
    if (const XmlNode* children = element->Node(L"ChildDevices")) LoadChildren(taken, *children);
  }
  AddVirtualDriver(std::unique_ptr<QDDriver>(NewVirtualDriver(driver_type::kVirtualSystem)));
  return true;
}

void QDCommSystem::LoadChildren(QDDriver& parent, const XmlNode& node) {
  for (const XmlNode* element : node.Childs()) {
    std::unique_ptr<QDDriver> child = NewConfigured(&NewChildDriver, *element);
    if (!child) continue;
    parent.Add(child.get());
    Take(child.release(), child_drivers_);
  }
}

bool QDCommSystem::SaveCfg(XmlNode&) { return false; }

void QDCommSystem::Reset() {
  Stop();
  List virtual_drivers, drivers;
  {
    const std::lock_guard lock(lists_);
    virtual_drivers.swap(virtual_drivers_);
    drivers.swap(drivers_);
    parent_drivers_.clear();
    child_drivers_.clear();
  }
  // Windows start new virtual drivers by themselves, also while the system is stopped.
  for (QDDriver* driver : virtual_drivers) {
    if (!driver->Stopped()) driver->Stop();
  }
  for (QDDriver* driver : virtual_drivers) WaitUntilStopped(driver);
  // Parents go before their children, which they name until then.
  for (QDDriver* driver : virtual_drivers) QDDriver::DeleteDriver(driver);
  for (QDDriver* driver : drivers) QDDriver::DeleteDriver(driver);
}

void QDCommSystem::AddVirtualDriver(std::unique_ptr<QDDriver> driver) {
  const std::lock_guard lock(lists_);
  virtual_drivers_.push_back(driver.release());
}

void QDCommSystem::DeleteVirtualDrivers(const wchar_t* type) {
  List deleted;
  {
    const std::lock_guard lock(lists_);
    const auto others = std::stable_partition(
        virtual_drivers_.begin(), virtual_drivers_.end(),
        [&](const QDDriver* driver) { return std::wstring_view(driver->Class()) != type; });
    deleted.assign(others, virtual_drivers_.end());
    virtual_drivers_.erase(others, virtual_drivers_.end());
  }
  for (QDDriver* driver : deleted) driver->Stop();
  for (QDDriver* driver : deleted) {
    WaitUntilStopped(driver);
    QDDriver::DeleteDriver(driver);
  }
}

bool QDCommSystem::LoadCalculatedVariablesCfg() {
  XmlDocument document;
  return !document.Load(QDMeridaneSetup::Get().CfgFile(L"default.xcal")) ||
         LoadCalculatedVariables(document.Root());
}

bool QDCommSystem::LoadCalculatedVariables(const XmlNode* root) {
  for (const XmlNode* group : root->Childs()) {
    std::unique_ptr<QDDriver> driver(NewVirtualDriver(driver_type::kVirtualCalculated));
    if (driver->LoadCfg(*group)) AddVirtualDriver(std::move(driver));
  }
  return true;
}

bool QDCommSystem::ResetCalculatedVariablesCfg(const XmlNode* root) {
  DeleteVirtualDrivers(driver_type::kVirtualCalculated);
  return !root || LoadCalculatedVariables(root);
}

void QDCommSystem::LoadEventsVariablesCfg() {
  XmlDocument identity;
  identity.Create(L"main");
  XmlNode& root = *identity.Root();
  for (const auto& event : QDEventSystem::Get().AllEvents()) {
    root.SetValue(L"Id", NewGuidText());
    root.SetValue(L"Name", JoinDriverName(driver_type::kVirtualEvents, event->Name()));
    root.SetValue(L"Description", event->Description());
    auto driver = std::make_unique<QDDriverVirtualEventsVariables>(event.get());
    if (driver->LoadCfg(root)) AddVirtualDriver(std::move(driver));
  }
}

void QDCommSystem::ResetEventsVariablesCfg() {
  DeleteVirtualDrivers(driver_type::kVirtualEvents);
  LoadEventsVariablesCfg();
}

void QDCommSystem::Start() {
  if (running_) return;
  WriteInDiary(kCommunicationsStarted);
  // The car park's counters must not miss what its modules tell first.
  const auto start_virtual = [this](bool counters) {
    for (QDDriver* driver : VirtualDrivers()) {
      const bool is_counter = std::wstring_view(driver->Class()) == driver_type::kVirtualParking;
      if (is_counter == counters) driver->Start();
    }
  };
  start_virtual(true);
  for (QDDriver* driver : ParentDrivers()) driver->Start();
  start_virtual(false);
  stop_signal_.Clear();
  called_ = QDDateTime::UTC();
  one_hz_runs_ = true;
  const auto run = [](void* system) { static_cast<QDCommSystem*>(system)->OneHzThread(); };
  if (_beginthread(run, 0, this) == -1) {
    StopDrivers();  // lines that nobody calls each second must not look alive
    return;
  }
  running_ = true;
}

void QDCommSystem::Stop() {
  if (!running_) return;
  stop_signal_.Raise();
  one_hz_runs_.wait(true);
  OneHzCall();  // a period that ended within this second has its record, too
  StopDrivers();
  WriteInDiary(kCommunicationsStopped);
  running_ = false;
}

void QDCommSystem::StopDrivers() {
  const QDHeldDrivers parents = ParentDrivers(), virtuals = VirtualDrivers();
  for (QDDriver* driver : parents) driver->Stop();
  for (QDDriver* driver : virtuals) driver->Stop();
  for (QDDriver* driver : parents) WaitUntilStopped(driver);
  for (QDDriver* driver : virtuals) WaitUntilStopped(driver);
}

// Calls are a second apart from start to start; one that takes longer delays the next.
void QDCommSystem::OneHzThread() {
  constexpr std::chrono::seconds kPeriod(1);
  auto next = WakeSignal::Clock::now() + kPeriod;
  while (stop_signal_.SleepUntil(next)) {
    next = WakeSignal::Clock::now() + kPeriod;
    OneHzCall();
  }
  one_hz_runs_ = false;
  one_hz_runs_.notify_all();
}

// After a sleep of the computer the lines have to read anew first. What they read before would be
// stored as the present readings, and all that was used meanwhile as the gain of one period.
void QDCommSystem::OneHzCall() {
  constexpr QDDateTimeSpan kSleep(0, 2, 0, 0, 0, 0), kReadingAnew(0, 0, 2, 0, 0, 0);
  const QDDateTime now = QDDateTime::UTC();
  if (now > called_ + kSleep) woken_ = now;
  called_ = now;
  // Set back, a clock comes to that time again, and has not slept then.
  if (woken_.Valid() && now < woken_) woken_.Invalidate();
  if (woken_.Valid() && now < woken_ + kReadingAnew) return;
  for (QDDriver* driver : ParentDrivers()) driver->OneHzCall(now);
}
