#include "plugins/varrow/simulated.h"

namespace {

TEST(VarrowScreen, OfOneMeasureHasItsPeakAndValleyAndTheirReset) {
  const VarrowPlant plant(VarrowPlant::kSingleMeasure, "<UserUnit>bar</UserUnit>");
  EXPECT_EQ(Outline(*ScreenOf(plant.Driver()).Root()),
            "H[-3 100:V[-3 -4:H[-3 100:status -3] -3 25 50:H[-3 25 50:box(#822 ( bar ) V["
            "25 -4:H[-3 50:label(#796) -3 50:value(ME) -3] "
            "25 -4:H[-3 50:label(#797) -3 50:value(PK) -3] "
            "25 -4:H[-3 50:label(#798) -3 50:value(VL) -3] 25]) 25 -3] -3 "
            "-5:H[-3 25 30:resetMaxMin(#801) 45 -3] -3 25] -3]");
}

TEST(VarrowScreen, OfAPowerMeterHasTwoBoxesALine) {
  const VarrowPlant plant(VarrowPlant::kPowerMeter);
  const std::string outline = Outline(*ScreenOf(plant.Driver(), L"ANALOG").Root());
  EXPECT_TRUE(outline.ends_with(
      "-3 50:H[-3 50:box(#148 ( kW ) V[50 -12:H[-3 100:bar(API APMX APMN) -3] 50]) -3 "
      "50:box(#166 ( kWh ) V[50 -4:H[-3 50:label(#796) -3 50:value(AE) -3] 50]) -3] -3 "
      "-5:H[-3 30:resetMaxMin(#801) 70 -3] -3] -3]"))
      << outline;
}

TEST(VarrowScreen, OfACounterBearsTheUsersNamesAndNoReset) {
  const VarrowPlant plant(VarrowPlant::kPulseCounter, kVarrowFlow);
  const std::string outline = Outline(*ScreenOf(plant.Driver(), L"ANALOG").Root());
  EXPECT_NE(outline.find("box(Water ( l/h ) V[-3 100:H[-3 100:bar(F1) -3] -3])"), outline.npos)
      << outline;
  EXPECT_EQ(outline.find("resetMaxMin"), outline.npos);
}

TEST(VarrowSelection, OffersWhatTheModelHasForTheUse) {
  const struct {
    int model;
    uint32_t mask;
    const char* offered;
  } cases[] = {
      {VarrowPlant::kSingleMeasure, kFlagEvent, "ME PK VL "},
      {VarrowPlant::kSingleMeasure, kFlagMaxMin | kFlagReport, "PK VL "},
      {VarrowPlant::kPowerMeter, kFlagMaxMin, "VMX VMN AMX AMN APMX APMN "},
      {VarrowPlant::kPulseCounter, kFlagEvent, "C1 F1 "},
      {VarrowPlant::kPulseCounter, kFlagScreen, "C1 F1 "},
      {VarrowPlant::kPulseCounter, 0x22, "C1 DAY.XDCT@Peak:C1 DAY.XDCT@Valley:C1 F1 "},
  };
  for (const auto& c : cases) {
    const VarrowPlant plant(c.model, kVarrowFlow);
    plant.WriteTariff();
    EXPECT_EQ(Offered(SelectionOf(plant.Driver(), c.mask, L"day")), c.offered);
  }
}

TEST(VarrowSelection, HasHeadsForItsColumnsAndANoteOnTariffs) {
  const VarrowPlant plant(VarrowPlant::kPowerMeter);
  plant.WriteTariff();
  const std::string outline = Outline(*SelectionOf(plant.Driver(), 0x22, L"day").Root());
  EXPECT_TRUE(outline.starts_with(
      "H[15 70:V[50 -3 -5:H[-3 25 -3 75:multiCheck(#183 VI AI API AE VMX AMX APMX VMN AMN APMN) "
      "-3] -3 -5:H[-3 25 -3 25:multiCheck(#796 VI AI API AE) -3 25:multiCheck(#797 VMX AMX APMX) "))
      << outline;
  EXPECT_TRUE(outline.ends_with(
      "25:multiCheck(#566 * AE) -3 25:check(AE DAY.XDCT@Peak:AE DAY.XDCT@Valley:AE) -3 25 -3 25 "
      "-3] -2 -4:label(#32400) 50] 15]"))
      << outline;
}

}  // namespace
