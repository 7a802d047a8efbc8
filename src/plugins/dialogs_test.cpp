#include "plugins/testing/dialogs.h"

#include "driversupport/device.h"
#include "support/driver_types.h"
#include "tools/texts/string_table.h"
#include "usrsupport/documents/plugin_documents.h"

namespace {

TEST(EveryPlugin, ShowsOnlyTextsAndPicturesThatExist) {
  PluginPlant plant(driver_type::kTamrik);
  plant.WriteTariff();
  ForEachTypeWithDocuments([](QDDriver& driver) {
    for (const XmlDocument& document : AllDocuments(driver)) {
      for (const XmlNode* text : All(*document.Root(), L"textId")) {
        const int id = ReadInt(text->Value().Mid(4));
        EXPECT_FALSE(QDLoadString(id).IsEmpty()) << id;
      }
    }
  });
  std::string log;
  ReadFileBytes(L"C:\\log.txt", log);
  EXPECT_EQ(log.find("picture"), log.npos) << log;
}

// One test a type, so that they run side by side.
class EveryType : public testing::TestWithParam<int> {};

// The dialogs that need no instrument. Types of one model share them: for others
// than the model's own they only have to be there.
TEST_P(EveryType, Walk) {
  const wchar_t* const type = DriverCatalogue(false)[GetParam()].type;
  PluginPlant plant(driver_type::kTamrik);
  WithDriverOf(type, [&](QDDriver& driver) {
    const Plugin* plugin = PluginEntry::Find(driver.GetRuntimeClass());
    ASSERT_NE(plugin, nullptr) << "no folder of src/plugins has an entry for its class";
    auto* device = dynamic_cast<QDDriverDevice*>(&driver);
    if (!device || device->Class() != device->ModelClass()) return;
    for (const OptionsButton& button : plugin->buttons) {
      const bool units = button.place == OptionsButton::kUnits;
      if (!units && button.place != OptionsButton::kLimits) continue;
      const OptionsCall call{nullptr, *device, plant.configuration.DeviceNode(L"2")};
      OptionsButton::Look look = button.look;
      if (button.adapt) button.adapt(call.device, look);
      if (!look.shown || !look.enabled) continue;
      ui::Walk({{WideToUtf8(type) + (units ? " units" : " limits"), [&] { button.open(call); }}});
    }
  });
}

INSTANTIATE_TEST_SUITE_P(Catalogue, EveryType, testing::Range(0, kDriverTypes),
                         [](const testing::TestParamInfo<int>& row) {
                           std::string name = WideToUtf8(DriverCatalogue(false)[row.param].type);
                           std::erase_if(name, [](char c) { return !std::isalnum(c); });
                           return name + "_" + std::to_string(row.param);
                         });

}  // namespace
