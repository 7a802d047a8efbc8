#include "web/configuration/calls.h"

#include "web/services.h"

namespace {

constexpr ConfigurationCall kCalls[] = {
    {"styles/", "get.xml", GetStyles},
    {"images/", "get.xml", GetImages},
    {"images/", "getImage.xml", GetImage},
    {"discriminators/", "get.xml", GetDiscriminators},
    {"discriminators/", "getDiscriminator.xml", GetDiscriminator},
    {"calculated/", "getVariablesGroups.xml", GetVariablesGroups},
    {"events/", "getCalendars.xml", GetCalendars},
    {"events/", "get.xml", GetEvents},
    {"system/", "getPreferences.xml", GetPreferences},
    {"system/", "getAuthoritation.xml", GetAuthoritation},
    {"scadas/", "information.xml", GetScadaInformation},
    {"scadas/", "scadaLayout.xml", GetScadaLayout, ConfigurationCall::kOwn},
    {"reports/", "information.xml", GetReportInformation},
    {"reports/", "reportLayout.xml", GetReportLayout, ConfigurationCall::kOwn},
    {"engine/", "getCommSystem.xml", GetCommSystem},
    {"commsystem/", "get.xml", GetSystemConfiguration},
};

}  // namespace

std::span<const ConfigurationCall> ConfigurationCalls() { return kCalls; }

bool ServeConfiguration(WebCall& call) {
  bool has_group = false;
  for (const ConfigurationCall& row : kCalls) {
    if (!call.path.starts_with(row.group)) continue;
    has_group = true;
    if (!call.path.substr(row.group.size()).starts_with(row.name)) continue;
    QDProcessHttpGetRequest request(call);
    if (row.right == ConfigurationCall::kSystem && !MayAccessSystem(call)) {
      return call.response.End();
    }
    return row.answer(request);
  }
  return AnswerEmpty(call, has_group ? 501 : 404);
}
