#include "core/driver_services.h"
#include "core/ui/select_driver.h"
#include "driversupport/locked_driver.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/testing/walk.h"
#include "scada/action_elements.h"
#include "scada/parking_elements.h"
#include "scada/screen_kind.h"
#include "scada/ui/element_pages.h"
#include "scada/ui/scada_editor.h"
#include "user/internal_requests.h"
#include "web/plant_testing.h"

namespace {

// Pages that ask the plant for its devices.
class FieldPages : public testing::Test {
 protected:
  FieldPages() {
    QDLayout::SetupMetrics();
    plant_.setup.SetVersion(0);
    plant_.setup.SetHttpServerPort(plant_.server.server.Port());
    window_.Create(nullptr);
  }
  ~FieldPages() override { CancelClientManager(nullptr); }

  // Presses a button of the element's page, and chooses the first device of the first group.
  void ChooseDevice(const PageDescription& description, QDCardControl& element, int button) {
    FieldPage page(context_, description);
    page.Create(&window_);
    page.SetControl([&element] { return &element; });
    page.ShowWindow();
    ui::Script script;
    script.On<QDSelectDriver>([](ui::User& user, QDSelectDriver& dialog) {
      auto& groups = dialog.Item<CTreeCtrl>(QDSelectDriver::kGroups);
      user.PickNode(QDSelectDriver::kGroups, groups.GetChildItem(groups.GetRootItem()));
      user.Pick(QDSelectDriver::kDevices, 0);
      user.Click(IDOK);
    });
    ui::User(page).Click(button);
  }

  WebPlant plant_{"D1"};
  const TemplateDocument document_{ScreenKind()};
  const XmlDocument fields_;
  const PageContext context_{ScreenEditorKind(), document_, fields_, {}, {}};
  CDialog window_{ui::Template({200, 620}, ui::kFixedFrame)};
};

TEST_F(FieldPages, TakeTheDeviceThatIsChosen) {
  QDCardShowDevice element;
  ChooseDevice(kShowDevicePage, element, FieldPage::ControlOf(0) + 1);
  EXPECT_STREQ(element.device, L"D1");
}

TEST_F(FieldPages, OfferAnElementOfTheCarParkOnlyItsTypeOfDevice) {
  XmlDocument bus;  // its sensor joins the group of D1
  ASSERT_TRUE(
      bus.Parse("<C><L><Driver>COM_RS</Driver><Name>Bus</Name><ChildDevices><D><Driver>Cadwel"
                "</Driver><Id>99</Id><Name>Place</Name></D></ChildDevices></L></C>"));
  plant_.system.LoadCfg(*bus.Root());
  LockedDriver(L"Place")->Start();
  QDCardParkingSensor element;
  ChooseDevice(kParkingSensorPage, element, FieldPage::ControlOf(0) + 1);
  EXPECT_STREQ(element.device, L"Place");
}

TEST_F(FieldPages, AddNoOutputTwiceAndKeepTheValuesOfTheOthers) {
  const auto choose = [](CWnd*, QDDriver*, QDDriverServices::Selection& names, int flags, int) {
    EXPECT_EQ(flags, kFlagForcible);
    names = {L"D1.Out", L"D1.New"};
    return true;
  };
  const QDDriverServices::TestEntries dialogs;
  QDDriverServices::Add(LockedDriver(L"D1")->GetRuntimeClass(), nullptr, nullptr, choose);
  QDCardForceValues element;
  element.variables = {{L"D1.Out", L"1"}};
  ChooseDevice(kForceValuesPage, element, FieldPage::kAdd);
  ASSERT_EQ(element.variables.size(), 2u);
  EXPECT_STREQ(element.variables[0].value, L"1");
  EXPECT_STREQ(element.variables[1].name, L"D1.New");
}

}  // namespace
