#pragma once

#include "driversupport/locked_driver.h"
#include "plugins/testing/documents.h"
#include "testing/simulated_car_park.h"
#include "testing/wait_for.h"
#include "tools/texts/locale_information.h"

// A bus with the sensor "Place" at 0104, the display "Gate" and the multi-display "Board". The
// counter "North" has that sensor, "Roof" 40 places without any.
class SimulatedCarPark : public testing::Test {
 protected:
  static constexpr int kPlace = 0x104, kGate = 0x20, kBoard = 0x1A;
  static constexpr wchar_t kNorth[] = L"R$PKC_North", kRoof[] = L"R$PKC_Roof";

  SimulatedCarPark() {
    constexpr int kWithCarPark = 0x10;
    SetupLocalize();
    setup_.SetVersion(kWithCarPark);
    setup_.SetCfgPath(L"C:\\Cfg\\");
    setup_.SetDataPath(L"C:\\Data\\");
    bus_.Add(SimulatedParkingBus::kSensor, kPlace);
    bus_.Add(SimulatedParkingBus::kDisplay, kGate);
    bus_.Add(SimulatedParkingBus::kMultiDisplay, kBoard);
    line_.Add(bus_);
    EXPECT_TRUE(line_.OpenTcp());
    root_.Write(L"C:\\Cfg\\default.xcfg",
                Format("<main><CommSystem><Device><Driver>COM_GTCP</Driver><Id>1</Id>"
                       "<Name>Bus</Name><Address>127.0.0.1</Address><Socket>%d</Socket>"
                       "<TimeOut>20000</TimeOut>"
                       "<ChildDevices>%s</ChildDevices></Device></CommSystem></main>",
                       line_.Port(),
                       Child("Cadwel", "Place", kPlace) + Child("Harrow", "Gate", kGate) +
                           Child("Talvery", "Board", kBoard)));
    root_.Write(L"C:\\Cfg\\default.xpark",
                "<oxbel><counters><counter><id>n</id><name>North</name><sensors>"
                "<sensor>Place</sensor></sensors></counter><counter><id>r</id><name>Roof</name>"
                "<hasZoneNoSensor>T</hasZoneNoSensor><totalPlaces>40</totalPlaces></counter>"
                "</counters></oxbel>");
    EXPECT_TRUE(configuration_.Load(L"C:\\Cfg\\default.xcfg"));
    configuration_.Publish();
  }
  ~SimulatedCarPark() override { system_.Reset(); }

  static std::string Child(const char* type, const char* name, int station) {
    return Format(
        "<ChildDevice><Driver>%s</Driver><Id>id %s</Id><Name>%s</Name><StNum>%d</StNum>"
        "</ChildDevice>",
        type, name, name, station);
  }

  // Returns once all of them communicate.
  void Start() {
    system_.LoadCfg(*configuration_.Node(L"CommSystem"));
    system_.LoadParkingCfg();
    system_.Start();
    for (const wchar_t* name : {L"Place", L"Gate", L"Board", kNorth, kRoof}) AwaitAnswer(name);
  }
  static void AwaitAnswer(const wchar_t* name) {
    ASSERT_TRUE(LockedDriver(name)) << name;
    EXPECT_TRUE(WaitFor([name] { return Driver(name).Status() == kStatusCommunicating; })) << name;
  }
  static QDDriver& Driver(const wchar_t* name) { return *LockedDriver(name); }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  SimulatedParkingBus bus_;
  SimulatedLine line_{kUnframed};
  QDCommSystem system_;
};
