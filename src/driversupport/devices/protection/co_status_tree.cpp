// The CO controller's sensors in the tree of the devices' states.
#include "driversupport/devices/protection/co.h"
#include "driversupport/devices/protection/co_tables.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_elements.h"

using namespace co;

namespace {

enum Severity { kFine, kWarning, kError };
constexpr const char* kImageEndings[] = {"OK", "WARNING", "ERROR"};

Severity SeverityOf(int status) {
  if (status == kAtRest) return kFine;
  return status == kExt1 || status == kExt2 || status == kAlarm ? kWarning : kError;
}

void BeginDevice(std::string& xml, const wchar_t* driver, const wchar_t* part) {
  xml += "<device>";
  AppendElement(xml, "id", Format(L"%s_%s", driver, part).c_str());
}

std::string TextId(int id) {
  std::string xml;
  AppendTextId(xml, id);
  return xml;
}

void AppendName(std::string& xml, const std::string& text) {
  xml += "<complexName><text>" + text +
         "</text></complexName><visible>T</visible><enabled>T</enabled>";
}

void AppendLine(std::string& xml, int label, const std::string& text) {
  xml += "<text>" + TextId(label) + "<textStr>: </textStr>" + text + "</text>";
}

}  // namespace

std::vector<int> QDDriverDeviceCO::SensorsOfKind(bool conventional) const {
  std::vector<int> sensors;
  for (int sensor = 1; sensor <= kSensors; ++sensor) {
    if (IsPresent(sensor) &&
        (Variable(IndexOf(kSensorType, sensor))->Value() > 0) == conventional) {
      sensors.push_back(sensor);
    }
  }
  return sensors;
}

// The sensors as children of their group.
bool QDDriverDeviceCO::getTreeStatusXml(QDString& out) {
  std::string xml;
  const bool is_silent = Status() & kStatusUnknown;  // the last readings are nobody's state now
  bool at_rest = true;
  for (const SensorKind& group : kSensorKinds) {
    const std::vector<int> sensors = SensorsOfKind(group.conventional);
    if (sensors.empty()) continue;
    BeginDevice(xml, Id(), group.id);
    Severity worst = kFine;
    for (int sensor : sensors) {
      CVariable& status = *Variable(IndexOf(kSensorStatus, sensor));
      const Severity severity = is_silent ? kError : SeverityOf(static_cast<int>(status.Value()));
      worst = std::max(worst, severity);
      BeginDevice(xml, Id(), status.Name());
      xml += Format("<imageId>STATUS_%s</imageId></device>",
                    is_silent ? "TIMEOUT" : kImageEndings[severity]);
    }
    xml += Format("<imageId>COSENSOR_%s</imageId></device>", kImageEndings[worst]);
    at_rest = at_rest && worst == kFine;
  }
  out.Assign(xml);
  return at_rest;
}

// The sensors one after the other, behind their group.
bool QDDriverDeviceCO::getTreeStatusInfoXml(QDString& out) {
  std::string xml;
  for (const SensorKind& group : kSensorKinds) {
    const std::vector<int> sensors = SensorsOfKind(group.conventional);
    if (sensors.empty()) continue;
    BeginDevice(xml, Id(), group.id);
    AppendName(xml, TextId(group.title));
    xml += "</device>";
    for (int sensor : sensors) {
      const std::string number = Format("<textStr> %03d</textStr>", sensor);
      const std::string name = TextId(34039_text) + number;
      BeginDevice(xml, Id(), Variable(IndexOf(kSensorStatus, sensor))->Name());
      AppendName(xml, name);
      xml += "<info>";
      AppendLine(xml, 355_text, name);
      AppendLine(xml, 544_text, TextId(group.adjective));
      AppendLine(xml, 283_text, number);
      xml += "<imageId>LARGE_IMAGE_CO_SENSOR</imageId></info></device>";
    }
  }
  out.Assign(xml);
  return true;
}
