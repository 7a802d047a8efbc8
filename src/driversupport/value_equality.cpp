#include "driversupport/value_equality.h"

#include <algorithm>
#include <cstring>
#include <tuple>

namespace {

// `same(i)` compares the i-th entries of two sequences of the same length.
template <typename Same>
bool EqualSequences(int size_a, int size_b, Same same) {
  if (size_a != size_b) return false;
  for (int i = 0; i < size_a; ++i) {
    if (!same(i)) return false;
  }
  return true;
}

bool Equal(const QDValueComplex& a, const QDValueComplex& b) {
  return a.Flags() == b.Flags() && a.Value() == b.Value();
}

bool Equal(const QDValueComplexFO& a, const QDValueComplexFO& b) {
  return EqualSequences(a.Size(), b.Size(), [&](int i) {
    return a.Value(i) == b.Value(i) && a.MSecond(i) == b.MSecond(i);
  });
}

bool Equal(const QDValueComplexARM& a, const QDValueComplexARM& b) {
  return EqualSequences(a.Size(), b.Size(), [&](int i) {
    return a.Value(i) == b.Value(i) && a.Harmonic(i) == b.Harmonic(i);
  });
}

bool Equal(const QDValueComplexEVQ& a, const QDValueComplexEVQ& b) {
  const auto fields = [](const QDValueComplexEVQ& e) {
    return std::tuple(e.Value(), e.Phase(), e.Duration(), e.AverageValue(), e.PreviousValue(),
                      e.EventType(), e.EndForced());
  };
  return fields(a) == fields(b) &&
         EqualSequences(a.SemicycleVoltageSize(), b.SemicycleVoltageSize(), [&](int i) {
           return a.SemicycleVoltageDate(i) == b.SemicycleVoltageDate(i) &&
                  a.SemicycleVoltageValue(i) == b.SemicycleVoltageValue(i);
         });
}

bool Equal(const QDValueComplexInterval& a, const QDValueComplexInterval& b) {
  return a.Begin() == b.Begin() && a.End() == b.End() && a.BeginFlags() == b.BeginFlags() &&
         a.EndFlags() == b.EndFlags();
}

// As texts: what follows a zero byte doesn't count.
bool Equal(const QDValueComplexImageBuffer& a, const QDValueComplexImageBuffer& b) {
  return a.Image() == b.Image();
}

// AEINC and two of the further amounts are no part of a closure's identity.
bool Equal(const QDValueComplexKVT::CClosure& a, const QDValueComplexKVT::CClosure& b) {
  const auto fields = [](const QDValueComplexKVT::CClosure& c) {
    return std::tie(c.Contract, c.Tariff, c.AEABS, c.IEABS, c.IEINC, c.CEABS, c.CEINC, c.MD, c.EXC,
                    c.Amounts[0], c.Amounts[1], c.Amounts[4], c.Amounts[5], c.Amounts[6],
                    c.Amounts[7], c.Amounts[8], c.MDDate, c.EndDate);
  };
  return fields(a) == fields(b);
}

bool Equal(const QDValueComplexKVT& a, const QDValueComplexKVT& b) {
  return std::equal(a.Closures.begin(), a.Closures.end(), b.Closures.begin(), b.Closures.end(),
                    [](const auto& x, const auto& y) { return Equal(x, y); });
}

bool Equal(const QDValueComplexXFO& a, const QDValueComplexXFO& b) {
  return a.WaveformSemicycles() == b.WaveformSemicycles() && a.Duration() == b.Duration() &&
         EqualSequences(a.Size(), b.Size(),
                        [&](int i) { return a.Value(i) == b.Value(i) && a.Date(i) == b.Date(i); });
}

bool Equal(const QDValueComplexXEVQ& a, const QDValueComplexXEVQ& b) { return a == b; }

template <typename Kind>
bool EqualAs(const QDValueComplex& a, const QDValueComplex& b) {
  return Equal(static_cast<const Kind&>(a), static_cast<const Kind&>(b));
}

bool EqualComplex(const QDValueComplex& a, const QDValueComplex& b) {
  if (a.Type() != b.Type()) return false;
  switch (a.Type()) {
    case QDValueComplex::kPlain:
      return EqualAs<QDValueComplex>(a, b);
    case QDValueComplex::kWaveform:
      return EqualAs<QDValueComplexFO>(a, b);
    case QDValueComplex::kHarmonics:
      return EqualAs<QDValueComplexARM>(a, b);
    case QDValueComplex::kQualityEvent:
      return EqualAs<QDValueComplexEVQ>(a, b);
    case QDValueComplex::kInterval:
      return EqualAs<QDValueComplexInterval>(a, b);
    case QDValueComplex::kImage:
      return EqualAs<QDValueComplexImageBuffer>(a, b);
    case QDValueComplex::kClosures:
      return EqualAs<QDValueComplexKVT>(a, b);
    case QDValueComplex::kDatedWaveform:
      return EqualAs<QDValueComplexXFO>(a, b);
    case QDValueComplex::kExtendedQualityEvent:
      return EqualAs<QDValueComplexXEVQ>(a, b);
  }
  return false;
}

}  // namespace

bool EqualValues(const QDValue& a, const QDValue& b) {
  if (a.Type() != b.Type()) return false;
  switch (a.Type()) {
    case QDValue::kNumber:
      return a.Numeric() == b.Numeric();
    case QDValue::kString:
      return a.String() == b.String();
    case QDValue::kXmlString:
      return a.XmlString() == b.XmlString();
    case QDValue::kComplex:
      return EqualComplex(*a.Complex(), *b.Complex());
  }
  return false;
}

bool EqualValues(const std::pair<uint16_t, QDValue>& a, const std::pair<uint16_t, QDValue>& b) {
  return a.first == b.first && EqualValues(a.second, b.second);
}
