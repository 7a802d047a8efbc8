#include "events/event_driver.h"

#include <algorithm>

#include "events/event_system.h"
#include "platform/system/threads.h"
#include "tools/dates/date_text.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/xml/xml_elements.h"
#include "tools/xml/xml_nodes.h"

namespace {

// How long the devices may take after a start to tell their values.
constexpr DWORD kPatienceMs = 5 * 60 * 1000;

// How many ended activations of an event wait to be acknowledged. Older ones are in the log only.
constexpr size_t kMostWaiting = 100;

// What the configuration and the viewers call each EventMoment.
constexpr struct {
  const wchar_t* tag;
  const char* word;
} kMoments[kEventMoments] = {{L"activate", "ON_ACTIVATE"},
                             {L"while", "WHILE_ACTIVE"},
                             {L"deactivate", "ON_DEACTIVATE"},
                             {L"acknowledge", "ON_ACKNOWLEDGE"}};

bool Holds(QDPolaca& condition) {
  double value = 0;
  int type = -1;
  return condition.Evaluate(value, type) == 0 && type == kBooleanOperand && value == 1.0;
}

std::string Escaped(const QDWString& text) {
  std::string escaped;
  AppendEscaped(escaped, WideToUtf8(text.View()));
  return escaped;
}

void AppendTime(std::string& out, const char* tag, const QDDateTime& utc) {
  QDString text;
  if (DateTime2String(text, utc, false, false)) AppendElement(out, tag, text.View());
}

// What was forced before on the same output counts no more.
void Replace(std::vector<QDEventAction*>& forcing, const QDEventAction& action) {
  std::erase_if(forcing, [&](auto* other) { return other->Output() == action.Output(); });
}
void Follow(std::vector<QDEventAction*>& forcing, QDEventAction& action) {
  Replace(forcing, action);
  forcing.push_back(&action);
}

}  // namespace

std::optional<QDPolaca> EventCondition(const wchar_t* text) {
  QDEvaluator formula(text);
  formula.SetFlags(kFlagEvent);
  if (formula.AnalizeExpression() != kBooleanOperand) return {};
  return formula.Translation();
}

bool QDEventDriverGroup::LoadXml(const XmlNode& node) {
  id_ = wtoguid(node.Value(L"id"));
  name_ = node.Value(L"name");
  return id_ != GUID() && !name_.IsEmpty();
}

bool QDEventDriver::LoadIdentity(const XmlNode& node) {
  id_ = wtoguid(node.Value(L"id"));
  name_ = node.Value(L"name");
  description_ = node.Value(L"description");
  delay_to_activate_.SetSeconds(node.Value(L"delayToActivate"));
  notify_ = IsTrue(node, L"notify");
  record_ = IsTrue(node, L"record");
  return id_ != GUID();
}

bool QDEventDriver::LoadXml(const XmlNode* node) {
  condition_text_ = node->Value(L"condition");
  if (!LoadIdentity(*node) || !condition_) return false;
  stop_condition_text_ = node->Value(L"conditionStop");
  stop_condition_ = EventCondition(stop_condition_text_);
  annotation_template_ = node->Value(L"annotation");
  delay_to_deactivate_.SetSeconds(node->Value(L"delayToDeactivate"));
  if (IsTrue(*node, L"rssActivate")) published_ |= kEventActivated;
  if (IsTrue(*node, L"rssDeactivate")) published_ |= kEventDeactivated;
  if (IsTrue(*node, L"rssAcknowledge")) published_ |= kEventAcknowledged;

  const QDEventSystem& system = QDEventSystem::Get();
  time_table_ = system.LockTimeTable(node->Value(L"timeTable"));
  if (const XmlNode* groups = node->Node(L"eventsGroups")) {
    for (const XmlNode* group : groups->Childs()) {
      groups_.push_back(system.LockEventsGroup(wtoguid(group->Value())));
    }
  }
  if (const XmlNode* arguments = node->Node(L"arguments")) {
    for (const XmlNode* argument : arguments->Childs()) {
      arguments_.push_back({argument->Value(L"value"), argument->Value(L"format"),
                            IsTrue(*argument, L"thousandSeparator")});
    }
  }
  LoadActions(node->Node(L"actions"), actions_);
  LoadActions(node->Node(L"clientActions"), client_actions_);
  return true;
}

void QDEventDriver::LoadActions(const XmlNode* node, Actions& actions) {
  for (int moment = 0; node && moment < kEventMoments; ++moment) {
    const XmlNode* const list = node->Node(kMoments[moment].tag);
    if (!list || (moment == kOnAcknowledge && !notify_)) continue;
    for (const XmlNode* element : list->Childs()) {
      if (auto action = QDEventAction::Load(*element, this)) {
        actions[moment].push_back(std::move(action));
      }
    }
  }
}

bool QDEventDriver::IsInGroup(const QDWString& name) const {
  return std::ranges::any_of(groups_, [&](auto* group) { return group && group->Name() == name; });
}

bool QDEventDriver::Delay::IsOver() {
  if (milliseconds_ == 0) return true;
  if (!start_) start_ = GetTickCount();
  return GetTickCount() - *start_ >= milliseconds_;
}

bool QDEventDriver::NeedCheck(const QDDateTime& now) {
  return condition_ && (!time_table_ || time_table_->IsActive(now));
}

// A formula without a value does not hold: that ends an activation, unless a stop condition
// governs.
bool QDEventDriver::CheckEvent() {
  if (is_active_ && stop_condition_ && !was_changed_) return !Holds(*stop_condition_);
  return condition_ && Holds(*condition_);
}

bool QDEventDriver::KnowsItsCondition() {
  if (!condition_) return true;
  QDPolaca& formula = stop_condition_ && !was_changed_ ? *stop_condition_ : *condition_;
  double value = 0;
  int type = -1;
  return formula.Evaluate(value, type) == 0 && !formula.ReachesStartingDevice();
}

void QDEventDriver::AddOpen(std::vector<EventActivation>& open) const {
  for (const EventActivation& one : instances_) {
    if (one.IsFinished()) continue;
    open.push_back(one);
    if (one.Has(kEventDeactivated)) continue;
    for (const QDEventAction* action : forcing_) open.back().forcing.push_back(action->Output());
    open.back().forced = ForcedWhile(one);
    for (const auto& action : actions_[kOnDeactivate]) {
      if (!action->Output().IsEmpty()) open.back().at_end.push_back(action->Forced());
    }
  }
}

std::vector<ForcedOutput> QDEventDriver::ForcedWhile(const EventActivation& standing) const {
  std::vector<ForcedOutput> outputs;
  for (const EventMoment moment : {kOnActivate, kWhileActive, kOnAcknowledge}) {
    if (moment == kOnAcknowledge && !(notify_ && standing.Has(kEventAcknowledged))) continue;
    for (const auto& action : actions_[moment]) {
      if (!action->Output().IsEmpty()) outputs.push_back(action->Forced());
    }
  }
  return outputs;
}

bool QDEventDriver::Forces(const QDWString& output) const {
  return std::ranges::any_of(actions_, [&](const auto& moment) {
    return std::ranges::any_of(moment, [&](const auto& one) { return one->Output() == output; });
  });
}

bool QDEventDriver::NeedsOtherwise(const ForcedOutput& forced) const {
  if (!is_active_) return false;
  const bool is_acknowledged = instances_.back().Has(kEventAcknowledged);
  for (const EventMoment moment : {kWhileActive, kOnAcknowledge, kOnActivate}) {
    if (moment == kOnAcknowledge && !is_acknowledged) continue;
    for (const auto& action : actions_[moment]) {
      if (action->Output() == forced.variable) return action->Forced().value != forced.value;
    }
  }
  return false;
}

void QDEventDriver::TakeUp(const LoggedMonths& logged, const QDDateTime& since,
                           const std::unordered_set<GUID, GuidHash>& stored) {
  AddLogged(logged, since, stored);
  for (EventActivation& one : instances_) {
    if (!notify_) one.flags |= kEventAcknowledged;
  }
  DropFinished();
  const auto standing = std::ranges::find_if(
      instances_, [](const EventActivation& one) { return !one.Has(kEventDeactivated); });
  if (standing == instances_.end()) return;
  QDString annotation;
  Xml2Text(annotation, standing->annotation);
  annotation_.Assign(Utf8ToWide(annotation.View()));
  is_active_ = true;
  state_->TakeUp(standing->activated);
  taken_up_ = GetTickCount();
  was_changed_ = standing->condition != condition_text_ || standing->notifies != notify_;
  // Also after another start: what it forces now has yet to be forced.
  if (was_changed_) standing->condition.Empty();
  ForceAgain(*standing);
}

void QDEventDriver::AddLogged(const LoggedMonths& logged, const QDDateTime& since,
                              const std::unordered_set<GUID, GuidHash>& stored) {
  const auto add = [&](QDEventFile& file, const QDDateTime& time) {
    GUID id;
    file.EventId(id);
    const auto status = static_cast<EventStatus>(file.EventValue());
    const auto known = std::ranges::find(instances_, id, &EventActivation::id);
    // The log may have records of another event that had this name: only an activation that no
    // event has stored is taken from it.
    if (known == instances_.end() && (status != kEventActivated || stored.contains(id))) return;
    EventActivation& one = known == instances_.end() ? NewEventRT(id) : *known;
    if (known == instances_.end()) {
      one.is_logged = true;
      file.EventAnnotation(one.annotation);
    }
    const bool is_new = !one.Has(status);
    one.flags |= status;
    const EventMoment moment = status == kEventActivated     ? kOnActivate
                               : status == kEventDeactivated ? kOnDeactivate
                                                             : kOnAcknowledge;
    // The program may have ended before it had forced these outputs.
    for (const auto& action : actions_[moment]) {
      if (!is_new || action->Output().IsEmpty()) continue;
      if (!one.Has(kEventDeactivated)) {
        one.forcing.push_back(action->Output());
      } else if (stored.contains(id)) {
        Follow(QDEventSystem::Get().TakenBack(), *action);
      }
    }
    one.TimeOf(status) = time;
  };
  Log().ForEachRecord(logged, since, {}, add);
  // Where the clock was set back, what followed on an activation lies before it.
  const auto seems_open = [&](const EventActivation& one) {
    return !one.IsFinished() && !stored.contains(one.id);
  };
  if (std::ranges::none_of(instances_, seems_open)) return;
  Log().ForEachRecord(logged, QDDateTime::FromSeconds(0), {},
                      [&](QDEventFile& file, const QDDateTime& time) {
                        if (file.EventValue() != kEventActivated) add(file, time);
                      });
}

void QDEventDriver::ForceAgain(EventActivation& standing) {
  // Its user may have corrected or added an output meanwhile.
  for (const ForcedOutput& now : ForcedWhile(standing)) {
    if (was_changed_ || !standing.forced) break;
    const auto is_same = [&](const ForcedOutput& before) {
      return before.variable == now.variable && before.value == now.value;
    };
    if (std::ranges::none_of(*standing.forced, is_same)) standing.forcing.push_back(now.variable);
  }
  for (const EventMoment moment : {kOnActivate, kOnAcknowledge}) {
    if (moment == kOnAcknowledge && !standing.Has(kEventAcknowledged)) continue;
    for (const auto& action : actions_[moment]) {
      if (std::ranges::count(standing.forcing, action->Output()) > 0) Follow(forcing_, *action);
    }
  }
  standing.forcing.clear();
  standing.forced.reset();
}

// Whether devices have yet to tell their values since the start. Until then no activation ends.
bool QDEventDriver::AwaitsItsDevices() {
  if (taken_up_ && (GetTickCount() - *taken_up_ >= kPatienceMs || KnowsItsCondition())) {
    taken_up_.reset();
  }
  return taken_up_.has_value();
}

void QDEventDriver::Work(const QDDateTime& now) {
  // When the event was changed meanwhile, the old activation ends, and the new condition may raise
  // another one: in the same check, and after its delay, so that a pump that both switch off does
  // not run in between.
  if (was_changed_ && !AwaitsItsDevices()) {
    const bool is_raised_anew = NeedCheck(now) && CheckEvent();
    if (is_raised_anew && !delay_to_activate_.IsOver()) return DropFinished();
    Disable(false);
    if (is_raised_anew) Enable();
  }
  // Asked first: a value that comes in between would make the condition seem known, and false.
  const bool is_certain = !AwaitsItsDevices();
  if (!NeedCheck(now)) {
    delay_to_activate_.Reset();
    if (is_active_) Disable(true);
  } else if (CheckEvent()) {
    delay_to_deactivate_.Reset();
    if (is_active_) {
      if (is_certain) FollowForcedOutputs();
      ExecuteActions(kWhileActive);
    } else if (delay_to_activate_.IsOver()) {
      Enable();
    }
  } else if (is_certain) {
    delay_to_activate_.Reset();
    if (is_active_ && delay_to_deactivate_.IsOver()) Disable(false);
  }
  DropFinished();
}

// Forgets the forced outputs that have taken their values. The others are stored with the
// activation while it lasts.
void QDEventDriver::FollowForcedOutputs() {
  if (std::erase_if(forcing_, [](QDEventAction* action) { return action->HasArrived(); }) > 0) {
    QDEventSystem::Get().SetAlarmsChanged();
  }
}

void QDEventDriver::DropFinished() {
  std::erase_if(instances_, [](const tagSEventRT& one) { return one.IsFinished(); });
  const bool has_standing = !instances_.empty() && !instances_.back().Has(kEventDeactivated);
  const size_t most = kMostWaiting + has_standing;
  if (instances_.size() > most) instances_.erase(instances_.begin(), instances_.end() - most);
}

void QDEventDriver::Enable() {
  ParseAnnotation(annotation_, annotation_template_);
  ExecuteActions(kOnActivate);
  is_active_ = true;
  GUID id;
  NewGUID(&id);
  tagSEventRT& activation = NewEventRT(id);
  SetEventStatus(activation, kEventActivated);
  state_->Activate(activation.activated);
}

void QDEventDriver::Disable(bool keeps_annotation) {
  delay_to_activate_.Reset();
  taken_up_.reset();
  was_changed_ = false;
  for (const auto& action : actions_[kOnAcknowledge]) {
    // It may have silenced a horn, which the alarm's end does not.
    if (std::ranges::count(forcing_, action.get()) > 0) {
      Follow(QDEventSystem::Get().TakenBack(), *action);
    }
  }
  forcing_.clear();
  is_active_ = false;
  state_->Deactivate();
  if (!keeps_annotation) annotation_.Empty();
  ExecuteActions(kOnDeactivate);
  for (tagSEventRT& instance : instances_) SetEventStatus(instance, kEventDeactivated);
}

void QDEventDriver::ExecuteActions(EventMoment moment) {
  for (const auto& action : actions_[moment]) {
    action->Execute(moment);
    if (moment == kWhileActive) continue;
    std::vector<QDEventAction*>& taken_back = QDEventSystem::Get().TakenBack();
    Replace(taken_back, *action);  // also what still waits for its number
    const bool stands = is_active_ || moment == kOnActivate;
    std::vector<QDEventAction*>& forcing = stands ? forcing_ : taken_back;
    Follow(forcing, *action);
    if (action->HasArrived()) forcing.pop_back();
  }
}

QDEventDriver::tagSEventRT& QDEventDriver::NewEventRT(const GUID& id) {
  tagSEventRT& instance = instances_.emplace_back();
  instance.id = id;
  instance.event = id_;
  instance.condition = condition_text_;
  instance.notifies = notify_;
  instance.flags = notify_ ? 0 : kEventAcknowledged;
  instance.is_logged = record_;
  instance.annotation.Assign(Escaped(annotation_));
  return instance;
}

void QDEventDriver::SetEventStatus(tagSEventRT& instance, EventStatus status) {
  if (instance.Has(status)) return;
  const QDDateTime time = instance.TimeOf(status) = QDDateTime::UTC();
  if (status == kEventAcknowledged) {
    state_->Acknowledge();
    ExecuteActions(kOnAcknowledge);
  }
  instance.flags |= status;
  QDEventSystem& system = QDEventSystem::Get();
  system.SetAlarmsChanged();
  if (instance.is_logged) {
    system.Changes().records.push_back({Log(), instance.id, time, status, instance.annotation});
  }
  Publish(instance, status, time);
}

void QDEventDriver::Publish(const tagSEventRT& instance, EventStatus status,
                            const QDDateTime& time) const {
  QDEventFeed& feed = QDEventSystem::Get().Feed();
  if (!(published_ & status) || !feed.GetRssActive()) return;
  std::string html = instance.annotation.Text();
  if (!description_.IsEmpty()) {
    html = "<p><b>" + Escaped(description_) + "</b></p>" +
           (html.empty() ? html : "<p>" + html + "</p>");
  }
  feed.PublishRSS(QDFormat(L"%s (%s)", name_.Text(), EventStatusText(status).Text()),
                  Utf8ToWide(html).c_str(), time, status);
}

void QDEventDriver::AppendIdentity(std::string& out, const GUID& id) const {
  AppendElement(out, "id", guidtoc(id).View());
  AppendElement(out, "name", name_);
  AppendElement(out, "description", description_);
}

void QDEventDriver::ProcessHttpServiceEventsNotified(std::string& out) const {
  if (!notify_) return;
  for (const tagSEventRT& instance : instances_) {
    out += "<event>";
    AppendIdentity(out, instance.id);
    AppendStoredAnnotation(out, "annotation", instance.annotation);
    AppendTime(out, "dateTime", instance.activated);
    AppendTime(out, "ackDateTime", instance.acknowledged);
    AppendTime(out, "disableDateTime", instance.disabled);
    out += "</event>";
  }
}

void QDEventDriver::ProcessHttpServiceEventsActived(std::string& out) const {
  if (!is_active_) return;
  out += "<event>";
  AppendIdentity(out, id_);
  AppendElement(out, "annotation", annotation_);
  AppendTime(out, "dateTime", state_->Read().activated);
  out += "</event>";
}

void QDEventDriver::ProcessHttpServiceEventsActions(std::string& out) const {
  if (instances_.empty()) return;
  std::string actions;
  for (int moment = 0; moment < kEventMoments; ++moment) {
    for (const auto& action : client_actions_[moment]) {
      std::string offer;
      if (!action->ProcessHttpServiceEventsActions(offer)) continue;
      AppendFormat(actions, "<action><when>%s</when>%s</action>", kMoments[moment].word, offer);
    }
  }
  if (actions.empty()) return;
  for (const tagSEventRT& instance : instances_) {
    out += "<eventAction>";
    AppendElement(out, "eventId", guidtoc(id_).View());
    if (notify_) {
      AppendElement(out, "deactivated", instance.flags & kEventDeactivated ? "T" : "F");
      AppendElement(out, "acknowledge", instance.flags & kEventAcknowledged ? "T" : "F");
    }
    out.append(actions).append("</eventAction>");
  }
}

void QDEventDriver::ProcessHttpServiceAck(const GUID& instance) {
  const auto found = std::ranges::find(instances_, instance, &tagSEventRT::id);
  if (found != instances_.end()) SetEventStatus(*found, kEventAcknowledged);
}
