
#include <gtest/gtest.h>

#include <cmath>
#include <initializer_list>

#include "support/value.h"
#include "testing/idle_driver.h"

namespace {

QDDriver::CVariable MakeVariable(int sample_mode) {
  return {L"VI1", "Voltage", sample_mode, kUnitsVolt, 3, 1, 0x1000, 4, 0};
}

TEST(CVariable, CondensesTheSamplesOfAPeriod) {
  struct {
    int mode;
    std::initializer_list<double> first_period, second_period;
    double first_stored, second_stored;
    double shown;  // at the end; extremes hold until they are reset
  } cases[] = {
      {kSampleMax, {5, 3}, {2}, 5, 2, 5},
      {kSampleMin, {5, 3}, {4}, 3, 4, 3},
      {kSampleAverage, {1, 2, 6}, {4}, 3, 4, 4},
      {kSampleAverage, {1, 2, 6}, {}, 3, 6, 6},
      {kSampleLast, {1, 2}, {3}, 2, 3, 3},
      {kSampleDifferential, {100, 110}, {}, 110, 110, 110},
      {kSamplePfAverage, {-0.9, 0.9}, {-0.8, -0.9}, 1.0, -0.85, -0.9},
      {kSamplePfMax, {0.8, -0.9}, {0.9, 0.7}, -0.9, 0.9, -0.9},
      {kSamplePfMin, {-0.8, 0.95}, {-0.7, -0.6}, 0.95, -0.7, 0.95},
  };
  for (const auto& c : cases) {
    QDDriver::CVariable variable = MakeVariable(c.mode);
    for (double sample : c.first_period) variable.SetValue(sample);
    EXPECT_NEAR(variable.StdValue(), c.first_stored, 1e-12) << c.mode;
    variable.ResetStdValue();
    for (double sample : c.second_period) variable.SetValue(sample);
    EXPECT_NEAR(variable.StdValue(), c.second_stored, 1e-12) << c.mode;
    EXPECT_EQ(variable.Value(), c.shown) << c.mode;
  }
}

TEST(CVariable, BeginsItsExtremesAnewWhenReset) {
  QDDriver::CVariable maximum = MakeVariable(kSampleMax);
  maximum.SetValue(9);
  maximum.ResetValue();
  EXPECT_FALSE(maximum.HasValue());
  maximum.SetValue(2);
  EXPECT_TRUE(maximum.HasValue());
  EXPECT_EQ(maximum.Value(), 2);
  maximum.SetValueAnew(1);
  EXPECT_EQ(maximum.Value(), 1);
}

TEST(CVariable, KeepsItsLastValueWhenItHasNone) {
  QDDriver::CVariable variable = MakeVariable(kSampleLast);
  variable.SetValue(7);
  variable.invalidateInstantaneousValue();
  double last = 0;
  EXPECT_FALSE(variable.ReadLast(last));
  EXPECT_EQ(last, 7);
  variable.SetValue(std::nan(""));
  EXPECT_FALSE(variable.HasValue());
}

TEST(CVariable, DescribesItselfAndLeavesOthersOfItsKindAlone) {
  QDDriver::CVariable changed = MakeVariable(kSampleAverage);
  QDDriver::CVariable same = MakeVariable(kSampleAverage);
  EXPECT_STREQ(changed.TitleXml(), "<textStr>Voltage</textStr>");
  EXPECT_EQ(changed.Flags(), 0x1FFE0u | 0x14u);

  changed.SetUserUnits(6, 2);
  EXPECT_EQ(changed.UserUnitFactor(), 6);
  EXPECT_EQ(same.UserUnitFactor(), 3);
  changed.SetUserUnits(500, 7);  // as read
  EXPECT_EQ(changed.UserUnitFactor(), 3);
  EXPECT_EQ(changed.UserDecimals(), 1);
}

TEST(CFlowVariable, TurnsACounterIntoARate) {
  const auto feed = [](std::initializer_list<std::pair<double, uint32_t>> readings, double top) {
    QDDriver::CFlowVariable flow(L"F1", nullptr, kSampleLast, 0, 0, 0, kNotStored, 0, 0);
    flow.SetFlowParameters(3600, top, top * 0.9, 30);
    for (const auto& [counter, seconds] : readings) flow.AddReading(counter, seconds);
    double rate = -1;
    return flow.ReadLast(rate) ? rate : -1;
  };
  EXPECT_EQ(feed({{1000, 0}, {1100, 40}}, 1e6), 9000);
  EXPECT_EQ(feed({{1000, 0}, {1100, 20}}, 1e6), -1) << "too soon";
  EXPECT_EQ(feed({{1000, 0}, {1100, 40}, {50, 80}}, 1e6), -1) << "the counter was reset";
  EXPECT_EQ(feed({{1e6 - 47, 0}, {100, 60}}, 1e6), 148 * 60) << "it wrapped";
  EXPECT_EQ(feed({{0, 500}, {10, 540}, {20, 100}, {30, 140}}, 1e6), 900) << "clock set back";
  EXPECT_EQ(feed({{0, 0}, {2e6, 40}}, 1e6), -1) << "beyond its top";
}

TEST(Units, AreWrittenWithPrefixAndRegisteredOnce) {
  const int pieces = QDDriver::MeasureUnitsCode(L"pieces/h");
  EXPECT_GE(pieces, kUnitsRegistered);
  EXPECT_EQ(QDDriver::RegisterUnitsText(L"pieces/h"), pieces);
  EXPECT_EQ(QDDriver::MeasureUnitsCode(L"#VARLH"), kUnitsVarHourInductive);

  struct {
    int code, power;
    const wchar_t* text;
  } cases[] = {
      {kUnitsWatt, 3, L"kW"},   {kUnitsAmpere, -3, L"mA"}, {kUnitsPowerFactor, 0, L""},
      {pieces, 3, L"pieces/h"}, {pieces + 1000, 0, L""},
  };
  QDWString text;
  for (const auto& c : cases) {
    QDDriver::MeasureUnitsText(text, c.code, c.power);
    EXPECT_TRUE(text == c.text) << c.code;
  }
}

class OutputDriver : public IdleDriver {
 public:
  OutputDriver() : IdleDriver(2) {
    SetVariable(0, std::make_unique<CVariable>(L"VI1", nullptr, kSampleLast, 0, 0, 0, kNotStored,
                                               uint16_t{0}, 0u));
    SetVariable(1, std::make_unique<COutputVariable>(L"DO1", nullptr, kSampleLast, 0, 0, 0,
                                                     kNotStored, uint16_t{0}, 0u));
  }
  using QDDriver::TakeForcedValues;

  bool Force(unsigned index, double value) {
    QDValue wanted;
    wanted.SetNumeric(value);
    return SetValue(index, wanted);
  }
};

TEST(ForcedOutputs, TakeRequestsForOutputsAlone) {
  OutputDriver driver;
  EXPECT_FALSE(driver.Force(0, 1)) << "no output";
  EXPECT_FALSE(driver.Force(2, 1)) << "no variable";
  EXPECT_TRUE(driver.Force(1, 1));
  const auto taken = driver.TakeForcedValues();
  ASSERT_EQ(taken.size(), 1u);
  EXPECT_EQ(taken[0].index, 1u);
  EXPECT_EQ(taken[0].value, 1);
}

}  // namespace
