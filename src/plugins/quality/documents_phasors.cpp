#include "plugins/quality/documents_phasors.h"

#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "support/value.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/xml/xml_elements.h"
#include "xmlsupport/drawn_controls.h"

namespace {

using Graph = QDDriverControlFasorGraph;

struct Phasor {
  const wchar_t *text, *module, *direction;
  screen::Colour colour;
};
constexpr struct {
  const wchar_t* voltage_angle;  // behind V1; V1 itself has none
  const wchar_t* current_angle;  // behind its voltage
  Phasor voltage, current;
} kPhases[] = {
    {nullptr,
     L"FDVI1",
     {L"V1", L"VI1", L"FasDegV11", 0x0000C8},
     {L"I1", L"AI1", L"FasDegVI1", 0x7D007D}},
    {L"FDV12",
     L"FDVI2",
     {L"V2", L"VI2", L"FasDegV12", 0x00C800},
     {L"I2", L"AI2", L"FasDegVI2", 0x007D7D}},
    {L"FDV13",
     L"FDVI3",
     {L"V3", L"VI3", L"FasDegV13", 0xC80000},
     {L"I3", L"AI3", L"FasDegVI3", 0x7D7D00}},
};

// Shares of the diagram's radius.
constexpr double kVoltageReach = 100, kCurrentReach = 50;

QDWString FullName(const QDDriver& driver, const wchar_t* code) {
  return JoinDriverVariable(driver.Name(), code);
}

// 0 while the variable has no value.
std::optional<double> Angle(QDDriver& driver, const wchar_t* code) {
  QDValue value;
  const auto read = [&](unsigned index, const tagSVariableInfo&) { driver.Value(index, value); };
  if (!WithVariable(driver, code, read)) return std::nullopt;
  return value.Numeric();
}

QDWString AddScale(Graph& graph, double limit) {
  graph.scales.push_back({Graph::kActualMax, NewGuidText(), limit});
  return graph.scales.back().id;
}

}  // namespace

bool CreateSupportValues(QDDriver* driver, QDString& xml) {
  std::string values;
  const auto append = [&](const Phasor& phasor, const std::string& degrees) {
    values += "<variable>";
    AppendElement(values, "id", FullName(*driver, phasor.direction).Text());
    values += "<text><textValue><value>" + degrees + "</value></textValue></text></variable>";
  };
  for (const auto& phase : kPhases) {
    double direction = 0;
    if (phase.voltage_angle) {
      const std::optional<double> angle = Angle(*driver, phase.voltage_angle);
      if (!angle) continue;
      append(phase.voltage, Format("%.2f", direction -= *angle));
    }
    if (const std::optional<double> angle = Angle(*driver, phase.current_angle)) {
      append(phase.current, Format("%.2f", direction - *angle));
    }
  }
  if (!values.empty()) append(kPhases[0].voltage, "0.0");
  xml.Assign(values);
  return true;
}

screen::Piece CreatePhasorGraph(QDDriver& driver) {
  const bool voltages = Angle(driver, L"FDV12").has_value();
  const bool currents = Angle(driver, L"FDVI2").has_value();
  if (!voltages && !currents) return {};

  Graph graph;
  graph.legends = {{1, L"+ I"}, {2, L"II -"}, {3, L"III -"}, {4, L"+ IV"}};
  graph.circles = {{1, screen::kBlack, kCurrentReach}};
  const QDWString current_scale = AddScale(graph, kCurrentReach);
  const QDWString voltage_scale = AddScale(graph, kVoltageReach);
  for (const double ideal : {120, 240}) {
    graph.fixed_fasors.push_back({{1, screen::kBlack, {}, false}, kVoltageReach, ideal});
  }
  const auto add = [&](const Phasor& phasor, const QDWString& scale) {
    graph.fasors.push_back({{1, phasor.colour, scale, true, phasor.text},
                            FullName(driver, phasor.module),
                            FullName(driver, phasor.direction)});
  };
  for (const auto& phase : kPhases) {
    if (voltages) add(phase.voltage, voltage_scale);
    if (currents) add(phase.current, current_scale);
  }
  return graph;
}
