#pragma once

#include <string>
#include <vector>

// The configuration of a plant of user-described Modbus devices behind local TCP ports. Line n is
// called "Line n"; its devices, of the stations 1 to `devices`, "Meter n-1" and so on. Each has the
// variables "V0", "V1"...: the registers from 0 on, one word each, which are stored as counters.
inline std::string GenericPlant(const std::vector<int>& ports, int devices, int variables) {
  const auto element = [](const char* tag, const std::string& text) {
    return '<' + std::string(tag) + '>' + text + "</" + tag + '>';
  };
  std::string registers;
  for (int i = 0; i < variables; ++i) {
    const std::string number = std::to_string(i);
    registers +=
        element("variable", element("id", 'V' + number) + element("name", "Value " + number) +
                                element("sampleMode", "LAST") + element("type", "NUMERIC") +
                                element("initAddress", number) + element("registers", "1") +
                                element("wr", "READ_WRITE") + element("precision", "0") +
                                element("save", "T") + element("varCode", std::to_string(i + 1)));
  }
  std::string lines;
  for (size_t n = 0; n < ports.size(); ++n) {
    const std::string line = std::to_string(n);
    std::string children;
    for (int station = 1; station <= devices; ++station) {
      const std::string name = line + '-' + std::to_string(station);
      children +=
          element("ChildDevice",
                  element("Driver", "GMODBUS") + element("Id", "M" + name) +
                      element("Name", "Meter " + name) + element("StNum", std::to_string(station)) +
                      element("SavePeriod", "900") + element("variables", registers));
    }
    lines +=
        element("Device", element("Driver", "COM_GMBTCP") + element("Id", "L" + line) +
                              element("Name", "Line " + line) + element("Address", "127.0.0.1") +
                              element("Socket", std::to_string(ports[n])) +
                              element("ChildDevices", children));
  }
  return element("CommSystem", lines);
}
