#include "system/setup_comm_system.h"

#include <gtest/gtest.h>

#include <list>
#include <set>

#include "driversupport/converter_setup.h"
#include "support/meridane_setup.h"
#include "system/device_nodes.h"
#include "testing/simulated_arvel.h"
#include "testing/simulated_car_park.h"
#include "testing/simulated_converter.h"
#include "testing/temporary_root.h"
#include "tools/dates/date_time.h"

namespace {

class PlantSetup : public testing::Test {
 protected:
  static std::string Device(const char* type, const char* name, int station,
                            const char* id = nullptr) {
    const char* map =  // a generic device without one is not asked
        "<variables><variable><id>A</id><name>A</name><type>NUMERIC</type><wr>READ</wr>"
        "<initAddress>0</initAddress><registers>1</registers></variable></variables>";
    return Format(
        "<ChildDevice><Id>%s</Id><Driver>%s</Driver><Name>%s</Name><StNum>%d</StNum>%s"
        "</ChildDevice>",
        id ? id : name, type, name, station, type == std::string_view("GMODBUS") ? map : "");
  }
  static std::string Line(const char* type, const char* name, const std::string& keys,
                          const std::string& devices) {
    return Format(
        "<Device><Driver>%s</Driver><Name>%s</Name>%s<ChildDevices>%s</ChildDevices></Device>",
        type, name, keys, devices);
  }
  static XmlDocument System(const std::string& lines) {
    XmlDocument system;
    EXPECT_TRUE(system.Parse(("<CommSystem>" + lines + "</CommSystem>").c_str()));
    return system;
  }
  struct Cancel : QDSilentProgress {
    explicit Cancel(std::function<bool()> asked) : asked_(std::move(asked)) {}
    bool Cancelled() const override { return asked_(); }
    const std::function<bool()> asked_;
  };
  // "device line reason rate error"
  static std::multiset<std::string> Check(XmlDocument& system) {
    QDSilentProgress progress;
    return Check(system, progress);
  }
  static std::multiset<std::string> Check(XmlDocument& system, QDProgress& progress) {
    QDSetupCommSystem checker;
    checker.LoadCfg(system.Root());
    checker.Start(&progress);
    std::multiset<std::string> found;
    for (int i = 0; i < checker.WarningsSize(); ++i) {
      const auto& warning = *checker.Warning(i);
      const wchar_t* reasons[] = {L"silent", L"no line", L"shared", L"other speed"};
      found.insert(WideToUtf8(Format(L"%s %s %s %d %d", warning.deviceName.Text(),
                                     warning.connectionName.Text(), reasons[warning.reason],
                                     warning.baudRate, warning.canSetBaudRate)));
    }
    return found;
  }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
};

TEST_F(PlantSetup, SettlesTheSpeedOfSerialLinesAndTellsWhatIsWrong) {
  SimulatedArvel good(1), late(2), dead(3);
  late.Misbehave(SimulatedUnit::kException, 2, 1);  // as if at another speed
  late.Set(late.kInputRegisters, late.kRateCode, 0);
  dead.Misbehave(SimulatedUnit::kException, 2);
  SimulatedLine line(kModbusRtu);
  for (SimulatedUnit* unit : {&good, &late, &dead}) line.Add(*unit);
  std::filesystem::create_directories(root_.Path() + "/serial");
  ASSERT_TRUE(line.OpenTerminal(root_.Path() + "/serial/COM3"));
  XmlDocument system =
      System(Line("COM_RS", "Bus", "<Port>3</Port><BaudRate>2400</BaudRate>",
                  Device("Arvel", "Good", 1) + Device("Arvel", "Twin", 1) +
                      Device("Arvel", "Late", 2) + Device("Arvel", "Dead", 3)) +
             Line("COM_RS", "Gone", "<Port>99</Port><BaudRate>9600</BaudRate>",
                  Device("Arvel", "Far", 1) + Device("Fennick", "Module", 2)) +
             Line("COM_GMBTCP", "Net", "<Address>127.0.0.1</Address><Socket>1</Socket>",
                  Device("Arvel", "Unchecked", 1)));
  EXPECT_EQ(Check(system),
            std::multiset<std::string>({"Good Bus shared 57600 0", "Twin Bus shared 57600 0",
                                        "Dead Bus silent 57600 1", "Far Gone no line 9600 1",
                                        "Module Gone no line 19200 1"}));
  EXPECT_EQ(late.Get(late.kHoldingRegisters, late.kRateCode), 3);
  EXPECT_EQ(dead.Requests(), 3 * 4 + 1);  // it knows four speeds
  EXPECT_EQ(system.Value(L"Device?Name=Bus?/ComBaudRate"), L"57600");
  EXPECT_FALSE(system.Node(L"Device?Name=Gone?/ComBaudRate"));
}

TEST_F(PlantSetup, WritesNoSpeedIntoAnotherModel) {
  SimulatedModbusUnit at_speed(1), slow(2);
  SimulatedLine line(kModbusRtu);
  for (SimulatedModbusUnit* analyser : {&at_speed, &slow}) {
    analyser->Set32(analyser->kInputRegisters, 10000, 343'000'001);
    analyser->Set(analyser->kInputRegisters, 1001, 3 << 8);  // where a Sorvan would have a 3
    line.Add(*analyser);
  }
  slow.Misbehave([&line] {
    return std::pair(line.Speed() == 9600 ? SimulatedUnit::kSilent : SimulatedUnit::kHealthy, 0);
  });
  std::filesystem::create_directories(root_.Path() + "/serial");
  ASSERT_TRUE(line.OpenTerminal(root_.Path() + "/serial/COM3"));
  XmlDocument system = System(Line("COM_RS", "Bus", "<Port>3</Port><BaudRate>9600</BaudRate>",
                                   Device("Sorvan", "A", 1) + Device("Sorvan", "B", 2)));
  EXPECT_EQ(Check(system), std::multiset<std::string>({"B Bus silent 9600 1"}));
  for (const auto& analyser : {&at_speed, &slow}) {
    EXPECT_EQ(analyser->Get(analyser->kHoldingRegisters, 1001), 0);
  }
}

TEST_F(PlantSetup, SetsTheSpeedOfAMeterThatMissesEachFifthQuestion) {
  SimulatedModbusUnit meter(1);
  SimulatedLine line(kModbusRtu);
  line.Add(meter);
  meter.Set32(meter.kInputRegisters, 10000, 1'010'000'000);  // it is asked some twenty questions
  meter.Misbehave([&line, heard = 0]() mutable {
    if (line.Speed() != 19200) return std::pair(SimulatedUnit::kSilent, 0);
    return std::pair(++heard % 5 ? SimulatedUnit::kHealthy : SimulatedUnit::kException, 6);
  });
  std::filesystem::create_directories(root_.Path() + "/serial");
  ASSERT_TRUE(line.OpenTerminal(root_.Path() + "/serial/COM3"));
  XmlDocument system = System(Line("COM_RS", "Bus", "<Port>3</Port><BaudRate>9600</BaudRate>",
                                   Device("Sorvan", "Meter", 1)));
  EXPECT_TRUE(Check(system).empty());
  EXPECT_EQ(meter.Get(meter.kHoldingRegisters, 1001), 3);
}

TEST_F(PlantSetup, LeavesTheSpeedOfALineWithGenericDevicesAndTellsWhoHasAnother) {
  SimulatedModbusUnit plc(1), slow(2);
  SimulatedLine line(kModbusRtu);
  line.Add(plc), line.Add(slow);
  const auto at = [&line](int speed) {
    return [&line, speed] {
      return std::pair(line.Speed() == speed ? SimulatedUnit::kHealthy : SimulatedUnit::kSilent, 0);
    };
  };
  plc.Misbehave(at(19200)), slow.Misbehave(at(9600));
  std::filesystem::create_directories(root_.Path() + "/serial");
  ASSERT_TRUE(line.OpenTerminal(root_.Path() + "/serial/COM3"));
  XmlDocument system = System(Line("COM_RS", "Bus", "<Port>3</Port><BaudRate>AUTO</BaudRate>",
                                   Device("GMODBUS", "Plc", 1) + Device("GMODBUS", "Slow", 2)));
  EXPECT_EQ(Check(system), std::multiset<std::string>({"Slow Bus silent 19200 0"}));
  EXPECT_EQ(system.Value(L"Device/ComBaudRate"), L"19200");
}

// Each device works at its speed, and is added to a line that has one or is new.
TEST_F(PlantSetup, SilencesNobodyWhoWorksForAnotherOne) {
  struct Instrument {
    const char* type;
    int speed;  // 0: it is off
  };
  const struct {
    std::vector<Instrument> devices;
    int before, after;  // the line's speed
    const char* found = nullptr;
  } cases[] = {
      {{{"Varrow", 9600}}, 0, 9600},
      {{{"Wendra", 4800}}, 0, 4800},
      {{{"Tamrik", 9600}, {"Varrow", 9600}}, 9600, 9600},
      {{{"Eskel", 19200}, {"Brannoc", 19200}}, 19200, 19200},
      {{{"Eskel", 9600}, {"Varrow", 0}}, 9600, 9600, "Varrow %d Bus silent 9600 0"},
      {{{"Varrow", 9600}, {"Morvath", 19200}}, 9600, 9600, "Morvath %d Bus silent 9600 0"},
      {{{"Tamrik", 9600}, {"Dovrin", 19200}}, 9600, 9600, "Dovrin %d Bus other speed 9600 0"},
      {{{"Dovrin", 19200}, {"Tamrik", 9600}}, 0, 19200, "Tamrik %d Bus other speed 19200 0"},
      {{{"Tamrik", 9600}, {"Fennick", 19200}}, 9600, 9600},  // it brings its speed along
      {{{"Tamrik", 9600}, {"Fennick", 0}}, 9600, 9600, "Fennick %d Bus silent 19200 0"},
      {{{"Eskel", 19200}, {"CO", 19200}}, 19200, 19200},
      {{{"Arvel", 19200}, {"GMODBUS", 19200}}, 19200, 19200},
      {{{"Arvel", 9600}, {"GMODBUS", 9600}}, 0, 9600},
  };
  std::filesystem::create_directories(root_.Path() + "/serial");
  std::list<SimulatedModbusUnit> units;
  std::list<SimulatedLine> lines;
  std::string drivers;
  std::multiset<std::string> expected;
  for (const auto& c : cases) {
    SimulatedLine& line = lines.emplace_back(kModbusRtu);
    const int port = static_cast<int>(lines.size());
    std::string devices;
    for (int station = 0; const auto& [type, speed] : c.devices) {
      devices += Device(type, Format("%s %d", type, port).c_str(), ++station);
      line.Add(units.emplace_back(station));
      units.back().Misbehave([&line, speed] {
        return std::pair(line.Speed() == speed ? SimulatedUnit::kHealthy : SimulatedUnit::kSilent,
                         0);
      });
    }
    ASSERT_TRUE(line.OpenTerminal(Format("%s/serial/COM%d", root_.Path(), port)));
    drivers +=
        Line("COM_RS", "Bus",
             Format("<Port>%d</Port><ComBaudRate>%d</ComBaudRate>", port, c.before), devices);
    if (c.found) expected.insert(Format(c.found, port));
  }
  XmlDocument system = System(drivers);
  EXPECT_EQ(Check(system), expected);
  for (int i = 0; i < std::ssize(cases); ++i) {
    EXPECT_TRUE(HasNumber(*ChildrenAt(system.Root(), L"")[i], L"ComBaudRate", cases[i].after))
        << "line " << i + 1;
  }
}

TEST_F(PlantSetup, ACancelLeavesNobodyBehindAtTheFormerSpeed) {
  SimulatedModbusUnit first(1), second(2), off(3);
  SimulatedLine line(kModbusRtu);
  off.Misbehave(SimulatedUnit::kSilent);
  line.Add(off);
  const auto rate_code = [](const SimulatedModbusUnit& meter) {
    return meter.Get(meter.kHoldingRegisters, 1001);
  };
  for (SimulatedModbusUnit* meter : {&first, &second}) {
    meter->Set32(meter->kInputRegisters, 10000, 1'010'000'000);
    const int lost = meter == &second ? 1 : 0;  // replies
    meter->Misbehave([&line, lost, heard = 0]() mutable {
      const bool answers = line.Speed() == 19200 && heard++ >= lost;
      return std::pair(answers ? SimulatedUnit::kHealthy : SimulatedUnit::kSilent, 0);
    });
    line.Add(*meter);
  }
  std::filesystem::create_directories(root_.Path() + "/serial");
  ASSERT_TRUE(line.OpenTerminal(root_.Path() + "/serial/COM3"));
  XmlDocument system = System(
      Line("COM_RS", "Bus", "<Port>3</Port><ComBaudRate>19200</ComBaudRate>",
           Device("Sorvan", "A", 1) + Device("Sorvan", "B", 2) + Device("Tamrik", "Off", 3)));
  Cancel at_once([] { return true; });
  Check(system, at_once);
  EXPECT_EQ(first.Requests() + second.Requests() + off.Requests(), 0);
  EXPECT_EQ(system.Value(L"Device/ComBaudRate"), L"19200");

  Cancel halfway([&] { return rate_code(first) != 0; });
  Check(system, halfway);
  EXPECT_EQ(rate_code(first), rate_code(second));
  EXPECT_EQ(system.Value(L"Device/ComBaudRate"), L"9600");
  EXPECT_LE(off.Requests(), 3);
}

TEST_F(PlantSetup, ACancelLeavesAConverterAlone) {
  SimulatedConverter converter;
  SimulatedModbusUnit off(1);
  off.Misbehave(SimulatedUnit::kSilent);
  SimulatedLine line(kModbusRtu);
  line.Add(off);
  ASSERT_TRUE(line.OpenUdp());
  XmlDocument system =
      System(Line("COM_UDP", "Far",
                  Format("<Address>127.0.0.1</Address><Socket>%d</Socket><SocketCfg>%d</SocketCfg>",
                         line.Port(), converter.Port()),
                  Device("GMODBUS", "Off", 1)));
  Cancel while_asked([&] { return off.Requests() > 0; });
  Check(system, while_asked);
  EXPECT_LE(converter.Unit().Requests(), 4);  // reads; each other speed would take some more
}

TEST_F(PlantSetup, KnowsWhichLinesWereRewired) {
  const auto device = [](const char* name, int station, const char* more) {
    return Format("<ChildDevice><Id>%d</Id><Name>%s</Name><StNum>%d</StNum>%s</ChildDevice>",
                  station, name, station, more);
  };
  const auto line = [](int id, const char* more, const std::string& devices) {
    return Format("<Device><Id>%d</Id>%s<ChildDevices>%s</ChildDevices></Device>", id, more,
                  devices);
  };
  const XmlDocument before = System(line(1, "", device("A", 1, "")) + line(2, "", "") +
                                    line(3, "<BaudRate>AUTO</BaudRate>", "") + line(4, "", ""));
  XmlDocument after =
      System(line(1, "<Name>Cellar</Name>", device("B", 1, "<Description>Pump</Description>")) +
             line(2, "", device("New", 2, "")) + line(3, "<BaudRate>9600</BaudRate>", "") +
             line(5, "", ""));
  NoteRenamedDevices(before.Root(), after.Root());
  EXPECT_EQ(RewiredLines(before.Root(), after.Root()), std::set<QDWString>({L"2", L"3", L"5"}));
}

TEST_F(PlantSetup, SetsEachSensorOfAGroupToTheSpeedOfTheLine) {
  constexpr int kPresent[] = {1, 2, 3};  // the other two are told as one
  SimulatedParkingBus bus;
  SimulatedLine line(kUnframed);
  for (const int address : kPresent) {
    bus.Add(bus.kSensor, address)->baud = address == 1 ? 9600 : 19200;
  }
  bus.AddTraffic([&] {
    for (const int address : kPresent) {
      const auto sensor = bus.Sensor(address);
      sensor->silent = sensor->baud != line.Speed();
    }
  });
  line.Add(bus);
  std::filesystem::create_directories(root_.Path() + "/serial");
  ASSERT_TRUE(line.OpenTerminal(root_.Path() + "/serial/COM3"));
  XmlDocument system = System(
      Line("COM_RS", "Bus", "<Port>3</Port><BaudRate>9600</BaudRate>",
           "<ChildDevice><Driver>Cadwel</Driver><Name>Group</Name><StNum>1</StNum><Addresses>"
           "<Address>2</Address><Address>3</Address><Address>4</Address><Address>5</Address>"
           "</Addresses></ChildDevice>"));
  EXPECT_EQ(Check(system), std::multiset<std::string>({"Group Bus silent 9600 1"}));
  for (const int address : kPresent) EXPECT_EQ(bus.Sensor(address)->baud, 9600) << address;
}

TEST_F(PlantSetup, SetsAConverterToTheSpeedOfItsLine) {
  SimulatedConverter converter;
  SimulatedArvel meter(1);
  SimulatedLine line(kModbusRtu);
  line.Add(meter);
  ASSERT_TRUE(line.OpenUdp());
  XmlDocument system =
      System(Line("COM_UDP", "Far",
                  Format("<Address>127.0.0.1</Address><Socket>%d</Socket><SocketCfg>%d</SocketCfg>"
                         "<BaudRate>9600</BaudRate>",
                         line.Port(), converter.Port()),
                  Device("Arvel", "Meter", 1)));
  EXPECT_TRUE(Check(system).empty());
  QDCarvix client;
  QDCarvix::Cfg setup;
  client.Setup("127.0.0.1", static_cast<WORD>(converter.Port()));
  ASSERT_TRUE(client.GetCfg(setup, 5000));
  EXPECT_EQ(setup.baudRate, 9600);
  EXPECT_FALSE(system.Node(L"Device/ComBaudRate"));
}

TEST_F(PlantSetup, LeavesTheSpeedBehindAConverterThatCannotBeSet) {
  SimulatedArvel meter(1);
  meter.Misbehave(SimulatedUnit::kException, 2, 1);  // not found at once
  SimulatedLine line(kModbusRtu);
  line.Add(meter);
  ASSERT_TRUE(line.OpenUdp());
  XmlDocument system =
      System(Line("COM_UDP", "Far",
                  Format("<Address>127.0.0.1</Address><Socket>%d</Socket><SocketCfg>1</SocketCfg>",
                         line.Port()),
                  Device("Arvel", "Meter", 1)));
  EXPECT_TRUE(Check(system).empty());
  EXPECT_EQ(meter.Get(meter.kHoldingRegisters, meter.kRateCode), 0);
}

TEST_F(PlantSetup, HistoryFollowsRenamedDevicesThroughACrash) {
  const QDDateTime now = QDDateTime::UTC();
  const auto file = [&](const wchar_t* name) {
    return Format(L"..\\Data\\%04d\\%02d\\%s %02d-%04d.std", now.Year(), now.Month(), name,
                  now.Month(), now.Year());
  };
  const XmlDocument before = System(Line("COM_RS", "Bus", "",
                                         Device("Arvel", "A", 1) + Device("Arvel", "B", 2) +
                                             Device("Arvel", "C", 3) + Device("Arvel", "Gone", 4)));
  // A and B exchange their names, and C takes that of a device that is gone.
  const XmlDocument renamed = System(
      Line("COM_RS", "Bus", "", Device("Arvel", "B", 1, "A") + Device("Arvel", "A", 2, "B")) +
      Line("COM_RS", "Other", "", Device("Arvel", "Gone", 3, "C")));
  for (const int saves : {3, 1, 0}) {  // before the program is killed
    for (const wchar_t* name : {L"A", L"B", L"C", L"Gone", L"A~1"}) {
      root_.Write(file(name).c_str(), WideToUtf8(name));
    }
    XmlDocument system(renamed), disk;
    NoteRenamedDevices(before.Root(), system.Root());
    disk = system;
    int saved = 0;
    const auto save = [&] {
      if (saved++ >= saves) return false;
      disk = system;
      return saved < saves;
    };
    EXPECT_EQ(RenameDevicesHistory(system.Root(), save), saves == 3);
    EXPECT_TRUE(RenameDevicesHistory(disk.Root(), [] { return true; }));
    EXPECT_EQ(root_.Read(file(L"A").c_str()) + root_.Read(file(L"B").c_str()) +
                  root_.Read(file(L"Gone").c_str()) + root_.Read(file(L"Gone~1").c_str()) +
                  root_.Read(file(L"A~1").c_str()),
              "BACGoneA~1")
        << saves;
    EXPECT_FALSE(disk.Node(L"Device/ChildDevices/ChildDevice/HistoryFiles"));
    DeleteFileW(file(L"Gone~1").c_str());
  }
}

}  // namespace
