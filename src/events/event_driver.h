#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "driversupport/formulas/evaluator.h"
#include "events/event_actions.h"
#include "events/event_log.h"
#include "events/event_state.h"
#include "platform/system/object.h"

class QDTimeTable;

// The text as a condition; none unless it is a logical formula.
std::optional<QDPolaca> EventCondition(const wchar_t* text);

// A group of events.
class QDEventDriverGroup {
 public:
  // False without an id or a name.
  bool LoadXml(const XmlNode& node);
  const GUID& Id() const { return id_; }
  const QDWString& Name() const { return name_; }

 private:
  QDWString name_;
  GUID id_;
};

// One configured event: its condition, and what it does when that comes and goes. It belongs to the
// event system, under whose lock all of it is used. Once loaded it needs nothing of its document.
class QDEventDriver : public CObject {
  RUNTIME_CLASS_OF(QDEventDriver, CObject)

  using tagSEventRT = EventActivation;

  explicit QDEventDriver(const std::optional<QDPolaca>& condition = {}) : condition_(condition) {}
  ~QDEventDriver() override { state_->Abandon(); }
  QDEventDriver(const QDEventDriver&) = delete;
  QDEventDriver& operator=(const QDEventDriver&) = delete;

  // Once, after the time tables and the groups are loaded. False without an id or a condition.
  // Anything else that cannot be used is left out.
  virtual bool LoadXml(const XmlNode* node);

  const GUID& Id() const { return id_; }
  const QDWString& Name() const { return name_; }
  const QDWString& Description() const { return description_; }
  // Whether its activations wait to be acknowledged, and whether they are logged.
  bool Notify() const { return notify_; }
  bool Record() const { return record_; }
  bool RssActivate() const { return published_ & kEventActivated; }
  bool RssDeactivate() const { return published_ & kEventDeactivated; }
  bool RssAcknowledge() const { return published_ & kEventAcknowledged; }
  bool IsInGroup(const QDWString& name) const;
  QDEventLog Log() const { return {id_, name_, notify_}; }
  QDWString& EventFileName(QDWString& out, const QDDateTime& time, int kind) const {
    return Log().EventFileName(out, time, kind);
  }

  // Whether it is active, for how long, and its annotation as it was at the activation.
  bool IsEnabled() const { return is_active_; }
  int ActivedSeconds() const { return state_->Read().ActiveSeconds(); }
  const QDWString& Annotation() const { return annotation_; }
  std::shared_ptr<const QDEventState> State() const { return state_; }

  // Before the first check: an activation of its own that was open when the program, the mode or
  // the configuration was changed.
  void Add(EventActivation open) {
    open.at_end.clear();  // it ends as it is configured now
    instances_.push_back(std::move(open));
  }
  // After these: adds what its log has had since they were stored, and goes on with all of it.
  // `stored` are those of all events.
  void TakeUp(const LoggedMonths& logged, const QDDateTime& since,
              const std::unordered_set<GUID, GuidHash>& stored);
  // What it forces until it ends, when that activation stands.
  std::vector<ForcedOutput> ForcedWhile(const EventActivation& standing) const;
  // Whether it forces that output at any moment.
  bool Forces(const QDWString& output) const;
  // Whether it stands, and has forced that output to something else.
  bool NeedsOtherwise(const ForcedOutput& forced) const;
  // Adds what has not both ended and been acknowledged.
  void AddOpen(std::vector<EventActivation>& open) const;
  // One check at that local time, with all that follows from it.
  void Work(const QDDateTime& now);

  // `out` becomes the text with its codes replaced; a code that means nothing stays.
  //   %n name    %t description    %c condition    %s stop condition    %d time table    %% a sign
  //   %b, %e the delays at the beginning and the end    %g1 the first group    %a1 the first
  //   argument
  bool ParseAnnotation(QDWString& out, const QDWString& text) const;

  // Its part of the answers to viewers.
  void ProcessHttpServiceEventsNotified(std::string& out) const;
  void ProcessHttpServiceEventsActived(std::string& out) const;
  void ProcessHttpServiceEventsActions(std::string& out) const;
  const std::vector<EventActivation>& Instances() const { return instances_; }
  // Acknowledges its activation of that id.
  void ProcessHttpServiceAck(const GUID& instance);

 protected:
  // What every kind of event has: id, name, description, the delay to activate, notify and record.
  // False without an id.
  bool LoadIdentity(const XmlNode& node);
  // Whether it is checked at that local time. If not, an activation ends at once.
  virtual bool NeedCheck(const QDDateTime& now);
  // Whether it should be active.
  virtual bool CheckEvent();
  // Whether all that this depends on has been asked since the start.
  virtual bool KnowsItsCondition();

 private:
  // A time for which something must have held.
  class Delay {
   public:
    void SetSeconds(const QDWString& text) { milliseconds_ = ReadInt(text) * 1000u; }
    int Seconds() const { return static_cast<int>(milliseconds_ / 1000); }
    // The first call after a reset starts it.
    bool IsOver();
    void Reset() { start_.reset(); }

   private:
    uint32_t milliseconds_ = 0;
    std::optional<DWORD> start_;  // ticks
  };
  struct Argument {
    QDWString formula, format;
    bool has_thousands;
  };
  using Actions = std::array<std::vector<std::unique_ptr<QDEventAction>>, kEventMoments>;

  void LoadActions(const XmlNode* node, Actions& actions);
  // Two steps of TakeUp(): what its log has had since then, and what it forces while that stands,
  // as far as that has yet to arrive or was changed.
  void AddLogged(const LoggedMonths& logged, const QDDateTime& since,
                 const std::unordered_set<GUID, GuidHash>& stored);
  void ForceAgain(EventActivation& standing);
  bool AwaitsItsDevices();
  void Enable();
  // An end that the time table brings keeps the annotation.
  void Disable(bool keeps_annotation);
  void ExecuteActions(EventMoment moment);
  void FollowForcedOutputs();
  void DropFinished();
  tagSEventRT& NewEventRT(const GUID& id);
  // Does nothing when the instance has that status already.
  void SetEventStatus(tagSEventRT& instance, EventStatus status);
  void Publish(const tagSEventRT& instance, EventStatus status, const QDDateTime& time) const;

  // What a code stands for; `rest` follows its letter, and loses the number that belongs to it.
  std::optional<QDWString> CodeText(wchar_t letter, std::wstring_view& rest) const;
  static QDWString ArgumentText(const Argument& argument);
  void AppendIdentity(std::string& out, const GUID& id) const;

  // What each check needs lies together.
  bool is_active_ = false;
  Delay delay_to_activate_, delay_to_deactivate_;
  std::optional<DWORD> taken_up_;  // ticks; until its condition is known again
  bool was_changed_ = false;       // since it became active
  const QDTimeTable* time_table_ = nullptr;
  std::vector<tagSEventRT> instances_;  // oldest first
  std::optional<QDPolaca> condition_, stop_condition_;
  Actions actions_, client_actions_;
  std::vector<QDEventAction*> forcing_;  // while it is active: whose output has not taken it yet

  GUID id_;
  QDWString name_, description_, annotation_template_, condition_text_, stop_condition_text_;
  bool notify_ = false;
  bool record_ = false;
  int published_ = 0;                              // of EventStatus
  std::vector<const QDEventDriverGroup*> groups_;  // null in the place of an unknown one
  std::vector<Argument> arguments_;

  QDWString annotation_;
  const std::shared_ptr<QDEventState> state_ = std::make_shared<QDEventState>();
};
