#include "plugins/testing/documents.h"

#include "driversupport/locked_driver.h"
#include "support/driver_types.h"
#include "usrsupport/documents/plugin_documents.h"

namespace {

void ExpectVariablesExist(const XmlNode& node, QDDriver& driver, const QDString& support_values) {
  const QDWString text = node.Value(), device = QDWString(driver.Name()) += L".";
  if (const int at = text.Find(device.Text()); at >= 0) {
    const QDWString code = text.Mid(at + device.GetLength());
    const std::string narrow = WideToUtf8(code.View());
    unsigned index = 0;
    EXPECT_TRUE(driver.LockVariable(code, index) ||
                support_values.Find(("." + narrow + "<").c_str()) >= 0)
        << narrow;
  }
  for (const XmlNode* child : node.Childs()) ExpectVariablesExist(*child, driver, support_values);
}

TEST(EveryPlugin, NamesOnlyVariablesThatItsDriverHas) {
  PluginPlant plant(driver_type::kTamrik);
  plant.WriteTariff();
  int types = 0;
  ForEachTypeWithDocuments([&](QDDriver& driver) {
    ++types;
    const std::vector<XmlDocument> documents = AllDocuments(driver);
    EXPECT_FALSE(documents.empty());
    QDString support_values;
    QDDriverServices::ProcessHttpDeviceSupportVarsValues(&driver, support_values);
    for (const XmlDocument& document : documents) {
      EXPECT_EQ(document.Value(L"device"), driver.Name());
      ExpectVariablesExist(*document.Root(), driver, support_values);
    }
  });
  EXPECT_GT(types, 0);
}

TEST(EveryPlugin, GivesTheSameForAllTypesOfAModel) {
  PluginPlant plant(driver_type::kTamrik);
  const auto outlines = [](QDDriver& driver) {
    std::vector<std::string> all;
    for (const XmlDocument& one : AllDocuments(driver)) all.push_back(Outline(*one.Root()));
    return all;
  };
  ForEachTypeWithDocuments([&](QDDriver& driver) {
    if (driver.Class() == driver.ModelClass()) return;
    WithDriverOf(driver.ModelClass(),
                 [&](QDDriver& device) { EXPECT_EQ(outlines(driver), outlines(device)); });
  });
}

// Of a device that is silent nothing is known.
TEST(EveryPlugin, NamesNoStateWithoutAValue) {
  PluginPlant plant(driver_type::kTamrik);
  ForEachTypeWithDocuments([](QDDriver& driver) {
    const XmlDocument screen = ScreenOf(driver);
    if (!screen.IsOK()) return;
    for (const XmlNode* control : All(*screen.Root(), L"valueCondition")) {
      if (All(*control, L"variable").empty()) continue;  // a notice
      for (const XmlNode* condition : All(*control, L"condition")) {
        if (condition->Node(L"variable")) continue;
        for (const XmlNode* text : All(*condition, L"textId")) {
          EXPECT_STREQ(text->Value(), L"IDS_33989") << "other than \"Unknown\"";
        }
      }
    }
  });
}

TEST(Documents, AreAskedForByManyThreadsWhileTheConfigurationChanges) {
  PluginPlant plant(driver_type::kTamrik);
  plant.unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, 326'000'000);
  plant.unit.Set(SimulatedModbusUnit::kCoils, 10048, 1);
  plant.Start();
  ScreenOf(plant.Driver());

  std::atomic<int> answered = 0;
  std::vector<std::jthread> viewers;
  for (int i = 0; i < 16; ++i) {
    viewers.emplace_back([&answered, i](const std::stop_token& stop) {
      while (!stop.stop_requested()) {
        const LockedDriver driver(L"Meter");
        if (driver) i % 2 ? ScreenOf(*driver, L"") : SelectionOf(*driver, kValueKinds);
        ++answered;
        std::this_thread::yield();
      }
    });
  }
  for (int round = 1; round <= 3; ++round) {
    XmlNode& root = *plant.configuration.Root();
    root.SetValue(L"ViewSetups/ViewSetup?DriverId=2?/Check?Var=A?/Nominal", 100 * round);
    root.SetValue(L"UnitSetups/UnitSetup?DriverId=2?/Unit?Name=V?/Decimals", round);
    plant.configuration.SetDirty(true);
    plant.Driver().UpdateUserUnits(*root.Node(L"UnitSetups/UnitSetup"));
    plant.Device().SetPeriod({0, 0, round, 0, 0, 0});
    plant.Device().SetSTDPath(round % 2 ? L"C:\\A\\" : L"C:\\B\\");
    plant.Restart();
    for (const int before = answered; answered < before + 16;) std::this_thread::yield();
  }
  viewers.clear();
  EXPECT_EQ(Zones(ControlOf(ScreenOf(plant.Driver()), L"AI1")), "303- 227.25-303");
}

}  // namespace
