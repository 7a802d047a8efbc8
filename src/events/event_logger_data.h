#pragma once

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "events/event_log.h"

// One event of a selection.
class QDEventLoggerInfoVar {
 public:
  explicit QDEventLoggerInfoVar(const GUID& id) : id_(id) {}

  const GUID& Id() const { return id_; }
  // Looks the event up and keeps what reading its log needs; false when there is no such event.
  bool Lock();
  void Unlock() { log_.reset(); }
  bool IsLocked() const { return log_.has_value(); }
  // While it is locked.
  const QDEventLog& Log() const { return *log_; }

 private:
  GUID id_;
  std::optional<QDEventLog> log_;
};

// The events whose logs are to be read, in the order in which they were added.
class QDEventLoggerInfo {
 public:
  // Does nothing for an event that is there already.
  void AddVariable(const GUID& event);
  // Locks all, and drops those that are not configured.
  void Lock();
  void Unlock();
  void DeleteAll() { *this = {}; }

  int NVariables() const { return static_cast<int>(events_.size()); }
  auto EventsBegin() const { return events_.begin(); }
  auto EventsEnd() const { return events_.end(); }

 private:
  std::vector<QDEventLoggerInfoVar> events_;
  std::unordered_set<GUID, GuidHash> ids_;
};

// The activations of some events in a period, read from their logs. Times are UTC. One thread uses
// it; only Setup waits for the events' lock.
class QDEventLoggerData {
 public:
  // The offset of what has not happened.
  static constexpr uint32_t kNever = 0xFFFFFFFF;

  class CRecordGroup;

  // One activation.
  class CDataRecord {
   public:
    CDataRecord(const GUID& event, const GUID& record, const QDDateTime& time, QDString annotation,
                bool notify)
        : event_(event),
          record_(record),
          time_(time),
          annotation_(std::move(annotation)),
          notify_(notify) {}

    const GUID& EventId() const { return event_; }
    const GUID& RecordId() const { return record_; }
    const QDDateTime& Time() const { return time_; }
    // As it is stored: see AppendStoredAnnotation.
    const QDString& Annotation() const { return annotation_; }
    // Seconds after the activation, or kNever.
    uint32_t AckOffset() const { return ack_offset_; }
    uint32_t DisableOffset() const { return disable_offset_; }
    // Whether the event wants to be acknowledged, as it is configured now.
    bool Notify() const { return notify_; }
    bool IsComplete() const {
      return disable_offset_ != kNever && (!notify_ || ack_offset_ != kNever);
    }

   private:
    friend class CRecordGroup;

    GUID event_, record_;
    QDDateTime time_;
    QDString annotation_;
    uint32_t ack_offset_ = kNever;
    uint32_t disable_offset_ = kNever;
    bool notify_;
  };

  // The activations in order of time; of those of one second, the one read last comes first.
  class CRecordGroup {
   public:
    auto Begin() const { return records_.begin(); }
    auto End() const { return records_.end(); }
    size_t Size() const { return records_.size(); }

   private:
    friend class QDEventLoggerData;
    struct Transition {
      int kind;
      QDDateTime time;
    };

    void AddActivation(CDataRecord record);
    void AddTransition(const GUID& record, const Transition& transition);
    // Of the event that is being read; null while it has not come.
    CDataRecord* FindActivation(const GUID& record);
    // After the records of each event, and after all.
    void EndEvent();
    void Sort();

    std::vector<CDataRecord> records_;
    // While an event is read: where its activations begin, where each of those before `indexed_`
    // is, and what was read before its activation.
    size_t event_begin_ = 0, indexed_ = 0;
    std::unordered_map<GUID, size_t, GuidHash> places_;
    std::unordered_multimap<GUID, Transition, GuidHash> early_;
  };

  // The sums of one event.
  class CDataRecordTotalized {
   public:
    CDataRecordTotalized(const GUID& event, bool notify) : event_(event), notify_(notify) {}
    // False for a record of another event.
    bool AddDataRecord(const CDataRecord& record);

    const GUID& EventId() const { return event_; }
    // The seconds of the activations that have ended.
    int Duration() const { return duration_; }
    int EnableCount() const { return enable_count_; }
    int DisableCount() const { return disable_count_; }
    int AckCount() const { return ack_count_; }
    bool Notify() const { return notify_; }

   private:
    GUID event_;
    int duration_ = 0, enable_count_ = 0, disable_count_ = 0, ack_count_ = 0;
    bool notify_;
  };

  // In the order of each event's first activation.
  class CRecordGroupTotalized {
   public:
    void AddRecord(const CDataRecord& record);
    auto Begin() const { return totals_.begin(); }
    auto End() const { return totals_.end(); }

   private:
    std::vector<CDataRecordTotalized> totals_;
    std::unordered_map<GUID, size_t, GuidHash> places_;
  };

  void Setup(const QDEventLoggerInfo& info);
  const QDEventLoggerInfo& Info() const { return info_; }

  // Reads the period in place of what was read before: see QDEventLog::Load. False when some event
  // has no file in it; the records of the others are there.
  bool SelectData(const QDDateTime& start, const QDDateTime& end, bool look_back);
  // Both last until the next SelectData.
  const CRecordGroup& RecordGroup() const { return records_; }
  const CRecordGroupTotalized& RecordGroupTotalized();

  // For the logs: a record of a file, whose kind is an EventStatus. They may come in any order.
  void AddRecord(const GUID& event, const GUID& record, const QDDateTime& time, int kind,
                 QDString annotation, bool notify);

 private:
  QDEventLoggerInfo info_;
  CRecordGroup records_;
  std::optional<CRecordGroupTotalized> totals_;
};
