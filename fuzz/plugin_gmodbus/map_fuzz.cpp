#include <set>

#include "fuzz/fuzz.h"
#include "platform/ui/dialog.h"
#include "platform/ui/testing/steps.h"
#include "plugins/gmodbus/device_cfg.h"
#include "plugins/gmodbus/simulated.h"
#include "tools/xml/xml_nodes.h"

// Whatever a map of registers holds: the device runs its variables, each with a history of its own.
TEST(Fuzz, RegisterMap) {
  using Editor = QDDeviceCfgGMODBUS;
  GenericModbusPlant plant("");
  XmlNode& node = *plant.configuration.DeviceNode(L"2");
  constexpr wchar_t kFile[] = L"C:\\Cfg\\GMODBUS\\Boiler.xgmb";
  ThrowAt(
      [&](std::string_view bytes) {
        plant.root.Write(kFile, bytes);
        node.EraseTag(L"variables");
        plant.Device().LoadCfg(node);
        ui::Script script;
        script.On<Editor>(Clicks(Editor::kLoadMap)).On<MapFileDialog>([](ui::User& user) {
          user.Pick(MapFileDialog::kMaps, 0);
          user.Click(IDOK);
        });
        if (!XmlDocument().Load(kFile)) {
          script.OnMessage(34316).On<MapFileDialog>(Clicks(IDCANCEL));
        }
        script.On<Editor>(Clicks(IDOK));
        Editor({nullptr, plant.Device(), &node}).DoModal();
        std::set<int> codes;
        for (const XmlNode* variable : ChildrenAt(&node, L"variables")) {
          EXPECT_TRUE(codes.insert(ReadInt(variable->Value(L"varCode"))).second);
        }
      },
      {"<main><maxRegisters>8</maxRegisters><littleEndianData>T</littleEndianData><lastVarCode>9"
       "</lastVarCode><variables>" +
       Register("A", 1, "<iee754>T</iee754>") + Register("B", 2, "<precision>2</precision>") +
       Coil("C", 3) + "</variables></main>"});
}
