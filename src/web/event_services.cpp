#include "events/event_server.h"
#include "support/file_names.h"
#include "tablesupport/events_table.h"
#include "tools/dates/local_days.h"
#include "tools/xml/xml_text.h"
#include "web/parts_wanted.h"
#include "web/services.h"

namespace {

bool MayAccessEvents(WebCall& call, const wchar_t* right) {
  return MayAccess(call, QDSecurityManager::kEvent, right);
}

// The dates of these services are in local time.
QDDateTime ToUtc(const QDDateTime& local) { return FromDayClock(local); }

}  // namespace

bool ServeEventsActions(WebCall& call) {
  if (!MayAccessEvents(call, L"Actions")) return call.response.End();
  return QDEventServer::Get().ProcessHttpServiceEventsActions(call.request, call.response);
}

bool ServeNotifiedEvents(WebCall& call) {
  if (!MayAccessEvents(call, L"Notified")) return call.response.End();
  return QDEventServer::Get().ProcessHttpServiceEventsNotified(call.request, call.response);
}

bool ServeActiveEvents(WebCall& call) {
  if (!MayAccessEvents(call, L"Actived")) return call.response.End();
  return QDEventServer::Get().ProcessHttpServiceEventsActived(call.request, call.response);
}

bool ServeAcknowledge(WebCall& call) {
  if (!MayAccessEvents(call, L"Acknowledge")) return call.response.End();
  const char* const body = reinterpret_cast<const char*>(call.body);
  return AnswerEmpty(call, QDEventServer::Get().ProcessHttpServiceAck(body) ? 204 : 400);
}

bool ServeEventsLog(WebCall& call) {
  if (!MayAccessEvents(call, L"Logger")) return call.response.End();
  QDDateTime begin, end;
  for (const std::string_view parameter : WebParameters(call.path)) {
    std::string_view value;
    if (IsParameter(parameter, "begin=", value)) ParseDateTime(QDString(value), begin, false);
    if (IsParameter(parameter, "end=", value)) ParseDateTime(QDString(value), end, true);
  }
  if (!begin.Valid() || !end.Valid()) return AnswerEmpty(call, 404);
  if (begin == end) end += QDDateTimeSpan(1, 0, 0, 0, 0, 0);
  return QDEventServer::Get().ProcessHttpServiceEventsLogger(call.request, call.response,
                                                             ToUtc(begin), ToUtc(end));
}

bool ServeEventsLogTable(WebCall& call) {
  if (!MayAccessEvents(call, L"Logger")) return call.response.End();
  QDXmlCreatorTableEvents table;
  QDDateTime begin, end;
  QDString group_by = "WEEK";
  bool totalized = false;
  for (const std::string_view parameter : WebParameters(call.path)) {
    std::string_view value;
    if (IsParameter(parameter, "event=", value)) table.AddEvent(ParameterText(value));
    if (IsParameter(parameter, "group=", value)) table.AddGroupEvent(ParameterText(value));
    if (IsParameter(parameter, "totalized=", value)) totalized = value == "T";
    if (IsParameter(parameter, "begin=", value)) ParseDateTime(QDString(value), begin, false);
    if (IsParameter(parameter, "end=", value)) ParseDateTime(QDString(value), end, false);
    if (IsParameter(parameter, "groupBy=", value)) group_by = CleanUtf8(value).c_str();
  }
  table.Setup(ToUtc(begin), ToUtc(end), ReadPartsWanted(call.path, "TABLEINFO", kWithToolbar),
              group_by, totalized);
  if (!table.CreateXmlCode(call.request, call.response)) return AnswerEmpty(call, 404);
  return call.response.End();
}
