#include "support/variable_codes.h"

#include <gtest/gtest.h>

namespace {

TEST(VariableCodes, AreComposedFromNumbers) {
  const auto general = [](int code, int kind, int index, bool tariff) {
    QDWString out(L"old");
    return JoinVarName(out, code, kind, index, tariff);
  };
  QDWString out;
  struct {
    QDWString code;
    const wchar_t* expected;
  } cases[] = {
      {general(0, 0, 0, false), L"VI1"},
      {general(0, 0, 3, false), L"VI"},
      {general(1, 0, 0, false), L"VI12"},
      {general(1, 2, 2, false), L"VMN31"},
      {general(1, 0, 3, false), L"VI123"},
      {general(5, 1, 2, false), L"AMX3"},
      {general(28, 0, 4, true), L"AEIT5"},
      {general(28, 0, 9, true), L"AEI"},
      {general(48, 0, 0, false), L"DII"},
      {general(48, 0, 12, false), L"DII12"},
      {general(56, 1, 2, true), L"ME"},
      {general(100, 0, 1, false), L"I2"},
      {general(-1, 3, -1, false), L""},

      {JoinArmonicVarName(out, 51, 3, 0), L"ARM3V1"},
      {JoinArmonicVarName(out, 84, 0, 3), L"ARMMXCV"},
      {JoinArmonicVarName(out, 1, 2, 1), L"22"},
      {JoinContractVarName(out, 147, 2, 0), L"AEABSC2TOT"},
      {JoinContractVarName(out, 150, 4, 10), L"MDDT"},
      {JoinChannelVarName(out, 63, 4), L"AELD4"},
      {JoinChannelVarName(out, 63, 9), L"AELD"},
      {JoinMultiFlickerVarName(out, 116, 2, 1), L"PST2DI2"},
      {JoinMultiFlickerVarName(out, 48, 5, 0), L"DI15"},
      {JoinSTPVarName(out, 96, 0), L"V1SUPT"},
      {JoinSTPVarName(out, 101, 2), L"V3NMAXV"},
      {JoinSTPVarName(out, 115, 1), L"CVPLT2EVQ"},
      {JoinSTPVarName(out, 114, 1), L"CVPLT"},
      {JoinParkingVarName(out, 134, 3), L"EMPTY3"},
      {JoinParkingVarName(out, 123, 3), L"STATE"},
      {JoinParkingVarName(out = L"X", 999, 2), L"X2"},
      {JoinAlarmVarName(out, 161, 2), L"ALARM_VOLTAGE_RELAY"},
      {JoinAlarmVarName(out = L"X", 999, 4), L"X"},
  };
  for (const auto& c : cases) EXPECT_EQ(c.code, c.expected) << WideToUtf8(c.expected);
}

}  // namespace
