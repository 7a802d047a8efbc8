#include "core/main_cfg.h"
#include "support/meridane_setup.h"
#include "tools/xml/xml_nodes.h"
#include "web/configuration/calls.h"

namespace {

// The rows of the catalogue up to this one are devices; the program's own follow.
constexpr int kLastListedRow = 60;

// What can stand directly below the communication system.
constexpr const wchar_t* kParents[] = {
    L"MorvathRS",   L"MorvathTCP",  L"COM_GMBTCP",  L"COM_GTCP", L"COM_GUDP",
    L"COM_MBTCP",   L"COM_PARKING", L"COM_RS",      L"COM_TCP",  L"COM_TCP_Jandor",
    L"COM_UDP",     L"FalkoTCP",    L"EskelTCP",    L"ArvelTCP", L"IPCAM",
    L"Xarel",       L"Zephan",      L"OPCCLIENT",   L"Merdan",   L"JandoralRS",
    L"JandoralTCP", L"JandorinRS",  L"JandorinTCP", L"Kestrom",  L"Elmara"};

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
  request.WriteTag("supportedDevices");
  for (int row = 0; row <= kLastListedRow; ++row) {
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

void WriteAllowedDevices(QDProcessHttpGetRequest& request) {
  request.WriteTag("allowedDevices");
  for (const wchar_t* parent : kParents) {
    if (!QDMeridaneSetup::Get().IsDriverEnabled(parent)) continue;
    request.WriteTag("driver");
    request.WriteText("type", parent);
    WriteAllowedChildren(request, parent);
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
