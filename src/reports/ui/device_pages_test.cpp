#include "core/driver_services.h"
#include "core/ui/select_driver.h"
#include "driversupport/locked_driver.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/testing/walk.h"
#include "reports/ui/graph_page.h"
#include "reports/ui/image_pages.h"
#include "support/value_complex.h"
#include "testing/idle_driver.h"
#include "tools/format.h"
#include "user/internal_requests.h"
#include "web/plant_testing.h"

namespace {

// The pages that ask devices, each alone in a window.
class DevicePages : public testing::Test {
 protected:
  DevicePages() {
    QDLayout::SetupMetrics();
    plant_.setup.SetVersion(0);
    plant_.setup.SetHttpServerPort(plant_.server.server.Port());
    window_.Create(nullptr);
  }
  ~DevicePages() override { CancelClientManager(nullptr); }

  void Show(PropertyPage& page, QDCardControl& element) {
    page.Create(&window_);
    page.SetControl([&element] { return &element; });
    page.ShowWindow();
  }

  WebPlant plant_{"D1"};
  const TemplateDocument document_{ReportKind()};
  const XmlDocument fields_;
  const PageContext context_{ReportEditorKind(), document_, fields_, {}, {}};
  CDialog window_{ui::Template({200, 620}, ui::kFixedFrame)};
};

TEST_F(DevicePages, AddNoVariableTwiceAndNoMoreThanTenToAGraph) {
  const auto choose = [](CWnd*, QDDriver*, QDDriverServices::Selection& names, int, int room) {
    EXPECT_EQ(room, 1);
    names = {L"D1.V0", L"D1.New", L"D1.TooMany"};
    return true;
  };
  const QDDriverServices::TestEntries dialogs;
  QDDriverServices::Add(LockedDriver(L"D1")->GetRuntimeClass(), nullptr, choose, nullptr);
  QDCardReportGraph graph;
  for (int i = 0; i < 9; ++i) graph.variables.push_back({QDFormat(L"D1.V%d", i)});
  QDCardReportGraphProperties page(context_);
  Show(page, graph);
  ui::Script script;
  script
      .On<QDSelectDriver>([](ui::User& user, QDSelectDriver& dialog) {
        auto& groups = dialog.Item<CTreeCtrl>(QDSelectDriver::kGroups);
        user.PickNode(QDSelectDriver::kGroups, groups.GetChildItem(groups.GetRootItem()));
        user.Pick(QDSelectDriver::kDevices, L"D1");
        user.Click(IDOK);
      })
      .OnMessage(33932);
  ui::User(page).Click(page.kAdd);
  ASSERT_EQ(graph.variables.size(), 10u);
  EXPECT_STREQ(graph.variables.back().name, L"D1.New");
  EXPECT_FALSE(page.GetDlgItem(page.kAdd)->IsWindowEnabled());
}

class Camera : public IdleDriver {
 public:
  Camera() : IdleDriver(1) {
    SetVariable(0, std::make_unique<CVariable>(L"IMG", nullptr, kSampleLast, 0, 0, 0, uint16_t{0},
                                               uint16_t{0}, kFlagScreen));
    SetId(L"77");
    SetName(L"Gate");
  }
  bool ReadLast(unsigned, QDValue& last, bool& is_present) override {
    QDValueComplexImageBuffer picture;
    picture.SetImage("bytes");
    last.SetComplex(picture);
    is_present = true;
    return true;
  }
};

TEST_F(DevicePages, PreviewTheCameraThatIsNamed) {
  const Camera camera;
  QDCardDynamicImage image;
  QDCardDynamicImageProperties page(context_);
  Show(page, image);
  ui::Inspect(page, "properties of dynamicImage");
  ui::User user(page);
  user.Type(page.kDevice, L"Gate");
  ASSERT_TRUE(image.image);
  EXPECT_EQ(*image.image, "bytes");

  const int height = page.GetOptimalSize().cy;
  user.Click(page.kRatio);
  EXPECT_LT(page.GetOptimalSize().cy, height);
  user.Click(page.kRealSize);
  EXPECT_TRUE(image.keep_ratio && !page.GetDlgItem(page.kRatio)->IsWindowEnabled());

  XmlDocument stored;
  stored.Create(image.Tag());
  image.Save(*stored.Root());
  EXPECT_STREQ(stored.Value(L"variable/id"), L"Gate.IMG");
  QDCardDynamicImage read;
  read.Load(*stored.Root());
  EXPECT_STREQ(read.device, L"Gate");
}

}  // namespace
