#include "documentsupport/document.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "support/meridane_setup.h"
#include "support/text_block.h"
#include "system/comm_system.h"
#include "web/services.h"

namespace {

struct FlagElement {
  uint32_t flag;
  const char* tag;
};

constexpr FlagElement kUserFlags[] = {{kFlagScreen, "hasValue"},
                                      {kFlagsLogged & ~kFlagReport, "hasLogger"}};

constexpr FlagElement kRawFlags[] = {
    {kFlagScreen, "hasScada"},          {kFlagReport, "hasReport"},
    {kFlagEvent, "hasEvent"},           {kFlagDiscriminable, "hasDiscriminable"},
    {kFlagForcible, "hasForced"},       {kFlagStandard, "hasGSTD"},
    {kFlagHarmonics, "hasGARM"},        {kFlagWaveform, "hasGFO"},
    {kFlagHalfCycleEvents, "hasGHEVQ"}, {kFlagDurationEvents, "hasGDEVQ"},
    {kFlagVoltageEvents, "hasGVEVQ"},   {kFlagDeviceEvents, "hasTEVE"},
    {kFlagMovements, "hasTMOV"},        {kFlagClosures, "hasTKVT"},
    {kFlagExtendedWaveform, "hasGXFO"}, {kFlagExtendedEvents, "hasTHXEVQ"}};

void AppendInformation(std::string& out, const wchar_t* name, const tagSVariableInfo& info,
                       bool is_raw) {
  out += "<var>";
  AppendElement(out, "id", name);
  if (is_raw) {
    // The block is XML itself: the reader shows it in his own language.
    out.append("<title><text>").append(info.title_xml).append("</text></title>");
  } else {
    QDWString title;
    AppendElement(out, "title", ParseXMLText(QDString(info.title_xml), title));
  }
  for (const FlagElement& element : is_raw ? std::span<const FlagElement>(kRawFlags)
                                           : std::span<const FlagElement>(kUserFlags)) {
    AppendElement(out, element.tag, info.flags & element.flag ? "T" : "F");
  }
  QDWString text;
  QDDriver::SampleModeText(text, info.sample_mode);
  AppendElement(out, "sampleMode", text);
  QDDriver::MeasureUnitsTextCode(text, info.measure_units);
  AppendElement(out, "measureUnits", text);
  AppendFormat(out, "<unitsFactor>%d</unitsFactor><decimals>%d</decimals></var>", info.units_factor,
               info.decimals);
}

}  // namespace

bool ServeUserDevices(WebCall& call) {
  std::string out = "<devices>";
  for (const QDDriver* driver : QDCommSystem::Get().Drivers()) {
    AppendElement(out, "id", driver->Name());
  }
  out += "</devices>";
  return AnswerElement(call, out);
}

bool ServeUserDeviceInfo(WebCall& call) {
  SendDocument(call.request, call.response, kXmlDeclaration);
  DocumentStream stream(call.response);
  std::string& out = stream.text;
  out = "<devices>";
  for (const QDWString& name : call.XmlTexts("id")) {
    if (!stream.Flow()) break;
    const LockedDriver driver(name);
    if (!driver) continue;
    out += "<device>";
    AppendElement(out, "id", driver->Name());
    AppendElement(out, "description", driver->Description());
    AppendElement(out, "type", driver->Class());
    AppendElement(out, "typeDescription", QDMeridaneSetup::Get().DriverName(driver->Class()));
    ForEachVariable(*driver, [&](unsigned, const tagSVariableInfo& info) {
      AppendElement(out, "var", JoinDriverVariable(driver->Name(), info.name));
    });
    out += "</device>";
  }
  out += "</devices>";
  stream.Flush();
  return call.response.End();
}

bool ServeVariableInfo(WebCall& call) {
  // For another installation, in place of people.
  const bool is_raw = call.Value("mode") == "raw";
  SendDocument(call.request, call.response, kXmlDeclaration);
  DocumentStream stream(call.response);
  std::string& out = stream.text;
  out = "<varInfo>";
  for (const QDWString& device : EachOnce(call.XmlTexts("id"))) {
    if (!stream.Flow()) break;
    const LockedDriver driver(device);
    if (!driver) continue;
    ForEachVariable(*driver, [&](unsigned, const tagSVariableInfo& info) {
      AppendInformation(out, JoinDriverVariable(driver->Name(), info.name), info, is_raw);
    });
  }
  for (const QDWString& variable : call.XmlTexts("var")) {
    if (!stream.Flow()) break;
    QDWString device, code;
    SplitDriverVariable(variable, device, code);
    const LockedDriver driver(device);
    if (!driver) continue;
    WithVariable(*driver, code, [&](unsigned, const tagSVariableInfo& info) {
      AppendInformation(out, variable, info, is_raw);
    });
  }
  out += "</varInfo>";
  stream.Flush();
  return call.response.End();
}
