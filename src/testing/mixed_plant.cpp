#include "testing/mixed_plant.h"

#include <fstream>
#include <stdexcept>

#include "platform/system/storage/files.h"
#include "platform/system/text/text.h"
#include "testing/free_port.h"

namespace {

constexpr char kDescribed[] = "GMODBUS";
constexpr int kDescribedVariables = 20;
constexpr int kCalculatedInGroup = 10;
constexpr int kVoltage = 23000;  // in the model's own unit
constexpr uint32_t kIstrel = MixedPlant::kAnalysers[2].number;

// Each model looks at its own registers, and finds all its options.
void Identify(SimulatedModbusUnit& unit, const MixedPlant::Model& model) {
  constexpr std::pair<int, int> kRegisters[] = {{11100, '0' << 8 | '4'},
                                                {11101, '3' << 8 | '0'},
                                                {10072, 9},
                                                {1400, 'F' << 8 | '1'},
                                                {1250, 2},
                                                {0x3031, '4'},
                                                {0x3032, '7' << 8 | '4'}};
  for (const auto& [address, value] : kRegisters) {
    unit.Set(SimulatedModbusUnit::kInputRegisters, address, value);
  }
  unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, model.number);
  for (int option = 10000; option < 10096; ++option) {
    const bool istrel_lacks = model.number == kIstrel && option >= 10088 && option != 10089;
    unit.Set(SimulatedModbusUnit::kCoils, option, !istrel_lacks);
  }
  // Without a voltage these have no history until they have counted something.
  for (const std::string_view type : {"Dunmar", "Bosk"}) {
    if (type == model.type) unit.Set32(SimulatedModbusUnit::kInputRegisters, 202, 5000);
  }
}

std::string DescribedVariables() {
  std::string xml = "<variables>";
  for (int i = 1; i <= kDescribedVariables; ++i) {
    AppendFormat(xml,
                 "<variable><id>VI%d</id><name>Voltage %d</name><sampleMode>average</sampleMode>"
                 "<type>NUMERIC</type><initAddress>%d</initAddress><registers>2</registers>"
                 "<wr>READ</wr><precision>2</precision><save>T</save><varCode>%d</varCode>"
                 "</variable>",
                 i, i, 2 * (i - 1), i);
  }
  return xml + "</variables>";
}

std::string Voltage(int device) { return '[' + MixedPlant::DeviceName(device) + ".VI1]"; }

std::string LineVoltage(int device) {
  return Format("[R$CAL_Group%d.U%d]", device / kCalculatedInGroup, device);
}

std::string Guid(int kind, int number) {
  return Format("%08X-%04X-0000-0000-000000000000", number, kind);
}

void Write(const std::filesystem::path& path, const std::string& root) {
  std::filesystem::create_directories(path.parent_path());
  std::ofstream(path) << R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)" << root;
}

}  // namespace

std::span<const MixedPlant::Model> MixedPlant::AllModels() {
  static const std::vector<Model> all = [] {
    std::vector<Model> models(std::begin(kAnalysers), std::end(kAnalysers));
    models.insert(models.end(), {kArvels[0], {kDescribed, 0}});
    return models;
  }();
  return all;
}

MixedPlant::MixedPlant(int lines, std::span<const Model> models, int devices_on_line)
    : models_(models), devices_on_line_(devices_on_line) {
  AllowManyOpenFiles();
  while (Lines() < lines) {
    SimulatedLine& line = *lines_.emplace_back(std::make_unique<SimulatedLine>(kModbusTcp));
    for (int station = 1; station <= devices_on_line_; ++station) {
      const int device = Devices();
      line.Add(*units_.emplace_back(std::make_unique<SimulatedModbusUnit>(station)));
      Identify(*units_.back(), ModelOf(device));
      SetVoltage(device, true);
    }
    // One that nobody takes while the line is cut.
    if (!line.OpenTcp(FreePort())) throw std::runtime_error("no port is free for a simulated line");
  }
}

bool MixedPlant::IsDescribed(int device) const {
  return std::string_view(ModelOf(device).type) == kDescribed;
}

std::string MixedPlant::DeviceName(int device) { return Format("Meter%d", device); }
std::string MixedPlant::AlarmName(int device, int alarm) {
  return Format("Alarm%d-%d", device, alarm);
}
std::string MixedPlant::ScreenName(int screen) { return Format("Screen%d", screen); }

void MixedPlant::WriteDevices(const std::filesystem::path& folder, int save_period,
                              int http_port) const {
  std::string xml = "<main><Information><Version>2.7.2a</Version></Information><CommSystem>";
  for (int line = 0; line < Lines(); ++line) {
    AppendFormat(xml,
                 "<Device><Driver>COM_GMBTCP</Driver><Id>L%d</Id><Name>Line%d</Name>"
                 "<Address>127.0.0.1</Address><Socket>%d</Socket><ChildDevices>",
                 line, line, Port(line));
    for (int station = 1; station <= devices_on_line_; ++station) {
      const int device = line * devices_on_line_ + station - 1;
      AppendFormat(xml,
                   "<ChildDevice><Driver>%s</Driver><Id>D%d</Id><Name>%s</Name><StNum>%d</StNum>"
                   "<SavePeriod>%d</SavePeriod>%s</ChildDevice>",
                   ModelOf(device).type, device, DeviceName(device), station, save_period,
                   IsDescribed(device) ? DescribedVariables() : "");
    }
    xml += "</ChildDevices></Device>";
  }
  AppendFormat(xml, "</CommSystem><Preferences><HTTP><Port>%d</Port></HTTP></Preferences></main>",
               http_port);
  Write(folder / "default.xcfg", xml);
}

void MixedPlant::WriteFormulas(const std::filesystem::path& folder) const {
  std::string groups;
  for (int group = 0, device = 0; device < Devices(); ++group) {
    AppendFormat(groups, "<variablesGroup><name>Group%d</name><id>%d</id><variables>", group,
                 group);
    for (; device < Devices() && device / kCalculatedInGroup == group; ++device) {
      AppendFormat(groups, "<variable><name>U%d</name><value>%s*1.732</value></variable>", device,
                   Voltage(device));
    }
    groups += "</variables></variablesGroup>";
  }
  Write(folder / "default.xcal", "<variablesGroups>" + groups + "</variablesGroups>");

  for (int screen = 0; screen < kScreens; ++screen) {
    const std::string id = Guid(1, screen), name = ScreenName(screen);
    std::string xml = Format("<scadaLayout><id>%s</id><name>%s</name><page>", id, name);
    for (int i = 0; i < kFormulasOnScreen; ++i) {
      const int device = (screen * kFormulasOnScreen + i) % Devices();
      AppendFormat(xml, "<formule><id>%s</id><value>%s</value></formule>", Guid(2, i),
                   i % 2 ? Voltage(device) : LineVoltage(device));
    }
    Write(folder / (id + '.' + name + ".XSCN"), xml + "</page></scadaLayout>");
  }
}

void MixedPlant::WriteAlarms(const std::filesystem::path& folder) const {
  std::string xml = "<main><events>";
  for (int device = 0; device < Devices(); ++device) {
    for (int alarm = 0; alarm < kAlarmsOfDevice; ++alarm) {
      const std::string condition = alarm == 0
                                        ? LineVoltage(device) + "&lt;1"
                                        : Format("%s&gt;%d", Voltage(device), kVoltage + alarm);
      AppendFormat(xml,
                   "<event><id>%s</id><name>%s</name><condition>%s</condition>"
                   "<annotation>Raised by %%c</annotation><record>T</record></event>",
                   Guid(3, device * kAlarmsOfDevice + alarm), AlarmName(device, alarm), condition);
    }
  }
  Write(folder / "default.xeve", xml + "</events></main>");
}

void MixedPlant::SetVoltage(int device, bool present) {
  // Each model has it at one of these.
  for (const int address : {0, 2}) {
    units_[device]->Set32(SimulatedModbusUnit::kInputRegisters, address, present ? kVoltage : 0);
  }
}

int64_t MixedPlant::Requests() const {
  int64_t requests = 0;
  for (const auto& unit : units_) requests += unit->Requests();
  return requests;
}

int MixedPlant::Connections() const {
  int connections = 0;
  for (const auto& line : lines_) connections += line->Connections();
  return connections;
}
