#include <span>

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
