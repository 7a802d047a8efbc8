#include "tablesupport/device_status_table.h"
#include "tablesupport/device_status_tree.h"
#include "web/parts_wanted.h"
#include "web/services.h"

bool ServeStatusTable(WebCall& call) {
  if (!MayAccessSystem(call)) return call.response.End();
  QDXmlCreatorTableDeviceStatus table;
  for (const std::string_view parameter : WebParameters(call.path)) {
    std::string_view value;
    if (IsParameter(parameter, "device=", value)) table.AddDevice(ParameterText(value));
  }
  table.Setup(ReadPartsWanted(call.path, "TABLEINFO", kWithoutToolbar));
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
  tree.Setup(ReadPartsWanted(call.path, "TREEINFO", kWithoutToolbar), type);
  tree.CreateXmlCode(call.request, call.response);
  return call.response.End();
}
