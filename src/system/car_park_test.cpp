// A car park on a serial bus, from its files to its simulated devices.
#include <filesystem>

#include "driversupport/driver_variable.h"
#include "driversupport/locked_driver.h"
#include "events/event_system.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "system/comm_system.h"
#include "testing/simulated_car_park.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"

namespace {

constexpr DWORD kCarParkProduct = 0x11;

constexpr char kCarPark[] = R"(<oxbel><counters>
<counter><name>North</name><id>N</id><sensors><sensor>A</sensor><sensor>B</sensor></sensors></counter>
<counter><name>Yard</name><id>Y</id><hasZoneNoSensor>T</hasZoneNoSensor><totalPlaces>40</totalPlaces>
<inputs><input><fennickId>Gate</fennickId><fennickInput>1</fennickInput></input></inputs></counter>
</counters><displays>
<display><id>7</id><counters><counter>N</counter><counter>R$PKC_Yard</counter></counters></display>
<display><id>8</id><counters><counter>Y</counter></counters></display>
</displays><ilvanes>
<ilvane><id>Board</id><counters><num>7</num><counter>N</counter></counters>
<counters><counter>Y</counter></counters></ilvane>
</ilvanes><events>
<eventError><id>11111111-0000-0000-0000-000000000000</id><name>Fault</name></eventError>
<eventTime><id>22222222-0000-0000-0000-000000000000</id><name>Long</name><time>1</time></eventTime>
</events></oxbel>)";

class CarPark : public testing::Test {
 protected:
  using Bus = SimulatedParkingBus;

  CarPark() {
    setup_.SetCfgPath(L"C:\\plant\\");
    setup_.SetDataPath(L"C:\\data\\");
    setup_.SetVersion(kCarParkProduct);
    root_.Write(L"C:\\plant\\default.xpark", kCarPark);
    std::filesystem::create_directories(root_.Path() + "/serial");
    line_.Add(bus_);
    EXPECT_TRUE(line_.OpenTerminal(root_.Path() + "/serial/COM3"));

    std::string devices;
    for (const auto& [type, name, kind, address] : {std::tuple("Cadwel", "A", Bus::kSensor, 1),
                                                    {"Cadwel", "B", Bus::kSensor, 2},
                                                    {"Harrow", "Sign", Bus::kDisplay, 7},
                                                    {"Talvery", "Board", Bus::kMultiDisplay, 8},
                                                    {"Galdor", "Gate", Bus::kModule, 9}}) {
      bus_.Add(kind, address);
      devices += Format("<D><Driver>%s</Driver><Id>%d</Id><Name>%s</Name><StNum>%d</StNum></D>",
                        type, address, name, address);
    }
    XmlDocument tree;
    EXPECT_TRUE(tree.Parse(("<C><L><Driver>COM_RS</Driver><Id>100</Id><Name>Bus</Name><Port>3</"
                            "Port><BaudRate>19200</BaudRate>"
                            "<TimeOut>60000</TimeOut><ChildDevices>" +
                            devices + "</ChildDevices></L></C>")
                               .c_str()));
    system_.LoadCfg(*tree.Root());
  }
  ~CarPark() override { system_.Reset(); }

  bool Shows(int address, const char* digits) {
    return WaitFor([&] { return bus_.Display(address)->shown.ends_with(digits); });
  }

  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  Bus bus_;
  SimulatedLine line_{kUnframed};
  QDCommSystem system_;
};

TEST_F(CarPark, DisplaysFollowTheCountersAlsoAfterTheyAreLoadedAgain) {
  system_.LoadParkingCfg();
  system_.Start();
  bus_.Module(9)->pulses[0] = 5;
  EXPECT_TRUE(Shows(7, "0037"));
  EXPECT_TRUE(Shows(8, "0002"));
  EXPECT_EQ(std::ranges::count(std::string(bus_.Display(8)->shown), '0'), 31)
      << "no other slot is bound";

  system_.ResetParkingCfg();
  for (QDDriver* driver : system_.VirtualDrivers()) driver->Start();
  bus_.Sensor(2)->occupied = true;
  EXPECT_TRUE(Shows(7, "0036"));
  EXPECT_TRUE(Shows(8, "0001"));
}

TEST_F(CarPark, AFloorIsNeverFullWhileItsSensorsStartAnew) {
  const auto read = [](const wchar_t* name) {
    QDDriverVariable variable(name);
    QDValue value;
    return variable.Lock() && variable.ReadValue(value) ? value.Numeric() : -1;
  };
  system_.LoadParkingCfg();
  system_.Start();
  EXPECT_TRUE(WaitFor([&] { return read(L"R$PKC_North.EMPTY") == 2; }));
  system_.Stop();
  bus_.SetDelay(200);
  system_.Start();
  bool was_full = false;
  EXPECT_TRUE(WaitFor([&] {
    was_full |= read(L"R$PKC_North.EMPTY") == 0;
    return read(L"B.STATE") == 1 && read(L"R$PKC_North.EMPTY") == 2;
  }));
  EXPECT_FALSE(was_full);
}

TEST_F(CarPark, HasNoCountersInTheOtherProgram) {
  setup_.SetVersion(1);
  system_.LoadParkingCfg();
  EXPECT_FALSE(LockedDriver(L"R$PKC_North"));
}

TEST_F(CarPark, ItsEventsTellOfFaultsAndLongStays) {
  QDEventSystem events;
  XmlDocument car_park;
  ASSERT_TRUE(car_park.Parse(kCarPark));
  events.LoadParkingXml(car_park);
  const auto holds = [&](const wchar_t* name) {
    QDEventDriver& event = *events.LockEvent(name);
    event.Work(QDDateTime::LTC());
    return event.IsEnabled();
  };
  ASSERT_EQ(events.AllEvents().size(), 2u);
  for (const auto& [name, is_watched] :
       {std::pair(L"A", true), {L"Sign", true}, {L"Gate", true}, {L"Board", false}}) {
    LockedDriver(name)->SetStatus(kStatusNoCommunication);
    EXPECT_EQ(holds(L"Fault"), is_watched) << WideToUtf8(name);
    LockedDriver(name)->SetStatus(kStatusStarting);
    EXPECT_FALSE(holds(L"Fault"));
  }

  EXPECT_FALSE(holds(L"Long"));
  system_.Start();
  bus_.Sensor(2)->occupied = true;
  EXPECT_TRUE(WaitFor([&] { return holds(L"Long"); }));
  QDDriverVariable alarm(L"B.ALARM");
  QDValue value;
  EXPECT_TRUE(alarm.Lock() && alarm.ReadValue(value) && value.Numeric() == 1);
  bus_.Sensor(2)->occupied = false;
  EXPECT_TRUE(WaitFor([&] { return !holds(L"Long"); }));
}

}  // namespace
