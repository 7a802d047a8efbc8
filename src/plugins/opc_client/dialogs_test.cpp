#include "plugins/testing/dialogs.h"

#include "deviceconfig/dialog_table.h"
#include "deviceconfig/setup_testing.h"
#include "driversupport/driver_variable.h"
#include "platform/ui/application.h"
#include "plugins/common/map_editor.h"
#include "plugins/common/variable_dialog.h"
#include "plugins/opc_client/browse_dialogs.h"
#include "plugins/opc_client/device_dialog.h"
#include "support/value.h"
#include "testing/simulated_opc_server.h"
#include "testing/wait_for.h"

namespace {

// Opens the first item of each level, and selects the last of them.
void PickFirst(ui::User& user, int tree_id, int depth) {
  auto& tree = user.Window().Item<CTreeCtrl>(tree_id);
  HTREEITEM item = tree.GetRootItem();
  for (; depth > 0; --depth, item = tree.GetChildItem(item)) tree.Expand(item);
  user.PickNode(tree_id, item);
  user.Click(IDOK);
}

TEST(OpcPlugin, ShowsTheItemThatWasBrowsedToOnTheServerThatWasPicked) {
  const LocalOpcServer server;
  server->Set(L"Boiler.Temp", {OpcVariant::kDouble, 71.5});
  PluginPlant plant(L"OPCCLIENT");
  XmlNode* node = plant.configuration.DeviceNode(L"2");
  {
    using Dialog = QDDlgNewModifyOPCClient;
    ui::Script script;
    script.On<Dialog>([](ui::User& user) { user.Click(Dialog::kSearch); })
        .On<QDDlgSelectOPCServer>(
            [](ui::User& user) { PickFirst(user, QDDlgSelectOPCServer::kTree, 2); })
        .On<Dialog>([](ui::User& user) { user.Click(IDOK); });
    ASSERT_TRUE(EditParentDriver(nullptr, node, plant.configuration.Root()));
  }
  ASSERT_TRUE(plant.Device().LoadCfg(*node));
  plant.Start();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](ui::Script& script) {
    script.On<MapEditor>([](ui::User& user) { user.Click(MapEditor::kAdd); })
        .On<UserVariableDialog>([](ui::User& user) {
          user.Type(UserVariableDialog::kId, L"T");
          user.Type(UserVariableDialog::kName, L"Temperature");
          user.Click(6516);
        })
        .On<CDlgAddVarOPCClient>(
            [](ui::User& user) { PickFirst(user, CDlgAddVarOPCClient::kTree, 2); })
        .On<UserVariableDialog>([](ui::User& user) { user.Click(IDOK); })
        .On<MapEditor>([](ui::User& user) { user.Click(IDOK); });
  });
  EXPECT_TRUE(ui::WaitFor([] {
    QDDriverVariable variable(L"Meter.T");
    QDValue value;
    return variable.Lock() && variable.ReadValue(value) && value.Numeric() == 71.5;
  }));
  EXPECT_NE(ControlOf(ScreenOf(plant.Driver()), L"T"), nullptr);

  const auto edit = [&] { EditParentDriver(nullptr, node, plant.configuration.Root()); };
  const auto options = [&] { ShowOptions(plant.Driver()); };
  ui::Walk({{"opc device", edit},
            {"opc servers", edit, {QDDlgNewModifyOPCClient::kSearch}},
            {"opc variables", options, {QDDlgOptions::kDevice}},
            {"opc variable", options, {QDDlgOptions::kDevice, MapEditor::kAdd}},
            {"opc items", options, {QDDlgOptions::kDevice, MapEditor::kAdd, 6516}}});
}

TEST(OpcPlugin, FindsTheServersOfAComputerWhoseNameIsTyped) {
  using Servers = QDDlgSelectOPCServer;
  const LocalOpcServer local;
  const OpcServerListing listing(L"boiler", {L"Its server", L"opcda://boiler/1"}, local.server);
  const QDMeridaneSetup setup;
  Servers dialog(nullptr);
  const auto look_at = [](const wchar_t* name) {
    return [name](ui::User& user) {
      auto& tree = user.Window().Item<CTreeCtrl>(Servers::kTree);
      const HTREEITEM manual = tree.GetNextSiblingItem(tree.GetRootItem());
      const HTREEITEM computer = tree.GetChildItem(manual);
      tree.Expand(manual);
      user.PickNode(Servers::kTree, computer);
      tree.EditLabel(computer);
      user.EditLabel(name);
      tree.Expand(computer);
      const HTREEITEM specification = tree.GetChildItem(computer);
      tree.Expand(specification);
      if (const HTREEITEM server = tree.GetChildItem(specification)) {
        user.PickNode(Servers::kTree, server);
        user.Click(IDOK);
      }
    };
  };
  ui::Script script;
  script.On<Servers>(Clicks(IDOK))
      .OnMessage(34734)
      .On<Servers>(look_at(L"nobody"))
      .OnMessage(34735)
      .On<Servers>(look_at(L"boiler"));
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.SelectedUrl(), L"opcda://boiler/1");
}

TEST(OpcPlugin, SaysThatTheServerOfTheItemsIsGone) {
  ui::Script script;
  script.OnMessage(34740);
  EXPECT_EQ(CDlgAddVarOPCClient(L"opcda://gone/1", nullptr).DoModal(), IDCANCEL);
}

TEST(OpcPlugin, RefusesAVariableWithoutItsItemOrWithTooManyBits) {
  using Dialog = MeasuredVariableDialog;
  enum { kGroup = 6008, kItem = 6022, kBrowse = 6516, kBits = 6620 };
  PluginPlant plant(L"OPCCLIENT");
  plant.Start(kStatusNoCommunication);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](ui::Script& script) {
    script.On<MapEditor>(Clicks(MapEditor::kAdd))
        .On<Dialog>([](ui::User& user) {
          for (const int id : {int{kBrowse}, int{kBits}, int{Dialog::kSign}}) {
            EXPECT_FALSE(user.Window().GetDlgItem(id)->IsWindowEnabled()) << id;
          }
          user.Click(Dialog::kIncremental);
          Enters({{Dialog::kId, L"C"}, {Dialog::kName, L"Count"}, {kGroup, L"G"}})(user);
        })
        .OnMessage(34738)
        .On<Dialog>(Enters({{kItem, L"I"}, {kBits, L"65"}}))
        .OnMessage(34776)
        .On<Dialog>(Enters({{kBits, L"64"}}))
        .On<MapEditor>(Clicks(IDOK));
  });
  ASSERT_TRUE(plant.configuration.Dirty() && plant.configuration.Save());
  XmlDocument file;
  ASSERT_TRUE(file.Load(L"C:\\Cfg\\default.xcfg"));
  for (const auto& [element, text] : {std::pair(L"nbits", L"64"),
                                      {L"format", L"ORIGINAL"},
                                      {L"item", L"I"},
                                      {L"varCode", L"2"}}) {
    EXPECT_EQ(file.Node(L"CommSystem/Device/variables/variable")->Value(element), text);
  }
}

// Once it is told to, it answers nothing until it is let go.
struct HangingServer : SimulatedOpcServer {
  int State() override {
    if (hangs) {
      is_hanging = true;
      gave_up = !WaitFor([this] { return !hangs; });
    }
    return SimulatedOpcServer::State();
  }
  std::atomic<bool> hangs = false, is_hanging = false, gave_up = false;
};

TEST(OpcPlugin, KeepsTheWindowsAliveWhileItsDriverStops) {
  const LocalOpcServer client_side;
  const auto server = std::make_shared<HangingServer>();
  const OpcServerListing listing(L"slow", {L"Slow", L"opcda://slow/1"}, server);
  PluginPlant plant(L"OPCCLIENT",
                    "<Address>opcda://slow/1</Address><variables><variable><id>T</id>"
                    "<type>NUMERIC</type></variable></variables>");
  plant.Start();
  std::function<void()> let_go_behind_a_dialog;
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](ui::Script& script) {
    script.On<MapEditor>([&](ui::User& user) {
      user.Pick(MapEditor::kVariables, 0);
      user.Click(MapEditor::kDelete);
      server->hangs = true;
      EXPECT_TRUE(WaitFor([&] { return server->is_hanging.load(); }));
      let_go_behind_a_dialog = [&, editor = user.Window().Handle(), depth = ui::ModalDepth()] {
        ui::ModalDepth() > depth ? void(server->hangs = false)
                                 : void(ui::Post(editor, let_go_behind_a_dialog));
      };
      let_go_behind_a_dialog();
      user.Click(IDOK);
    });
  });
  EXPECT_FALSE(server->gave_up);
  EXPECT_EQ(plant.Driver().NVars(), 2);
}

}  // namespace
