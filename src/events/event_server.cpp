#include "events/event_server.h"

#include <algorithm>

#include "core/damaged_file.h"
#include "events/event_logger_data.h"
#include "events/log_names.h"
#include "platform/system/storage/files.h"
#include "platform/system/threads.h"
#include "support/meridane_setup.h"
#include "tools/dates/date_text.h"
#include "tools/guid.h"
#include "tools/log_file.h"
#include "tools/xml/xml_elements.h"

namespace {

constexpr DWORD kPauseMs = 1000;
constexpr DWORD kAdmissionMs = 100;

void LoadDocument(XmlDocument& document, const wchar_t* name, const wchar_t* root,
                  std::initializer_list<const wchar_t*> children) {
  const QDWString path = QDMeridaneSetup::Get().CfgFile(name);
  if (!document.Load(path)) {
    if (_waccess(path, 0) == 0) PutAside(path);
    document.Create(root);
    document.SetFileName(path);
  }
  for (const wchar_t* child : children) {
    if (!document.Node(child)) document.Root()->NewChild(child);
  }
}

bool AnswerBusy(QDHttpResponse& response) {
  response.Setup(503, 0);
  return response.End();
}

void BeginAnswer(const QDHttpRequest& request, QDHttpResponse& response, int flags) {
  response.Setup(200, flags | (request.AcceptDeflate() ? QDHttpResponse::kDeflated
                                                       : QDHttpResponse::kChunked));
  response.Send(kXmlDeclaration);
}

std::string RecordXml(const QDEventLoggerData::CDataRecord& record) {
  std::string out = "<record>";
  AppendElement(out, "id", guidtoc(record.RecordId()).View());
  AppendElement(out, "eventId", guidtoc(record.EventId()).View());
  if (!record.Annotation().IsEmpty())
    AppendStoredAnnotation(out, "annotation", record.Annotation());
  AppendElement(out, "dateTime", DateText(record.Time()));
  if (record.AckOffset() != QDEventLoggerData::kNever) {
    AppendFormat(out, "<ackDelay>%d</ackDelay>", record.AckOffset());
  }
  if (record.DisableOffset() != QDEventLoggerData::kNever) {
    AppendFormat(out, "<disabledDelay>%d</disabledDelay>", record.DisableOffset());
  }
  return out + "</record>";
}

}  // namespace

QDEventServer* QDEventServer::instance = nullptr;

QDEventServer::QDEventServer(int mail_port) : mail_queue_(mail_port) { instance = this; }

QDEventServer::~QDEventServer() {
  Stop();
  instance = nullptr;
}

bool QDEventServer::LoadCfg() {
  LoadDocument(events_document_, L"default.xeve", L"main", {L"eventsGroups", L"events"});
  LoadDocument(time_tables_document_, L"default.xtmt", L"main", {L"days", L"weeks", L"calendars"});
  if (QDMeridaneSetup::Get().HasParking()) {
    LoadDocument(parking_document_, L"default.xpark", L"oxbel", {L"events"});
  }
  for (XmlDocument* document : {&events_document_, &parking_document_}) {
    RenameEventLogs(document->Node(L"events"), [document] { return document->Save(); });
  }
  const CSingleLock lock(&system_.Mutex(), TRUE);
  system_.Reset();
  system_.LoadTimeTableXml(time_tables_document_);
  system_.LoadXml(events_document_);
  system_.LoadParkingXml(parking_document_);
  system_.Sort();
  system_.SortEventsGroups();
  return true;
}

bool QDEventServer::Start() {
  if (is_running_) return true;
  if (std::exchange(holds_all_requests_, false)) requests_.Unlock(kMostRequests);
  stop_signal_.Clear();
  const auto work = [](void* server) { static_cast<QDEventServer*>(server)->Work(); };
  mail_queue_.Resume();  // first: the checks may soon hold it while the disk stores their mails
  return is_running_ = _beginthread(work, 0, this) != -1;
}

void QDEventServer::Stop() {
  if (std::exchange(is_running_, false)) {
    stop_signal_.Raise();  // first: an acknowledgement may wait for the disk behind the checks
    for (LONG taken = 0; taken < kMostRequests; ++taken) requests_.Lock();
    holds_all_requests_ = true;
    has_ended_.Lock();
  }
  const CSingleLock lock(&system_.Mutex(), TRUE);
  system_.Reset();
}

void QDEventServer::Work() {
  do {
    if (JudgeEvents(QDDateTime::LTC())) StoreBehindTheChecks();
  } while (stop_signal_.Sleep(kPauseMs));
  {
    const CSingleLock disk(&disk_, TRUE);
    {
      const CSingleLock lock(&system_.Mutex(), TRUE);
      system_.FollowTakenBack();  // somebody may have forced something else since the last check
    }
    StoreChanges();
  }
  has_ended_.Unlock();
}

bool QDEventServer::JudgeEvents(const QDDateTime& now) {
  const CSingleLock lock(&system_.Mutex(), TRUE);
  system_.TakeUpOpenAlarms();
  system_.FollowTakenBack();
  for (const auto& event : system_.AllEvents()) event->Work(now);
  return system_.HasChanges();
}

// On a thread of its own: an alarm that trips a relay must not wait until the disk has stored those
// before it.
void QDEventServer::StoreBehindTheChecks() {
  if (!disk_.Lock(0)) return;  // the next check comes back to it
  const auto store = [](void* server) {
    static_cast<QDEventServer*>(server)->StoreChanges();
    static_cast<QDEventServer*>(server)->disk_.Unlock();
  };
  if (_beginthread(store, 0, this) == -1) store(this);
}

void QDEventServer::StoreChanges() {
  EventChanges changes;
  {
    const CSingleLock lock(&system_.Mutex(), TRUE);
    if (!system_.HasChanges()) return;
    changes = system_.TakeChanges();
  }
  const bool has_failed = !changes.Store(mail_queue_);
  if (has_failed && !has_told_failure_) LogLine("The open alarms cannot be stored\n");
  if (changes.alarms) has_told_failure_ = has_failed;
  if (!has_failed && changes.records.empty()) return;
  // Tried again after the next check.
  const CSingleLock lock(&system_.Mutex(), TRUE);
  if (has_failed) system_.SetAlarmsChanged();
  std::vector<EventChanges::Record>& records = system_.Changes().records;
  records.insert(records.begin(), changes.records.begin(), changes.records.end());
}

void QDEventServer::CheckEvents(const QDDateTime& now) {
  JudgeEvents(now);
  const CSingleLock disk(&disk_, TRUE);
  StoreChanges();
}

int QDEventServer::ActiveEventsCount() {
  const CSingleLock lock(&system_.Mutex(), TRUE);
  return static_cast<int>(std::ranges::count_if(system_.AllEvents(), &QDEventDriver::IsEnabled));
}

bool QDEventServer::AnswerWithEvents(const QDHttpRequest& request, QDHttpResponse& response,
                                     const char* root, Fragment fragment) {
  std::string text = Format("<%s>", root);
  {
    CSingleLock admitted(&requests_);
    if (!admitted.Lock(kAdmissionMs)) return AnswerBusy(response);
    const CSingleLock lock(&system_.Mutex(), TRUE);
    for (const auto& event : system_.AllEvents()) (*event.*fragment)(text);
  }
  AppendFormat(text, "</%s>", root);
  BeginAnswer(request, response, QDHttpResponse::kNoCache);
  response.Send(text);
  return response.End();
}

bool QDEventServer::ProcessHttpServiceEventsNotified(const QDHttpRequest& request,
                                                     QDHttpResponse& response) {
  return AnswerWithEvents(request, response, "notifiedEvents",
                          &QDEventDriver::ProcessHttpServiceEventsNotified);
}

bool QDEventServer::ProcessHttpServiceEventsActived(const QDHttpRequest& request,
                                                    QDHttpResponse& response) {
  return AnswerWithEvents(request, response, "activedEvents",
                          &QDEventDriver::ProcessHttpServiceEventsActived);
}

bool QDEventServer::ProcessHttpServiceEventsActions(const QDHttpRequest& request,
                                                    QDHttpResponse& response) {
  return AnswerWithEvents(request, response, "eventsActions",
                          &QDEventDriver::ProcessHttpServiceEventsActions);
}

bool QDEventServer::ProcessHttpServiceEventsLogger(const QDHttpRequest& request,
                                                   QDHttpResponse& response,
                                                   const QDDateTime& start, const QDDateTime& end) {
  QDEventLoggerData data;
  {
    CSingleLock admitted(&requests_);
    if (!admitted.Lock(kAdmissionMs)) return AnswerBusy(response);
    const CSingleLock lock(&system_.Mutex(), TRUE);
    QDEventLoggerInfo all;
    for (const auto& event : system_.AllEvents()) all.AddVariable(event->Id());
    data.Setup(all);
  }
  data.SelectData(start, end, false);
  BeginAnswer(request, response, 0);
  response.Send(std::string_view("<loggerEvents>"));
  for (auto record = data.RecordGroup().Begin(); record != data.RecordGroup().End(); ++record) {
    if (!response.Send(RecordXml(*record))) break;
  }
  response.Send(std::string_view("</loggerEvents>"));
  return response.End();
}

bool QDEventServer::ProcessHttpServiceAck(const char* body) {
  XmlDocument document;
  if (!document.Parse(body) || document.Root()->Tag() != L"eventsAck") return false;
  CSingleLock admitted(&requests_);
  if (!admitted.Lock(kAdmissionMs)) return false;
  {
    const CSingleLock lock(&system_.Mutex(), TRUE);
    std::unordered_map<GUID, QDEventDriver*, GuidHash> waiting;
    for (const auto& event : system_.AllEvents()) {
      for (const EventActivation& one : event->Instances()) waiting.emplace(one.id, event.get());
    }
    for (const XmlNode* child : document.Root()->Childs()) {
      const GUID id = child->Tag() == L"id" ? wtoguid(child->Value()) : GUID();
      if (const auto found = waiting.find(id); found != waiting.end()) {
        found->second->ProcessHttpServiceAck(id);
      }
    }
  }
  const CSingleLock disk(&disk_, TRUE);
  StoreChanges();
  return true;
}
