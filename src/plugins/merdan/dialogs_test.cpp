#include "plugins/testing/dialogs.h"

#include "deviceconfig/dialog_table.h"
#include "deviceconfig/setup_testing.h"
#include "plugins/common/map_editor.h"
#include "plugins/common/variable_dialog.h"
#include "plugins/merdan/device_dialog.h"
#include "plugins/merdan/selection_screen.h"
#include "plugins/merdan/variable_browser.h"
#include "testing/scripted_host.h"

namespace {

constexpr int kVariables = 40;

// Its device "M 1" has variables that all have one title, and all come ticked.
bool Answer(const ScriptedHost::Request& request) {
  const auto asks = [&](const std::string& text) {
    return request.target.find(text) != std::string::npos;
  };
  if (asks("status.xml")) return request.Reply(200, "<systemStatus/>");
  std::string xml;
  if (asks("devicesSelectionInfo")) {
    xml =
        "<devices><device><id>M 1</id><enabled>T</enabled></device>"
        "<device><id>Grey</id><visible>T</visible></device><device><id>Hidden</id></device></"
        "devices>"
        "<root><device>M 1</device><device>Grey</device><device>Hidden</device>"
        "<device>Unknown</device></root>";
  }
  for (int i = 0; i < kVariables; ++i) {
    if (asks("varsSelection"))
      AppendFormat(xml, "<check><id>M 1.V%d</id><state>CHECKED</state></check>", i);
    if (!asks(Format(".V%d?", i))) continue;
    AppendFormat(xml,
                 "<var><id>M 1.V%d</id><title><text><textStr>Energy</textStr></text></title>"
                 "<hasScada>T</hasScada><unitsFactor>3</unitsFactor></var>",
                 i);
  }
  if (asks("varsSelection")) xml = "<vertical>" + xml + "</vertical>";
  return request.Reply(200, "<a>" + xml + "</a>");
}

TEST(RemotePlugin, KeepsThePasswordSecretAndAddsEveryChosenVariableOnce) {
  std::optional<ScriptedHost> host(&Answer);
  PluginPlant plant(L"Merdan");
  XmlNode* node = plant.configuration.DeviceNode(L"2");
  const auto edit = [&] { return EditParentDriver(nullptr, node, plant.configuration.Root()); };
  {
    ui::Script script;
    script.On<QDDlgNewModifyMerdan>([&](ui::User& user) {
      user.Type(5007, std::to_wstring(host->Port()).c_str());
      user.Type(QDDlgNewModifyMerdan::kUser, L"ana");
      user.Type(QDDlgNewModifyMerdan::kPassword, L"contrase\u00F1a");
      user.Click(IDOK);
    });
    ASSERT_TRUE(edit());
  }
  EXPECT_LT(node->Value(L"Password", L"contrase").Find(L"contrase"), 0);
  ASSERT_TRUE(plant.Device().LoadCfg(*node));
  plant.Start();
  const auto options = [&] { ShowOptions(plant.Driver()); };
  const auto first_device = [](ui::User& user) {
    const auto& tree = user.Window().Item<CTreeCtrl>(CDlgAddVarMerdan::kTree);
    user.PickNode(CDlgAddVarMerdan::kTree, tree.GetChildItem(tree.GetRootItem()));
    user.Click(IDOK);
  };
  ui::Walk({{"remote device", edit},
            {"remote devices", options, {QDDlgOptions::kDevice, MapEditor::kAdd}}});

  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](ui::Script& script) {
    for (int round = 0; round < 2; ++round) {
      script.On<MapEditor>([](ui::User& user) { user.Click(MapEditor::kAdd); })
          .On<CDlgAddVarMerdan>(first_device)
          .On<CDlgVarSelection>([](ui::User& user) {
            ui::Inspect(user.Window(), "remote selection");
            user.Click(IDOK);
          });
    }
    script
        .On<MapEditor>([&](ui::User& user) {
          host.reset();
          user.Click(MapEditor::kAdd);
        })
        .OnMessage(34774)
        .On<MapEditor>([](ui::User& user) { user.Click(IDOK); });
  });
  EXPECT_EQ(plant.Driver().NVars(), 2 + kVariables);
  EXPECT_EQ(node->Value(L"variables/variable?id=M_1_V1?/name"), L"M 1 Energy");
  EXPECT_EQ(node->Value(L"variables/variable?id=M_1_V39?/unitsFactor"), L"3");
}

// The elements of a device that has two variables of that host.
std::string Reached(const ScriptedHost& host) {
  return Format(
      "<Address>127.0.0.1</Address><Socket>%d</Socket><lastVarCode>3</lastVarCode><variables>"
      "<variable><id>Meter_1_AET1</id><idMerdan>Meter 1.AET1</idMerdan><wr>READ</wr>"
      "<name>Active energy of the first tariff</name><unitsFactor>3</unitsFactor>"
      "<hasScada>T</hasScada><hasReport>T</hasReport><varCode>2</varCode></variable>"
      "<variable><id>V</id><idMerdan>M.V</idMerdan><name>Voltage</name><varCode>3</varCode>"
      "</variable></variables>",
      host.Port());
}

TEST(RemotePlugin, RefusesWhatNoInstallationCanHaveAndTriesOnlyTheLogin) {
  using Dialog = QDDlgNewModifyMerdan;
  enum { kAddress = 5005, kPort = 5007 };
  const ScriptedHost host(&Answer);
  PluginPlant plant(L"Merdan", Reached(host));
  XmlNode* node = plant.configuration.DeviceNode(L"2");
  const std::string before = plant.Stored(L"CommSystem");
  ui::Script script(60000);
  script.On<Dialog>(Enters({{kAddress, L""}}))
      .OnMessage(34234)
      .On<Dialog>(Enters({{kAddress, L"127.0.0.1"}, {kPort, L""}}))
      .OnMessage(589);
  for (const wchar_t* port : {L"81", L"1024", L"65536"}) {
    script.On<Dialog>(Enters({{kPort, port}})).OnMessage(32398);
  }
  script.On<Dialog>(Enters({{kPort, L"80"}, {Dialog::kPassword, L"pw"}}))
      .OnMessage(905)
      .On<Dialog>(Clicks(IDCANCEL));
  EXPECT_FALSE(EditParentDriver(nullptr, node, plant.configuration.Root()));
  EXPECT_EQ(plant.Stored(L"CommSystem"), before);

  script.On<Dialog>([](ui::User& user) {
    user.Type(Dialog::kUser, L"ana");
    user.Click(Dialog::kAnonymous);
    EXPECT_FALSE(user.Window().GetDlgItem(Dialog::kPassword)->IsWindowEnabled());
    user.Click(IDOK);
  });
  EXPECT_TRUE(EditParentDriver(nullptr, node, plant.configuration.Root()));
  EXPECT_EQ(node->Value(L"User"), L"ana");
  EXPECT_EQ(node->Value(L"Anonymous"), L"T");
  // With the device's variables it could download another host's records into its history.
  for (const std::string& request : host.Requests())
    EXPECT_EQ(request, "/services/system/status.xml");
}

TEST(RemotePlugin, ChangesOnlyTheNamesOfAVariableAndCutsNone) {
  using Dialog = UserVariableDialog;
  const ScriptedHost host(&Answer);
  PluginPlant plant(L"Merdan", Reached(host));
  plant.Start();
  const auto modify = [](ui::User& user) { user.DoubleClick(MapEditor::kVariables, 0); };
  const auto options = [&] { ShowOptions(plant.Driver()); };
  ui::Walk({{"remote variables", options, {QDDlgOptions::kDevice}},
            {"remote variable", options, {QDDlgOptions::kDevice, modify}}});

  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](ui::Script& script) {
    script.On<MapEditor>(modify)
        .On<Dialog>(Enters({{Dialog::kName, L"Voltage"}}))
        .OnMessage(34220)
        .On<Dialog>(Enters({{Dialog::kName, L"<text"}}))
        .OnMessage(34218)
        .On<Dialog>(Enters({{Dialog::kName, L"P < 1.5 kW"}}))
        .On<MapEditor>(Clicks(IDCANCEL));
  });
  EXPECT_FALSE(plant.configuration.Dirty());

  // By way of a map, which has to keep all of it.
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](ui::Script& script) {
    script.On<MapEditor>(modify)
        .On<Dialog>([](ui::User& user) {
          EXPECT_TRUE(user.Window().GetDlgItem(Dialog::kForReports)->IsWindowEnabled());
          EXPECT_FALSE(user.Window().GetDlgItem(Dialog::kForForcing)->IsWindowEnabled());
          user.Type(Dialog::kDescription, L"By day");
          user.Click(IDOK);
        })
        .On<MapEditor>(Clicks(MapEditor::kSaveMap))
        .On<MapFileDialog>(Enters({{MapFileDialog::kName, L"Mine"}}))
        .On<MapEditor>(Clicks(MapEditor::kLoadMap))
        .OnMessage(34312, IDYES)
        .On<MapFileDialog>(
            [](ui::User& user) { user.Pick(MapFileDialog::kMaps, 0), user.Click(IDOK); })
        .On<MapEditor>(Clicks(IDOK));
  });
  EXPECT_NE(plant.root.Read(L"C:\\Cfg\\MERDAN\\Mine.xgmb").find("By day"), std::string::npos);
  plant.Restart();
  const XmlNode& stored = *plant.configuration.DeviceNode(L"2")->Node(L"variables/variable");
  for (const auto& [element, text] : {std::pair(L"id", L"Meter_1_AET1"),
                                      {L"name", L"Active energy of the first tariff"},
                                      {L"description", L"By day"},
                                      {L"idMerdan", L"Meter 1.AET1"},
                                      {L"unitsFactor", L"3"},
                                      {L"hasReport", L"T"},
                                      {L"varCode", L"2"}}) {
    EXPECT_EQ(stored.Value(element), text);
  }
}

TEST(RemotePlugin, OffersOnlyDevicesThatMayBeChosenAndOpensOnlyWhileItIsReached) {
  using Browser = CDlgAddVarMerdan;
  std::optional<ScriptedHost> host(&Answer);
  PluginPlant plant(L"Merdan", Reached(*host));
  plant.Start();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](ui::Script& script) {
    script.On<MapEditor>(Clicks(MapEditor::kAdd))
        .On<Browser>([](ui::User& user) {
          const auto& tree = user.Window().Item<CTreeCtrl>(Browser::kTree);
          const HTREEITEM grey = tree.GetNextSiblingItem(tree.GetChildItem(tree.GetRootItem()));
          EXPECT_EQ(tree.GetItemText(grey), L"Grey");
          EXPECT_FALSE(tree.GetNextSiblingItem(grey));
          user.PickNode(Browser::kTree, grey);
          user.Click(IDOK);
        })
        .OnMessage(34771)
        .On<Browser>(Clicks(IDCANCEL))
        .On<MapEditor>(Clicks(IDOK));
  });
  EXPECT_FALSE(plant.configuration.Dirty());

  host.reset();
  const auto is_lost = [&] { return !QDOutsideDevice::IsReached(plant.Driver()); };
  ASSERT_TRUE(ui::WaitFor(is_lost, 60000));
  PressOption(plant.Driver(), QDDlgOptions::kDevice,
              [](ui::Script& script) { script.OnMessage(330); });
}

}  // namespace
