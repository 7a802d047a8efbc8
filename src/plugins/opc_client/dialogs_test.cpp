#include "plugins/testing/dialogs.h"

#include "deviceconfig/dialog_table.h"
#include "driversupport/driver_variable.h"
#include "plugins/common/map_editor.h"
#include "plugins/common/variable_dialog.h"
#include "plugins/opc_client/browse_dialogs.h"
#include "plugins/opc_client/device_dialog.h"
#include "support/value.h"
#include "testing/simulated_opc_server.h"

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
            {"opc variable", options, {QDDlgOptions::kDevice, MapEditor::kAdd}},
            {"opc items", options, {QDDlgOptions::kDevice, MapEditor::kAdd, 6516}}});
}

}  // namespace
