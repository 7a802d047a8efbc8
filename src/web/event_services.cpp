#include "events/event_server.h"
#include "tablesupport/events_table.h"
#include "tools/dates/local_days.h"
#include "web/parts_wanted.h"
#include "web/services.h"

namespace {

// The dates of these services are in local time.
QDDateTime ToUtc(const QDDateTime& local) { return FromDayClock(local); }

}  // namespace

bool ServeEventsActions(WebCall& call) {
  return QDEventServer::Get().ProcessHttpServiceEventsActions(call.request, call.response);
}

bool ServeNotifiedEvents(WebCall& call) {
  return QDEventServer::Get().ProcessHttpServiceEventsNotified(call.request, call.response);
}

bool ServeActiveEvents(WebCall& call) {
  return QDEventServer::Get().ProcessHttpServiceEventsActived(call.request, call.response);
}

bool ServeAcknowledge(WebCall& call) {
  const char* const body = reinterpret_cast<const char*>(call.body);
  return AnswerEmpty(call, QDEventServer::Get().ProcessHttpServiceAck(body) ? 204 : 400);
}

bool ServeEventsLog(WebCall& call) {
  const QDDateTime begin = call.Time("begin");
  QDDateTime end = call.Time("end", true);
  if (!begin.Valid() || !end.Valid()) return AnswerEmpty(call, 404);
  if (begin == end) end += QDDateTimeSpan(1, 0, 0, 0, 0, 0);
  return QDEventServer::Get().ProcessHttpServiceEventsLogger(call.request, call.response,
                                                             ToUtc(begin), ToUtc(end));
}

bool ServeEventsLogTable(WebCall& call) {
  QDXmlCreatorTableEvents table;
  for (const QDWString& event : call.Texts("event")) table.AddEvent(event);
  for (const QDWString& group : call.Texts("group")) table.AddGroupEvent(group);
  table.Setup(ToUtc(call.Time("begin")), ToUtc(call.Time("end")),
              ReadPartsWanted(call, "TABLEINFO", kWithToolbar), call.Word("groupBy", "WEEK"),
              call.Value("totalized") == "T");
  if (!table.CreateXmlCode(call.request, call.response)) return AnswerEmpty(call, 404);
  return call.response.End();
}
