// Tariffs, calculated variables, time tables and events.
#include "support/meridane_setup.h"
#include "tools/paths.h"
#include "web/configuration/calls.h"

namespace {

constexpr wchar_t kTariffExtension[] = L".xdct";

// Empty when it cannot be read.
XmlDocument CfgDocument(const wchar_t* file) {
  XmlDocument document;
  document.Load(QDMeridaneSetup::Get().CfgFile(file));
  return document;
}

bool AnswerTariffs(QDProcessHttpGetRequest& request, const std::vector<QDWString>& names,
                   std::initializer_list<const wchar_t*> nodes) {
  request.WriteTag("discriminators");
  request.WriteIds(QDMeridaneGuids::get().getDiscriminatorsGuid());
  for (const QDWString& name : names) {
    if (!request.Flow()) break;
    if (!SafeName(name)) continue;
    const XmlDocument tariff = CfgDocument(QDWString(name) += kTariffExtension);
    if (!tariff.IsOK()) continue;
    request.WriteTag("discriminator");
    request.WriteIds(tariff);
    request.WriteText("name", tariff.Value(L"name"));
    request.WriteText("description", tariff.Value(L"description"));
    for (const wchar_t* node : nodes) request.WriteNode(tariff.Node(node));
    request.WriteTag("/discriminator");
  }
  request.WriteTag("/discriminators");
  return request.EndAnswer();
}

}  // namespace

bool GetDiscriminators(QDProcessHttpGetRequest& request) {
  const QDWString pattern = QDMeridaneSetup::Get().CfgFile(L"*") += kTariffExtension;
  return AnswerTariffs(request, FileTitles(pattern), {});
}

bool GetDiscriminator(QDProcessHttpGetRequest& request) {
  return AnswerTariffs(request, request.Parameters("name"),
                       {L"hourTypes", L"dayTypes", L"calendar"});
}

bool GetVariablesGroups(QDProcessHttpGetRequest& request) {
  request.WriteTag("variablesGroups");
  request.WriteIds(QDMeridaneGuids::get().getCalculatedVariablesGuid());
  request.WriteChildren(CfgDocument(L"default.xcal").Root());
  request.WriteTag("/variablesGroups");
  return request.EndAnswer();
}

bool GetCalendars(QDProcessHttpGetRequest& request) {
  const XmlDocument tables = CfgDocument(L"default.xtmt");
  request.WriteTag("eventsCalendars");
  request.WriteIds(QDMeridaneGuids::get().getEventsCalendarsGuid());
  for (const wchar_t* node : {L"days", L"weeks", L"calendars"}) {
    request.WriteNode(tables.Node(node));
  }
  request.WriteTag("/eventsCalendars");
  return request.EndAnswer();
}

bool GetEvents(QDProcessHttpGetRequest& request) {
  const XmlDocument events = CfgDocument(L"default.xeve");
  const QDWString info = request.Parameter("info", L"ALL");
  request.WriteTag("systemEvents");
  request.WriteIds(QDMeridaneGuids::get().getEventsGuid());
  if (info == L"ALL" || info == L"GROUPS") request.WriteNode(events.Node(L"eventsGroups"));
  if (info == L"ALL" || info == L"EVENTS") request.WriteNode(events.Node(L"events"));
  request.WriteTag("/systemEvents");
  return request.EndAnswer();
}
