#pragma once

#include "plugins/testing/documents.h"
#include "support/driver_types.h"

// The element of a variable. `more` goes before the usual elements, and so holds over them.
inline std::string Register(const std::string& id, int address, const std::string& more = "") {
  return Format(
      "<variable>%s<id>%s</id><name>Title %s</name><type>NUMERIC</type><wr>READ</wr><save>T</save>"
      "<initAddress>%d</initAddress><registers>1</registers><varCode>%d</varCode></variable>",
      more, id, id, address, address + 1);
}
inline std::string Coil(const std::string& id, int address, const std::string& more = "") {
  return Register(id, address, more + "<type>BINARY</type><save>F</save>");
}
// "N001" and so on, and then "B001".
inline std::string Many(int numbers, int coils = 0) {
  std::string variables;
  for (int i = numbers; i > 0; --i) variables += Register(Format("N%03d", i), i);
  for (int i = coils; i > 0; --i) variables += Coil(Format("B%03d", i), i);
  return variables;
}

// An instrument with these variables that communicates.
struct GenericModbusPlant : PluginPlant {
  explicit GenericModbusPlant(const std::string& variables, const std::string& more = "")
      : PluginPlant(driver_type::kGenericModbus,
                    more + "<variables>" + variables + "</variables>") {
    Driver().SetStatus(kStatusCommunicating);
  }
};
