#include <span>

#include "driversupport/variable_names.h"
#include "support/file_names.h"
#include "tablesupport/device_events_table.h"
#include "tablesupport/device_status_table.h"
#include "tablesupport/device_status_tree.h"
#include "tablesupport/document.h"
#include "web/services.h"

namespace {

struct PartWord {
  std::string_view word;
  uint32_t part;
};

constexpr PartWord kTableParts[] = {
    {"VALUES", kPartValues}, {"TABLEINFO", kPartInfo}, {"ALL", kPartsAll}};
constexpr PartWord kEventParts[] = {{"TOOLBAR", kPartToolbar},
                                    {"VALUES", kPartValues},
                                    {"TABLEINFO", kPartInfo},
                                    {"ALL", kPartsAll}};
constexpr PartWord kTreeParts[] = {
    {"VALUES", kPartValues}, {"TREEINFO", kPartInfo}, {"ALL", kPartsAll}};

// All parts when the request names none.
uint32_t ReadPartsWanted(std::string_view path, std::span<const PartWord> words) {
  uint32_t parts = 0;
  for (const std::string_view parameter : WebParameters(path)) {
    std::string_view value;
    if (!IsParameter(parameter, "info=", value)) continue;
    for (const PartWord& row : words) {
      if (row.word == value) parts |= row.part;
    }
  }
  return parts ? parts : kPartsAll;
}

}  // namespace

bool ServeStatusTable(WebCall& call) {
  if (!MayAccessSystem(call)) return call.response.End();
  QDXmlCreatorTableDeviceStatus table;
  for (const std::string_view parameter : WebParameters(call.path)) {
    std::string_view value;
    if (IsParameter(parameter, "device=", value)) table.AddDevice(ParameterText(value));
  }
  table.Setup(ReadPartsWanted(call.path, kTableParts));
  table.CreateXmlCode(call.request, call.response);
  return call.response.End();
}

bool ServeStatusTree(WebCall& call) {
  if (!MayAccessSystem(call)) return call.response.End();
  QDXmlCreatorDeviceStatusTree tree;
  uint32_t type = QDXmlCreatorDeviceStatusTree::kByConnection;
  for (const std::string_view parameter : WebParameters(call.path)) {
    if (parameter == "type=BYCONNECTION") type = QDXmlCreatorDeviceStatusTree::kByConnection;
    if (parameter == "type=BYDRIVER") type = QDXmlCreatorDeviceStatusTree::kByDriver;
  }
  tree.Setup(ReadPartsWanted(call.path, kTreeParts), type);
  tree.CreateXmlCode(call.request, call.response);
  return call.response.End();
}

bool ServeEventsTable(WebCall& call) {
  std::vector<QDWString> variables, devices;
  QDDateTime begin, end;
  QDString group_by = "WEEK";
  for (const std::string_view parameter : WebParameters(call.path)) {
    std::string_view value;
    if (IsParameter(parameter, "device=", value) || IsParameter(parameter, "var=", value)) {
      variables.push_back(ParameterText(value));
      devices.push_back(DeviceOfVariable(EventsVariable(variables.back())));
    } else if (IsParameter(parameter, "begin=", value)) {
      ParseDateTime(std::string(value).c_str(), begin, false);
    } else if (IsParameter(parameter, "end=", value)) {
      ParseDateTime(std::string(value).c_str(), end, false);
    } else if (IsParameter(parameter, "groupBy=", value)) {
      group_by = std::string(value).c_str();
    }
  }
  if (!MayAccessAll(call, QDSecurityManager::kDevice, devices)) return call.response.End();
  QDXmlCreatorTableEVE table;
  for (const QDWString& variable : variables) table.AddVariable(variable);
  table.Setup(begin, end, ReadPartsWanted(call.path, kEventParts), group_by);
  if (!table.CreateXmlCode(call.request, call.response)) return AnswerEmpty(call, 404);
  return call.response.End();
}
