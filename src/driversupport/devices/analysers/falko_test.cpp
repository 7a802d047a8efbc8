#include "driversupport/devices/analysers/falko.h"

#include "driversupport/devices/common/analyser_testing.h"

namespace {

using Falko = Opened<QDDriverDeviceFalko>;
using Words = std::vector<int>;

constexpr char kTank[] =
    "<AnalogInputs><AnalogInput><Input>1</Input><VarName>&lt;text&gt;Tank</VarName>"
    "<VarUnit>m</VarUnit><Type>1</Type><FullScale>100</FullScale></AnalogInput>"
    "<AnalogInput><Input>3</Input></AnalogInput></AnalogInputs>";

class FalkoTest : public AnalyserTest {
 protected:
  FalkoTest() { ConfigureWith(device_, kTank); }
  Falko device_;
};

TEST_F(FalkoTest, ReadsEveryValueFromItsPlace) {
  ExpectVariables(device_, 199,
                  {{12, L"VAI", 0x0000, 45, 3, 1, 0x74},
                   {41, L"AII3", 0x0000, 1776, 3, 3, 0x74},
                   {79, L"AELMX", 0x1000, 1840, 1, 1, 0x74},
                   {121, L"AELMN", 0x1000, 1890, 2, 1, 0x74},
                   {123, L"AIMN1", 0xC000, 0, 2, 3, 0x14},
                   {187, L"ARM15A3", 0x1000, 764, 3, 1, 0x74},
                   {191, L"DI4", 0xC000, 0, 3, 0, 0x14}});
  Become(343'000'000, "F1.04 ", {10091, 10030, 10006});
  analyser_.Set(1250, 2);
  EXPECT_EQ(Pass(device_), 7 + 12);
  ExpectReadings(device_, {{L"VI3", PairAt(20) / 10},
                           {L"COSMN", PairAt(228) / 100},
                           {L"VAI", PairAt(66) / 1000},
                           {L"ANI", PairAt(72) / 1000},
                           {L"AELI", PairAt(80) / 1000},
                           {L"AELMN", PairAt(272) / 1000},
                           {L"MDI3", PairAt(84) / 1000},
                           {L"ARM2A3", PairAt(562)}});
  Save(device_);
  EXPECT_EQ(Header(device_), "DrvFalko 310=900 320=-1 321=-3 307=0 392=1 393=-3 479=-3 391=11");
}

TEST_F(FalkoTest, FindsItsCardAlsoInPlaceOfAnother) {
  struct {
    uint32_t code;
    const char* firmware;
    Words options;
    int status;
    const char* offered;
  } cases[] = {
      {344, "F1.04 ", {10091}, 66, nullptr},
      {343, "F1.04 ", {}, 34, nullptr},
      {343, " 4.99 ", {10091, 10031}, 1, "AII1"},
      {343, " 4.99 ", {10091, 10030, 10026, 10027, 10028}, 1, "AII1 AII2"},
      {343, " 4.99 ", {10091, 10030, 10031}, 1, "AII1 AII2 AII3"},
      {343, " 5.10 ", {10091, 10031, 10036, 10035}, 1, "AII1 AII2 ARM2A1"},
      {343, " 5.11 ", {10091, 10030, 10003}, 1, "AELI DO1 ANI ARM2A1"},
      {343, " 5.00 ", {10091, 10030, 10031, 10036}, 1, "DI4 ARM2A1"},
  };
  for (const auto& c : cases) {
    Become(c.code * 1'000'000, c.firmware, c.options);
    Falko first_seen;
    for (Falko* device : {&first_seen, &device_}) {
      Configure(*device);
      Pass(*device);
      EXPECT_EQ(device->Status(), c.status) << c.firmware;
      if (!c.offered) continue;
      EXPECT_EQ(Offered(*device, "AII1 AII2 AII3 AELI DI4 DO1 ANI ARM2A1"), c.offered)
          << c.firmware;
    }
  }
}

TEST_F(FalkoTest, StoresACardFromItsFirstRecordOn) {
  Set32(80, 30);
  for (const Words& options : {Words{10091}, {10091, 10030}}) {
    Become(343'000'000, "F1.04 ", options);
    device_.Start();
    Pass(device_);
    Save(device_);
  }
  EXPECT_EQ(History({L"VI1", L"AELI"}), "0.100 -\n0.100 0.030\n");
}

TEST_F(FalkoTest, ScalesAnAnalogInputUnlessTheInstrumentDoes) {
  Become(343'000'000, " 6.10 ", {10091, 10031, 10036});
  Set32(76, 4096);
  Set32(268, 0);
  Pass(device_);
  ExpectReadings(device_, {{L"AII2", 100}, {L"AIMN2", -25}});
  EXPECT_STREQ(InfoOf(device_, L"AIMX2").title_xml,
               "<textStr>&lt;text&gt;Tank</textStr><textStr> </textStr><textId>IDS_00614</textId>");
  XmlDocument saved;
  saved.Create(L"Device");
  device_.SaveCfg(*saved.Root());
  EXPECT_STREQ(saved.Value(L"AnalogInputs/AnalogInput?Input=1?/FullScale"), L"100");

  Become(343'000'000, " 6.11 ", {10091, 10031, 10036});
  analyser_.Set(2052, 0x0201);
  device_.Start();
  Pass(device_);
  ExpectReadings(device_, {{L"AII2", 40.96}});
  device_.SaveCfg(*saved.Root());
  EXPECT_FALSE(saved.Node(L"AnalogInputs/AnalogInput?Input=1?/FullScale"));
}

// A user may reset them in the middle of a cycle, whose next blocks still complete the old ones.
TEST_F(FalkoTest, ShowsNoExtremeOfBeforeAReset) {
  Become(343'000'000, "F1.04 ", {10091, 10006});
  analyser_.Set(1250, 16);
  ConfigureWith(device_, "<MDWindow>Slicing</MDWindow>");
  Set32(100, {7000, 9000}), Set32(110, 0), Set32(120, 0), Set32(164, 5000);
  Pass(device_);
  ExpectReadings(device_, {{L"APMX", 7}, {L"IPMX1", 9}, {L"MDMX", 5}});
  for (int block = 0; block < 3; ++block) device_.Work(analyser_.connection);
  for (const wchar_t* name : {L"APMX", L"IPMX1"}) {
    device_.ResetVariableValue(IndexOf(device_, name));
  }
  Set32(100, {70, 90});
  Pass(device_);
  ExpectReadings(device_, {{L"APMX", 0.07}, {L"IPMX1", 0.09}, {L"APMX1", 7}});

  bool reset = false;
  ScriptedUnit unit(1, [&](const Bytes& request) {
    const Bytes reply = analyser_.unit.Answer(request);
    if (!reset && request == Bytes{4, 0, 136, 0, 34}) {
      reset = device_.ResetVariableValue(IndexOf(device_, L"MDMX"));
      Set32(164, 50);
    }
    return reply;
  });
  PolledInstrument(unit).Pass(device_);
  ExpectReadings(device_, {{L"MDMX", 0.05}});
}

TEST_F(FalkoTest, ReadsAndWritesTheChannelsOfItsCard) {
  Become(343'000'000, "F1.04 ", {10091, 10031, 10036, 10035, 10034});
  Pass(device_);
  QDDriverDeviceFalko::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg) && cfg.IsValid());
  EXPECT_TRUE(cfg.IsAnalogOut(1) && !cfg.IsAnalogOut(2) && !cfg.IsAnalogIn(2));
  EXPECT_TRUE(cfg.HasCurrentInAnalogOut() && !cfg.HasCurrentInAnalogIn());
  EXPECT_STREQ(cfg.AnalogInUnit(1), L"m");
  cfg.SetAnalogOutZero(1, -1);
  cfg.SetAnalogInDecimalPoint(1, 1);
  ASSERT_TRUE(Write(device_, cfg));
  EXPECT_EQ(Written(1170, 5), (Words{1170, 0xFFFF, 0xFFFF, 1173, 1174}));
  EXPECT_EQ(Written(2050, 3), (Words{2050, 2051, 0x0104}));
  EXPECT_EQ(Written(1110, 1), Words{0});
  EXPECT_NEAR(device_.CalcAnalogInput(1, 25), 2.5, 1e-9);
}

TEST_F(FalkoTest, FailsASetUpOfWhichAChannelCannotBeRead) {
  Become(343'000'000, "F1.04 ", {10091, 10031, 10036});
  ScriptedUnit unit(1, [&](const Bytes& request) {
    return request == Bytes{4, 1160 >> 8, 1160 & 0xFF, 0, 5} ? Bytes{0x84, 2}
                                                             : analyser_.unit.Answer(request);
  });
  PolledInstrument line(unit);
  line.Pass(device_);
  QDDriverDeviceFalko::CDeviceCfg cfg;
  EXPECT_FALSE(
      WhilePolled(device_, line.connection, [&] { return device_.GetDeviceCfg(cfg, false); }));
  EXPECT_TRUE(cfg.IsAnalogOut(0) && !cfg.IsValid());
}

}  // namespace
