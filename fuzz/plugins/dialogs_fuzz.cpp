#include "plugins/testing/dialogs.h"

#include "fuzz/fuzz.h"
#include "plugins/plugins.h"
#include "support/driver_types.h"
#include "usrsupport/plugin.h"

// Whatever the configuration says of a device, of its units and its limits: the dialogs that change
// these show it. The first byte tells the type.
TEST(Fuzz, UnitsAndLimits) {
  using namespace driver_type;
  constexpr const wchar_t* kTypes[] = {kArvel,  kEskel, kTamrik, kNovrel, kUlvane, kJandoral,
                                       kOstrak, kCO,    kHadrel, kWendra, kFalko,  kGenericModbus};
  InitializePlugins();
  PluginPlant plant(kTamrik);
  const std::string sample =
      "<main><CommSystem><Device><Driver>COM_GMBTCP</Driver><Id>1</Id><ChildDevices><ChildDevice>"
      "<Id>2</Id><Name>M</Name><Inputs><Input><Num>1</Num><Unit>m</Unit><Zero>0</Zero></Input>"
      "</Inputs><variables><variable><id>V</id><name>V</name><type>NUMERIC</type><precision>2"
      "</precision><unitsFactor>3</unitsFactor></variable></variables></ChildDevice></ChildDevices>"
      "</Device></CommSystem><UnitSetups><UnitSetup><DriverId>2</DriverId><Unit><Name>VI1</Name>"
      "<Decimals>2</Decimals><Factor>3</Factor></Unit><Unit><Name>AE</Name><Decimals>9</Decimals>"
      "</Unit></UnitSetup></UnitSetups><ViewSetups><ViewSetup><DriverId>2</DriverId></ViewSetup>"
      "</ViewSetups></main>";
  std::vector<std::string> samples;
  for (int type = 0; type < std::ssize(kTypes); ++type) {
    samples.push_back(static_cast<char>(type) + sample);
  }
  ThrowAt(
      [&](std::string_view bytes) {
        if (bytes.empty()) return;
        if (!plant.configuration.Parse(std::string(bytes.substr(1)).c_str())) return;
        plant.configuration.Publish();
        XmlNode* const node = plant.configuration.DeviceNode(L"2");
        const uint8_t type = static_cast<uint8_t>(bytes[0]) % std::size(kTypes);
        WithDriverOf(kTypes[type], [&](QDDriver& driver) {
          const OptionsCall call{nullptr, dynamic_cast<QDDriverDevice&>(driver), node};
          if (node) driver.LoadCfg(*node);
          for (const OptionsButton& button : PluginEntry::Find(driver.GetRuntimeClass())->buttons) {
            OptionsButton::Look look = button.look;
            if (button.adapt) button.adapt(call.device, look);
            const bool is_meant =
                button.place == OptionsButton::kUnits || button.place == OptionsButton::kLimits;
            if (!is_meant || !look.shown || !look.enabled) continue;
            ui::Script script;
            script.OnWindow([](CWnd&) { return true; }, [](ui::User& user) { user.Close(); });
            EXPECT_FALSE(button.open(call));
          }
        });
      },
      samples);
}
