#include "tablesupport/device_status_table.h"

#include "core/main_cfg.h"
#include "documentsupport/document.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "tablesupport/cells.h"
#include "tablesupport/status_images.h"
#include "tools/texts/text_id.h"

namespace {

constexpr struct {
  const char* id;
  int text;
} kColumns[] = {{"NAME", 355_text},
                {"TYPE", 356_text},
                {"STNUM", 283_text},
                {"CONNECTION", 357_text},
                {"DESCRIPTION", 284_text}};

void AppendTextColumn(std::string& out, const char* id, const wchar_t* text) {
  out.append("<column><id>").append(id).append("</id><text>");
  AppendElement(out, "textStr", text);
  out += "</text></column>";
}

// `line` is the name of the one that the device hangs on, or empty.
void AppendSettings(std::string& out, const XmlNode& node, const wchar_t* line) {
  AppendTextColumn(out, "TYPE", QDMeridaneSetup::Get().DriverName(node.Value(L"Driver")));
  AppendFormat(out,
               "<column><id>STNUM</id><text><textValue><value>%d</value></textValue></text>"
               "</column>",
               ReadInt(node.Value(L"StNum")));
  if (*line) AppendTextColumn(out, "CONNECTION", line);
  const QDWString description = node.Value(L"Description");
  if (!description.IsEmpty()) AppendTextColumn(out, "DESCRIPTION", description);
}

}  // namespace

bool QDXmlCreatorTableDeviceStatus::AddDevice(const QDWString& name) {
  QDDriver* driver = QDDriver::LockDriver(name);
  if (!driver) return false;
  // Rows know their devices by name only.
  if (devices_.empty() || !IsWanted(driver->Name())) devices_.emplace_back(driver->Name());
  QDDriver::UnlockDriver(driver);
  return true;
}

bool QDXmlCreatorTableDeviceStatus::Setup(uint32_t parts) {
  parts_ = parts;
  return true;
}

bool QDXmlCreatorTableDeviceStatus::CreateXmlCode(const QDHttpRequest& request,
                                                  QDHttpResponse& response) {
  std::string out(kXmlDeclaration);
  out += "<table><type>TSTATUS</type>";
  AppendPartsWanted(out, parts_);
  if (parts_ & kPartInfo) AppendHeaders(out);
  AppendRows(out);
  out += "</table>";
  // No driver is held any more: the viewer may stop reading.
  SendDocument(request, response, out);
  return true;
}

void QDXmlCreatorTableDeviceStatus::AppendHeaders(std::string& out) const {
  out += "<title><text>";
  AppendTextId(out, 192_text);
  out +=
      "</text><font><name>Arial</name><size>140</size><style>BOLD</style><color>FFFFFF</color>"
      "</font><background><type>SOLID</type><color>000000</color></background></title>";
  BeginTableInfo(out);
  for (const auto& column : kColumns) AppendHeader(out, column.id, 20, column.text);
  out += "</tableInfo>";
  AppendStatusImages(out);
}

void QDXmlCreatorTableDeviceStatus::AppendRows(std::string& out) const {
  const QDDeviceNodes nodes(QDMainCfg::Get().Snapshot());
  for (const QDHeldDrivers& branch : QDCommSystem::Get().Branches()) {
    for (QDDriver* driver : branch) {
      const wchar_t* name = driver->Name();
      if (!IsWanted(name)) continue;
      out += "<row>";
      AppendElement(out, "id", name);
      out += "<size>-5</size><column><id>NAME</id><text>";
      AppendElement(out, "textStr", name);
      out.append("</text><image><imageId>").append(StatusImageId(driver->Status()));
      out += "</imageId></image></column>";
      const wchar_t* line = driver == branch[0] ? L"" : branch[0]->Name();
      if (const XmlNode* node = nodes.Find(name)) AppendSettings(out, *node, line);
      out += "</row>";
    }
  }
}

bool QDXmlCreatorTableDeviceStatus::IsWanted(const wchar_t* name) const {
  return devices_.empty() || std::find(devices_.begin(), devices_.end(), name) != devices_.end();
}
