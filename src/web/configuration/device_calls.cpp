#include "core/main_cfg.h"
#include "driversupport/driver.h"
#include "support/driver_catalogue.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "tools/xml/xml_nodes.h"
#include "web/configuration/calls.h"

namespace {

void WriteFamilies(QDProcessHttpGetRequest& request) {
  const std::pair<const char*, std::vector<QDWString>> families[] = {
      {"MEASURE", {L"IDS_00796"}},
      {"PROTECTION", {L"IDS_33895"}},
      {"INOUT", {L"IDS_33882", L"/", L"IDS_33883"}},
      {"QUALITY", {L"IDS_33045"}},
      {"OTHERS", {L"IDS_33896"}},
      {"CONVERTER", {L"IDS_33965"}},
      {"PARKING", {L"IDS_33970"}},
  };
  request.WriteTag("families");
  for (const auto& [type, texts] : families) {
    request.WriteTag("family");
    request.WriteText("type", type);
    request.WriteTexts("text", texts);
    request.WriteTag("/family");
  }
  request.WriteTag("/families");
}

void WriteSupportedDevices(QDProcessHttpGetRequest& request) {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  const int end_of_devices = QDMeridaneSetup::DriverIndex(driver_type::kQuarnel);
  request.WriteTag("supportedDevices");
  for (int row = 0; row < end_of_devices; ++row) {
    if (!setup.IsDriverEnabled(row)) continue;
    request.WriteTag("driver");
    request.WriteText("type", setup.DriverType(row));
    request.WriteTexts("text", {setup.DriverName(row)});
    request.WriteText("family", setup.getDriverFamily(row));
    request.WriteBitmap("imageLittle", setup.getLittleImage(row));
    request.WriteBitmap("imageMedium", setup.getMediumImage(row));
    request.WriteBitmap("imageLarge", setup.getLargeImage(row));
    request.WriteTag("/driver");
  }
  request.WriteTag("/supportedDevices");
}

void WriteAllowedChildren(QDProcessHttpGetRequest& request, const wchar_t* parent) {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  const int count = setup.getAllowedSize(parent);
  if (count <= 0) return;
  request.WriteTag("allowedDevices");
  for (int n = 0; n < count; ++n) {
    const int child = setup.getAllowedType(parent, n);
    if (!setup.IsDriverEnabled(child)) continue;
    request.WriteTag("driver");
    request.WriteText("type", setup.DriverType(child));
    request.WriteInt("max", setup.getAllowedMax(parent, n));
    request.WriteTag("/driver");
  }
  request.WriteTag("/allowedDevices");
}

// What can stand directly below the communication system, each with what can stand below it.
void WriteAllowedDevices(QDProcessHttpGetRequest& request) {
  request.WriteTag("allowedDevices");
  for (const CDriverInfo& parent : DriverCatalogue(false)) {
    std::vector<QDWString> connections;
    if (!QDDriver::HasConnection(parent.type, connections) ||
        !QDMeridaneSetup::Get().IsDriverEnabled(parent.type)) {
      continue;
    }
    request.WriteTag("driver");
    request.WriteText("type", parent.type);
    WriteAllowedChildren(request, parent.type);
    request.WriteTag("/driver");
  }
  request.WriteTag("/allowedDevices");
}

}  // namespace

bool GetCommSystem(QDProcessHttpGetRequest& request) {
  const std::vector<QDWString> infos = request.Parameters("info");
  const auto names = [&](const wchar_t* section) {
    return std::ranges::count(infos, QDWString(section)) > 0;
  };
  // "DEVICES" is a section too, which has nothing.
  const bool all = !(names(L"ID") || names(L"SUPPORTED") || names(L"ALLOWED") || names(L"DEVICES"));
  request.WriteTag("commSystem");
  if (all || names(L"ID")) request.WriteIds(QDMeridaneGuids::get().getCommSystemGuid());
  if (all || names(L"SUPPORTED")) {
    WriteFamilies(request);
    WriteSupportedDevices(request);
  }
  if (all || names(L"ALLOWED")) WriteAllowedDevices(request);
  request.WriteTag("/commSystem");
  return request.EndAnswer();
}

bool GetSystemConfiguration(QDProcessHttpGetRequest& request) {
  constexpr std::pair<const char*, const wchar_t*> kLists[] = {{"deviceGroups", L"DeviceGroups"},
                                                               {"viewSetups", L"ViewSetups"},
                                                               {"unitSetups", L"UnitSetups"}};
  const std::shared_ptr<const XmlDocument> configuration = QDMainCfg::Get().Snapshot();
  request.WriteTag("systemConfiguration");
  request.WriteNode(configuration->Node(L"Information"));
  request.WriteTag("childDevices");
  for (const XmlNode* child : ChildrenOf(configuration->Node(L"CommSystem"))) {
    if (child->Tag() == L"Device") request.WriteNode(child);
  }
  request.WriteTag("/childDevices");
  for (const auto& [tag, path] : kLists) {
    request.WriteTag(tag);
    request.WriteChildren(configuration->Node(path));
    request.WriteTag(std::string("/") + tag);
  }
  request.WriteTag("/systemConfiguration");
  return request.EndAnswer();
}
