#include "events/event_system.h"

#include <algorithm>

#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "tools/format.h"

namespace {

template <typename Thing, typename Matches>
Thing* Find(const std::vector<std::unique_ptr<Thing>>& things, Matches matches) {
  const auto found = std::ranges::find_if(things, [&](const auto& one) { return matches(*one); });
  return found == things.end() ? nullptr : found->get();
}

template <typename Thing>
void SortByName(std::vector<std::unique_ptr<Thing>>& things) {
  std::ranges::stable_sort(
      things, [](const auto& a, const auto& b) { return CompareNoCase(a->Name(), b->Name()) < 0; });
}

void NoteDevice(ForcedOutput& forced) {
  const LockedDriver device(DeviceOfVariable(WithoutBrackets(forced.variable)));
  if (device) forced.device = device->Id();
}

// Its device may have another name by now.
void FollowDevice(ForcedOutput& forced) {
  if (forced.device.IsEmpty()) return;
  const LockedDriver device(forced.device);
  if (!device) return;
  QDWString name, variable;
  SplitDriverVariable(WithoutBrackets(forced.variable), name, variable);
  forced.variable = Format(L"[%s.%s]", device->Name(), variable.Text()).c_str();
}

}  // namespace

QDEventSystem* QDEventSystem::instance = nullptr;
std::unique_ptr<QDEventDriver> (*QDEventSystem::new_parking_event)() = nullptr;

void QDEventSystem::Reset() {
  taken_back_.clear();
  left_behind_.clear();
  events_by_id_.clear();
  events_.clear();
  time_tables_.clear();
  groups_.clear();
  has_taken_up_ = alarms_have_changed_ = false;
}

template <typename Table>
void QDEventSystem::LoadTimeTables(const XmlNode* parent) {
  if (!parent) return;
  for (const XmlNode* node : parent->Childs()) {
    auto table = std::make_unique<Table>();
    if (table->LoadXml(*node)) time_tables_.push_back(std::move(table));
  }
}

bool QDEventSystem::LoadTimeTableXml(const XmlDocument& time_tables) {
  LoadTimeTables<QDTimeTableDay>(time_tables.Node(L"days"));
  LoadTimeTables<QDTimeTableWeek>(time_tables.Node(L"weeks"));
  LoadTimeTables<QDTimeTableCalendar>(time_tables.Node(L"calendars"));
  for (const auto& table : time_tables_) {
    table->Link([this](const wchar_t* text) { return LockTimeTable(text); });
  }
  return true;
}

void QDEventSystem::AddEvent(std::unique_ptr<QDEventDriver> event, const XmlNode& node) {
  if (!event->LoadXml(&node)) return;
  events_by_id_.try_emplace(event->Id(), event.get());
  events_.push_back(std::move(event));
}

bool QDEventSystem::LoadXml(const XmlDocument& events) {
  if (const XmlNode* groups = events.Node(L"eventsGroups")) {
    for (const XmlNode* node : groups->Childs()) {
      auto group = std::make_unique<QDEventDriverGroup>();
      if (group->LoadXml(*node)) groups_.push_back(std::move(group));
    }
  }
  if (const XmlNode* list = events.Node(L"events")) {
    // In the order of their checks. All conditions are made before the rest, so that a check finds
    // them close together in the memory, and at equal distances.
    std::vector<const XmlNode*> nodes(list->ChildsBegin(), list->ChildsEnd());
    std::ranges::stable_sort(nodes, [](const XmlNode* a, const XmlNode* b) {
      return CompareNoCase(a->Value(L"name"), b->Value(L"name")) < 0;
    });
    std::vector<std::optional<QDPolaca>> conditions;
    conditions.reserve(nodes.size());
    for (const XmlNode* node : nodes) {
      conditions.push_back(EventCondition(node->Value(L"condition")));
    }
    Events made;
    for (const auto& condition : conditions) {
      made.push_back(std::make_unique<QDEventDriver>(condition));
    }
    for (size_t i = 0; i < nodes.size(); ++i) AddEvent(std::move(made[i]), *nodes[i]);
  }
  return true;
}

bool QDEventSystem::LoadParkingXml(const XmlDocument& car_park) {
  if (!QDMeridaneSetup::Get().HasParking() || !new_parking_event) return true;
  for (const wchar_t* path : {L"events/eventError", L"events/eventTime"}) {
    if (const XmlNode* node = car_park.Node(path)) AddEvent(new_parking_event(), *node);
  }
  return true;
}

void QDEventSystem::Sort() {
  SortByName(events_);
  events_by_id_.clear();
  for (const auto& event : events_) events_by_id_.try_emplace(event->Id(), event.get());
}

void QDEventSystem::SortEventsGroups() { SortByName(groups_); }

QDEventDriver* QDEventSystem::LockEvent(const wchar_t* name) const {
  return Find(events_, [&](const QDEventDriver& event) { return event.Name() == name; });
}

QDEventDriver* QDEventSystem::LockEvent(const GUID& id) const {
  const auto found = events_by_id_.find(id);
  return found == events_by_id_.end() ? nullptr : found->second;
}

const QDEventDriverGroup* QDEventSystem::LockEventsGroup(const wchar_t* name) const {
  return Find(groups_, [&](const QDEventDriverGroup& group) { return group.Name() == name; });
}

const QDEventDriverGroup* QDEventSystem::LockEventsGroup(const GUID& id) const {
  return Find(groups_, [&](const QDEventDriverGroup& group) { return group.Id() == id; });
}

const QDTimeTable* QDEventSystem::LockTimeTable(const wchar_t* id_or_name) const {
  return Find(time_tables_, [&](const QDTimeTable& table) {
    return table.Id() == id_or_name || table.Name() == id_or_name;
  });
}

bool QDEventSystem::LoadRssCfg(const XmlNode* settings) {
  const CSingleLock lock(&mutex_, TRUE);
  feed_.LoadRssCfg(settings);
  return true;
}

void QDEventSystem::TakeUpOpenAlarms() {
  if (std::exchange(has_taken_up_, true)) return;
  OpenAlarms open = LoadOpenAlarms();
  // Without their file the events are not deleted, but wait for its copy; alarms.xml for them.
  const bool are_known = _waccess(QDMeridaneSetup::Get().CfgFile(L"default.xeve"), 0) == 0;
  std::unordered_set<GUID, GuidHash> stored;
  std::vector<ForcedOutput> abandoned;
  for (EventActivation& one : open.activations) {
    stored.insert(one.id);
    QDEventDriver* const event = LockEvent(one.event);
    if (!event && !are_known) continue;
    // An event that was changed may have nothing more to do with an output that it has forced.
    std::ranges::copy_if(one.at_end, std::back_inserter(abandoned), [&](const auto& at_end) {
      const auto is_same = [&](const auto& forced) { return forced.variable == at_end.variable; };
      return !event || (!event->Forces(at_end.variable) && one.forced &&
                        std::ranges::any_of(*one.forced, is_same));
    });
    if (event) event->Add(std::move(one));
  }
  const auto take_back = [this](const ForcedOutput& forced) {
    left_behind_.push_back(std::make_unique<QDEventActionForceVariable>(forced));
    taken_back_.push_back(left_behind_.back().get());
  };
  std::ranges::for_each(open.taken_back, FollowDevice);
  std::ranges::for_each(open.taken_back, take_back);
  const LoggedMonths logged(open.time, QDDateTime::UTC());
  for (const auto& event : events_) event->TakeUp(logged, open.time, stored);
  for (ForcedOutput& forced : abandoned) {
    FollowDevice(forced);
    // One of two alarms for the same pump may be deleted: the other one still needs it.
    const auto needs = [&](const auto& event) { return event->NeedsOtherwise(forced); };
    if (std::ranges::none_of(events_, needs)) take_back(forced);
  }
  alarms_have_changed_ |= are_known;  // for the events that no longer exist
}

void QDEventSystem::FollowTakenBack() {
  const auto is_over = [](QDEventAction* action) {
    return action->HasArrived() || action->IsRefused();
  };
  if (std::erase_if(taken_back_, is_over) > 0) alarms_have_changed_ = true;
}

EventChanges QDEventSystem::TakeChanges() {
  EventChanges changes = std::exchange(changes_, {});
  changes.news = feed_.TakeNews();
  // Until the stored activations are taken up, their file knows more than the events.
  if (has_taken_up_ && std::exchange(alarms_have_changed_, false)) {
    changes.alarms.emplace().time = QDDateTime::UTC();
    for (const auto& event : events_) event->AddOpen(changes.alarms->activations);
    for (const QDEventAction* action : taken_back_) {
      changes.alarms->taken_back.push_back(action->TakenBack());
    }
    for (EventActivation& one : changes.alarms->activations) {
      std::ranges::for_each(one.at_end, NoteDevice);
    }
    std::ranges::for_each(changes.alarms->taken_back, NoteDevice);
  }
  return changes;
}
