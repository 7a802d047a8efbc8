#include "core/ui/select_driver.h"
#include "fuzz/fuzz.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/testing/script.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/layout.h"

// What the web server lists of the devices, for the user to choose one: a choice names a device
// that is listed.
TEST(Fuzz, DevicesToChoose) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  QDLayout::SetupMetrics();
  ThrowAt(
      [](std::string_view bytes) {
        XmlDocument info;
        if (!info.Parse(std::string(bytes).c_str())) return;
        QDSelectDriver dialog(nullptr, &info, -1, false, nullptr);
        ASSERT_TRUE(dialog.Create(nullptr));
        ui::User user(dialog);
        const auto& groups = dialog.Item<CTreeCtrl>(QDSelectDriver::kGroups);
        const auto& devices = dialog.Item<CListCtrl>(QDSelectDriver::kDevices);
        if (HTREEITEM group = groups.GetChildItem(groups.GetRootItem())) {
          user.PickNode(QDSelectDriver::kGroups, group);
        }
        if (devices.GetItemCount() == 0) return;
        user.Pick(QDSelectDriver::kDevices, 0);
        dialog.OnOK();
        EXPECT_TRUE(std::ranges::any_of(
            ChildrenAt(info.Root(), L"devices"),
            [&](const XmlNode* device) { return dialog.Filter().EndsWith(device->Value(L"id")); }));
      },
      {"<d><image><imageId>i</imageId><image64>Qk06AAAAAAAAADYAAAAoAAAAAQAAAAEAAAABABgAAAAAAAQAAAAA"
       "AAAAAAAAAAAAAAAAAAAA/wD/AA==</image64></image><devices><device><id>M</id><enabled>T</"
       "enabled>"
       "<visible>T</visible><discriminable>T</discriminable><defaultDiscriminator>Day"
       "</defaultDiscriminator><image><imageId>i</imageId></image></device></devices>"
       "<discriminators><discriminator><id>Day</id></discriminator></discriminators><root>"
       "<device>M</device><group><name>G</name><device>M</device></group></root></d>"});
}
