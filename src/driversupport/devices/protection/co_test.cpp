#include "driversupport/devices/protection/co.h"

#include "driversupport/devices/common/relay_testing.h"
#include "support/file_names.h"
#include "tools/format.h"

namespace {

using CO = QDDriverDeviceCO;

// Of 33 entries the first is sensor 200, analogue, and the last sensor 7, conventional.
class COTest : public RelayTest<CO> {
 protected:
  COTest() {
    Put(0, {0,  77, 12 << 8 | 33, 0x0101, 4,   5,   0x0102, 7, 8,    0x0304, 10,
            11, 12, 0x3C41,       38,     150, 100, 50,     2, 0x0A, 0x12,   21});
    Put(4117, {200 << 8, 0x1800 | 60, 9});
    Put(4213, {7 << 8 | 1, 0x6000 | 35, 250});
  }
};

TEST_F(COTest, ReadsItselfAndTheSensorsOfItsTable) {
  Poll();
  Poll();
  EXPECT_EQ(relay_.reads, "4+18 4117+96 4213+3 ");
  ExpectReadings(
      device_,
      {{L"CALARM", 4},    {L"CEXT2", 8},        {L"CPFAIL", 2},         {L"CPEXT1", 3},
       {L"COMX", 10},     {L"COI", 11},         {L"TMX", 20},           {L"TI", 25},
       {L"TMN", -2},      {L"LEVELEXT1CO", 50}, {L"RELAY_ALARM_CO", 1}, {L"RELAY_EXT2_CO", 0},
       {L"MUTE_CO", 0},   {L"BAT_RES", 1},      {L"PWMCO", 21},         {L"TI200", 20},
       {L"STATUS200", 8}, {L"ERR_200", 1},      {L"REPOSE_200", 1},     {L"TYPE7", 1},
       {L"STATUS7", 96},  {L"ALARM_7", 1},      {L"EXT1_7", 0},         {L"COI7", 250}});
  EXPECT_FALSE(Offers(L"TI1"));
  EXPECT_NE(std::string(Info(L"ALARM_200").title_xml).find(">200<"), std::string::npos);
  EXPECT_EQ(Index(L"STATUS"), 2605u);

  Put(19, {0x41});
  Poll();
  EXPECT_FALSE(device_.HasValue(Index(L"COMN")));
  relay_.silent = true;
  Poll();
  ExpectReadings(device_, {{L"STATUS", 34}, {L"MUTE_CO", 1}, {L"TI7", -5}});
}

TEST_F(COTest, KeepsItsSensorsWhenAGatewayLosesAPartOfTheirTable) {
  Put(4213, {0xFFFF, 0xFFFF, 0xFFFF});
  Poll();
  Put(4213, {7 << 8 | 1, 0x6000 | 35, 250});
  Poll();
  EXPECT_TRUE(Offers(L"TI7"));
}

TEST_F(COTest, ShowsItsSensorsInTheStatusTree) {
  Poll();
  QDString xml;
  EXPECT_FALSE(device_.getTreeStatusXml(xml));
  EXPECT_STREQ(xml.Text(),
               "<device><id>1_ANALOG</id><device><id>1_STATUS200</id><imageId>STATUS_ERROR"
               "</imageId></device><imageId>COSENSOR_ERROR</imageId></device>"
               "<device><id>1_CONVENTIONAL</id><device><id>1_STATUS7</id><imageId>STATUS_WARNING"
               "</imageId></device><imageId>COSENSOR_WARNING</imageId></device>");
  relay_.silent = true;
  Poll();
  device_.getTreeStatusXml(xml);
  EXPECT_STREQ(xml.Text(),
               "<device><id>1_ANALOG</id><device><id>1_STATUS200</id><imageId>STATUS_TIMEOUT"
               "</imageId></device><imageId>COSENSOR_ERROR</imageId></device>"
               "<device><id>1_CONVENTIONAL</id><device><id>1_STATUS7</id><imageId>STATUS_TIMEOUT"
               "</imageId></device><imageId>COSENSOR_ERROR</imageId></device>");
  device_.SetId(L"A&B");
  device_.getTreeStatusInfoXml(xml);
  XmlDocument tree;
  ASSERT_TRUE(tree.Parse(Format("<all>%s</all>", xml.Text()).c_str()));
  EXPECT_EQ(tree.Root()->Size(), 4);
  EXPECT_TRUE(tree.Root()->Node(L"device?id=A&B_STATUS7?"));
}

TEST_F(COTest, StoresEachSensorApartAndLoadsInTheUsersUnit) {
  int minutes = 0;
  for (int alarms : {65530, 4, 2}) {
    Put(4, {alarms});
    StoreAt(minutes += 15);
  }
  EXPECT_TRUE(QDStdFile().Open(L"C:\\data\\2024\\05\\Line 1 007 05-2024.sco", true));
  EXPECT_EQ(History({L"CALARM", L"CALARME"}), "- 65530.00;10.00 4.00;- 2.00;");
  CO silent;
  EXPECT_TRUE(silent.LoadCfg(*cfg_.Root()) && silent.Start());
  unsigned index = 0;
  EXPECT_TRUE(silent.LockVariable(L"TI7", index)) << "its history stays";
  EXPECT_FALSE(silent.LockVariable(L"TI8", index));
  EXPECT_TRUE(
      History({L"TMN", L"TI7", L"TI200", L"COI7"}).starts_with("-2.00 -5.00 20.00 250.00;"));

  XmlDocument units;
  units.Parse("<UnitSetup><Unit><Name>TI</Name><Factor>1</Factor></Unit></UnitSetup>");
  device_.UpdateUserUnits(*units.Root());
  ExpectReadings(device_, {{L"TI7", 23}, {L"TI", 77}, {L"COI7", 250}});
  EXPECT_TRUE(History({L"TI", L"TI7", L"COI7"}).starts_with("77.00 23.00 250.00;"));
}

TEST_F(COTest, KeepsWhatWasMeasuredBeforeASensorWasLost) {
  device_.DoOneHzCall(At(0, -1));
  Poll();
  Put(10, {0, 0, 0, 0});
  Put(19, {0x40});
  Poll();
  device_.DoOneHzCall(At(0));
  EXPECT_EQ(History({L"COI", L"TI", L"COMX"}), "11.00 25.00 10.00;");
  StoreAt(15);
  Put(10, {20, 30, 0, 0x3C41});
  Put(19, {0});
  StoreAt(30);
  // A slow cycle reads them at the end of one period, and the rest in the next.
  device_.DoOneHzCall(At(45, -1));
  Poll();
  device_.Work(line_);
  device_.DoOneHzCall(At(45));
  Poll();
  device_.DoOneHzCall(At(60));
  EXPECT_EQ(History({L"COI", L"TI"}), "11.00 25.00;- -;30.00 25.00;30.00 25.00;30.00 25.00;");
}

TEST_F(COTest, StoresTheExtremesOfAPeriodAndShowsThoseOfNow) {
  device_.DoOneHzCall(At(0, -1));
  for (int degrees : {20, 31, 25}) {
    Put(10, {4 * degrees, 2 * degrees, degrees, (40 + degrees) << 8, 40 - degrees});
    Poll();
  }
  device_.DoOneHzCall(At(0));
  EXPECT_EQ(History({L"COMX", L"COMN", L"TMX", L"TMN"}), "124.00 20.00 31.00 -31.00;");
  ExpectReadings(device_, {{L"COMX", 100}, {L"COMN", 25}, {L"TMX", 25}, {L"TMN", -25}});
}

TEST_F(COTest, CountsOnFromTheMonthBefore) {
  constexpr int kDay = 24 * 60;
  Put(4, {65000});
  StoreAt(-10 * kDay);
  Put(4, {65100});
  device_.Start();
  StoreAt(15);
  EXPECT_EQ(History({L"CALARM", L"CALARMB"}), "100.00 65000.00;");
}

TEST_F(COTest, CountsNothingBetweenTwoControllers) {
  Put(4, {40});
  StoreAt(15);
  Put(0, {0, 78});  // the serial number
  Put(4, {1200});
  device_.Start();
  StoreAt(30);
  Put(4, {1205});
  StoreAt(45);
  EXPECT_EQ(History({L"CALARM"}), "-;-;5.00;");
}

TEST_F(COTest, TellsItsSerialNumberAlsoToAProbe) {
  Poll();
  Put(0, {0, 78});
  EXPECT_TRUE(device_.ReadVersion(line_, true));
  EXPECT_EQ(device_.SerialNumber(), 78u);
}

TEST_F(COTest, BeginsWithTheFirstAnswerOfItsOwnBehindAGateway) {
  for (const int none : {0, 0xFFFF, 0x7FFF, 0x8000}) {
    Put(0, {none, none, none, none, none, none});
    StoreAt(15);
    EXPECT_EQ(device_.Status(), none == 0xFFFF ? kStatusNoCommunication : kStatusWrongModel)
        << none;
  }
  Put(0, {0, 77, 12 << 8 | 33, 0x0101, 40, 5});
  device_.DoOneHzCall(At(30, -1));
  Poll();
  EXPECT_TRUE(Offers(L"TI7"));
  Put(4, {0, 0});  // it is lost again as its first record is due
  Poll();
  device_.DoOneHzCall(At(30));
  Put(4, {41, 5});
  StoreAt(45);
  Put(4, {42, 5});
  StoreAt(60);
  EXPECT_EQ(History({L"CALARM", L"CFAIL"}), "- -;- -;1.00 0.00;");
}

TEST_F(COTest, CountsNothingWithAResetOfItsCounters) {
  Put(4, {65'000});
  StoreAt(15);
  Force(L"RESETCNT", 1);
  Poll();
  Put(4, {3});
  StoreAt(30);
  Put(4, {5});
  StoreAt(45);
  EXPECT_EQ(History({L"CALARM"}), "-;-;2.00;");
}

TEST_F(COTest, CountsOnceWhatAClockThatWasAheadHasStoredToo) {
  int alarms = 0;
  for (const int minutes : {60, 15, 30, 45, 60, 75}) {
    Put(4, {++alarms});
    Put(4214, {0x6000 | 35, 100 * alarms});  // of sensor 7
    StoreAt(minutes);
  }
  EXPECT_EQ(History({L"CALARM"}), "-;1.00;1.00;1.00;1.00;");
  EXPECT_EQ(History({L"COI7"}), "200.00;300.00;400.00;500.00;600.00;");
}

TEST_F(COTest, TakesItsSensorsFilesAlongToANewName) {
  StoreAt(15);
  const auto files = [](const wchar_t* name) {
    return FindFiles(QDFormat(L"C:\\data\\2024\\05\\%s *", name)).size();
  };
  const size_t before = files(L"Line 1");
  cfg_.Root()->SetValue(L"Driver", L"CO");
  EXPECT_TRUE(RenameDeviceFilesDataName(cfg_.Root(), L"Garage"));
  EXPECT_EQ(files(L"Garage"), before);
  EXPECT_TRUE(QDStdFile().Open(L"C:\\data\\2024\\05\\Garage 200 05-2024.sco", true));
}

TEST_F(COTest, SendsEachCommandOnce) {
  Poll();
  Force(L"SILENCECO", 5), Force(L"RESETCNT", 0.7), Force(L"TESTCO", 1);
  EXPECT_EQ(Poll(2), "coil9=65280 coil8=0 coil10=65280 ");
  device_.SetupStnumFromSerialNumber(line_, 9, 0x01020304, 0);
  line_.last_request.resize(line_.last_request.size() - 2);  // without its check
  EXPECT_EQ(line_.last_request, (Bytes{0, 100, 0, 0, 0, 1, 2, 3, 4, 9}));
}

TEST_F(COTest, WritesOnlyAWholeSetUpWithinItsRanges) {
  Poll();
  CO::QDDeviceCfg cfg;
  EXPECT_EQ(Ask(&CO::GetDeviceCfg, cfg), "");
  const XmlNode& read = *cfg.Document().Root()->Node(L"information");
  EXPECT_STREQ(read.Value(L"version"), L"1.2");
  EXPECT_STREQ(read.Value(L"levelExt1"), L"50");

  const struct {
    const char *alarm, *mode, *line;
  } cases[] = {{"250", "3", "15=[250] 16=[120] 17=[60] 18=[3] "},
               {"301", "3", "failed"},
               {"250", "abc", "failed"},
               {"250", "", "failed"}};
  for (const auto& c : cases) {
    cfg.Document().Parse(Format("<main><levelAlarm><value>%s</value></levelAlarm><levelExt2><value>"
                                "120</value></levelExt2><levelExt1><value>60</value></levelExt1>"
                                "<mode><value>%s</value></mode></main>",
                                c.alarm, c.mode)
                             .c_str());
    EXPECT_EQ(Ask(&CO::SetDeviceCfg, cfg), c.line);
    EXPECT_EQ(Ask(&CO::ServiceWriteCfg, cfg), c.line);
    ExpectReadings(device_, {{L"LEVELALARMCO", 250}, {L"LEVELEXT1CO", 60}, {L"MODECO", 3}});
  }
}

}  // namespace
