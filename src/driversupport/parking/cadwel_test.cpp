#include <set>

#include "driversupport/logged/eve_logger_data.h"
#include "driversupport/parking/bus_testing.h"
#include "testing/logged_texts.h"

namespace {

constexpr int kDay = 86400;
constexpr char kGroup[] = "<Addresses><Address>261</Address><Address>262</Address></Addresses>";

class Cadwel : public BusTest {
 protected:
  void Begin(const std::string& elements = "") {
    for (const int address : {261, 262}) bus_.Add(Bus::kSensor, address);
    Start(sensor_, Bus::kSensor, 260, elements);
    sensor_.DoOneHzCall(sensor_.Now());
  }
  void See(int seconds, bool occupied) {
    sensor_.seconds = seconds;
    bus_.Sensor(260)->silent = false;
    bus_.Sensor(260)->occupied = occupied;
    Pass(sensor_);
  }
  void Lose(int seconds) {
    sensor_.seconds = seconds;
    bus_.Sensor(260)->silent = true;
    Pass(sensor_);
  }
  void Tick(int seconds) { sensor_.DoOneHzCall(ClockedSensor::At(seconds)); }
  // A change of mode and a new start of the program make the sensor anew.
  void Restart(int seconds) {
    sensor_.seconds = seconds;
    sensor_.Start();
    Tick(seconds);
  }
  std::string Records() { return History({L"D260.MOVEMENTS", L"D260.OCCUPANCY"}, -kDay, kDay); }

  // Stays as "begin/flags-end/flags", events as their texts. An end that nobody saw has no time.
  std::string Events(const wchar_t* variable, int from, int to) {
    QDEveLoggerInfo info;
    info.AddVariable(variable);
    QDEveLoggerData data;
    data.Setup(info);
    data.SelectData(ClockedSensor::At(from), ClockedSensor::At(to));
    const auto end = [](const QDDateTime& time, uint32_t flags) {
      const int seconds = (time - ClockedSensor::At(0)).TotalSeconds();
      if (time.Valid()) return Format("%d/%d", seconds, static_cast<int>(flags));
      return flags ? Format("/%d", static_cast<int>(flags)) : "";
    };
    std::string text;
    for (const auto& record : data.RecordGroup()) {
      for (int i = 0; i < record.NValues(0); ++i) {
        QDValue value;
        record.Value(0, i, value);
        const auto* stay = static_cast<const QDValueComplexInterval*>(value.Complex());
        text += stay ? end(stay->Begin(), stay->BeginFlags()) + "-" +
                           end(stay->End(), stay->EndFlags()) + " "
                     : value.XmlString().Text();
      }
    }
    return text;
  }

  ClockedSensor sensor_;
};

TEST_F(Cadwel, IsAskedMoreOftenWhereItsWholeBusIsSilent) {
  struct : InstantLine {
    using InstantLine::InstantLine;
    std::chrono::milliseconds Patience() const override { return std::chrono::hours(1); }
  } line(bus_);
  Begin();
  for (const char* sent : {"260:16", "260:16 260:16 260:16"}) {
    while (sensor_.Work(line) == 1) continue;
    EXPECT_TRUE(bus_.TakeRequests().ends_with(sent));
    line.NoteSilence(Silence::Time::clock::now());
    bus_.Sensor(260)->silent = true;
  }
}

TEST_F(Cadwel, ShowsItsModeAfterTheStart) {
  const struct {
    const char *elements, *sent;
    double mode;
  } cases[] = {
      {"", "260:5 260:25 260:16", 0},
      {"<Mode>RESERVED</Mode>", "260:5 260:27 260:16", 1},
      {"<Mode>RESERVED</Mode><Handicapped>T</Handicapped>", "260:5 260:25 260:16", 0},
      {"<Mode>FORBIDDEN</Mode>", "260:5 260:26 260:16", 2},
  };
  for (const auto& c : cases) {
    Begin(c.elements);
    EXPECT_EQ(Read(L"D260.STATE"), -1);
    EXPECT_EQ(Pass(sensor_), c.sent);
    EXPECT_EQ(Read(L"D260.MODE"), c.mode) << c.elements;
  }
  Lose(1);
  See(2, false);
  EXPECT_EQ(Pass(sensor_), "260:26 260:16") << "it may have been without power";
  Force(L"D260.MODE", 3);
  EXPECT_EQ(Pass(sensor_), "260:16");
  EXPECT_EQ(Info(L"D260.MODE").enum_codes, (std::vector{0, 1, 2}));
  Begin("<Handicapped>T</Handicapped>");
  EXPECT_EQ(Info(L"D260.MODE").enum_codes, (std::vector{0, 2}));
}

TEST_F(Cadwel, IsToldItsModeEveryFiveMinutesUnlessThatIsNormal) {
  Begin();
  for (const auto& [mode, sent] : {std::pair(0, "260:16"), {1, "260:27 260:16"}}) {
    Force(L"D260.MODE", mode);
    for (int i = 0; i < 2; ++i) Pass(sensor_);
    EXPECT_EQ(Pass(sensor_), "260:16");
    sensor_.seconds += 300;
    Pass(sensor_);
    EXPECT_EQ(Pass(sensor_), sent) << "its bus may have been without power for some seconds";
    EXPECT_EQ(Pass(sensor_), "260:16");
  }
}

// A controller takes a while for each order, and all other places would wait for them.
TEST_F(Cadwel, IsToldItsModeAgainAtAnotherTimeThanTheOthers) {
  constexpr int kSensors = 5;
  std::set<int> times;
  for (int address = 270; address < 270 + kSensors; ++address) {
    ClockedSensor sensor;
    Start(sensor, Bus::kSensor, address, "<Mode>RESERVED</Mode>");
    for (int i = 0; i < 3; ++i) Pass(sensor);
    for (; sensor.seconds < 300; ++sensor.seconds) {
      if (Pass(sensor).find(":27") != std::string::npos) times.insert(sensor.seconds);
    }
  }
  EXPECT_EQ(times.size(), size_t{kSensors});
}

TEST_F(Cadwel, KeepsAForcedModeUntilItsConfigurationHasAnotherOne) {
  const auto mode_after = [this](const char* elements) {
    ClockedSensor anew;
    Configure(anew, 260, elements);
    anew.Start();
    Pass(anew);
    return Read(L"D260.MODE");
  };
  Begin();
  Pass(sensor_);
  Force(L"D260.MODE", 1);
  Pass(sensor_);
  sensor_.SetName(L"Old");
  sensor_.SetId(L"Old");
  EXPECT_EQ(mode_after(""), 1);
  EXPECT_EQ(bus_.Sensor(260)->lamp, 27);
  EXPECT_EQ(mode_after("<Mode>FORBIDDEN</Mode>"), 2);
  EXPECT_EQ(mode_after(""), 0);
}

TEST_F(Cadwel, TellsWhatWasForcedInVainButNotTheModeOfItsConfiguration) {
  for (const bool forced : {false, true}) {
    ClockedSensor silent;
    Configure(silent, 263, "<Mode>RESERVED</Mode>");
    silent.Start();
    if (forced) Force(L"D263.MODE", 2);
  }
  EXPECT_EQ(LoggedTexts(root_), "\"D263\" was left without the value forced on MODE\n");
}

TEST_F(Cadwel, OffersWhatItsModelHas) {
  Begin();
  bus_.Sensor(260)->model = 7;
  EXPECT_EQ(Pass(sensor_), "260:5");
  EXPECT_EQ(sensor_.Status(), kStatusWrongModel);
  bus_.Sensor(260)->model = 29;
  Pass(sensor_);
  EXPECT_EQ(sensor_.Status(), kStatusCommunicating);
  EXPECT_FALSE(Offers(L"D260.BRIGHT"));
  EXPECT_EQ(sensor_.Flags(), 12406u);
  EXPECT_FALSE(sensor_.CanBaudRateCommunicate(9600));
  EXPECT_TRUE(sensor_.CanBaudRateCommunicate(4800));
}

TEST_F(Cadwel, SpeaksForItsGroup) {
  Begin(kGroup + std::string("<Mode>RESERVED</Mode>"));
  Pass(sensor_);
  EXPECT_EQ(Pass(sensor_), "260:16 261:16 262:16 260:27 261:27 262:27");
  bus_.Sensor(261)->occupied = true;
  Force(L"D260.BRIGHT", 50);
  EXPECT_EQ(Pass(sensor_),
            "260:65=0182 261:65=0182 262:65=0182 260:16 261:16 260:26 261:26 262:26");
  EXPECT_EQ(Read(L"D260.STATE"), 2);
  EXPECT_EQ(Read(L"D260.BRIGHT"), 50);

  bus_.Sensor(262)->silent = true;
  EXPECT_FALSE(sensor_.SetupDeviceCommunications(line_, 0, 9600));
  EXPECT_EQ(bus_.TakeRequests(), "260:81 261:81 262:81 262:81 262:81");
  EXPECT_TRUE(sensor_.SetupDeviceCommunications(line_, 260, 0));
  EXPECT_FALSE(sensor_.SetupDeviceCommunications(line_, 260, 2400));
  EXPECT_FALSE(sensor_.SetupDeviceCommunications(line_, 259, 4800));
  EXPECT_EQ(bus_.TakeRequests(), "");

  XmlDocument saved = Parsed(kGroup);
  sensor_.SaveCfg(*saved.Root());
  EXPECT_EQ(XmlOf(saved.Node(L"Addresses")), kGroup);
  EXPECT_TRUE(saved.Erase(L"Addresses") && !saved.Node(L"Addresses"));
  EXPECT_EQ(saved.Value(L"Mode"), L"RESERVED");
}

TEST_F(Cadwel, KeepsItsAlarmThroughAShortSilence) {
  Begin();
  EXPECT_FALSE(sensor_.SetAlarmTime(-1));
  EXPECT_TRUE(sensor_.SetAlarmTime(600));
  sensor_.Start();
  See(10, true);
  See(609, true);
  EXPECT_EQ(Read(L"D260.ALARM"), 0);
  See(610, true);
  EXPECT_EQ(Read(L"D260.ALARM"), 1);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 600);
  Lose(620);
  Lose(630);
  EXPECT_EQ(sensor_.Status(), kStatusNoCommunication);
  EXPECT_EQ(Read(L"D260.STATE"), 0);
  EXPECT_EQ(Read(L"D260.ALARM"), 1);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 600);
  Lose(1230);
  EXPECT_EQ(Read(L"D260.ALARM"), 0);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 0);
  See(1240, false);
  EXPECT_EQ(Read(L"D260.STATE"), 1);
  EXPECT_EQ(Events(L"D260.TEVE", 0, kDay), "<textId>IDS_33992</textId><textId>IDS_33990</textId>");
}

TEST_F(Cadwel, StoresEachSecondOfAStayOnce) {
  Begin();
  See(100, true);
  See(250, false);
  Tick(300);
  See(540, true);
  See(603, false);  // after the boundary, before the save
  Tick(604);
  See(901, true);
  Tick(902);
  Tick(1200);  // nothing was polled
  See(1400, true);
  Tick(1500);
  See(1530, false);
  See(1560, true);
  Lose(1700);
  Tick(1800);
  EXPECT_EQ(Records(), "0: 1 50;300: 1 20;600: 1 1;1200: 0 100;1500: 1 90;");
}

TEST_F(Cadwel, KeepsTheSumsOfARecordThatCannotBeStored) {
  Begin();
  root_.Write(L"C:\\data\\2024", "a file in the folder's place");
  See(150, true);
  Tick(300);
  ASSERT_TRUE(DeleteFileW(L"C:\\data\\2024"));
  Tick(600);
  EXPECT_EQ(Records(), "300: 1 75;");
}

TEST_F(Cadwel, LoadsItsStays) {
  Begin();
  See(10, true);
  See(20, false);
  See(30, true);
  See(30, false);
  See(40, true);
  Lose(50);
  See(60, false);
  Lose(70);
  See(80, true);
  sensor_.Start();  // forgets the car
  See(900, true);
  See(2 * kDay, false);
  See(3 * kDay, true);
  EXPECT_EQ(Events(L"D260.TMOV", 15, 1000), "30/2-30/1 40/2-60/1 70/0- 80/2-/2 900/2-172800/1 ");
  EXPECT_EQ(Events(L"D260.TMOV", 0, 15), "10/2-20/1 ");
  EXPECT_EQ(Events(L"D260.TMOV", kDay, 4 * kDay), "259200/2- ");
  sensor_.Start();
  See(4 * kDay, false);
  EXPECT_EQ(Events(L"D260.TMOV", kDay, 4 * kDay), "259200/2-/1 ");
}

TEST_F(Cadwel, GoesOnWithAStayThroughAShortSilence) {
  Begin();
  See(10, true);
  Tick(300);
  Lose(310);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 0);
  Tick(600);
  Lose(900);
  See(909, true);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 899);
  EXPECT_EQ(Read(L"D260.BUSYDATE"), ClockedSensor::At(10).UTC2LTC().OleDateTime());
  Tick(1200);
  Lose(1210);
  sensor_.Start();  // while it is silent
  Lose(1300);
  See(1400, true);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 1390);
  Lose(1500);
  See(1600, false);
  See(1610, true);
  Lose(2000);
  See(2600, true);  // nobody knows which car it is
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 0);
  EXPECT_EQ(Events(L"D260.TMOV", 0, kDay), "10/2-1600/1 1610/2-2000/0 2600/2- ");
  EXPECT_EQ(Records(), "0: 1 96.66;900: 0 100;");
}

TEST_F(Cadwel, GoesOnWithAStayWhileItsLineIsClosedForAShortTime) {
  const auto close = [&](int seconds) {
    sensor_.seconds = seconds;
    line_.is_open = false;
    Pass(sensor_);
    line_.is_open = true;
  };
  Begin();
  See(0, true);
  close(200);
  See(790, true);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 790);
  Tick(900);
  close(910);
  Tick(1200);
  Tick(1500);
  See(1650, true);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 0);
  Tick(1800);
  EXPECT_EQ(Events(L"D260.TMOV", 0, kDay), "0/2-910/0 1650/2- ");
  EXPECT_EQ(Records(), "600: 1 100;1500: 1 100;") << "the time that nobody watched does not count";
}

TEST_F(Cadwel, GoesOnWithAStayThatItSawUntilAMomentAgo) {
  Begin();
  See(10, true);
  Tick(300);
  Restart(310);
  See(320, true);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 310);
  EXPECT_EQ(Read(L"D260.BUSYDATE"), ClockedSensor::At(10).UTC2LTC().OleDateTime());
  Tick(600);
  Restart(610);
  See(620, false);  // it has left meanwhile
  See(700, true);
  Tick(900);
  Restart(5000);  // another car may have taken the place
  See(5010, true);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 0);
  Restart(5020);  // before its first record
  See(5030, true);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 20);
  Tick(5100);
  EXPECT_EQ(Events(L"D260.TMOV", 0, kDay), "10/2-620/1 700/2-/2 5010/2- ");
  EXPECT_EQ(History({L"D260.MOVEMENTS"}, 0, 5100), "0: 1;300: 0;600: 1;4800: 1;");
  EXPECT_EQ(History({L"D260.OCCUPANCY"}, 300, 600), "300: 100;");

  constexpr int kNextMonth = kDay / 2;
  See(kNextMonth - 10, true);
  Tick(kNextMonth);
  Restart(kNextMonth + 100);
  See(kNextMonth + 110, true);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), kNextMonth + 110 - 5010);

  root_.Write(sensor_.FilePath(sensor_.Now(), QDDriverDevice::kFileEve),
              "nobody knows who came and left this month");
  Restart(kNextMonth + 120);
  See(kNextMonth + 130, true);
  EXPECT_EQ(Read(L"D260.BUSYTIME"), 0);
}

TEST_F(Cadwel, CountsTheCarsThatCameAndLeftJustBeforeANewStart) {
  Begin();
  See(10, true);
  Tick(300);
  for (const int seconds : {310, 330}) {
    See(seconds, false);
    See(seconds + 10, true);
  }
  See(350, false);
  Restart(355);
  See(360, false);
  Tick(600);
  EXPECT_EQ(History({L"D260.MOVEMENTS"}, 0, 600), "0: 1;300: 2;");
}

TEST_F(Cadwel, ReadsItsSetup) {
  const auto height = [](int value, int most) {
    return Format(
        "<height><value>%d</value><minValue>150</minValue><maxValue>%d</maxValue></height>", value,
        most);
  };
  const std::string brightness =
      "<brightness><value>250</value><minValue>10</minValue><maxValue>250</maxValue></brightness>";
  const struct {
    int model, firmware, code;
    std::string setup;
  } cases[] = {{2, 12, 9, ""},
               {29, 12, 17, height(300, 300)},
               {29, 12, 18, height(155, 300)},
               {43, 11, 17, height(310, 400)},
               {43, 12, 22, brightness + height(400, 400)}};
  Begin();
  EXPECT_EQ(ReadSetup(sensor_), "failed") << "it starts";
  Pass(sensor_);
  for (const auto& c : cases) {
    bus_.Sensor(260)->model = c.model;
    bus_.Sensor(260)->firmware = c.firmware;
    bus_.Sensor(260)->height_code = c.code;
    EXPECT_EQ(ReadSetup(sensor_), c.setup);
  }
  EXPECT_EQ(cfg_.Document().Value(L"information/stNum"), L"0104");
  EXPECT_EQ(cfg_.Document().Value(L"information/model"), L"Cadwel3");
  EXPECT_EQ(cfg_.Document().Value(L"information/version"), L"1.2");
}

TEST_F(Cadwel, WritesItsSetupAndHeight) {
  const auto height = [](int value) { return Format("<height><value>%d</value></height>", value); };
  Begin();
  Pass(sensor_);
  EXPECT_EQ(WriteSetup(sensor_, ""), "");
  EXPECT_EQ(WriteSetup(sensor_, height(320) + "<brightness><value>16</value></brightness>"),
            "260:65=0110 260:17=12");
  EXPECT_EQ(WriteSetup(sensor_, height(149)), " failed");
  EXPECT_EQ(WriteSetup(sensor_, "<brightness><value>251</value></brightness>"), " failed");

  const auto send = [&](int cm) {
    return Serve(sensor_, line_, [&] { return sensor_.SetDeviceHeight(cm); });
  };
  for (const auto& [cm, code] :
       {std::pair(100, 8), {159, 8}, {189, 10}, {200, 11}, {279, 15}, {500, 22}}) {
    EXPECT_TRUE(send(cm));
    EXPECT_EQ(bus_.Sensor(260)->height_code, code) << cm;
  }
  Begin(kGroup);
  bus_.Sensor(260)->model = 29;
  Pass(sensor_);
  EXPECT_EQ(WriteSetup(sensor_, height(350)), " failed");
  bus_.Sensor(261)->refuses_height = true;
  EXPECT_FALSE(send(350));
  EXPECT_EQ(bus_.TakeRequests(), "260:17=11 261:17=11 261:17=11");
}

}  // namespace
