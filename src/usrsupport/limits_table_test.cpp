#include "usrsupport/limits_table.h"

#include <gtest/gtest.h>

namespace {

TEST(CheckLimitsGroup, NamesTheFirstFaultOfARow) {
  constexpr double kNoNumber = -999;
  const LimitsRules below{}, up_to{.accepts_100 = true, .side_by_side = true};
  const LimitsRow upper{L"A", {}, {}}, both{L"V", {}, {}, Sides::kBoth};
  const LimitsRow factor{L"PF", {}, {}, Sides::kPowerFactor};
  const LimitsRow distortion{L"D", {}, {}, Sides::kUpper, Nominal::kBelow100};
  const LimitsRow harmonic{L"H", {}, {}, Sides::kUpper, Nominal::kHarmonic};
  const struct {
    const LimitsRow& row;
    const LimitsRules& rules;
    std::array<double, kLimitFields> values;  // nominal, MaxW, MaxD, MinW, MinD
    int reason;
    LimitField field = kNominal;
  } cases[] = {
      {upper, below, {100, 99.9, 99.9}, 0},
      {upper, below, {5, 1, 100}, 351, kMaxD},
      {upper, up_to, {5, 1, 100}, 0},
      {upper, up_to, {5, 0, 101}, 351, kMaxD},
      {upper, below, {5, 0, 101}, 351, kMaxW},
      {both, below, {5, 20, 10, kNoNumber, 1}, 349, kMinW},
      {both, up_to, {5, 20, 10, kNoNumber, 1}, 352, kMaxW},
      {both, below, {5, 1, 1, 2, 1}, 352, kMinW},
      {distortion, below, {100, 1, 1}, 353},
      {harmonic, up_to, {-1, 1, 1}, 563},
      {factor, below, {1, 0.9, -0.9, 0.8, 0.5}, 0},
      {factor, below, {0, 1, -1, 1, 1}, 0},
      {factor, below, {0.95, 1, 1, 1, 1}, 32277},
      {factor, below, {1, 1, 1.1, 1, 1}, 32965, kMaxD},
      {factor, below, {1, -0.9, 0.9, 0.8, 0.5}, 352, kMaxW},
      {factor, below, {1, 1, 1, 0.9, -0.9}, 352, kMinW},
      {factor, below, {1, 0.7, 1, 0.8, 0.5}, 915, kMinW},
  };
  for (const auto& c : cases) {
    TypedLimits typed;
    for (int i = 0; i < kLimitFields; ++i) typed[i] = {c.values[i] != kNoNumber, c.values[i]};
    const LimitFault fault = CheckLimitsGroup(c.row, c.rules, typed).value_or(LimitFault{});
    EXPECT_EQ(fault.reason, c.reason) << &c - cases;
    EXPECT_EQ(fault.field, c.field) << &c - cases;
  }
}

}  // namespace
