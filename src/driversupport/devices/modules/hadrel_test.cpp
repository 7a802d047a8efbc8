#include "driversupport/devices/modules/hadrel.h"

#include "driversupport/devices/common/korvex_testing.h"
#include "driversupport/forcing.h"

namespace {

class HadrelTest : public KorvexTest {
 protected:
  HadrelTest() {
    unit_.in_korvex = true;
    unit_.Say("VER", "T510");
    unit_.Say("RRW000118",
              "0001"
              "000000100000000001");
    unit_.Say("RRW010018",
              "0100"
              "000000001000000010");
    SayInputs("RDW009008", 800);
    unit_.Say("RDW009802",
              "0098"
              "000003E8"
              "00000FA0");
    ConfigureWith(
        device_,
        "<Inputs><I><Num>1</Num><Type>4-20 mA</Type><Description>Level</Description></I>"
        "<I><Num>2</Num><Zero>0.5</Zero><FullScale>4.5</FullScale></I><I><Num>9</Num></I></Inputs>"
        "<Outputs><O><Num>2</Num><Zero>7</Zero><FullScale>7</FullScale></O></Outputs>");
  }
  void SayInputs(const char* command, int first) {
    unit_.Say(command, Format("0090%08X", first) + "000001F4" + std::string(40, '0') + "FFFFFFFF");
  }
  // What a pass writes.
  std::string Writes() {
    unit_.TakeCommands();
    Pass(device_);
    const std::string commands = unit_.TakeCommands();
    return commands.substr(0, commands.find("RRW"));
  }

  Opened<QDDriverDeviceHadrel> device_;
};

TEST_F(HadrelTest, ReadsItsChannelsInTheUsersScales) {
  ExpectVariables(device_, 48,
                  {{7, L"AII8", 0x0000, 1781, 3, 3, 0x74},
                   {25, L"DI18", 0xC000, 0, 7, 0, 0x14},
                   {44, L"AOI1", 0xC000, 0, 7, 3, 0x1C}});
  Pass(device_);
  ExpectReadings(device_, {{L"DI7", 1},
                           {L"DI8", 0},
                           {L"DI18", 1},
                           {L"DO9", 1},
                           {L"DO17", 1},
                           {L"AII1", 0},
                           {L"AII2", 1},
                           {L"AII8", -0.025},
                           {L"AOI1", 25}});
  EXPECT_STREQ(InfoOf(device_, L"AII1").title_xml, "<textStr>Level</textStr>");
}

TEST_F(HadrelTest, HasTheChannelsOfItsVariant) {
  SayInputs("RDW008008", 1000);
  const std::tuple<const char*, int, const char*> cases[] = {{"T510", 1, "AII2 AII3 AOI1 DI7 DO9"},
                                                             {"5T10", 1, "AII2 DI6 DI7 DO8 DO9"},
                                                             {"K210", 1, "DI6 DI7 DO8 DO9"},
                                                             {"K310", 66, nullptr}};
  for (const auto& [version, status, offered] : cases) {
    unit_.Say("VER", version);
    QDDriverDeviceHadrel first_seen, &exchanged = device_;
    for (QDDriverDeviceHadrel* module : {&first_seen, &exchanged}) {
      Configure(*module);
      Pass(*module);
      EXPECT_EQ(module->Status(), status) << version;
      if (!offered) continue;
      EXPECT_EQ(Offered(*module, "AII2 AII3 AOI1 DI6 DI7 DO8 DO9"), offered) << version;
    }
    if (*version == '5') ExpectReadings(first_seen, {{L"AII1", 100}, {L"AII2", 50}});
  }
}

TEST_F(HadrelTest, ForcesNeighboursInOneCommand) {
  Pass(device_);
  Force(device_, L"AOI1", 150);
  Force(device_, L"AOI1", 50);
  EXPECT_FALSE(Force(device_, L"AOI2", 7)) << "its scale is empty";
  EXPECT_FALSE(Force(device_, L"AII1", 1) || Force(device_, L"DI7", 1));
  Force(device_, L"DO9", 1), Force(device_, L"DO10", 0), Force(device_, L"DO18", 5);
  EXPECT_EQ(Writes(), "WRW01080210 WRW0117011 WDW009801000007D0 ");

  Force(device_, L"AOI1", 150);
  unit_.Say("WDW00980100000FA0", "ERR");
  Pass(device_);
  EXPECT_EQ(device_.Status(), 1);
  unit_.Say("WDW00980100000FA0", "ACK");
  EXPECT_EQ(Writes(), "WDW00980100000FA0 ");
  EXPECT_EQ(Writes(), "");

  for (const char* refused : {"WRW01080211", "WRW0109011"}) unit_.Say(refused, "ERR");
  Force(device_, L"DO9", 1), Force(device_, L"DO10", 1);
  EXPECT_EQ(Writes(), "WRW01080211 WRW0108011 WRW0109011 ") << "it refuses but one of them";
  EXPECT_EQ(Writes(), "WRW0109011 ");
}

TEST_F(HadrelTest, KeepsWhatIsForcedBeforeItAnswers) {
  QDDriverVariable output(L"Line 1.AOI1");
  tagSVariableValueInfo info;
  EXPECT_TRUE(CanBeForced(output, info));
  EXPECT_TRUE(Force(device_, L"AOI1", 50));
  EXPECT_EQ(Writes(), "VER WDW009801000007D0 ");

  unit_.Say("VER", "5T10");
  device_.Start();
  Force(device_, L"AOI1", 50);
  EXPECT_EQ(Writes(), "VER ") << "it has none";
  EXPECT_FALSE(CanBeForced(output, info));
}

TEST_F(HadrelTest, TakesNothingFromADamagedOrForeignAnswer) {
  for (const char* answer :
       {"0001000000000000000", "00010000000000000000000", "000100000000000000000?"}) {
    unit_.Say("RRW000118", answer);
    device_.Start();
    device_.Work(line_);
    EXPECT_FALSE(device_.HasValue(14)) << answer;
  }
  unit_.Say("RRW000118", "0001000000000000000000");
  line_.answering_station = 2;
  device_.Work(line_);
  EXPECT_FALSE(device_.HasValue(14));
}

TEST_F(HadrelTest, StoresCountsAndLoadsThemInThePresentScale) {
  Pass(device_);
  Save(device_);
  EXPECT_TRUE(Header(device_).starts_with("DrvHadrel 392=1 310=900 418=0 419=0"));
  XmlDocument inputs;
  inputs.Parse("<Inputs><I><Num>2</Num><Zero>4</Zero><FullScale>20</FullScale></I></Inputs>");
  device_.UpdateUserInputsOutputs(inputs.Root(), nullptr);
  EXPECT_EQ(History({L"AII1", L"AII2"}), "0.000 6.000\n");
}

TEST_F(HadrelTest, TellsWhatItIsAndChangesItsLine) {
  Pass(device_);
  QDDriverDeviceHadrel::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg));
  EXPECT_STREQ(cfg.Version(), L"T510");
  EXPECT_TRUE(std::wstring_view(cfg.Model()).ends_with(L" ANALOG"));
  unit_.Say("RRS", "0108196004800");
  unit_.TakeCommands();
  EXPECT_TRUE(device_.SetupDeviceCommunications(line_, 12, 2400));
  EXPECT_EQ(unit_.TakeCommands(), "VER RRS RRS WRS1208124009600 INI INI");
}

TEST_F(HadrelTest, TellsWhichUnknownModuleAnswers) {
  unit_.Say("VER", "T910");
  Pass(device_);
  ASSERT_EQ(device_.Status(), kStatusWrongModel);
  QDDriverDeviceHadrel::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg));
  EXPECT_STREQ(cfg.Version(), L"T910");
  EXPECT_STREQ(cfg.Model(), L"?");
}

}  // namespace
