#include "driversupport/value_equality.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// A value that holds a complex value made by `fill`.
template <typename Kind, typename Fill>
QDValue Complex(Fill fill) {
  Kind complex;
  fill(complex);
  QDValue value;
  value.SetComplex(complex);
  return value;
}

QDValue Number(double number) {
  QDValue value;
  value.SetNumeric(number);
  return value;
}
QDValue Text(const wchar_t* text) {
  QDValue value;
  value.SetString(text);
  return value;
}

TEST(EqualValues, LooksIntoEveryKind) {
  const QDDateTime time = QDDateTime::FromSeconds(1000, 5);
  const auto waveform = [](int samples) {
    return Complex<QDValueComplexFO>([=](auto& v) {
      for (int i = 0; i < samples; ++i) v.AddValue(i, i * 0.5);
    });
  };
  const auto harmonic = [](int order) {
    return Complex<QDValueComplexARM>([=](auto& v) { v.AddValue(1, order); });
  };
  const auto event = [&](int phase, double semicycle) {
    return Complex<QDValueComplexEVQ>([=](auto& v) {
      v.SetPhase(phase);
      v.AddSemicycleVoltage(time, semicycle);
    });
  };
  const auto interval = [&](uint32_t end_flags) {
    return Complex<QDValueComplexInterval>([=](auto& v) { v.SetEnd(time, end_flags); });
  };
  const auto image = [](const char* bytes, int length) {
    return Complex<QDValueComplexImageBuffer>([=](auto& v) { v.SetImage({bytes, length}); });
  };
  const auto closure = [](int32_t QDValueComplexKVT::CClosure::*field) {
    return Complex<QDValueComplexKVT>([=](auto& v) {
      v.Closures.emplace_back();
      if (field) v.Closures[0].*field = 1;
    });
  };
  const auto dated = [&](int microseconds) {
    return Complex<QDValueComplexXFO>(
        [=](auto& v) { v.AddValue(1, QDDateTime::FromSeconds(1000, microseconds)); });
  };
  const auto extended = [](double sag) {
    return Complex<QDValueComplexXEVQ>([=](auto& v) { v.SetSagThreshold(sag); });
  };
  const auto plain = [](uint32_t flags) {
    return Complex<QDValueComplex>([=](auto& v) { v.SetFlags(flags); });
  };

  using Closure = QDValueComplexKVT::CClosure;
  struct {
    const char* what;
    QDValue a, b;
    bool equal;
  } cases[] = {
      {"empty values", {}, {}, false},
      {"numbers", Number(0.0), Number(-0.0), true},
      {"no numbers", Number(NAN), Number(NAN), false},
      {"texts", Text(L"ON"), Text(L"ON"), true},
      {"texts in another case", Text(L"ON"), Text(L"On"), false},
      {"types", Text(L"1"), Number(1), false},
      {"kinds", waveform(0), harmonic(1), false},
      {"plain values", plain(1), plain(1), true},
      {"flags", plain(1), plain(2), false},
      {"waveforms", waveform(3), waveform(3), true},
      {"lengths", waveform(3), waveform(2), false},
      {"harmonics", harmonic(3), harmonic(3), true},
      {"orders", harmonic(3), harmonic(5), false},
      {"events", event(1, 2), event(1, 2), true},
      {"phases", event(1, 2), event(2, 2), false},
      {"half cycles", event(1, 2), event(1, 3), false},
      {"intervals", interval(1), interval(1), true},
      {"flags of an end", interval(1), interval(2), false},
      {"pictures beyond a zero byte", image("a\0b", 3), image("a\0c", 3), true},
      {"pictures", image("ab", 2), image("ac", 2), false},
      {"closures", closure(nullptr), closure(nullptr), true},
      {"closures' AEINC", closure(nullptr), closure(&Closure::AEINC), true},
      {"closures' IEINC", closure(nullptr), closure(&Closure::IEINC), false},
      {"dated waveforms", dated(1), dated(1), true},
      {"microseconds", dated(1), dated(2), false},
      {"extended events", extended(90), extended(90), true},
      {"thresholds", extended(90), extended(85), false},
  };
  for (const auto& c : cases) EXPECT_EQ(EqualValues(c.a, c.b), c.equal) << c.what;
  EXPECT_TRUE(EqualValues(std::pair(uint16_t{1}, Number(1)), std::pair(uint16_t{1}, Number(1))));
  EXPECT_FALSE(EqualValues(std::pair(uint16_t{1}, Number(1)), std::pair(uint16_t{2}, Number(1))));
}

}  // namespace
