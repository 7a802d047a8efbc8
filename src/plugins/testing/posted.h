#pragma once

#include "core/driver_services.h"
#include "plugins/testing/documents.h"

// Hands a body to the plant's device as the web server does, if it parses. Whatever the device
// takes or refuses of it, its screen stays well-formed and the configuration can be loaded again.
inline void PostSetup(PluginPlant& plant, const wchar_t* type, std::string_view body) {
  XmlDocument posted;
  if (!posted.Parse(std::string(body).c_str())) return;
  QDDriverServices::Parameters parameters{type};
  QDDriverServices::ProcessHttpDeviceWriteSetup(&plant.Driver(), parameters, posted);
  EXPECT_TRUE(ScreenOf(plant.Driver()).IsOK());
  QDString saved;
  plant.configuration.CreateXmlCode(saved);
  EXPECT_TRUE(XmlDocument().Parse(saved));
}

// One numbered channel of a form; `kind` is such as "analogInput".
inline std::string PostedChannel(const char* kind, int number,
                                 const std::vector<std::pair<const char*, const char*>>& fields,
                                 const char* device = "Meter") {
  const std::string id = Format("%s%d:%s", kind, number, device);
  std::string xml = Format("<%sCfg><id>%s.cfg</id>", kind, id);
  for (const auto& [field, value] : fields) {
    xml += Format("<variable><id>%s.%s</id><value>%s</value></variable>", id, field, value);
  }
  return xml + Format("</%sCfg>", kind);
}
