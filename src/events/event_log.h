#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "events/event_file.h"
#include "events/logged_months.h"

class QDEventLoggerData;

// For containers of GUIDs.
struct GuidHash {
  size_t operator()(const GUID& id) const {
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(&id), sizeof id});
  }
};

// An output that an event forces, and the event's name for the log file.
struct ForcedOutput {
  QDWString event;
  QDWString variable;  // "[Relay.O1]"
  QDWString value;     // a formula
  QDWString device{};  // its device's id, while that may get another name
};

// One activation of an event, which matters until it has both ended and been acknowledged.
struct EventActivation {
  GUID id;
  int flags = 0;                                 // of EventStatus
  QDDateTime activated, acknowledged, disabled;  // UTC; invalid until it happens
  QDString annotation;                           // UTF-8, with the entities of XML
  bool is_logged = false;
  // The event that made it, what that watched, and whether it waits to be acknowledged.
  GUID event;
  QDWString condition;
  bool notifies = false;
  // The outputs that it has forced and that have not taken it yet: "[Relay.O1]".
  std::vector<QDWString> forcing;
  // While it stands: what it forces at its end, also when its event is deleted before.
  std::vector<ForcedOutput> at_end;
  // While it stands: what it has forced so far. Unknown where an earlier version has stored it.
  std::optional<std::vector<ForcedOutput>> forced;

  bool Has(EventStatus status) const { return flags & status; }
  bool IsFinished() const {
    return flags == (kEventActivated | kEventDeactivated | kEventAcknowledged);
  }
  const QDDateTime& TimeOf(EventStatus status) const {
    return status == kEventActivated     ? activated
           : status == kEventDeactivated ? disabled
                                         : acknowledged;
  }
  QDDateTime& TimeOf(EventStatus status) {
    return const_cast<QDDateTime&>(std::as_const(*this).TimeOf(status));
  }
};

// The monthly log files of one event; all times are UTC. A plain value that needs nothing of the
// event, so that readers hold no lock and the events may be reloaded meanwhile.
class QDEventLog {
 public:
  // Which of a month's two files.
  enum FileKind { kRecords = 0, kAnnotations = 1 };

  QDEventLog(const GUID& event, const QDWString& name, bool notify)
      : event_(event), name_(name), notify_(notify) {}

  const QDWString& Name() const { return name_; }

  // The path for the month of that time. Empty when the event's name can be that of no file.
  QDWString& EventFileName(QDWString& out, const QDDateTime& time, int kind) const;

  // True once the record is on the disk. One writer at a time.
  bool Append(const GUID& activation, const QDDateTime& time, EventStatus status,
              const QDString& annotation) const;

  // Adds the activations from `start` on and before `end`, with their ends and acknowledgements as
  // far as the month after the end's; with `look_back` also one that lasted at the start. `logged`
  // is of that time. False when no month of it has a file.
  bool Load(QDEventLoggerData& data, const LoggedMonths& logged, const QDDateTime& start,
            const QDDateTime& end, bool look_back) const;

  // Calls `use` with each sound record from `start` on and before `end`, and the file that stands
  // on it. `logged` is of that time. False when no month of it has a file.
  bool ForEachRecord(
      const LoggedMonths& logged, const QDDateTime& start, const QDDateTime& end,
      const std::function<void(QDEventFile& file, const QDDateTime& time)>& use) const;

 private:
  bool Open(QDEventFile& file, const QDDateTime& month) const;
  void Add(QDEventLoggerData& data, QDEventFile& file, const QDDateTime& time) const;
  void SearchActivationBeforePeriod(QDEventLoggerData& data, const QDDateTime& start) const;
  // Adds the ends and acknowledgements of a month that lie between two times.
  void LoadIncomplete(QDEventLoggerData& data, const QDDateTime& month, const QDDateTime& from,
                      const QDDateTime& to) const;

  GUID event_;
  QDWString name_;
  bool notify_;
};

// "<tag>annotation</tag>" of an annotation as it is stored, with its entities. Well-formed also
// when a file has damaged it.
void AppendStoredAnnotation(std::string& out, const char* tag, const QDString& stored);
