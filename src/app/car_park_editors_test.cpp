#include <gtest/gtest.h>

#include "app/configuration.h"
#include "app/frame_testing.h"
#include "app/main_frame.h"
#include "app/web_server.h"
#include "carpark/counter_dialog.h"
#include "carpark/display_dialogs.h"
#include "carpark/document.h"
#include "carpark/events_dialog.h"
#include "carpark/height_dialog.h"
#include "carpark/setup_dialog.h"
#include "core/main_cfg.h"
#include "core/ui/select_driver.h"
#include "driversupport/driver_variable.h"
#include "driversupport/locked_driver.h"
#include "events/event_server.h"
#include "platform/ui/application.h"
#include "platform/ui/testing/steps.h"
#include "platform/ui/testing/walk.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"
#include "testing/simulated_car_park.h"
#include "testing/temporary_root.h"
#include "tools/format.h"

namespace {

using ui::User;
using Bus = SimulatedParkingBus;
using Counters = QDDlgParkingSetup;
using Counter = QDDlgParkingCounterSetup;
using Sensors = QDDlgParkingCounterSetupTabSensor;
using Heights = QDDlgSensorsHeightSetup;

enum { kCountersCommand = 31919, kHeightsCommand = 31920, kEventsCommand = 31921 };
constexpr wchar_t kFile[] = L"C:\\plant\\Cfg\\default.xpark";
constexpr int kGate = 0x20, kBoard = 0x21, kRamp = 0x22;
constexpr int kPatience = 60000;

// The whole car-park program in edit mode. Its bus has the sensors "P4", "P6" and "P7", the display
// "Gate", the multi-display "Board" and the module "Ramp"; "Dead" lies on a line that is not there.
// The group "Level" holds "P4", "P6" and "Dead", the top of the groups "P4" and "P7".
class CarParkEditors : public testing::Test {
 protected:
  CarParkEditors() {
    constexpr int kWithCarPark = 0x10;
    setup_.SetProgramName(L"Meridane");
    setup_.SetVersion(kWithCarPark);
    std::string devices;
    for (const int address : {4, 6, 7}) {
      bus_.Add(Bus::kSensor, address)->height_code = 8;
      devices += Child("Cadwel", Format("P%d", address), address);
    }
    bus_.Add(Bus::kDisplay, kGate);
    bus_.Add(Bus::kMultiDisplay, kBoard);
    bus_.Add(Bus::kModule, kRamp);
    devices += Child("Harrow", "Gate", kGate) + Child("Talvery", "Board", kBoard) +
               Child("Galdor", "Ramp", kRamp);
    line_.Add(bus_);
    EXPECT_TRUE(line_.OpenTcp());
    root_.Write(
        L"C:\\plant\\Cfg\\default.xcfg",
        Format("<main><Information><Version>2.7.2a</Version></Information><CommSystem><Device>"
               "<Driver>COM_GTCP</Driver><Id>1</Id><Name>Bus</Name><Address>127.0.0.1</Address>"
               "<Socket>%d</Socket><TimeOut>20000</TimeOut><ChildDevices>%s</ChildDevices></Device>"
               "<Device><Driver>COM_RS</Driver><Id>2</Id><Name>Gone</Name><Port>99</Port>"
               "<ChildDevices>%s</ChildDevices></Device></CommSystem><DeviceGroups><Groups>"
               "<Group><Id>Displays</Id><Devices><d><Id>id Gate</Id></d></Devices></Group>"
               "<Group><Id>Level</Id><Devices><d><Id>id P4</Id></d><d><Id>id P6</Id></d>"
               "<d><Id>id Dead</Id></d></Devices></Group></Groups>"
               "<Devices><d><Id>id P4</Id></d><d><Id>id P7</Id></d></Devices></DeviceGroups>"
               "<Preferences><HTTP><Port>0</Port></HTTP></Preferences></main>",
               line_.Port(), devices, Child("Cadwel", "Dead", 1)));
  }
  ~CarParkEditors() override {
    frame_.reset();
    StopBehindTheFrame(devices_);
  }

  static std::string Child(const char* type, const std::string& name, int station) {
    return Format(
        "<ChildDevice><Driver>%s</Driver><Id>id %s</Id><Name>%s</Name><StNum>%d</StNum>"
        "</ChildDevice>",
        type, name, name, station);
  }
  void Start() {
    setup_.SetRuntime(false);
    ASSERT_TRUE(LoadConfiguration());
    frame_ = std::make_unique<CMainFrame>();
    ASSERT_TRUE(OpenFrame(*frame_));
    ASSERT_TRUE(ui::WaitFor([this] { return setup_.HttpServerPort() != 80; }, kPatience));
    for (const wchar_t* name : {L"P4", L"P6", L"P7", L"Ramp"}) {
      ASSERT_TRUE(ui::WaitFor(
          [name] { return LockedDriver(name)->Status() == kStatusCommunicating; }, kPatience));
    }
  }
  void Choose(int command) {
    User(*frame_).Choose(command);
    ui::PumpMessages();
  }
  bool Shows(int display, const std::string& digits, size_t at = 0) {
    const auto shown = [&] {
      const std::string all = bus_.Display(display)->shown;
      return all.size() > at && all.substr(at).starts_with(digits);
    };
    return ui::WaitFor(shown, kPatience);
  }
  static bool Reads(const wchar_t* name, double expected) {
    const auto reads = [&] {
      QDDriverVariable variable;
      variable.Setup(name);
      QDValue value;
      if (!variable.Lock() || !variable.HasValue()) return false;
      variable.Value(value);
      return value.Numeric() == expected;
    };
    return ui::WaitFor(reads, kPatience);
  }
  static auto Modifying(int tab, const wchar_t* row) {
    return [=](User& user) {
      user.Pick(Counters::kTabs, tab);
      user.Pick(tab ? Counters::kDisplays : Counters::kCounters, row);
      user.Click(Counters::kModify);
    };
  }
  QDWString History(const wchar_t* counter) const {
    return QDFormat(L"%s2020\\03\\R$PKC_%s 03-2020.pkc", setup_.DataPath().Text(), counter);
  }
  static auto Naming(const wchar_t* name) {
    return [name](User& user) { user.Type(Counter::kName, name), user.Click(IDOK); };
  }

  TemporaryRoot root_;
  Bus bus_;
  SimulatedLine line_{kUnframed};
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDSystemEventsServer diary_;
  QDCommSystem devices_;
  QDEventServer events_;
  std::unique_ptr<CMainFrame> frame_;
};

TEST_F(CarParkEditors, Walk) {
  Start();
  ui::Walk({{"sensors' height", [this] { Choose(kHeightsCommand); }}});
}

TEST_F(CarParkEditors, ANewCounterIsShownByBothDisplaysAlsoAfterOneIsRenamed) {
  Start();
  {
    const auto add_sensors = [](User& user) {
      user.AtPageOf(Sensors::kSensors).Click(Sensors::kAdd);
    };
    ui::Script script;
    script.On<Counters>([](User& user) { user.Click(Counters::kAdd); })
        .On<Counter>(add_sensors)
        .On<QDSelectDriver>([](User& user) {
          for (int row : {0, 1})
            user.Window().Item<CListCtrl>(QDSelectDriver::kDevices).Select(row);
          user.Click(IDOK);
        })
        .On<Counter>(add_sensors)
        .On<QDSelectDriver>([](User& user) {
          const auto& groups = user.Window().Item<CTreeCtrl>(QDSelectDriver::kGroups);
          const HTREEITEM first = groups.GetChildItem(groups.GetRootItem());
          user.PickNode(QDSelectDriver::kGroups, groups.GetNextSiblingItem(first));
          user.Pick(QDSelectDriver::kDevices, L"P6");
          user.Click(IDOK);
        })
        .On<Counter>(Naming(L"North"))
        .On<Counters>(Modifying(1, L"Gate"))
        .On<QDDlgParkingDisplaySetup>([](User& user) {
          user.DoubleClick(QDDlgParkingDisplaySetup::kOthers, 0);
          user.Click(IDOK);
        })
        .On<Counters>(Modifying(1, L"Board"))
        .On<QDDlgParkingIlvaneSetup>([](User& user) {
          user.DoubleClick(QDDlgParkingIlvaneSetup::kOthers, 0);
          user.Click(IDOK);
        })
        .On<Counters>(PressOk);
    Choose(kCountersCommand);
  }
  bus_.Sensor(6)->occupied = true;
  EXPECT_TRUE(Shows(kGate, "0002"));
  EXPECT_TRUE(Shows(kBoard, "0002", 1));
  XmlDocument stored;
  ASSERT_TRUE(stored.Load(kFile));
  EXPECT_STREQ(stored.Value(L"counters/counter/sensors/sensor"), L"id P4");
  EXPECT_EQ(stored.Node(L"galdors"), nullptr);

  frame_.reset();
  StopHttpServer();
  devices_.Stop();
  configuration_.DeviceNode(L"Board")->SetValue(L"Name", L"Panel");
  configuration_.SetDirty(true);
  ASSERT_TRUE(configuration_.Save());
  bus_.Display(kBoard)->shown.clear();
  Start();
  EXPECT_TRUE(LockedDriver(L"Panel"));
  EXPECT_TRUE(Shows(kBoard, "0002", 1));
}

TEST_F(CarParkEditors, AZoneKeepsItsCountAndItsHistoryThroughAChange) {
  root_.Write(kFile,
              "<oxbel><counters><counter><id>r</id><name>Roof</name>"
              "<hasZoneNoSensor>T</hasZoneNoSensor><totalPlaces>40</totalPlaces>"
              "<sensors><sensor>deleted</sensor></sensors><inputs><input>"
              "<fennickId>id Ramp</fennickId><fennickInput>1</fennickInput></input></inputs>"
              "</counter></counters><displays><display><id>deleted</id></display></displays>"
              "</oxbel>");
  root_.Write(L"C:\\plant\\Cfg\\deleted.vpc", "12345678");
  Start();
  root_.Write(History(L"Roof"), "records");
  ASSERT_TRUE(Reads(L"R$PKC_Roof.EMPTY", 40));
  bus_.Module(kRamp)->pulses[0] += 3;
  ASSERT_TRUE(Reads(L"R$PKC_Roof.EMPTY", 37));

  ui::Script script;
  script.On<Counters>([](User& user) { user.Click(Counters::kAdd); })
      .On<Counter>(Naming(L"Cellar"))
      .On<Counters>(Modifying(0, L"Roof"))
      .On<Counter>([](User& user) {
        user.Pick(Counter::kTabs, 1);
        using Page = QDDlgParkingCounterSetupTabInOut;
        const CWnd& page = user.AtPageOf(Page::kFree).Window();
        EXPECT_EQ(page.Item<CListCtrl>(Page::kFree).GetItemCount(), 3);
        Naming(L"Top")(user);
      })
      .On<Counters>(PressOk);
  Choose(kCountersCommand);
  EXPECT_TRUE(Reads(L"R$PKC_Top.EMPTY", 37));
  EXPECT_TRUE(LockedDriver(L"R$PKC_Cellar"));
  EXPECT_EQ(root_.Read(History(L"Top")), "records");
  EXPECT_EQ(FindFiles(L"C:\\plant\\Cfg\\*.vpc").size(), 1u);
  EXPECT_EQ(root_.Read(kFile).find("deleted"), std::string::npos);
}

TEST_F(CarParkEditors, ZonesThatExchangedTheirNamesHaveTheirHistoryAfterACrash) {
  const auto zones = [](const char* first, const char* second) {
    XmlDocument car_park;
    car_park.Parse(Format("<oxbel><counters><counter><id>1</id><name>%s</name></counter>"
                          "<counter><id>2</id><name>%s</name></counter></counters></oxbel>",
                          first, second)
                       .c_str());
    return car_park;
  };
  XmlDocument renamed = zones("B", "A");
  NoteRenamedCounters(*zones("A", "B").Root(), *renamed.Root());
  ASSERT_TRUE(renamed.SaveAs(kFile));
  for (const wchar_t* name : {L"A", L"B"}) root_.Write(History(name), WideToUtf8(name));
  // The program was killed here.
  ASSERT_TRUE(LoadConfiguration());
  EXPECT_EQ(root_.Read(History(L"A")) + root_.Read(History(L"B")), "BA");
  ASSERT_TRUE(LoadConfiguration());
  EXPECT_EQ(root_.Read(History(L"A")) + root_.Read(History(L"B")), "BA") << "exchanged once";
}

TEST_F(CarParkEditors, AHeightGoesToEachSensorOfAGroupOnce) {
  Start();
  const auto sending = [](const wchar_t* item, double height) {
    return [=](User& user) {
      const auto& tree = user.Window().Item<CTreeCtrl>(Heights::kTree);
      const HTREEITEM top = tree.GetRootItem();
      HTREEITEM chosen = tree.GetChildItem(top);
      EXPECT_STREQ(tree.GetItemText(chosen), L"Level");  // a group without sensors is left out
      while (chosen && tree.GetItemText(chosen) != item) chosen = tree.GetNextSiblingItem(chosen);
      user.PickNode(Heights::kTree, chosen ? chosen : top);
      user.Window().Item<QDParkingHeightCtrl>(Heights::kHeight).SetPos(height);
      user.Click(Heights::kSend);
    };
  };
  const auto codes = [this] {
    std::string text;
    for (const int address : {4, 6, 7})
      text += Format("%d ", int{bus_.Sensor(address)->height_code});
    return text;
  };
  ui::Script script;
  script.On<Heights>(sending(L"/", 400))
      .OnMessage(L"Do you want to send the height of 400 cm", IDNO)
      .On<Heights>(sending(L"Level", 200.7))
      .OnMessage(L"Do you want to send the height of 200 cm", IDYES)
      .OnMessage(L"The height could not be sent to 1 of")
      .On<Heights>([&](User& user) {
        EXPECT_EQ(codes(), "11 11 8 ");
        sending(L"P7", 220)(user);
      })
      .OnMessage(L"Do you want", IDYES)
      .OnMessage(34359)
      .On<Heights>([&](User& user) {
        EXPECT_EQ(codes(), "11 11 12 ");
        sending(L"/", 240)(user);
      })
      .OnMessage(L"Do you want", IDYES)
      .OnMessage(L"The height could not be sent to 1 of")
      .On<Heights>(PressCancel);
  Choose(kHeightsCommand);
  EXPECT_EQ(codes(), "13 13 13 ");
  constexpr int kWriteHeight = 17;
  EXPECT_EQ(int{bus_.Sensor(4)->heard[kWriteHeight]}, 2);
}

TEST_F(CarParkEditors, AnEventThatIsSwitchedOnIsThereWithoutARestart) {
  Start();
  ui::Script script;
  script.On<QDDlgParkingEvents>([](User& user) {
    user.Click(QDDlgParkingEvents::kStay.active);
    user.Click(IDOK);
  });
  Choose(kEventsCommand);
  EXPECT_NE(events_.ParkingCfg()->Node(L"events/eventTime"), nullptr);
}

TEST_F(CarParkEditors, AnEventKeepsItsLogUnderANewNameAndLeavesOthersTheirs) {
  root_.Write(L"C:\\plant\\Cfg\\default.xeve",
              "<main><events><event><id>1</id><name>Fire</name></event></events></main>");
  root_.Write(kFile,
              "<oxbel><events><eventError><name>Lost</name></eventError>"
              "<eventTime><id>21212121-2121-2121-2121-212121212121</id>"
              "<name>Stay</name></eventTime></events></oxbel>");
  const auto log = [this](const wchar_t* event) {
    return QDFormat(L"%s2020\\03\\%s 03-2020.suc", setup_.DataPath().Text(), event);
  };
  for (const wchar_t* name : {L"Fire", L"Stay"}) root_.Write(log(name), WideToUtf8(name));
  Start();
  const auto naming = [](const wchar_t* name) {
    return [name](User& user) {
      user.Type(QDDlgParkingEvents::kStay.name, name);
      user.Click(IDOK);
    };
  };
  ui::Script script;
  for (const wchar_t* name : {L"fire", L"lost"}) {
    script.On<QDDlgParkingEvents>(naming(name)).OnMessage(32796);
  }
  script.On<QDDlgParkingEvents>(naming(L"Long stay"));
  Choose(kEventsCommand);
  EXPECT_EQ(root_.Read(log(L"Long stay")), "Stay");
  EXPECT_EQ(root_.Read(log(L"Fire")), "Fire");
}

}  // namespace
