#include "driversupport/devices/analysers/istrel.h"

#include "driversupport/devices/common/analyser_testing.h"

namespace {

using Istrel = Opened<QDDriverDeviceIstrel>;
using Words = std::vector<int>;

class IstrelTest : public AnalyserTest {
 protected:
  IstrelTest() {
    Become(3'981'234'567, " 1.00 ", {10094, 10087, 10002});
    analyser_.Set(1250, 2);
    Configure(device_);
  }
  Istrel device_;
};

TEST_F(IstrelTest, HasItsVariablesInTheirPlaces) {
  ExpectVariables(device_, 323,
                  {{13, L"VAI", 0x0000, 45, 3, 1, 0x74},
                   {38, L"NAPI", 0xC000, 0, 3, 1, 0x74},
                   {95, L"NVAMX", 0x0000, 1122, 1, 1, 0x74},
                   {121, L"AIMX1", 0x0000, 1824, 1, 3, 0x74},
                   {173, L"NCOSMN", 0x0000, 1237, 134, 2, 0x74},
                   {190, L"NVAE", 0x1000, 1018, 8, 1, 0x76},
                   {218, L"NMDI", 0x1000, 900, 1, 1, 0x76},
                   {312, L"ARM15V3", 0x1000, 614, 3, 1, 0x74},
                   {318, L"ARMV1", 0xC000, 0, 9, 1, 0x80}});
}

TEST_F(IstrelTest, SortsItsValuesIntoConsumedAndGenerated) {
  Set32(10, {2300, 2000, -400, -300, -80});  // the second phase generates
  Set32(20, {2300, 1000, 0, 230, 0});        // the third has no active power
  Set32(30, -1);
  Set32(66, -700);
  Set32(82, -1500);
  Set32(110, {-400, 250});
  Set32(206, {-400, -100});
  EXPECT_EQ(Pass(device_), 7 + 16);
  EXPECT_EQ(device_.Status(), 1);
  ExpectReadings(device_, {{L"API1", 262.149},
                           {L"NAPI1", 0},
                           {L"API2", 0},
                           {L"NAPI2", 0.4},
                           {L"NAPI", 0.4},
                           {L"NCPI2", 0.3},
                           {L"NPFI2", -0.8},
                           {L"NVAI2", 0.46},
                           {L"NVAI", 0.7},
                           {L"PFI", 0},
                           {L"NCOSI", PairAt(36) / 100},
                           {L"COSMX", PairAt(132) / 100},
                           {L"NIPMX2", 0.25},
                           {L"NCPMX2", 0.1},
                           {L"AI", PairAt(70) / 1000},
                           {L"ANMN", PairAt(264) / 1000},
                           {L"VAE", PairAt(86) / 1000},
                           {L"NCE", PairAt(92) / 1000},
                           {L"MDI1", PairAt(68) / 1000},
                           {L"MDI2", 0},
                           {L"NMDI2", 1.5},
                           {L"ARM1V2", PairAt(716) / 10},
                           {L"ARM15V3", PairAt(774)}});
  EXPECT_EQ(Offered(device_, "DO1 DO2 AII1 MDI NMDMX3"), "DO2 NMDMX3");
  Save(device_);
  EXPECT_EQ(Header(device_), "DrvIstra 310=900 320=-1 321=-3 307=0 392=1 393=-3 391=11 495=-2");
  EXPECT_EQ(History({L"NAPI", L"NVAI2", L"NMDI2"}), "0.400 0.460 1.500\n");
  EXPECT_EQ(History({L"VAI2", L"NVAI1", L"VAI3", L"NVAI3"}), "0.000 0.000 0.230 0.000\n")
      << "each phase flows one way";
}

TEST_F(IstrelTest, AsMorquelReadsApparentPowersAndATemperature) {
  Istrel morquel(1);
  Configure(morquel);
  Pass(morquel);
  EXPECT_EQ(morquel.Status(), 66);

  Become(4'090'000'000, " 1.00 ", {});
  Pass(device_);
  EXPECT_EQ(device_.Status(), 66);
  Set32(76, -900);
  Set32(80, -50);
  EXPECT_EQ(Pass(morquel), 7 + 10);
  ExpectReadings(morquel, {{L"VAI1", PairAt(74) / 1000},
                           {L"VAI2", 0},
                           {L"NVAI2", 0.9},
                           {L"VAMN3", PairAt(270) / 1000},
                           {L"AII1", -5},
                           {L"AIMX1", PairAt(176) / 10}});
  EXPECT_EQ(morquel.Flags(), 0x77u);

  Become(3'980'000'000, " 1.00 ", {10095});
  Pass(device_);
  EXPECT_EQ(device_.Status(), 66);
}

TEST_F(IstrelTest, ResetsTheDemandOfGeneratedPowerAsAnyOther) {
  Pass(device_);
  for (const wchar_t* name : {L"MDMX1", L"NMDI1", L"NMDMX3"}) {
    device_.ResetVariableValue(IndexOf(device_, name));
    Pass(device_);
    EXPECT_TRUE(TakeCoil(2104) && !TakeCoil(2102)) << WideToUtf8(name);
  }
}

TEST_F(IstrelTest, KeepsItsDisplayInTheSetUp) {
  analyser_.Set(1104, 0x0103);
  analyser_.Set(1105, 0x0005);
  Pass(device_);
  QDDriverDeviceIstrel::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg));
  EXPECT_TRUE(cfg.DistortionAsTHD() && cfg.PhasePhaseVoltage() && !cfg.IsAlarm(0));
  EXPECT_EQ(std::tuple(cfg.DefaultPage(), cfg.BacklightTime(), cfg.Model(), cfg.AlarmDelay(1)),
            std::tuple(3, 5, 2, 1204));
  cfg.SetDistortion(false);
  cfg.SetMaxDemandVar(34);
  ASSERT_TRUE(Write(device_, cfg));
  EXPECT_EQ(Written(1104, 2), (Words{0x0103, 0x0105}));
  EXPECT_EQ(InfoOf(device_, L"NMDI").measure_units, kUnitsVoltAmpere);
  XmlDocument saved;
  saved.Create(L"Device");
  device_.SaveCfg(*saved.Root());
  EXPECT_STREQ(saved.Value(L"Distortion"), L"D");
}

}  // namespace
