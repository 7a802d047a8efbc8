#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "events/event_changes.h"
#include "events/event_driver.h"
#include "events/event_feed.h"
#include "events/time_tables.h"
#include "platform/system/locks.h"

// The loaded events, their groups and time tables, and their news feed. The event server owns the
// one object.
//
// Mutex() is the events' lock: it guards all of this, and every event. What is found here is good
// for as long as it is held; only the thread that loads and stops may do without. Locks of drivers
// are taken inside it, never the other way round.
class QDEventSystem {
 public:
  using Events = std::vector<std::unique_ptr<QDEventDriver>>;
  using Groups = std::vector<std::unique_ptr<QDEventDriverGroup>>;

  QDEventSystem() { instance = this; }
  QDEventSystem(const QDEventSystem&) = delete;
  QDEventSystem& operator=(const QDEventSystem&) = delete;
  virtual ~QDEventSystem() { instance = nullptr; }

  static QDEventSystem& Get() { return *instance; }
  static QDEventSystem* instance;
  // Makes an event of the car park, whose devices this library does not know. Set at the start.
  static std::unique_ptr<QDEventDriver> (*new_parking_event)();

  CMutex& Mutex() { return mutex_; }

  // Deletes events, time tables and groups. The feed stays as it is.
  void Reset();
  // They add what the documents describe, and leave out what is not complete; always true. The time
  // tables come first, as events name them. The car park has events in its own edition only.
  bool LoadTimeTableXml(const XmlDocument& time_tables);
  bool LoadXml(const XmlDocument& events);
  bool LoadParkingXml(const XmlDocument& car_park);
  // By name, without regard to case.
  void Sort();
  void SortEventsGroups();

  // The first of exactly that name or id, or null. They take no lock.
  QDEventDriver* LockEvent(const wchar_t* name) const;
  QDEventDriver* LockEvent(const GUID& id) const;
  const QDEventDriverGroup* LockEventsGroup(const wchar_t* name) const;
  const QDEventDriverGroup* LockEventsGroup(const GUID& id) const;
  // Days come before weeks, and those before calendars.
  const QDTimeTable* LockTimeTable(const wchar_t* id_or_name) const;

  const Events& AllEvents() const { return events_; }
  const Groups& EventsGroups() const { return groups_; }

  // Goes on with what was open before, once after the events are loaded: all before the first
  // check, as they can watch each other.
  void TakeUpOpenAlarms();
  // What alarms have forced at their end or after it, until it has arrived. What is not there at a
  // start is forced again.
  std::vector<QDEventAction*>& TakenBack() { return taken_back_; }
  // Forgets what has arrived, was replaced or cannot be forced.
  void FollowTakenBack();
  void SetAlarmsChanged() { alarms_have_changed_ = true; }
  // What events add to be stored. TakeChanges() gives all since the last time, with the open
  // activations if any has changed.
  EventChanges& Changes() { return changes_; }
  bool HasChanges() const { return alarms_have_changed_ || !changes_.IsEmpty() || feed_.HasNews(); }
  EventChanges TakeChanges();

  QDEventFeed& Feed() { return feed_; }
  // These two need no lock of the caller's. See QDEventFeed.
  bool LoadRssCfg(const XmlNode* settings);
  bool GetRssActive() const { return feed_.GetRssActive(); }

 private:
  template <typename Table>
  void LoadTimeTables(const XmlNode* parent);
  void AddEvent(std::unique_ptr<QDEventDriver> event, const XmlNode& node);

  CMutex mutex_;
  QDEventFeed feed_;
  EventChanges changes_;
  bool has_taken_up_ = false;
  bool alarms_have_changed_ = false;
  Groups groups_;
  std::vector<std::unique_ptr<QDTimeTable>> time_tables_;
  Events events_;
  std::vector<std::unique_ptr<QDEventAction>> left_behind_;  // by events from before the start
  std::vector<QDEventAction*> taken_back_;                   // of these, and of the events
  std::unordered_map<GUID, QDEventDriver*, GuidHash> events_by_id_;
};
