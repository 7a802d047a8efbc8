#pragma once

#include <string>

#include "events/event_requests.h"
#include "events/event_system.h"
#include "events/mail_queue.h"
#include "platform/system/network/wake_signal.h"
#include "remote/http_request.h"
#include "remote/http_response.h"

// The engine of the events: reads their configuration, checks them once a second on a thread of its
// own, and answers viewers. The program owns the one object.
//
// Loading, starting, stopping and the documents belong to one thread at a time: the window thread,
// or a worker for which it waits. Any thread may ask the services meanwhile.
class QDEventServer {
 public:
  explicit QDEventServer(int mail_port = kSmtpPort);
  QDEventServer(const QDEventServer&) = delete;
  QDEventServer& operator=(const QDEventServer&) = delete;
  virtual ~QDEventServer();

  static QDEventServer& Get() { return *instance; }
  static QDEventServer* instance;

  // Reads the three documents and makes all events anew, none of them active before its first
  // check. The devices must be loaded, and the checks not run. A missing file reads as empty; so
  // does a damaged one, which is put aside. Always true.
  bool LoadCfg();
  // default.xeve, default.xtmt and, in the car-park edition, default.xpark, each with its top
  // elements. What is changed in them counts once it is saved and loaded.
  XmlDocument* Cfg() { return &events_document_; }
  XmlDocument* TimeTableCfg() { return &time_tables_document_; }
  XmlDocument* ParkingCfg() { return &parking_document_; }

  // True when the checks run.
  bool Start();
  // Ends the checks and deletes the events. Nothing is logged for those that are active: after the
  // next Start they go on as they were. If the checks ran, the services answer
  // "busy" until then. Mails still go out.
  void Stop();
  // One check of every event at that local time; what it changes is stored then.
  void CheckEvents(const QDDateTime& now);

  // While it is stopped. Without one no program is run.
  void SetProgramRunner(ProgramRunner run) { run_program_ = std::move(run); }
  const ProgramRunner& GetProgramRunner() const { return run_program_; }
  QDEventMailQueue& MailQueue() { return mail_queue_; }

  int ActiveEventsCount();
  // These write and end the whole answer, 503 when busy, and tell whether the connection can carry
  // another. No lock is held while they send. The period is in UTC.
  bool ProcessHttpServiceEventsNotified(const QDHttpRequest& request, QDHttpResponse& response);
  bool ProcessHttpServiceEventsActived(const QDHttpRequest& request, QDHttpResponse& response);
  bool ProcessHttpServiceEventsActions(const QDHttpRequest& request, QDHttpResponse& response);
  bool ProcessHttpServiceEventsLogger(const QDHttpRequest& request, QDHttpResponse& response,
                                      const QDDateTime& start, const QDDateTime& end);
  // Acknowledges the activations that a document <eventsAck> names; unknown ids do no harm. False
  // when the body is no such document, or when busy.
  bool ProcessHttpServiceAck(const char* body);

 private:
  using Fragment = void (QDEventDriver::*)(std::string& out) const;
  static constexpr LONG kMostRequests = 32;

  void Work();
  // Checks all events and hands on what they force. True when there is something to store.
  bool JudgeEvents(const QDDateTime& now);
  // Stores what has happened until now. What happens meanwhile is left to the next check: an alarm
  // that goes on changing would keep all others from a slow disk. The caller has `disk_`.
  void StoreChanges();
  void StoreBehindTheChecks();
  bool AnswerWithEvents(const QDHttpRequest& request, QDHttpResponse& response, const char* root,
                        Fragment fragment);

  XmlDocument events_document_, time_tables_document_, parking_document_;
  ProgramRunner run_program_;
  QDEventMailQueue mail_queue_;
  QDEventSystem system_;
  // Whoever stores has it. It is taken before the events' lock, never inside.
  CSemaphore disk_{1, 1};
  bool has_told_failure_ = false;  // guarded by it
  // A service holds one count, taken before the events' lock; a stop takes them all.
  CSemaphore requests_{kMostRequests, kMostRequests};
  bool holds_all_requests_ = false;
  bool is_running_ = false;
  WakeSignal stop_signal_;
  CSemaphore has_ended_{0, 1};  // the thread's last word
};
