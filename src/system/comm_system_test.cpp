#include "system/comm_system.h"

#include "support/driver_catalogue.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "systemevents/diary_testing.h"
#include "systemevents/system_events_server.h"
#include "testing/stored_driver.h"
#include "testing/temporary_root.h"

namespace {

std::vector<std::string> happened;

// Writes down what is asked of it; takes a moment to stop.
class ComputedDriver : public QDDriver {
  RUNTIME_CLASS_OF(ComputedDriver, QDDriver)

  explicit ComputedDriver(const wchar_t* type, const wchar_t* name)
      : QDDriver(0, true), type_(type) {
    SetName(name);
  }
  ~ComputedDriver() override { happened.push_back("delete"); }
  const wchar_t* Class() const override { return type_; }
  bool CanLockDriver(const wchar_t* name) override { return std::wstring_view(Name()) == name; }
  bool Start() override {
    happened.push_back("start");
    polls_left_ = 3;
    return true;
  }
  void Stop() override { happened.push_back("stop"); }
  bool Stopped() override { return polls_left_ == 0 || --polls_left_ == 0; }

 private:
  const wchar_t* const type_;
  int polls_left_ = 0;
};

using Events = std::vector<std::string>;

TEST(QDCommSystem, StartsStopsAndDeletesWhatItOwns) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  QDSystemEventsServer diary;
  XmlDocument preferences;
  ASSERT_TRUE(
      preferences.Parse("<Preferences><SaveSystemEvents>T</SaveSystemEvents></Preferences>"));
  diary.loadCfg(preferences.Root());
  happened.clear();
  {
    QDCommSystem system;
    system.AddVirtualDriver(std::make_unique<ComputedDriver>(L"R$CAL", L"R$CAL_a"));
    system.Stop();  // nothing runs yet
    system.Start();
    EXPECT_TRUE(system.Running());
    system.Stop();
    EXPECT_FALSE(system.Running());
    system.Start();
  }
  EXPECT_EQ(happened, (Events{"start", "stop", "start", "stop", "delete"}));

  EXPECT_EQ(DiaryCodes(), (std::vector<int>{16, 15, 16, 15}));
}

TEST(QDCommSystem, DeletesNoDriverThatSomebodyHolds) {
  QDCommSystem system;
  system.AddVirtualDriver(std::make_unique<ComputedDriver>(L"R$CAL", L"R$CAL_a"));
  system.AddVirtualDriver(std::make_unique<ComputedDriver>(L"R$EVE", L"R$EVE_b"));
  system.Start();
  happened.clear();
  QDDriver* held = QDDriver::LockDriver(L"R$CAL_a");
  {
    const QDHeldDrivers walked = system.VirtualDrivers();
    system.DeleteVirtualDrivers(driver_type::kVirtualCalculated);
    EXPECT_EQ(system.VirtualDrivers().size(), 1u);
    EXPECT_EQ(QDDriver::LockDriver(L"R$CAL_a"), nullptr);
    EXPECT_STREQ(walked[0]->Name(), L"R$CAL_a");
  }
  EXPECT_EQ(happened, Events{"stop"});
  QDDriver::UnlockDriver(held);
  EXPECT_EQ(happened, (Events{"stop", "delete"}));
  system.Reset();
  EXPECT_TRUE(system.VirtualDrivers().empty());
}

std::wstring Names(const QDHeldDrivers& drivers) {
  std::wstring names;
  for (const QDDriver* driver : drivers) names += std::wstring(driver->Name()) + L' ';
  return names;
}

TEST(QDCommSystem, LoadsWhatIsSoundAndSaysWhatIsNot) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  XmlDocument document;
  ASSERT_TRUE(document.Parse(
      "<CommSystem><Devices/><Connections/>"
      "<Device><Driver>COM_RS</Driver><Id>1</Id><Name>Line</Name><ChildDevices>"
      "<ChildDevice><Driver>COM_RS</Driver><Name>NoDevice</Name></ChildDevice>"
      "</ChildDevices></Device>"
      "<Device><Driver>com_rs</Driver><Name>Lower</Name></Device>"
      "<Other><Driver>COM_MBTCP</Driver><Id>2</Id><Name>Net</Name></Other></CommSystem>"));
  QDCommSystem system;
  EXPECT_TRUE(system.LoadCfg(*document.Root()));
  EXPECT_EQ(Names(system.Drivers()), L"Line Net ");
  EXPECT_EQ(Names(system.ParentDrivers()), L"Line Net ");
  EXPECT_EQ(Names(system.ChildDrivers()), L"");
  EXPECT_EQ(Names(system.VirtualDrivers()), L"R$SYS ");
  const std::string log = root.Read(L"C:\\log.txt");
  EXPECT_NE(log.find("\"NoDevice\""), std::string::npos);
  EXPECT_NE(log.find("\"Lower\""), std::string::npos);
  EXPECT_EQ(std::count(log.begin(), log.end(), '\n'), 2);
}

TEST(QDCommSystem, MakesEachTypeOfTheCatalogueByItsOwnClass) {
  const QDMeridaneSetup setup;
  int made = 0;
  for (const CDriverInfo& info : DriverCatalogue(false)) {
    for (auto make : {&QDCommSystem::NewParentDriver, &QDCommSystem::NewChildDriver}) {
      const std::unique_ptr<QDDriver> driver(make(info.type));
      if (!driver) continue;
      ++made;
      EXPECT_EQ(CompareNoCase(driver->Class(), info.type), 0) << WideToUtf8(info.type);
    }
  }
  EXPECT_GE(made, 24);
}

TEST(QDCommSystem, RebuildsTheCalculatedVariables) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  QDCommSystem system;
  EXPECT_TRUE(system.LoadCalculatedVariablesCfg());  // no file, no groups
  EXPECT_TRUE(system.VirtualDrivers().empty());
  root.Write(L"..\\Cfg\\default.xcal",
             "<variablesGroups><variablesGroup><name>A</name><variables/></variablesGroup>"
             "<variablesGroup><name>NoVariables</name></variablesGroup></variablesGroups>");
  EXPECT_TRUE(system.LoadCalculatedVariablesCfg());
  EXPECT_EQ(Names(system.VirtualDrivers()), L"R$CAL_A ");
  XmlDocument changed;
  ASSERT_TRUE(
      changed.Parse("<variablesGroups><g><name>B</name><variables/></g></variablesGroups>"));
  EXPECT_TRUE(system.ResetCalculatedVariablesCfg(changed.Root()));
  EXPECT_EQ(Names(system.VirtualDrivers()), L"R$CAL_B ");
  EXPECT_TRUE(system.ResetCalculatedVariablesCfg(nullptr));
  EXPECT_TRUE(system.VirtualDrivers().empty());
}

TEST(QDHeldDrivers, AreAsWellAsTheWorstOfThem) {
  struct {
    std::vector<int> drivers;
    int overall;
  } cases[] = {
      {{}, 1},        {{1, kStatusBadPhase, kStatusDownloading}, 1},
      {{1, 4, 1}, 4}, {{4, kStatusNoCommunication, 1}, 2},
      {{34, 4}, 2},
  };
  for (const auto& c : cases) {
    std::list<StoredDriver> drivers;
    QDHeldDrivers held;
    for (const int status : c.drivers) {
      drivers.emplace_back(L"D", std::vector<StoredDriver::Column>{{L"STATUS"}});
      drivers.back().SetStatus(status);
      held.Hold(&drivers.back());
    }
    EXPECT_EQ(held.Status(), c.overall) << testing::PrintToString(c.drivers);
  }
  const std::unique_ptr<QDDriver> line_without_devices(QDCommSystem::NewParentDriver(L"COM_RS"));
  QDHeldDrivers held;
  held.Hold(line_without_devices.get());
  EXPECT_EQ(held.Status(), kStatusCommunicating);
}

}  // namespace
