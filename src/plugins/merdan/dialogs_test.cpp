#include "plugins/testing/dialogs.h"

#include "deviceconfig/dialog_table.h"
#include "plugins/common/map_editor.h"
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
  std::string xml;
  if (asks("devicesSelectionInfo")) {
    xml =
        "<devices><device><id>M 1</id><enabled>T</enabled></device></devices>"
        "<root><device>M 1</device></root>";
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
  ui::Walk({{"remote device", edit},
            {"remote devices", options, {QDDlgOptions::kDevice, MapEditor::kAdd}}});

  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](ui::Script& script) {
    for (int round = 0; round < 2; ++round) {
      script.On<MapEditor>([](ui::User& user) { user.Click(MapEditor::kAdd); })
          .On<CDlgAddVarMerdan>([](ui::User& user) {
            const auto& tree = user.Window().Item<CTreeCtrl>(CDlgAddVarMerdan::kTree);
            user.PickNode(CDlgAddVarMerdan::kTree, tree.GetChildItem(tree.GetRootItem()));
            user.Click(IDOK);
          })
          .On<CDlgVarSelection>([](ui::User& user) { user.Click(IDOK); });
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

}  // namespace
