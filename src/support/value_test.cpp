#include "support/value.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

TEST(QDValue, GivesOnlyWhatItHolds) {
  QDValue value;
  QDValueComplexFO waveform;
  struct {
    const char* holds;
    std::function<void()> set;
    int type;
    double number;
    const wchar_t* text;
    const char* xml;
    bool complex;
  } cases[] = {
      {"nothing", [&] { value.Reset(); }, 0, 0, L"", "", false},
      {"a text", [&] { value.SetString(L"ON"); }, 3, 0, L"ON", "", false},
      {"a waveform", [&] { value.SetComplex(waveform); }, 5, 0, L"", "", true},
      {"XML", [&] { value.SetXmlString("<a/>"); }, 6, 0, L"", "<a/>", false},
      {"a number", [&] { value.SetNumeric(-1.5); }, 2, -1.5, L"", "", false},
  };
  for (const auto& c : cases) {
    c.set();
    const QDValue copy(value);
    for (const QDValue* v : std::array<const QDValue*, 2>{&value, &copy}) {
      EXPECT_EQ(v->Type(), c.type) << c.holds;
      EXPECT_EQ(v->Numeric(), c.number) << c.holds;
      EXPECT_EQ(v->String(), c.text) << c.holds;
      EXPECT_EQ(v->XmlString(), c.xml) << c.holds;
      EXPECT_EQ(v->Complex() != nullptr, c.complex) << c.holds;
    }
  }
}

TEST(QDValue, MayBeSetFromItself) {
  QDValue value;
  value.SetString(L"a text of its own");
  value.SetString(value.String().Text() + 2);
  const QDValue& same = value;
  value = same;
  EXPECT_EQ(value.String(), L"text of its own");

  QDValueComplexARM harmonics;
  harmonics.AddValue(230, 1);
  value.SetComplex(harmonics);
  harmonics.AddValue(5, 3);
  value.SetComplex(*value.Complex());
  EXPECT_EQ(static_cast<const QDValueComplexARM*>(value.Complex())->Size(), 1);
}

TEST(QDValue, KeepsNothingOfAnUnknownKind) {
  struct Stranger : QDValueComplex {
    int Type() const override { return 10; }
  };
  QDValue value;
  value.SetNumeric(1);
  value.SetComplex(Stranger());
  EXPECT_EQ(value.Type(), QDValue::kEmpty);
}

TEST(QDValueComplexInterval, HasASpanOnlyBetweenOrderedInstants) {
  const QDDateTime early = QDDateTime::FromSeconds(100);
  const QDDateTime late = QDDateTime::FromSeconds(160);
  struct {
    QDDateTime begin, end;
    bool good;
    int seconds;
  } cases[] = {
      {early, late, true, 60},         {early, early, true, 0},        {late, early, false, 7},
      {early, QDDateTime(), false, 7}, {QDDateTime(), late, false, 7},
  };
  for (const auto& c : cases) {
    QDValueComplexInterval interval;
    interval.SetBegin(c.begin, 0);
    interval.SetEnd(c.end, 0);
    QDDateTimeSpan span(0, 0, 0, 7, 0, 0);
    EXPECT_EQ(interval.Interval(span), c.good);
    EXPECT_EQ(span.TotalSeconds(), c.seconds);
  }
}

}  // namespace
