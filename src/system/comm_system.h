#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "driversupport/driver.h"
#include "platform/system/network/wake_signal.h"

// Drivers that a walk keeps alive: `for (QDDriver* driver : system.Drivers())`. The list does not
// change while the system does; a driver whose owner has deleted it meanwhile has stopped.
class QDHeldDrivers {
 public:
  QDHeldDrivers() = default;
  QDHeldDrivers(QDHeldDrivers&&) = default;
  QDHeldDrivers& operator=(QDHeldDrivers&&) = delete;
  ~QDHeldDrivers() {
    for (QDDriver* driver : drivers_) QDDriver::UnlockDriver(driver);
  }

  // The caller knows the driver to be alive.
  void Hold(QDDriver* driver) {
    driver->Lock();
    drivers_.push_back(driver);
  }
  std::vector<QDDriver*>::const_iterator begin() const { return drivers_.begin(); }
  std::vector<QDDriver*>::const_iterator end() const { return drivers_.end(); }
  size_t size() const { return drivers_.size(); }
  bool empty() const { return drivers_.empty(); }
  QDDriver* operator[](size_t i) const { return drivers_[i]; }

  // How they do as a whole: kStatusUnknown when one does not communicate, else kStatusStarting when
  // one starts, else kStatusCommunicating. A line without devices never starts, and does not count.
  int Status() const;

 private:
  std::vector<QDDriver*> drivers_;
};

// The communication system: owns the driver tree, makes it from the configuration, starts and stops
// it. Parent drivers are the connections and devices at the top of the tree; child drivers are the
// devices below them; virtual drivers compute their variables.
//
// Loading, starting and stopping belong to one thread at a time: the window thread, or a worker for
// which it waits. Any thread may walk the drivers meanwhile.
class QDCommSystem {
 public:
  // The program owns the one object, from before its start to the end of the process.
  QDCommSystem();
  QDCommSystem(const QDCommSystem&) = delete;
  QDCommSystem& operator=(const QDCommSystem&) = delete;
  virtual ~QDCommSystem();

  static QDCommSystem& Get() { return *instance; }
  static QDCommSystem* instance;

  // In order of loading: each parent, followed by its children.
  QDHeldDrivers Drivers() const { return Held(drivers_); }
  QDHeldDrivers ParentDrivers() const { return Held(parent_drivers_); }
  QDHeldDrivers ChildDrivers() const { return Held(child_drivers_); }
  QDHeldDrivers VirtualDrivers() const { return Held(virtual_drivers_); }
  // The tree: for each parent, itself and then its children.
  std::vector<QDHeldDrivers> Branches() const;

  // A new driver of that type, which has no configuration yet and belongs to the caller; null for a
  // word that is no such type.
  static QDDriver* NewParentDriver(const wchar_t* type);
  static QDDriver* NewChildDriver(const wchar_t* type);
  static QDDriver* NewVirtualDriver(const wchar_t* type);

  // Adds the drivers that the node "CommSystem" describes, and the system variables. What is of no
  // known type or refuses its configuration is left out, with all below it, and the log file says
  // so. Always true.
  bool LoadCfg(const XmlNode& node);
  // The dialogs save the configuration: writes nothing, false.
  bool SaveCfg(XmlNode& node);
  // Stops and deletes every driver; those still held live on until they are let go.
  void Reset();

  // Both write in the program's diary.
  void Start();
  // Returns once all drivers have stopped. Does nothing while the system is stopped.
  void Stop();
  bool Running() const { return running_; }

  // In the car-park program: the counters of the file default.xpark, which are also bound to their
  // displays. Whoever loads them starts them. Always true.
  bool LoadParkingCfg();
  // Deletes the present ones first; the displays may run meanwhile.
  bool ResetParkingCfg();

  // The groups of calculated variables, one driver a group: from the file default.xcal, or from the
  // root of such a document. Whoever loads them starts them. Always true.
  bool LoadCalculatedVariablesCfg();
  bool LoadCalculatedVariables(const XmlNode* root);
  // Deletes the present ones first; a null root leaves none.
  bool ResetCalculatedVariablesCfg(const XmlNode* root);

  // The variables of the loaded events, one driver an event. Whoever loads them starts them.
  void LoadEventsVariablesCfg();
  // Deletes the present ones first.
  void ResetEventsVariablesCfg();

  // Takes a driver, whose variables are computed, into the tree.
  void AddVirtualDriver(std::unique_ptr<QDDriver> driver);
  // Stops and deletes the virtual drivers of that type.
  void DeleteVirtualDrivers(const wchar_t* type);

 private:
  using List = std::vector<QDDriver*>;

  QDHeldDrivers Held(const List& list) const;
  void Take(QDDriver* driver, List& kind);
  void LoadChildren(QDDriver& parent, const XmlNode& node);
  void StopDrivers();
  void OneHzThread();
  void OneHzCall();

  std::atomic<bool> running_ = false;
  std::atomic<bool> one_hz_runs_ = false;
  QDDateTime called_, woken_;  // the last one-second call, and that after the last sleep
  WakeSignal stop_signal_;     // ends the one-second thread
  mutable std::mutex lists_;   // guards those below; changed only by the thread that loads
  List drivers_;
  List parent_drivers_;
  List child_drivers_;
  List virtual_drivers_;
};
