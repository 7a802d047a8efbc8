#pragma once

#include "driversupport/locked_driver.h"
#include "plugins/gmodbus/simulated.h"

inline std::string Calculated(const std::string& name, const std::string& title,
                              const std::string& more = "") {
  return Format("<variable>%s<name>%s</name><title>%s</title><value>1</value></variable>", more,
                name, title);
}

// The running group "Plant B". Of the device "Meter", V can only be watched.
struct CalculatedPlant : GenericModbusPlant {
  explicit CalculatedPlant(const std::string& variables)
      : GenericModbusPlant(Register("V", 1, "<save>F</save>")) {
    XmlDocument groups;
    groups.Parse(("<variablesGroups><variablesGroup><name>Plant B</name><variables>" + variables +
                  "</variables></variablesGroup></variablesGroups>")
                     .c_str());
    QDCommSystem::Get().LoadCalculatedVariables(groups.Root());
    Group().Start();
  }

  static QDDriver& Group() { return *LockedDriver(L"R$CAL_Plant B"); }
};
