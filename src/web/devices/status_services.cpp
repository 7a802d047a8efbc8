#include "tablesupport/device_status_table.h"
#include "tablesupport/device_status_tree.h"
#include "web/parts_wanted.h"
#include "web/services.h"

bool ServeStatusTable(WebCall& call) {
  QDXmlCreatorTableDeviceStatus table;
  for (const QDWString& device : call.Texts("device")) table.AddDevice(device);
  table.Setup(ReadPartsWanted(call, "TABLEINFO", kWithoutToolbar));
  table.CreateXmlCode(call.request, call.response);
  return call.response.End();
}

bool ServeStatusTree(WebCall& call) {
  QDXmlCreatorDeviceStatusTree tree;
  uint32_t type = QDXmlCreatorDeviceStatusTree::kByConnection;
  for (const std::string_view word : call.Values("type")) {
    if (word == "BYCONNECTION") type = QDXmlCreatorDeviceStatusTree::kByConnection;
    if (word == "BYDRIVER") type = QDXmlCreatorDeviceStatusTree::kByDriver;
  }
  tree.Setup(ReadPartsWanted(call, "TREEINFO", kWithoutToolbar), type);
  tree.CreateXmlCode(call.request, call.response);
  return call.response.End();
}
