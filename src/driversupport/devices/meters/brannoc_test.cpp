#include "driversupport/devices/meters/brannoc.h"

#include "driversupport/devices/common/model_testing.h"

namespace {

class Brannoc : public ModelTest<QDDriverDeviceBrannoc> {
 protected:
  Brannoc() {
    Set32(10000, 1'119'999'999);
    Set(2100, 31);
  }
};

TEST_F(Brannoc, ReadsEachModuleThatItHas) {
  Set(2100, 32);
  Pass();
  EXPECT_EQ(device_.Status(), 34);
  Set(2100, 2);
  Set(22, 0xFF9C);
  Pass();
  ExpectReadings(device_, {{L"AI2", 0.01},
                           {L"VI", 0.8},
                           {L"DI1", 1},
                           {L"DI2", 0},
                           {L"DI4", 1},
                           {L"NPER", 10},
                           {L"M01AI8", 0.18},
                           {L"M01DI3", 1},
                           {L"M02AI1", -1},
                           {L"M02NPER", 32}});
  EXPECT_FALSE(Offers(L"M03AI1"));
  EXPECT_EQ(Index(L"M02VI"), 46u);
  EXPECT_STREQ(
      Info(L"M02AI3").title_xml,
      "<textId>IDS_00160</textId><textStr> </textStr><textStr>3</textStr><textStr> </textStr>"
      "<textParams><textId>IDS_34796</textId><paramInteger>2</paramInteger></textParams>");

  Set32(8, 0xFFFFFFFF);
  EXPECT_EQ(Pass(), 3);
  EXPECT_FALSE(device_.HasValue(Index(L"VI")) || device_.HasValue(Index(L"DI2")));
}

TEST_F(Brannoc, StoresNothingOfASlaveThatIsGone) {
  Set(2100, 1);
  Store(0);
  for (int address = 11; address < 22; ++address) Set(address, 0xFFFF);
  Store(15);
  Store(30);
  EXPECT_EQ(History({L"AI1", L"M01AI1"}), "0.00 0.11;0.00 -;0.00 -;");
}

TEST_F(Brannoc, StoresASlaveFromItsFirstRecordOn) {
  Set(2100, 1);
  Store(0);
  Set(2100, 2);
  device_.QDModelDevice::Start();
  Store(15);
  EXPECT_EQ(History({L"M01AI1", L"M02AI1"}), "0.11 -;0.11 0.22;");
}

TEST_F(Brannoc, GivesBackTheInputsOfAllSlavesAsTheyWereRead) {
  Set(0, 527);
  Set(41, 2301);
  Set(348, 0xFF9C);
  Store(0);
  EXPECT_EQ(History({L"AI1", L"M03AI3", L"M03VI", L"M28AI5", L"M31AI8"}),
            "5.27 0.35 230.10 3.12 -1.00;");
}

TEST_F(Brannoc, GoesOnWithAFileOfTheOldCodes) {
  WriteFile({0x1000 | 1, 0x1000 | 312}, {{5, 7}});
  Set(0, 600);
  Store(15);
  EXPECT_EQ(History({L"AI1", L"M28AI4", L"M28AI5"}), "5.00 7.00 -;6.00 3.00 -;");
}

TEST_F(Brannoc, TellsItsSetUp) {
  unit_.Set(kCoils, 10088, 1);  // the last option of its byte
  Set32(1400, 0x00310030);
  Set(1402, 0x3200);
  Set32(1100, 70000);
  Set(1102, 5);
  Pass();
  XmlDocument cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  EXPECT_EQ(cfg.Value(L"information/model"), L"485");
  EXPECT_EQ(cfg.Value(L"information/version"), L"1.02");
  EXPECT_EQ(cfg.Value(L"transformationRelation/primaryCurrent"), L"70000");
  EXPECT_EQ(cfg.Value(L"transformationRelation/secondaryCurrent"), L"5");
}

}  // namespace
