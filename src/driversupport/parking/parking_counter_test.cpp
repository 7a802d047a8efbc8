#include "driversupport/parking/parking_counter.h"

#include "driversupport/parking/bus_testing.h"
#include "driversupport/parking/galdor.h"
#include "driversupport/parking/harrow.h"
#include "driversupport/parking/parking_connection.h"
#include "platform/system/threads.h"
#include "testing/logged_texts.h"
#include "testing/wait_for.h"

namespace {

constexpr wchar_t kStateFile[] = L"C:\\plant\\Z1.vpc";
constexpr char kZone[] =
    "<hasZoneNoSensor>T</hasZoneNoSensor><totalPlaces>100</totalPlaces>"
    "<inputs><input><fennickId>D9</fennickId><fennickInput>1</fennickInput></input>"
    "<input><fennickId>Nobody</fennickId><fennickInput>1</fennickInput></input></inputs>"
    "<outputs><output><fennickId>D9</fennickId><fennickInput>2</fennickInput></output></outputs>";

// A zone whose cars are counted at these inputs of the module.
std::string Zone(int places, std::initializer_list<int> entrances,
                 std::initializer_list<int> exits) {
  std::string zone =
      Format("<hasZoneNoSensor>T</hasZoneNoSensor><totalPlaces>%d</totalPlaces>", places);
  for (const auto& [tag, inputs] : {std::pair("inputs", entrances), {"outputs", exits}}) {
    zone += Format("<%s>", tag);
    for (const int input : inputs) {
      zone += Format("<d><fennickId>D9</fennickId><fennickInput>%d</fennickInput></d>", input);
    }
    zone += Format("</%s>", tag);
  }
  return zone;
}

struct SteppedCounter : QDDriverVirtualParkingCounter {
  using QDDriverVirtualParkingCounter::Count;
  using QDDriverVirtualParkingCounter::Prepare;
};

// The counter "R$PKC_Z", which the test lets count. Without its thread it ends as a killed program
// would leave it.
class ParkingCounter : public BusTest {
 protected:
  ParkingCounter() {
    Start(module_, Bus::kModule, 9);
    for (int address = 1; ClockedSensor & sensor : sensors_) Start(sensor, Bus::kSensor, address++);
  }
  void Load(const std::string& elements, const std::string& others = "") {
    counter_.emplace();
    const XmlDocument counters =
        Parsed("<counter><name>Z</name><id>Z1</id>" + elements + "</counter>" + others);
    EXPECT_TRUE(counter_->LoadCfg(*counters.Node(L"counter"), *counters.Root()));
    counter_->Prepare(ClockedSensor::At(0));
  }
  // A zone that only knows its entrance, by the module of that id.
  void LoadWithEntrance(const char* id) {
    const std::string module = Format("<Id>%s</Id><Name>D9</Name><StNum>9</StNum>", id);
    EXPECT_TRUE(module_.LoadCfg(*Parsed(module).Root()));
    module_.Start();
    Load(
        Format("<hasZoneNoSensor>T</hasZoneNoSensor><totalPlaces>100</totalPlaces><inputs><input>"
               "<fennickId>%s</fennickId><fennickInput>1</fennickInput></input></inputs>",
               id));
  }
  // The variables after the next count.
  std::vector<double> Count(std::initializer_list<const wchar_t*> variables) {
    counter_->Count();
    std::vector<double> values;
    for (const std::wstring name : variables) values.push_back(Read((L"R$PKC_Z." + name).c_str()));
    return values;
  }
  double Free() { return Count({L"EMPTY"})[0]; }
  // On a clock that the test moves: a busy machine may take its time.
  void LetPass(int milliseconds) { SetTickCountForTest(now_ += milliseconds); }
  // A moment later.
  void Drive(uint32_t entries, uint32_t exits) {
    LetPass(100);
    bus_.Module(9)->pulses[0] += entries;
    bus_.Module(9)->pulses[1] += exits;
    bus_.Module(9)->pulses[3] += 1000;  // noise on an input that nobody uses
    Pass(module_);
  }

  std::array<ClockedSensor, 5> sensors_;
  QDDriverDeviceGaldor module_;
  std::optional<SteppedCounter> counter_;

 private:
  DWORD now_ = GetTickCount();
};
using Values = std::vector<double>;

TEST_F(ParkingCounter, AddsUpItsSensorsAndThoseOfTheCountersThatItNames) {
  Configure(sensors_[4], 5, "<Mode>FORBIDDEN</Mode>");
  Load(
      "<parkId>01020304</parkId><sensors><s>D1</s><s>D2</s><s>D3</s><s>D9</s><s>Nobody</s></"
      "sensors>"
      "<counterSensors><c>Z1</c><c>Z2</c><c>Z3</c></counterSensors>",
      "<counter><id>Z2</id><sensors><s>D1</s><s>D4</s><s>D5</s></sensors></counter>");
  bus_.Sensor(2)->occupied = true;
  bus_.Sensor(3)->silent = true;
  for (const int i : {0, 1, 2, 4}) Pass(sensors_[i]);
  LetPass(600'000);  // the line of the fourth never opens
  EXPECT_EQ(
      Count({L"EMPTY", L"FULL", L"ERROR", L"UNKNOWN", L"EMPTYRESERVED", L"FULLRESERVED",
             L"EMPTYTOTAL", L"TOTAL", L"ERRORPERCENT", L"EMPTYTOTALPERCENT", L"OFFSET", L"STATUS"}),
      (Values{1, 1, 1, 1, 1, 0, 2, 5, 20, 40, kNoValue, 1}));
  EXPECT_FALSE(Offers(L"R$PKC_z.EMPTY"));
  EXPECT_EQ(Info(L"R$PKC_Z.EMPTY").minimum, -7);
  EXPECT_EQ(Info(L"R$PKC_Z.EMPTY").flags, 0x14u);
  EXPECT_EQ(Info(L"R$PKC_Z.FULLTOTALPERCENT").flags, 0x76u);
  Bytes setup;
  EXPECT_EQ(counter_->GenerateParkingSetup(setup, true), 8);
  EXPECT_EQ(setup, (Bytes{1, 2, 3, 4, 0, 5, 0, 0}));

  Force(L"R$PKC_Z.BRIGHT", 25.5);
  EXPECT_EQ(Count({L"BRIGHT"}), Values{25.5});
  EXPECT_EQ(Pass(sensors_[1]), "2:65=0146 2:16");
}

TEST_F(ParkingCounter, KnowsItsFreePlacesOnceEachSensorHasAnsweredOrIsLost) {
  Load("<sensors><s>D1</s><s>D2</s></sensors>");
  const auto count = [&] {
    return Count({L"EMPTY", L"FULLTOTAL", L"EMPTYPERCENT", L"ERROR", L"UNKNOWN", L"STATUS"});
  };
  bus_.Sensor(1)->silent = true;
  bus_.Sensor(2)->occupied = true;
  Pass(sensors_[0]);
  EXPECT_EQ(count(), (Values{kNoValue, kNoValue, kNoValue, 1, 1, kStatusStarting}));
  Pass(sensors_[1]);
  EXPECT_EQ(count(), (Values{0, 1, 0, 1, 0, kStatusCommunicating}));
  for (ClockedSensor& sensor : sensors_) sensor.Start();
  counter_->Prepare(ClockedSensor::At(0));
  EXPECT_EQ(count(), (Values{kNoValue, kNoValue, kNoValue, 0, 2, kStatusStarting})) << "anew";
}

TEST_F(ParkingCounter, CountsTheCarsOnTheirWayForAWhile) {
  Load(
      "<crossingZones><z><fennickId>D9</fennickId><fennickInput>1</fennickInput>"
      "<time>1000</time></z></crossingZones>");
  const auto crossing = [&] { return Count({L"CROSSINGZONE"})[0]; };
  EXPECT_EQ(crossing(), 0);
  Drive(50, 0);
  EXPECT_EQ(crossing(), 0) << "the first count tells of no cars";
  Drive(3, 0);
  EXPECT_EQ(crossing(), 3);
  LetPass(600'000);
  module_.Start();  // its count falls
  EXPECT_EQ(crossing(), 3);
  Drive(2, 0);
  EXPECT_EQ(crossing(), 5);
  LetPass(600'000);
  EXPECT_EQ(crossing(), 2);
}

TEST_F(ParkingCounter, CountsAZoneByItsEntriesAndExits) {
  Load(kZone + std::string("<sensors><s>D1</s></sensors>"));
  Drive(30, 10);
  EXPECT_EQ(Free(), kNoValue) << "the place with a sensor may be free";
  bus_.Sensor(1)->occupied = true;
  Pass(sensors_[0]);
  EXPECT_EQ(
      Count({L"EMPTY", L"FULL", L"OFFSET", L"FULLPERCENT", L"OCCUPANCY", L"ERROR", L"BRIGHT"}),
      (Values{80, 20, 80, 20, 20, kNoValue, kNoValue}));
  EXPECT_EQ(Info(L"R$PKC_Z.EMPTY").flags, 0x7Eu);
  bus_.Module(9)->silent = true;
  Drive(0, 0);
  EXPECT_EQ(Free(), 80) << "the cars are still there";
  bus_.Module(9)->silent = false;
  Drive(90, 0);
  EXPECT_EQ(Count({L"EMPTY", L"FULL"}), (Values{0, 100}));
  for (const wchar_t* variable : {L"R$PKC_Z.EMPTY", L"R$PKC_Z.OFFSET"}) {
    Force(variable, 50);
    EXPECT_EQ(Free(), 50);
    Drive(1, 0);
    EXPECT_EQ(Free(), 49);
  }
  bus_.Sensor(1)->occupied = false;
  Pass(sensors_[0]);
  EXPECT_EQ(Count({L"EMPTY", L"FULL"}), (Values{48, 52}));
}

TEST_F(ParkingCounter, AnEmptyZoneForgetsTheCarsThatItsExitCountedTooMuch) {
  Load(kZone);
  Drive(95, 97);
  EXPECT_EQ(Free(), 100);
  Drive(95, 0);
  EXPECT_EQ(Free(), 5);
  ASSERT_TRUE(DeleteFileW(kStateFile));
  QDDriverDeviceGaldor entrance;
  Start(entrance, Bus::kModule, 10);
  Load(
      "<hasZoneNoSensor>T</hasZoneNoSensor><totalPlaces>50</totalPlaces>"
      "<inputs><input><fennickId>D10</fennickId><fennickInput>1</fennickInput></input></inputs>"
      "<outputs><output><fennickId>D9</fennickId><fennickInput>2</fennickInput></output></"
      "outputs>");
  Pass(entrance);
  Free();
  bus_.Module(10)->silent = true;
  bus_.Module(10)->pulses[0] += 9;
  Pass(entrance);
  Pass(entrance);
  Drive(0, 4);
  EXPECT_EQ(Free(), 50);
  bus_.Module(10)->silent = false;
  Pass(entrance);
  EXPECT_EQ(Free(), 45) << "nine cars came meanwhile";
  counter_.reset();  // before its entrance
}

TEST_F(ParkingCounter, AZoneOnABusKeepsItsCountHoweverItEnds) {
  const std::string zone = kZone + std::string("<sensors><s>D1</s></sensors>");
  Pass(sensors_[0]);
  Load(zone);
  Drive(30, 10);
  EXPECT_EQ(Free(), 79);
  EXPECT_EQ(root_.Read(kStateFile), std::string("\0\0\0\x64\0\0\0\x14", 8));
  Load(zone);  // while the module runs on
  EXPECT_EQ(Free(), 79);
  ASSERT_TRUE(DeleteFileW(kStateFile));
  EXPECT_EQ(Free(), 79);
  module_.Start();
  Load(zone);
  Drive(1, 0);
  EXPECT_EQ(Free(), 78);

  counter_->Start();
  Force(L"R$PKC_Z.EMPTY", 50);
  EXPECT_EQ(root_.Read(kStateFile), std::string("\0\0\0\x64\0\0\0\x32", 8));
  Drive(2, 0);
  counter_->Stop();
  ASSERT_TRUE(WaitFor([&] { return counter_->Stopped(); }));
  Load(zone);
  EXPECT_EQ(Free(), 47) << "the place with a sensor belongs to another counter";
}

TEST_F(ParkingCounter, AZoneOnABusKeepsItsCarsThroughAChange) {
  Load(Zone(20, {1}, {2}));
  Drive(9, 3);
  EXPECT_EQ(Free(), 14);
  const struct {
    const char* change;
    std::string zone;
    double free;
  } cases[] = {{"more places", Zone(25, {1}, {2}), 19},
               {"fewer places", Zone(16, {1}, {2}), 10},
               {"a further entrance", Zone(16, {1, 3}, {2}), 10},
               {"entrance and exit exchanged", Zone(16, {2}, {1}), 10}};
  for (const auto& c : cases) {
    Load(c.zone);
    EXPECT_EQ(Free(), c.free) << c.change;
  }
  EXPECT_EQ(root_.Read(kStateFile), std::string("\0\0\0\x10\0\0\0\x06", 8)) << "of 16 places";
  Drive(1, 3);
  EXPECT_EQ(Free(), 8);
  Drive(0, 11);
  EXPECT_EQ(Free(), 0) << "with 19 cars";
  for (const int places : {16, 16, 20, 16, 16}) {  // each change of mode starts it anew too
    Load(Zone(places, {2}, {1}));
    EXPECT_EQ(Free(), places == 20 ? 1 : 0);
  }
  Drive(1, 0);
  EXPECT_EQ(Free(), 1) << "the entrance had counted 3 too many";
  Load(Zone(20, {2}, {1}));
  EXPECT_EQ(Free(), 5);
}

TEST_F(ParkingCounter, CountsFromWhatWasForcedWhileTheBusWasSilent) {
  const struct {
    const char* what;
    int before, after;  // how long it was silent before the forcing and after it, in milliseconds
    bool is_asked;      // in that time
    bool restarts;
  } cases[] = {
      {"known to be silent", 10'000, 10'000, true, false},
      {"and the program starts again", 10'000, 10'000, true, true},
      {"not known yet", 500, 60'000, true, false},
      {"not known yet on a slow bus", 50'000, 500, false, false},
  };
  for (const auto& c : cases) {
    Load(kZone);
    Drive(0, 0);
    Free();
    bus_.Module(9)->silent = true;
    bus_.Module(9)->pulses[0] += 300;  // more than it can tell at once
    LetPass(c.before);
    if (c.is_asked && c.before > 1000) Pass(module_);
    Force(L"R$PKC_Z.EMPTY", 80);
    EXPECT_EQ(Free(), 80) << c.what;
    if (c.restarts) {
      module_.Start();
      Load(kZone);
      EXPECT_EQ(Free(), 80) << c.what;
    }
    LetPass(c.after);
    if (c.is_asked) Pass(module_);
    EXPECT_EQ(Free(), 80) << c.what;
    bus_.Module(9)->silent = false;
    for (int pass = 0; pass < 2; ++pass) {
      Drive(0, 0);
      EXPECT_EQ(Free(), 80) << c.what;
    }
    Drive(1, 0);
    EXPECT_EQ(Free(), 79) << c.what;
    Load(kZone);
    Drive(1, 0);
    EXPECT_EQ(Free(), 78) << c.what;
  }
}

TEST_F(ParkingCounter, KeepsWhatWasForcedWhenItsBrokenModuleIsReplaced) {
  LoadWithEntrance("Broken");
  bus_.Module(9)->silent = true;
  Drive(0, 0);
  Force(L"R$PKC_Z.EMPTY", 80);
  EXPECT_EQ(Free(), 80);
  LoadWithEntrance("New");
  bus_.Module(9)->silent = false;
  Drive(0, 0);
  EXPECT_EQ(Free(), 80);
}

// The module is behind a controller, which keeps the totals.
class ZoneBehindAController : public ParkingCounter {
 protected:
  ZoneBehindAController() {
    udp_.Add(controller_);
    EXPECT_TRUE(udp_.OpenUdp());
    Configure(connection_, 100,
              Format("<Address>127.0.0.1</Address><Socket>%d</Socket><TimeOut>60000</TimeOut>",
                     udp_.Port()));
    connection_.Add(&module_);
  }
  // As after a kill. The module has told nothing yet.
  void Restart() {
    module_.Start();
    Load(kZone);
  }
  void LoseTotals() { root_.Write(kStateFile, root_.Read(kStateFile).substr(0, 8)); }
  double FreeWith(std::array<uint32_t, 8> totals) {
    LetPass(100);
    bus_.Module(9)->pulses = totals;
    connection_.DoWork();
    return Free();
  }

  SimulatedParkingController controller_{bus_};
  SimulatedLine udp_{kUnframed};
  QDDriverConnectionParking connection_;
};

TEST_F(ZoneBehindAController, CountsTheCarsOfItsAbsenceToo) {
  Load(kZone);
  FreeWith({5000, 4000});
  Force(L"R$PKC_Z.EMPTY", 60);
  EXPECT_EQ(Free(), 60);
  EXPECT_EQ(root_.Read(kStateFile),
            std::string("\0\0\0\x64\xFF\xFF\xFC\x40", 8) + "5000 0 +D9-1\n4000 0 -D9-2\n")
      << "40 - 1000";

  Restart();
  EXPECT_EQ(Free(), 60) << "as far as anybody knows";
  bus_.Module(9)->silent = true;
  connection_.DoWork();
  EXPECT_EQ(Free(), 60);
  Load(kZone);
  bus_.Module(9)->silent = false;
  EXPECT_EQ(FreeWith({5002, 4000}), 58);

  LoseTotals();
  Restart();
  EXPECT_EQ(Free(), kNoValue) << "the totals are not there yet";
  EXPECT_EQ(FreeWith({5002, 4000}), 58);
}

TEST_F(ZoneBehindAController, KeepsItsCarsThroughAChange) {
  Load(Zone(15, {1}, {2}));
  FreeWith({5040, 5000, 300, 200});
  Force(L"R$PKC_Z.EMPTY", 11);  // the entrance had counted 36 too many
  EXPECT_EQ(Free(), 11);
  const struct {
    const char* change;
    std::string zone;
    double free;
  } cases[] = {{"more places", Zone(16, {1}, {2}), 12},
               {"a further entrance", Zone(16, {1, 3}, {2}), 12},
               {"a further exit", Zone(16, {1, 3}, {2, 4}), 12},
               {"the first entrance taken away", Zone(16, {3}, {2, 4}), 12},
               {"the first exit taken away", Zone(16, {3}, {4}), 12},
               {"entrance and exit exchanged", Zone(16, {4}, {3}), 12},
               {"both from before again", Zone(16, {1}, {2}), 12}};
  for (const auto& c : cases) {
    module_.Start();
    Load(c.zone);
    EXPECT_EQ(Free(), c.free) << c.change << ", before the controller answers";
    Load(c.zone);
    EXPECT_EQ(FreeWith({5040, 5000, 300, 200}), c.free) << c.change;
  }
  EXPECT_EQ(FreeWith({5043, 5001, 300, 200}), 10);
}

TEST_F(ZoneBehindAController, IsRightFromItsFirstEmptyNightOnWhenItsRampWasWiredTheWrongWayRound) {
  Load(Zone(100, {1}, {2}));
  EXPECT_EQ(FreeWith({10, 30}), 100) << "30 cars have come, and 10 gone";
  Load(Zone(100, {2}, {1}));
  EXPECT_EQ(FreeWith({10, 30}), 100) << "nobody has counted the 20";
  EXPECT_EQ(FreeWith({30, 30}), 100);
  EXPECT_EQ(FreeWith({30, 37}), 93);
}

TEST_F(ZoneBehindAController, GoesOnFromTheFilesOfOlderReleases) {
  const std::string offset("\0\0\0\x64\xFF\xFF\xFC\x40", 8);  // 40 - 1000
  for (const char* totals : {"", "5000 0 D9-1\n4000 0 D9-2\n"}) {
    root_.Write(kStateFile, offset + totals);
    Restart();
    EXPECT_EQ(FreeWith({5002, 4000}), 58) << totals;
    Restart();
    EXPECT_EQ(FreeWith({5002, 4001}), 59) << totals;
  }
}

TEST_F(ZoneBehindAController, CountsAlsoWhenTheControllerNeverTellsOfTheDisplays) {
  QDDriverDeviceHarrow display;
  Start(display, Bus::kDisplay, 7);
  connection_.Add(&display);
  Load(kZone);
  // It is asked for the states of the modules, then for those of the displays.
  controller_.Spoil([asked = 0](Bytes& reply) mutable {
    if (reply[0] == 0x30 && ++asked % 2 == 0) reply[2] = 0;
  });
  FreeWith({5000, 5000});
  EXPECT_EQ(FreeWith({5003, 5000}), 97);
  connection_.Remove(&display);
}

TEST_F(ZoneBehindAController, CountsFromWhatWasForcedBeforeTheControllerAnswered) {
  const auto take = [this](char step) {
    if (step == 'f') return Force(L"R$PKC_Z.EMPTY", 80);
    if (step == 's') {
      LetPass(10'000);
      bus_.Module(9)->silent = true;
      return connection_.DoWork();
    }
    if (step == 'm') {
      LetPass(10'000);
      controller_.Spoil([](Bytes& reply) { reply[2] = 0; });
      connection_.DoWork();
      return controller_.Spoil({});
    }
    if (step == 'l') LoseTotals();
    Restart();
  };
  // Restarts, one of them without the kept totals; forcing; the module's silence in the run, and
  // the controller's for a moment.
  const struct {
    const char* steps;
    uint32_t entered;  // the total when the controller answers
  } cases[] = {{"rf", 5030},    {"rfr", 5030}, {"rfr", 0},   {"sf", 5030},
               {"sfrfr", 5030}, {"lfr", 5030}, {"mf", 5030}, {"fm", 5030}};
  for (const auto& c : cases) {
    Load(kZone);
    FreeWith({5000, 4990});
    for (const char* step = c.steps; *step; ++step) {
      take(*step);
      Free();
    }
    EXPECT_EQ(Free(), 80) << c.steps;
    bus_.Module(9)->silent = false;
    EXPECT_EQ(FreeWith({c.entered, 4990}), 80) << c.steps;
    EXPECT_EQ(FreeWith({c.entered + 1, 4990}), 79) << c.steps;
  }
}

TEST_F(ZoneBehindAController, KeepsWhatWasForcedWhenItsBrokenModuleIsReplaced) {
  LoadWithEntrance("Broken");
  FreeWith({5000});
  bus_.Module(9)->silent = true;
  connection_.DoWork();
  Force(L"R$PKC_Z.EMPTY", 80);
  EXPECT_EQ(Free(), 80);
  LoadWithEntrance("New");
  bus_.Module(9)->silent = false;
  EXPECT_EQ(FreeWith({5000}), 80) << "the controller goes on with the total of that address";
}

TEST_F(ZoneBehindAController, KeepsItsCarsWhenTheTotalsBeginAtZeroAgain) {
  Load(kZone);
  EXPECT_EQ(FreeWith({5033, 5000}), 67);
  EXPECT_EQ(FreeWith({}), 67);
  EXPECT_EQ(FreeWith({5, 1}), 63);
  Restart();
  EXPECT_EQ(FreeWith({5, 1}), 63);

  // While the program is off.
  Restart();
  EXPECT_EQ(FreeWith({}), 63);
  EXPECT_EQ(FreeWith({4, 0}), 59);
  Restart();
  EXPECT_EQ(FreeWith({5, 0}), 58);
}

TEST_F(ParkingCounter, BeginsAnewWithADamagedState) {
  root_.Write(kStateFile, std::string("\0\0\0\x64\0", 5));
  Load(kZone);
  EXPECT_EQ(Free(), 100);
  EXPECT_EQ(LoggedTexts(root_),
            "The car park's counter \"Z\" counts without devices that are not there: Nobody\n"
            "C:\\plant\\Z1.vpc is damaged: its zone of the car park counts anew\n");
}

TEST_F(ParkingCounter, StoresAZoneEachMinuteWhateverTheClockDoes) {
  Load(kZone);
  const auto count_at = [&](int seconds, uint32_t entries) {
    Drive(entries, 0);
    counter_->Count();
    counter_->OneHzCall(ClockedSensor::At(seconds));
  };
  count_at(30, 20);
  count_at(64, 10);
  count_at(90'000, 10);  // it jumps
  count_at(90'001, 10);
  count_at(100, 10);  // and is set back
  count_at(120, 10);
  EXPECT_EQ(History({L"R$PKC_Z.OCCUPANCY", L"R$PKC_Z.EMPTY", L"R$PKC_Z.FULLPERCENT"}, 0, 100'000),
            "0: 25 75 25;60: 60 40 60;89940: 40 60 40;");
  EXPECT_EQ(History({L"R$PKC_Z.FULL", L"R$PKC_Z.TOTAL"}, -60, 60), "-60: - 100;0: 25 100;");
}

TEST_F(ParkingCounter, GoesOnStoringWhenItsClockWasAhead) {
  Load(kZone);
  uint32_t cars = 0;
  // Minutes from the start: the clock is two hours ahead at first.
  for (const int minute : {121, 122, 1, 2, 3, 4, 121, 122, 123}) {
    if (minute == 3) Load(kZone);
    counter_->OneHzCall(ClockedSensor::At(60 * minute - 30));
    Drive(++cars, 0);
    counter_->Count();
    counter_->OneHzCall(ClockedSensor::At(60 * minute));
  }
  const std::string rows = History({L"R$PKC_Z.FULL"}, 0, 3600);
  EXPECT_EQ(std::ranges::count(rows, ';'), 4) << rows;
  EXPECT_EQ(History({L"R$PKC_Z.FULL"}, 7200, 9000), "7200: 28;7260: 36;7320: 45;");
}

TEST_F(ParkingCounter, MakesItsHistoryFromItsSensors) {
  Load("<sensors><s>D1</s><s>D2</s><s>D3</s><s>D4</s></sensors>");
  for (int address = 1; const int comes : {0, 150, 150}) {  // the fourth has no file
    ClockedSensor& sensor = sensors_[address - 1];
    sensor.DoOneHzCall(ClockedSensor::At(0));
    sensor.seconds = comes;
    bus_.Sensor(address++)->occupied = true;
    Pass(sensor);
    sensor.DoOneHzCall(ClockedSensor::At(300));
  }
  EXPECT_EQ(History({L"R$PKC_Z.OCCUPANCY", L"R$PKC_Z.FULLTOTAL", L"R$PKC_Z.EMPTYTOTALPERCENT",
                     L"R$PKC_Z.MOVEMENTS", L"R$PKC_Z.EMPTY", L"R$PKC_Z.FULLPERCENT"},
                    0, 600),
            "0: 66.6667 2.66667 33.3333 3 - -;");
  EXPECT_EQ(History({L"R$PKC_Z.TOTAL", L"R$PKC_Z.OCCUPANCY"}, 0, 600), "0: 4 66.6667;300: 4 -;");
  tagSVariableInfo info;
  EXPECT_TRUE(counter_->VariableInfo(0, info));
  EXPECT_EQ(info.period, 300) << "that of its sensors";
}

}  // namespace
